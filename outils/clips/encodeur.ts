// Frames of a movement to the file that the game loads: everything measured in leg lengths.
import type { MixamoClipFile } from '../../src/characters/motion/mixamo'
import { makeFigure } from './figure'
import { CLIP_BONES, FPS, type Frame, type Movement } from './mouvement'

/**
 * Packs frames into the clip file as little-endian 16-bit integers in base64, frame after frame.
 * Hips, feet and root are first divided by the leg length and share one scale, which is stored
 * beside them so that a reader can divide it out; quaternions use a fixed 32767. Values beyond the
 * range are clamped, as wrapping would flip their sign.
 */
const base64 = (values: number[], scale: number): string => {
  const bytes = Buffer.alloc(2 * values.length)
  values.forEach((v, i) => {
    bytes.writeInt16LE(Math.round(Math.min(1, Math.max(-1, (v * scale) / 32767)) * 32767), 2 * i)
  })
  return bytes.toString('base64')
}

export function encode(movement: Movement, frames: Frame[]): MixamoClipFile {
  const { L } = makeFigure()
  const hips = frames.flatMap(f => f.hips.toArray().map(v => v / L))
  const feet = frames.flatMap(f => [...f.feet.L.toArray(), ...f.feet.R.toArray()].map(v => v / L))
  const root = frames.flatMap(f => f.root.map(v => v / L))
  const farthest = Math.max(1, ...[...hips, ...feet, ...root].map(Math.abs))
  // A power of two that keeps the farthest value in range: 3 leg lengths give 32767 / 3 = 10922,
  // so 8192, and 3 is stored as 24576.
  const posScale = 2 ** Math.floor(Math.log2(32767 / farthest))
  const n = frames.length
  const loop = movement.loop ?? false
  const round = (v: number) => Math.round(v * 1e4) / 1e4
  return {
    fps: FPS,
    frames: n,
    loop,
    duration: round((loop ? n : n - 1) / FPS),
    bones: CLIP_BONES,
    speed: movement.speed ?? 0,
    q: base64(
      frames.flatMap(f => f.q.flatMap(q => q.toArray())),
      32767,
    ),
    hips: base64(hips, posScale),
    feet: base64(feet, posScale),
    root: base64(root, posScale),
    posScale,
    ...(movement.takeoff !== undefined && { takeoff: movement.takeoff, touchdown: movement.touchdown }),
  }
}
