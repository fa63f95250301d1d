import { clampNumber, roundToTenth } from '../../../domain/core/numbers';
import { labelFromId } from '../../../domain/core/text';
import type { MavrinCommand } from '../../../domain/remote/commands';
import type { RemoteAttribute, RemotePreset } from '../../../domain/remote/snapshot';
import type { Finger } from '../../dom/control';
import { type Child, h } from '../../dom/pieces';
import { highlightNote, icon, key, numberField, slider } from '../parts';
import type { View } from '../view';
import { functionId, rangeOf } from './functions';

/** How far the fine slider reaches from its middle. */
const FINE = 5;
/** They have keys of their own. */
const ENDS = /^\s*(min|minimum|max|maximum|center|centre)\s*$/i;

export function attributeCard({ show, choices, choose, keep }: View, attribute: RemoteAttribute): Child {
  const range = rangeOf(attribute, show.availableAttributes, choices.functions);
  if (!range) return null;
  const { key: id, value, defaultValue, mixed, programmed } = attribute;
  const { min, max, active, functions } = range;
  const name = attribute.name || labelFromId(id);
  // Of one of several functions it says how far into that the lamps are, as the desk does.
  const isShare = functions.length > 0 && max > min;
  const shown = roundToTenth(isShare ? clampNumber(((value - min) / (max - min)) * 100) : value);
  const typed = (share: number) => (isShare ? min + ((max - min) * clampNumber(share)) / 100 : share);
  const isPosition = id === 'pan' || id === 'tilt';
  const isFraming = /blade|shaper|framing/i.test(`${id} ${name}`);

  /** All get the same value. */
  const set = (to: number, isNamed?: boolean): MavrinCommand => ({
    type: 'attribute.set',
    attribute: id,
    value: to / 100,
    preserveOffsets: false,
    isNamed,
  });
  /** All do what the first one does there: others may be open or wide at another value. */
  const choosePlace = (to: number): MavrinCommand => set(to, true);
  /** Each keeps its distance to the others. */
  const move = (to: number, finger?: Finger): MavrinCommand => ({
    type: 'attribute.set',
    attribute: id,
    value: to / 100,
    goesOn: finger?.goesOn,
    // Within a function the value itself counts, and not how far it is from the last one.
    from: finger && functions.length === 0 ? finger.from / 100 : undefined,
  });

  const isFine = choices.fine[id] === true;
  const setCentre = (centre: number) => keep({ fineCentres: { ...choices.fineCentres, [id]: centre } });
  const toggleFine = () =>
    choose({
      fine: { ...choices.fine, [id]: !isFine },
      fineCentres: { [id]: value, ...choices.fineCentres },
    });
  const fineSlider = () => {
    const kept = choices.fineCentres[id] ?? value;
    // What has been moved far away, and another lamp, is fine from there, or the first touch would bring it back.
    const centre = Math.abs(value - kept) > FINE + 0.1 ? value : kept;
    if (centre !== kept) setCentre(centre);
    const [from, to] = [Math.max(min, centre - FINE), Math.min(max, centre + FINE)];
    return h(
      'div.fine',
      { key: 'fine' },
      slider({
        min: from,
        max: to,
        step: 0.1,
        value: clampNumber(value, from, to),
        'aria-label': `${name} fine control (±5)`,
        slide: (to, finger) => [move(to, finger)],
        letGo: setCentre,
      }),
    );
  };

  const clear = { type: 'attribute.clear', attribute: id } as const;
  const hasOwnKey = ({ label, value: at }: RemotePreset) =>
    ENDS.test(label) && (isPosition || at === min || at === max);
  // The presets name the places of all functions, those of the chosen one as well.
  const presets = [...(active?.channelSets ?? []), ...attribute.presets]
    .filter((preset) => preset.label && !hasOwnKey(preset))
    .filter((preset, place, all) => all.findIndex((other) => other.value === preset.value) === place);

  return h(
    'section.card.attribute',
    { key: id, class: { programmed }, 'aria-label': name },
    h(
      'header',
      h('h3', name),
      mixed
        ? h('output.mixed', { title: 'Adjusting preserves the offsets between selected targets' }, 'Mixed')
        : h('output', `${shown}%`),
    ),
    highlightNote(show, id),
    functions.length > 0 &&
      h(
        'div.functions',
        functions.map((one) =>
          key(one.label, choosePlace(clampNumber(one.value ?? one.min, one.min, one.max)), {
            key: functionId(one),
            class: { latch: true },
            'aria-pressed': one === active,
            after: () => choose({ functions: { ...choices.functions, [id]: functionId(one) } }),
          }),
        ),
      ),
    h(
      'div.slide',
      key('Min', set(min)),
      slider({ min, max, value, 'aria-label': name, slide: (to, finger) => [move(to, finger)] }),
      key('Max', set(max)),
    ),
    isFine && fineSlider(),
    h(
      'div.values',
      h(
        'button.key.latch',
        { title: 'Fine control (±5)', 'aria-pressed': isFine, control: { choose: toggleFine } },
        'Fine',
      ),
      numberField({
        min: isShare ? 0 : min,
        max: isShare ? 100 : max,
        step: 'any',
        value: shown,
        'aria-label': `${name} exact value`,
        commit: (to, text) => (text === '' ? undefined : move(typed(to))),
      }),
      isPosition && key('Centre', set((min + max) / 2)),
      key('Reset', choosePlace(defaultValue ?? 0)),
      isFraming &&
        programmed &&
        key(icon('clear'), clear, {
          key: 'clear',
          class: { danger: true },
          ...{ title: `Clear ${name}`, 'aria-label': `Clear ${name}` },
        }),
    ),
    presets.length > 0 &&
      h(
        'div.presets',
        presets.map((preset) => presetKey(preset, choosePlace(preset.value))),
      ),
    // Above the presets it would come between the finger and the one that it has just pressed.
    !isFraming && programmed && h('div.values', { key: 'clear' }, key('Clear', clear, { class: { danger: true } })),
    id === 'dimmer' &&
      show.heldLevels &&
      h('p.dark', { key: 'held', role: 'status' }, `${show.heldLevels}. The highest level wins.`),
  );
}

function presetKey(preset: RemotePreset, press: MavrinCommand): Child {
  const { label, colour, animationImageUrl: image, animationViewBox: viewBox } = preset;
  const isPictured = image && viewBox;
  return key(
    [
      isPictured &&
        h(
          'svg',
          { viewBox, 'aria-hidden': true },
          h('image', { href: image, width: 1, height: 1, preserveAspectRatio: 'none' }),
        ),
      label,
    ],
    press,
    { class: { coloured: colour, pictured: isPictured }, style: { '--colour': colour } },
  );
}
