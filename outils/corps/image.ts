// Writes a PNG, for looking at what the generators made.
import { deflateSync } from 'node:zlib'

const CRC = new Uint32Array(256).map((_, n) => {
  let c = n
  for (let k = 0; k < 8; k++) c = c & 1 ? 0xedb88320 ^ (c >>> 1) : c >>> 1
  return c >>> 0
})

/**
 * The 12 extra bytes are length, type and checksum, four each. The checksum covers type and data
 * but not the length, hence the start at 4.
 */
function morceau(type: string, data: Uint8Array): Buffer {
  const b = Buffer.alloc(12 + data.length)
  b.writeUInt32BE(data.length, 0)
  b.write(type, 4, 'latin1')
  b.set(data, 8)
  let c = 0xffffffff
  for (let i = 4; i < 8 + data.length; i++) c = CRC[(c ^ b[i]) & 255] ^ (c >>> 8)
  b.writeUInt32BE((c ^ 0xffffffff) >>> 0, 8 + data.length)
  return b
}

/** `rgb` holds three bytes a pixel, rows from the top. */
export function png(w: number, h: number, rgb: Uint8Array | Uint8ClampedArray): Buffer {
  // Each row begins with a filter byte, left at 0 for unfiltered: two pixels take 7 bytes.
  const brut = Buffer.alloc((w * 3 + 1) * h)
  for (let y = 0; y < h; y++) brut.set(rgb.subarray(y * w * 3, (y + 1) * w * 3), y * (w * 3 + 1) + 1)
  const tete = Buffer.alloc(13)
  tete.writeUInt32BE(w, 0)
  tete.writeUInt32BE(h, 4)
  // Eight bits a channel, colour type 2 (RGB without alpha), standard compression and filtering,
  // not interlaced.
  tete.set([8, 2, 0, 0, 0], 8)
  return Buffer.concat([
    Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]),
    morceau('IHDR', tete),
    morceau('IDAT', deflateSync(brut)),
    morceau('IEND', new Uint8Array()),
  ])
}
