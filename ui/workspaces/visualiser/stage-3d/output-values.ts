/*
 * Translates the output of one lamp into the row of numbers that BeamWriter reads, turning degrees
 * into radians and gobo pictures into numbers. It first settles which pictures take the two gobo
 * places, then gathers the values by name and copies them into the columns of the given row.
 */
import { Color } from 'three/webgpu';
import type { LampOutput } from '../../../../domain/visualiser/lamp-output';
import { type GoboNumbers, lampValueCount, lampValue as V } from '../../../../domain/visualiser/lamp-values';

const radians = Math.PI / 180;

/** A lamp that no DMX drives, as a row of numbers. */
export function writeOutput(output: LampOutput, gobos: GoboNumbers, values: Float32Array, row: number): void {
  const { framing, animationWheel: animation, goboUrls } = output;
  const { r, g, b } = new Color().setStyle(output.colour);
  // -1 means no picture. An animation wheel without a gobo picture of its own leaves this place
  // empty and shows only in the second, where it also goes before a second gobo.
  const picture = output.gobo && !(animation && !output.goboUrl) ? gobos(1, output.goboUrl) : -1;
  const second = animation ? gobos(2, animation.imageUrl) : goboUrls?.[1] ? gobos(2, goboUrls[1]) : -1;
  const numbers: Partial<Record<keyof typeof V, number>> = {
    intensity: output.strobeStyle === 'closed' ? 0 : output.intensity,
    red: r,
    green: g,
    blue: b,
    pan: output.pan * radians,
    tilt: output.tilt * radians,
    zoom: output.zoom,
    iris: output.iris,
    focus: output.focus,
    frost: output.frost,
    gobo: picture,
    goboAngle: output.goboRotation * radians,
    goboSpeed: output.goboRotationSpeed * radians,
    goboScale: output.goboScale,
    goboX: output.goboOffsetX,
    goboY: output.goboOffsetY,
    goboShake: output.goboShakeAmount * radians,
    goboShakeSpeed: output.goboShakeSpeed,
    prism: output.prism ? output.prismFacets : 1,
    prismAngle: output.prismRotation * radians,
    prismSpeed: output.prismRotationSpeed * radians,
    strobeHz: output.strobeHz,
    strobeDuty: output.strobeDutyCycle ?? 0.5,
    strobeRandom: output.strobeStyle?.startsWith('random') ? 1 : 0,
    ...framing,
    frameAngle: framing.rotation * radians,
    gobo2: second,
    gobo2Angle: (animation?.angle ?? 0) * radians,
    gobo2Speed: (animation?.speed ?? 0) * radians,
    gobo2Shift: animation ? Math.hypot(animation.x, animation.y) : 0,
    gobo2Scale: animation?.radius ?? 1,
  };
  // Going by column skips names in `framing` that have none. A column without a value keeps what
  // the row held before, while 0 is written.
  for (const [name, column] of Object.entries(V)) {
    const value = numbers[name as keyof typeof V];
    if (value !== undefined) values[row * lampValueCount + column] = value;
  }
}
