// The blood that clings to what came out of a body, as a small painted map that tiles.
import { DataTexture, NearestFilter, RepeatWrapping, SRGBColorSpace } from 'three'
import { mod } from '../../shared/maths'
import { rngOf } from '../../shared/random'

/** Texels along each side. */
const SIZE = 32
/** Thin, running and clotted: what is left of the flesh's own colour. */
const SMEAR = [226, 158, 148]
const WET = [178, 66, 56]
const CLOT = [104, 22, 20]

let _film: DataTexture | null = null

/** One for the whole page; the second axis runs the way that blood does. */
export function bloodFilm(): DataTexture {
  if (_film) return _film
  const g = rngOf('sang sur les viscères')
  const texels = new Uint8Array(4 * SIZE * SIZE).fill(255)
  const dab = (x: number, y: number, colour: number[]) =>
    texels.set(colour, 4 * (mod(Math.round(y), SIZE) * SIZE + mod(Math.round(x), SIZE)))
  // Runs, from the widest and thinnest to the dark ones that stand in their middle.
  for (const [colour, count, width, length] of [
    [SMEAR, 22, 5, 13],
    [WET, 13, 3, 10],
    [CLOT, 8, 1.6, 5],
  ] as const) {
    for (let i = 0; i < count; i++) {
      const [x, y] = [SIZE * g(), SIZE * g()]
      const long = length * (0.5 + g())
      for (let run = 0; run < long; run++) {
        // Widest where it gathered, a thread where it ran from.
        const half = (width / 2) * (0.25 + 0.75 * (run / long)) * (0.7 + 0.6 * g())
        for (let beside = -half; beside <= half; beside++) dab(x + beside, y + run, colour)
      }
    }
  }
  _film = new DataTexture(texels, SIZE, SIZE)
  _film.name = 'sang sur les viscères'
  _film.wrapS = _film.wrapT = RepeatWrapping
  _film.magFilter = _film.minFilter = NearestFilter
  _film.colorSpace = SRGBColorSpace
  _film.needsUpdate = true
  return _film
}
