// For tests without a page: Dada's skeleton on an empty floor, walked frame by frame with his real motion clips.
import { readFile } from 'node:fs/promises'
import { Group, PerspectiveCamera } from 'three'
import { essaiSquelette } from '../../characters/dev/essai-squelette'
import { applyPose } from '../../characters/motion/anim'
import { loadMixamo } from '../../characters/motion/mixamo'
import { MOVE_CLIPS, Moves } from '../player/moves'
import { WALK_CLIPS, Walking } from '../player/walking'
import { createState } from '../state'
import type { Engine, Gait } from '../types'

export const STEP = 1 / 60

export async function essaiDada() {
  const { byName: bones } = essaiSquelette()
  applyPose(bones, 'rest', 0)
  const root = new Group().add(bones.root)
  const state = createState()
  state.dada = { root, bones } as unknown as typeof state.dada
  state.rig = { yaw: 0 } as unknown as typeof state.rig
  const notes: string[] = []
  const engine = {
    state,
    world: null,
    weapons: { pistol: { slot: 1, name: 'pistolet', recoilT: 0.12 } },
    life: { dead: false, slow: 1, infest: { held: false }, struggle: () => true },
    civ: { standing: () => [] },
    horde: { list: [] },
    vp: { camera: new PerspectiveCamera() },
    ground: () => 0,
  } as unknown as Engine
  await loadClips()
  const moves = new Moves({
    state,
    life: engine.life,
    ground: () => 0,
    note: text => notes.push(text),
    toHand: () => {},
  })
  engine.moves = moves
  const walking = new Walking(engine)
  await new Promise(resolve => setTimeout(resolve))

  /** Frames of the part of the loop that moves and poses him. */
  const run = (seconds: number, each?: (gait: Gait) => void) => {
    // Counting from half a step keeps rounding from adding or dropping a frame: 0.05 seconds gives
    // `t` at 0.5, 1.5 and 2.5 sixtieths, so exactly three frames.
    for (let t = STEP / 2; t < seconds; t += STEP) {
      state.time += STEP
      state.breath += STEP
      const gait = walking.move(STEP)
      moves.update(STEP)
      state.gait = gait
      // The base pose for the gait goes in as a function, so `moves` decides when it runs; `arms`
      // comes after the whole pose.
      moves.pose(gait, STEP, () => {
        if (gait === 'idle') applyPose(bones, 'idle', state.breath)
        else walking.pose(gait, STEP)
      })
      moves.arms(STEP)
      // World matrices are brought up to date before `each`: no renderer does it here, and a
      // callback would otherwise measure the bones of an earlier frame.
      root.updateMatrixWorld(true)
      each?.(gait)
    }
  }
  return { engine, state, moves, walking, bones, root, notes, run }
}

async function loadClips(): Promise<void> {
  const { fetch } = globalThis
  // Paths of the page are read from disk: a leading `./` goes, and the rest is resolved under
  // `app/jeu` from this module's own place.
  globalThis.fetch = async url => {
    const file = new URL(`../../../app/jeu/${String(url).replace(/^\.\//, '')}`, import.meta.url)
    return new Response(await readFile(file))
  }
  try {
    await Promise.all([...MOVE_CLIPS, ...Object.values(WALK_CLIPS)].map(loadMixamo))
  } finally {
    // Put back even when a clip fails to load, so that reading from disk doesn't leak into other
    // tests.
    globalThis.fetch = fetch
  }
}
