// Writes the motion clips of the game and of the character editor: node outils/lancer.mjs outils/clips/clips.ts
import { mkdirSync, writeFileSync } from 'node:fs'
import * as combats from './combats'
import { encode } from './encodeur'
import * as marches from './marches'
import { animate, type Frame, type Movement } from './mouvement'
import * as nages from './nages'
import * as paroles from './paroles'
import * as sauts from './sauts'
import * as travaux from './travaux'

/**
 * Turns movements into clip files: animate gives the frames, encode packs them, and write saves
 * them under the movement's name. Names come from the exports of the six modules, so whatever
 * those export becomes a clip, and on a duplicate name the later spread wins. A movement with both
 * takeoff and touchdown is also saved in three stretches.
 */
const MOVEMENTS: Record<string, Movement> = {
  ...marches,
  ...sauts,
  ...combats,
  ...travaux,
  ...paroles,
  ...nages,
}

const folder = new URL('../../app/jeu/anims/mixamo/', import.meta.url)
const asked = process.argv.slice(2)

function write(name: string, movement: Movement, frames: Frame[]): void {
  writeFileSync(new URL(`${name}.json`, folder), `${JSON.stringify(encode(movement, frames))}\n`)
}

/** A stretch of a clip, with its travel counted from its own beginning. */
function slice(frames: Frame[], from: number, to: number): Frame[] {
  const [x, z] = frames[from].root
  return frames.slice(from, to + 1).map(f => ({ ...f, root: [f.root[0] - x, f.root[1] - z] }))
}

mkdirSync(folder, { recursive: true })
for (const [name, movement] of Object.entries(MOVEMENTS)) {
  // Without names on the command line everything is written.
  if (asked.length && !asked.includes(name)) continue
  const frames = animate(movement)
  write(name, movement, frames)
  const { takeoff, touchdown, ...rest } = movement
  if (takeoff === undefined || touchdown === undefined) continue
  // Neighbouring stretches share their border frame: 30 frames with takeoff 10 and touchdown 20
  // give 11, 11 and 10.
  write(`${name}_start`, rest, slice(frames, 0, takeoff))
  write(`${name}_air`, rest, slice(frames, takeoff, touchdown))
  write(`${name}_land`, rest, slice(frames, touchdown, frames.length - 1))
}
