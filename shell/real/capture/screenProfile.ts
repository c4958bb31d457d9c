/** A number with a 16-bit fraction, as colour profiles write them. */
function fixed(value: number): number {
  return Math.round(value * 65_536);
}

function tagged(type: string, ...numbers: number[]): Buffer {
  const bytes = Buffer.alloc(8 + numbers.length * 4);
  bytes.write(type, 'latin1');
  for (const [index, number] of numbers.entries()) bytes.writeInt32BE(number, 8 + index * 4);
  return bytes;
}

const xyz = (...place: number[]) => tagged('XYZ ', ...place.map(fixed));

/** The curve of sRGB, as one of the forms that a profile can name. */
const curve = tagged(
  'para',
  3 << 16,
  ...[2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045].map(fixed),
);

const tags: Record<string, Buffer> = {
  rXYZ: xyz(0.436_07, 0.222_49, 0.013_92),
  gXYZ: xyz(0.385_15, 0.716_87, 0.097_08),
  bXYZ: xyz(0.143_07, 0.060_61, 0.714_1),
  rTRC: curve,
  gTRC: curve,
  bTRC: curve,
};

function writeProfile(): Buffer {
  const names = Object.keys(tags);
  const head = Buffer.alloc(132 + names.length * 12);
  const data: Buffer[] = [head];
  let end = head.length;
  for (const [index, name] of names.entries()) {
    const tag = tags[name]!;
    head.write(name, 132 + index * 12, 'latin1');
    head.writeUInt32BE(end, 136 + index * 12);
    head.writeUInt32BE(tag.length, 140 + index * 12);
    data.push(tag);
    end += tag.length;
  }
  head.writeUInt32BE(end, 0);
  head.writeUInt32BE(0x0420_0000, 8);
  head.write('mntrRGB XYZ ', 12, 'latin1');
  head.write('acsp', 36, 'latin1');
  for (const [index, value] of [0.9642, 1, 0.8249].entries()) {
    head.writeInt32BE(fixed(value), 68 + index * 4);
  }
  head.writeUInt32BE(names.length, 128);
  return Buffer.concat(data);
}

/** The colour profile (ICC) of an ordinary screen. */
export const screenProfile = writeProfile();
