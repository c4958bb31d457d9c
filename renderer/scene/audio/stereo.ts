/** Left and right. */
export type Stereo = [Float32Array, Float32Array];

/**
 * Both channels start silent, since new typed arrays hold zeros.
 */
export const createStereo = (length: number): Stereo => [
  new Float32Array(length),
  new Float32Array(length),
];
