// What monsters cost the script of a frame on the test map, among twelve people; and what the page feels of one that
// is being put together.
import { calme, ouvrir } from '../../engine/dev/image.bench'
import type { PlayerApi } from '../../engine/types'
import type { Banc } from '../../shared/banc'

const STEP = 1 / 60
const PEOPLE = 12

function frameTime({ vp }: PlayerApi): number {
  const start = performance.now()
  vp.onFrame!(STEP, 0)
  return performance.now() - start
}

/** Copies of the map's one inhabitant, out of the monsters' sight. */
function populate({ state: { people }, civ }: PlayerApi): void {
  const [{ o }] = people!.list
  for (let i = people!.list.length; i < PEOPLE; i++)
    civ.adopt(people!.add({ ...o, id: `npc-${i}`, x: o.x! - i }))
}

/** With this many on their way to Dada. */
function hunt(player: PlayerApi, count: number): number {
  const { horde, dada } = player
  while (horde.list.length < count) horde.spawn(horde.list.length + 1)
  horde.noise(dada!.root.position, 20)
  return calme(Array.from({ length: 150 }, () => frameTime(player)))
}

/** The frames from the worker's delivery to the finished monster. */
async function build(player: PlayerApi, seed: number): Promise<number[]> {
  await player.horde.prepare(seed)
  const frames: number[] = []
  while (!player.horde.ready(seed) && frames.length < 2000) frames.push(frameTime(player))
  return frames
}

export default {
  ou: 'page',
  async mesurer() {
    const page = await ouvrir('ext-essai')
    const player = page.__player
    player.life.setInvincible(true)
    while (!player.state.people?.ready) await new Promise(done => setTimeout(done, 100))
    populate(player)
    const [none, two, eight] = [0, 2, 8].map(count => hunt(player, count))
    const builds = [await build(player, 101), await build(player, 102), await build(player, 103)]
    page.frameElement?.remove()
    // The best of three: whatever else runs on the machine only ever adds.
    const longest = Math.min(...builds.map(frames => Math.max(...frames)))
    return [
      { nom: 'frame with 12 people', valeur: none, unite: 'ms' },
      { nom: 'and 2 monsters', valeur: two, unite: 'ms' },
      { nom: 'and 8 monsters', valeur: eight, unite: 'ms' },
      { nom: '8 monsters beside 2', valeur: eight / two, max: 4 },
      { nom: 'frames to put a monster together', valeur: builds[0].length },
      { nom: 'longest of them', valeur: longest, unite: 'ms' },
      { nom: 'longest beside a usual frame', valeur: longest / eight },
    ]
  },
} satisfies Banc
