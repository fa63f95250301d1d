/*
 * Holds the stored spelling of target ids fixed. One list of ids goes through readTarget and
 * writeTarget and must come back unchanged; it must also reach every form in the table. Two
 * smaller tables check the parameters that are read, with the old screen ids that are renamed, and
 * the texts that must be refused.
 */
import { describe, expect, it } from 'vitest';
import { readTarget, targetForms, writeTarget } from './target-forms';

describe('target ids', () => {
  // As shows, mapping files and other programs hold them: one for each form at least.
  const ids = `
    ui:selected-control:value
    global:record global:edit global:move global:delete global:latch global:confirm global:cancel global:clear
    global:locate global:fade-time global:fixture-offset global:overlap-direction
    safety:blackout safety:freeze safety:grand-master
    workspace:show workspace:midi-mapping
    fixture:101:select group:4:select palette:pixel-map:12:recall palette:focus:3:recall
    master:speed:48:level master:grand:1:level
    attribute-bank:shape attribute-editor:control:16
    attribute:position:fan attribute:highlight:toggle attribute:highlight:previous attribute:highlight:next
    attribute:pan:value attribute:gdtf-head-2:centre attribute:pan:preset:-12.5 attribute:iris:preset:1e-7
    attribute:gobo:function:128
    selected-fixture-attribute:pan:value selected-fixture-attribute:pan:reset
    all-fixture-attribute:dimmer:value all-fixture-attribute:dimmer:max
    fixture-attribute:fixture-1:dimmer:value fixture-attribute:fixture-1:dimmer:clear
    playback-page:previous playback-page:next playback-page:page-1:select
    playback-handle:3:level playback-handle:3:flash playback-handle:3:timed-flash
    playback:pb-1-2:select playback:pb-1-2:level playback:pb-1-2:flash playback:pb-1-2:timed-flash
    playback:pb-1-2:release playback:pb-1-2:go playback:pb-1-2:go-back
    executor:7:fire
    effects:new effects:global-tap effect-definition:sine:start
    effect:e1:play-pause effect:e1:restart effect:e1:remove
    macro:m1:run pixel-mapper:bpm pixel-mapper:global-tap
    ui:workspace-patch:button:go-back:1`
    .trim()
    .split(/\s+/);

  it.each(ids)('%s is read and written back', (id) => {
    const target = readTarget(id);
    // An unread id gives undefined and fails here too. Numbers come back through String, so 1e-7
    // needs a reader that takes exponents. Renamed ids would come back under their new name, so
    // they are tested apart.
    expect(target && writeTarget(target.form, target.parameters)).toBe(id);
  });

  it('are tried in every form', () => {
    // Equal sets work both ways: a form added without an id in the list fails, and so does an id
    // that can't be read, as it adds undefined.
    expect(new Set(ids.map((id) => readTarget(id)?.form))).toEqual(new Set(Object.keys(targetForms)));
  });

  // Numbers arrive as numbers, not texts: "12" becomes 12. The old "prev" key is read as the
  // direction "previous".
  it.each([
    ['palette:colour:12:recall', 'palette:<type>:<number>:recall', { type: 'colour', number: 12 }],
    ['attribute:pan:value', 'attribute:<key>:value', { key: 'pan' }],
    ['attribute:pan:preset:-12.5', 'attribute:<key>:preset:<value>', { key: 'pan', value: -12.5 }],
    ['ui:workspace-programmer:button:highlight:0', 'attribute:highlight:toggle', {}],
    ['ui:workspace-programmer:button:prev:0', 'attribute:highlight:<direction>', { direction: 'previous' }],
  ])('%s is %s', (id, form, parameters) => expect(readTarget(id)).toEqual({ form, parameters }));

  // The count of parts must fit exactly, so an item id with a colon, as in "playback:pb:1:select",
  // can't be read. A form's own text is no id either: "<mode>" isn't one of the modes.
  it.each([
    '',
    ':',
    'global',
    'global:solo',
    'Global:record',
    'global:record ',
    'global:record:1',
    'global:<mode>',
    'fixture::select',
    'fixture:spot-1:select',
    'fixture:-1:select',
    'fixture:1.5:select',
    'playback:pb:1:select',
    'playback-handle:3',
    'palette:iris:recall',
    'master:volume:1:level',
    'attribute:pan:preset:high',
    'attribute:pan:preset:',
    'ui:workspace-patch:button:go',
    'constructor:1:select',
  ])('"%s" names nothing', (id) => expect(readTarget(id)).toBeUndefined());
});
