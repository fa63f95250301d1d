/*
 * Maps the attribute, colour, position and programmer commands of a phone to the desk functions
 * that carry them out. Handlers whose message names an attribute go through withText, which hands
 * them that name first, while the others take the message fields as they come. Where a handler
 * passes the phone on, the function behind it can tell whose finger it was.
 */
import type { MavrinCommandType } from '../../../domain/remote/commands';
import { clearProgrammer } from '../programmer/clear';
import { toggleHighlight } from '../programmer/highlight';
import { clearProgrammerAttribute } from '../programmer/values';
import { type CommandHandlers, levelOf, withText } from './handler';
import { stepMavrinHighlight } from './stepping';
import {
  applyMavrinColour,
  attributeFixtures,
  chooseRemoteAttribute,
  moveRemotePosition,
  setRemoteAttributeValue,
} from './targets';

export const programmerCommands: CommandHandlers<
  Extract<MavrinCommandType, `attribute.${string}` | `colour.${string}` | `position.${string}` | 'programmer.clear'>
> = {
  'attribute.set': withText('attribute', (app, attribute, fields, phone) => {
    // What is left after these four fields travels on as the finger. The phone is written after
    // the spread, so a message field called phone cannot replace it.
    const { fixtureIds, value, preserveOffsets, isNamed, ...finger } = fields;
    // Offsets are kept unless the message says false outright, so a message without
    // preserveOffsets passes true.
    if (isNamed === true) chooseRemoteAttribute(app, fixtureIds, attribute, value);
    else setRemoteAttributeValue(app, fixtureIds, attribute, value, preserveOffsets !== false, { ...finger, phone });
  }),
  'attribute.clear': withText('attribute', (app, attribute) =>
    clearProgrammerAttribute(app, attribute, attributeFixtures(app)),
  ),
  'attribute.highlight.toggle': toggleHighlight,
  'attribute.highlight.next': (app, _, phone) => stepMavrinHighlight(app, 1, phone),
  'attribute.highlight.previous': (app, _, phone) => stepMavrinHighlight(app, -1, phone),
  'colour.setRgb': (app, { fixtureIds, red, green, blue }) =>
    applyMavrinColour(app, fixtureIds, levelOf(red), levelOf(green), levelOf(blue)),
  'position.set': (app, { fixtureIds, ...position }, phone) =>
    moveRemotePosition(app, fixtureIds, position, { ...position, phone }),
  'position.home': (app, { fixtureIds }) => {
    for (const key of ['pan', 'tilt']) setRemoteAttributeValue(app, fixtureIds, key, 0.5);
  },
  'programmer.clear': (app, _, phone) => clearProgrammer(app, 'all', phone),
};
