/** One beam on the graphics card: a row of texels with four numbers each. `shaders/beam.ts` reads them. */
export const beamTexels = 11;
export const beamNumbers = beamTexels * 4;

/** The floor is cut into 4 x 2 fields; what lands there lights the room again from below. */
export const bounceFields = 8;
