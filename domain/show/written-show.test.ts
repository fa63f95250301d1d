/*
 * Holds the piecewise way of writing a show against the plain one. A ShowCopy follows a show
 * through changes in JSON and writes it as pieces, a PieceSender packs those into a message, and a
 * PieceReceiver joins them again; the text must equal what writeShow makes of the same show. One
 * test does so over many random edits, the other measures how little is encoded and sent after a
 * small one. Sender and receiver both remember the last message, so the order of calls matters.
 */
import { expect, it, vi } from 'vitest';
import { seededRandom } from '../core/order';
import { applyChange, type Change, findChange } from './changes';
import { createNewShow } from './new-show';
import type { Show } from './records';
import { PIECES_MISSING, PieceReceiver, PieceSender } from './show-pieces';
import { countRecords, ShowCopy, type ShowForm, writeShow } from './written-show';

const text = (json: Uint8Array) => new TextDecoder().decode(json);
const media = (letter: string) => `data:model/gltf-binary;base64,${letter.repeat(100_000)}`;

function showWithMedia(): Show {
  // The curly quotes and the é take more than one byte each in UTF-8, so a length counted in
  // letters would be wrong here.
  const show = createNewShow({ name: 'Tour “é”' });
  const [cueList] = show.cueLists;
  const audioTimeline = { asset: { name: 'a.mp3', path: '/a.mp3', dataUrl: media('m') }, waveform: [1], markers: [] };
  Object.assign(cueList ?? {}, { audioTimeline });
  const sceneObjects = ['a', 'b', 'a'].map((letter, index) => ({ id: `piece-${index}`, assetDataUrl: media(letter) }));
  return { ...show, sceneObjects: sceneObjects as never };
}

/** The worker's copy, and beside it the same show for the plain way of writing. */
function createCopy(first: Show) {
  const copy = new ShowCopy();
  let show: unknown = {};
  const follow = (next: Show) => {
    // Where an edit happens to change nothing, an empty change goes through. The plain show takes
    // the same parsed JSON as the copy, so both start the next edit from equal data.
    const json = JSON.stringify(findChange(show, next) ?? { fields: {} });
    copy.change(json);
    show = applyChange(show, JSON.parse(json) as Change);
  };
  follow(first);
  return {
    edit(change: (draft: Show) => void) {
      // The edit works on a clone, because findChange needs the show as it was to compare with.
      const draft = structuredClone(show as Show);
      change(draft);
      follow(draft);
    },
    write: (form: ShowForm) => copy.write(form, countRecords(show as Show)),
    writePlainly: (form: ShowForm) => writeShow(show as Show, form),
  };
}

const forms: ShowForm[] = [
  {},
  { packageFixturePersonalities: true, packageAudioAssets: true, checked: true },
  { views: [{ id: 'view', name: 'Mine', windows: [] }] as never, activeViewId: 'view', displayWindowCount: 2 },
  { whole: true },
];

it('writes the same bytes after any edits, whatever it has kept', () => {
  const random = seededRandom('edits');
  const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)] as T;
  const place = (list: readonly unknown[]) => Math.floor(random() * (list.length + 1));
  // The target place is drawn before the record is taken out, so it may lie one past the shortened
  // list; splice then appends. If the inner place is the end of the list, nothing moves.
  const move = <T>(list: T[]) => list.splice(place(list), 0, ...list.splice(place(list), 1));
  const repeat = <T extends { id: string }>(list: T[], id: string) =>
    list.splice(place(list), 0, { ...structuredClone(pick(list)), id });
  // Gives undefined where the picked cue or palette holds no values; the edit that uses it then
  // writes to a throwaway object.
  const anyValue = (draft: Show) =>
    pick(Object.values(pick(Object.values(pick([...draft.cues, ...draft.palettes]).values)) ?? {}));
  const edits: ((draft: Show, round: number) => void)[] = [
    (draft, round) => Object.assign(pick(draft.fixtures), { name: `Key “${round}”` }),
    (draft) => Object.assign(pick(draft.fixtures), { personalityId: pick(draft.fixtures).personalityId }),
    (draft, round) => Object.assign(anyValue(draft) ?? {}, { value: round, paletteId: pick(draft.palettes).id }),
    (draft, round) => Object.assign(pick(draft.cueLists), { active: round % 2 === 0, currentStepIndex: 1 }),
    (draft, round) => Object.assign(pick(draft.sceneObjects), { assetDataUrl: media(String(round % 10)) }),
    (draft) => move(pick([draft.cues, draft.palettes, draft.cueLists, draft.sceneObjects] as object[][])),
    (draft) => move(pick(draft.cueLists).steps),
    (draft, round) =>
      repeat(pick([draft.cues, draft.palettes, draft.sceneObjects] as { id: string }[][]), `n-${round}`),
    (draft) => {
      const list = pick([draft.cues, draft.palettes, draft.sceneObjects, pick(draft.cueLists).steps] as object[][]);
      // The last record stays, since later edits pick from these lists and need something to
      // change.
      if (list.length > 1) list.splice(Math.floor(random() * list.length), 1);
    },
  ];

  const copy = createCopy(showWithMedia());
  // Two windows save in turn.
  const senders = [new PieceSender(), new PieceSender()];
  // The receiver remembers two writers, just enough for these senders. With a third, a message
  // could name pieces that are already dropped, and join would throw.
  const host = new PieceReceiver();
  for (let round = 0; round < 100; round += 1) {
    const form = pick(forms);
    const message = pick(senders).pack(copy.write(form));
    const { json: written } = host.join(message);
    expect(text(written) === text(copy.writePlainly(form)), `Round ${round}`).toBe(true);
    // What the host remembers of a message is its own: neither the message nor the result stays in memory for it.
    for (const bytes of [message, written]) bytes.fill(0);
    copy.edit((draft) => pick(edits)(draft, round));
  }
});

it('encodes and sends only what an edit has changed, and all of it to a host that has lost the rest', () => {
  const copy = createCopy(showWithMedia());
  const sender = new PieceSender();
  const { length } = sender.pack(copy.write({}));
  copy.edit((draft) => Object.assign(draft.sceneObjects[0] ?? {}, { name: 'Stairs' }));
  // The spy starts after the first write and ends before the next pack, which encodes a head of
  // its own, so only the second write is counted.
  const encode = vi.spyOn(TextEncoder.prototype, 'encode');
  const pieces = copy.write({});
  const encoded = encode.mock.calls.reduce((sum, [text = '']) => sum + text.length, 0);
  encode.mockRestore();
  expect(encoded).toBeLessThan(length / 10);

  const message = sender.pack(pieces);
  expect(message.length).toBeLessThan(length / 10);
  const host = new PieceReceiver();
  // The sender names the unchanged pieces by id alone, and a new host has none of them.
  expect(() => host.join(message)).toThrow(PIECES_MISSING);
  sender.forget();
  expect(text(host.join(sender.pack(pieces)).json)).toBe(text(copy.writePlainly({})));
  // Now the same pieces go as ids only, and the host fills them in from the message before.
  expect(text(host.join(sender.pack(pieces)).json)).toBe(text(copy.writePlainly({})));
});
