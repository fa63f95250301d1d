import type { XmlElement } from '../core/xml';
import { readText } from './xml-values';

/** How a description refers to a function of a channel. One without a name has that of its attribute, with its number. */
export function channelFunctionLink(
  channelName: string,
  logicalChannel: XmlElement,
  channelFunction: XmlElement,
  index: number,
): string {
  const own =
    readText(channelFunction, 'Name') || `${readText(channelFunction, 'Attribute', 'NoFeature')} ${index + 1}`;
  return `${channelName}.${readText(logicalChannel, 'Attribute')}.${own}`;
}
