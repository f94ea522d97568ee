/*
 * Follows a door from its description to the end of its transition. The first tests check plain
 * data: the description made from a map item, the hand-off between pages, and the samples of the
 * sound. The later ones draw real frames and read pixels back, then play the transition in real
 * time with and without a worker. Most expected numbers come from DOOR_TIMELINE and the sample
 * rate, so a change there must be carried over here.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { canvas2d, createCanvas } from '../../shared/canvas'
import { newItem, newMap } from '../../world/map-model'
import type { MapItem } from '../../world/types'
import { describeDoor, storeDoorHandOff, takeDoorHandOff } from './description'
import { startDoorTransition } from './porte-anim'
import { angleDuVantail, scenePorte } from './porte-scene'
import { synthDoorSound } from './porte-son'

// Tests here replace Date.now, setTimeout and Worker, and the last one reads `__porte`; none of
// that may reach the next test.
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  globalThis.__porte = undefined
})

/**
 * The start of the map's id decides between inside and outside. Without `maison` the door belongs
 * to no building.
 */
function porte(item: Partial<MapItem> = {}, maison?: string, carte = 'ext-essai') {
  const building = maison ? newItem('building', { id: 'bui-1', kind: maison }) : null
  const map = newMap(carte.startsWith('int') ? 'interieur' : 'exterieur', { id: carte })
  return describeDoor(
    { item: newItem('door', item), building, name: '', to: 'ailleurs', x: 0, z: 0, out: [0, 1] },
    map,
  )
}

it.each([
  [{ name: 'Manor Front Door' }, 'manoir', 'ext-a', { sorte: 'manoir', largeur: 2.4, mur: 'pierre' }],
  [
    { name: 'Porte de la serre' },
    undefined,
    'int-ashford-manor',
    { sorte: 'service', mur: 'papier', murC: '#4a2422' },
  ],
  [
    { name: 'Porte de la Cave' },
    undefined,
    'int-ashford-manor',
    { sorte: 'cave', mur: 'pierre', dedans: true },
  ],
  [{ kind: 'double porte' }, undefined, 'ext-a', { sorte: 'double', allumee: true, largeur: 2 }],
  [{ kind: 'grille', width: 5 }, undefined, 'ext-a', { sorte: 'grille', largeur: 5 }],
  [{ width: 2 }, 'maison', 'ext-a', { sorte: 'bois', largeur: 1.3, mur: 'clin' }],
  [{}, 'grange', 'ext-a', { sorte: 'planches', mur: 'planches' }],
])('the door %j of a %s on %s', (item, maison, carte, attendu) => {
  expect(porte(item, maison, carte)).toMatchObject(attendu)
})

it('hands a door to the next page once, and only within twenty seconds', () => {
  const apres = (ms: number) => {
    vi.spyOn(Date, 'now').mockReturnValue(0)
    storeDoorHandOff(porte())
    vi.spyOn(Date, 'now').mockReturnValue(ms)
    return [takeDoorHandOff()?.sorte, takeDoorHandOff()]
  }
  // The limit itself is already too late. The second take gives null even in time, which shows
  // that the first one used the door up.
  expect([apres(19_900), apres(20_000)]).toEqual([
    ['bois', null],
    [undefined, null],
  ])
})

it.each(['bois', 'grille', 'tente'])(
  'a door of %s is silent until its latch, never clips, and always sounds the same',
  sorte => {
    const son = synthDoorSound(sorte, true)
    expect(son).toHaveLength(97_021)
    // The latch at 0.42 s × 22050 samples a second.
    expect(son.findIndex(x => x !== 0)).toBe(9261)
    expect(son.every(x => Math.abs(x) <= 0.9)).toBe(true)
    // From second 1 to 1.5, in the middle of the swing, where the creak or rustle must be heard.
    expect(son.subarray(22_050, 33_075).some(x => Math.abs(x) > 0.2)).toBe(true)
    expect(synthDoorSound(sorte, true).every((x, i) => x === son[i])).toBe(true)
  },
)

it('jolts at the latch, swings, is black before and after, and then clears away', () => {
  // Within the jolt, halfway through the swing (1.75 × 0.5 to the power 1.15), and fully open.
  expect([0.45, 1.325, 2.15].map(t => angleDuVantail(t, 1.75).toFixed(3))).toEqual([
    '0.012',
    '0.789',
    '1.750',
  ])
  const toile = createCanvas(96, 54)
  const scene = scenePorte(toile, porte(), { w: 96, h: 54 })
  // The frame must be copied right after it is drawn: without `garder` the canvas needn't keep it
  // for later.
  const milieu = (t: number) => {
    const { ctx } = canvas2d(96, 54)
    scene.rendre(t)
    ctx.drawImage(toile, 0, 0)
    return ctx.getImageData(46, 30, 4, 4).data
  }
  // Adds up red, green and blue and leaves out alpha, which is 255 even in a black frame.
  const clarte = (t: number) => milieu(t).reduce((somme, x, i) => somme + (i % 4 < 3 ? x : 0), 0)
  // In the middle of the picture: the shut leaf, then the dark behind it.
  expect([0, 0.4, 2.2, 3.4].map(t => clarte(t) > 0)).toEqual([false, true, false, false])
  // Alpha alone: opaque until 3.6 s, half gone at 3.75 s, nothing left after 3.9 s.
  expect([0, 2.2, 3.55, 3.75, 4.4].map(t => milieu(t)[3])).toEqual([255, 255, 255, 128, 0])
  scene.liberer()
})

it.each(['worker', 'principal'])('plays to its end on the %s thread', async fil => {
  // The time that a start may take is the machine's affair.
  const minuter = setTimeout
  // Only the timer of exactly 6000 ms is stretched; the others keep their time.
  vi.stubGlobal('setTimeout', (action: () => void, ms: number) => minuter(action, ms === 6000 ? 50_000 : ms))
  if (fil === 'principal') vi.stubGlobal('Worker', undefined)
  const couche = document.createElement('div')
  const transition = startDoorTransition(couche, porte())
  expect(await transition.fin).toBe(true)
  expect(__porte?.fil).toBe(fil)
  // A little under the full 3.5 seconds, yet enough to catch a transition that ends early.
  expect(performance.timeOrigin + performance.now() - __porte!.debut).toBeGreaterThan(3400)
  transition.liberer()
  expect(couche.children).toHaveLength(0)
})
