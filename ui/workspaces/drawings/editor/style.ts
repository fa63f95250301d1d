import { Color } from 'fabric';
import type { ArrowLook } from '../../../../domain/button-drawings/arrows';

/** How the next object is drawn, and what is selected is changed to. */
export interface DrawingStyle extends ArrowLook {
  fill: string;
  isFillTransparent: boolean;
  stroke: string;
  isStrokeTransparent: boolean;
  strokeWidth: number;
  arrowSize: number;
}

export const firstStyle: DrawingStyle = {
  fill: '#44bba4',
  isFillTransparent: false,
  stroke: '#ffffff',
  isStrokeTransparent: false,
  strokeWidth: 16,
  arrowSize: 54,
  arrowShape: 'triangle',
  lineStyle: 'solid',
  start: false,
  end: true,
};

export const fillOf = ({ fill, isFillTransparent }: DrawingStyle) => (isFillTransparent ? 'transparent' : fill);
export const strokeOf = ({ stroke, isStrokeTransparent }: DrawingStyle) =>
  isStrokeTransparent ? 'transparent' : stroke;

/** A colour of the canvas, as the fields have it. */
export const hexOf = (colour: unknown) => `#${new Color(String(colour ?? '#ffffff')).toHex().toLowerCase()}`;
export const isSeen = (colour: unknown) => Boolean(colour) && new Color(String(colour)).getAlpha() > 0;
