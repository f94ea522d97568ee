/*
 * Runs the crowd without a renderer, on bare bones and fixed steps, and checks what it does over
 * time. One helper spawns a seeded crowd, and another steps it for some seconds and calls back
 * after each frame, so that a test can gather what it sees. A seed fixes the random draws, so a
 * change in their order can shift the counts and states expected here.
 */
import { Bone, Group, Mesh, Scene } from 'three'
import { expect, test, vi } from 'vitest'
import { BONES } from '../../../characters/rig'
import type { CharacterSpec } from '../../../characters/types'
import { Crowd } from './foule'
import { CENTRE, distance, sortirDesBoites } from './lieu'
import { groupSizes } from './placement'
import type { CrowdEvent } from './types'

// The rules need bones, not bodies.
vi.mock('../../../characters', () => ({
  // Bones carry their names because a test reads back the name of the one that the phone hangs on.
  buildCharacter: (spec: CharacterSpec) => ({
    spec,
    root: new Group(),
    mesh: new Mesh(),
    bones: Object.fromEntries(BONES.map(({ name }) => [name, Object.assign(new Bone(), { name })])),
    stats: { triangles: 0 },
    dispose() {},
  }),
}))

const PAS = 1 / 30

function foule(compte: number, graine: number): Crowd {
  const f = new Crowd(new Scene())
  f.spawn(compte, graine)
  return f
}

function attendre(f: Crowd, secondes: number, chaque = () => {}): void {
  for (let t = 0; t < secondes; t += PAS) {
    f.update(PAS)
    chaque()
  }
}

test.each([
  [1, []],
  [3, [3]],
  [5, [3, 2]],
  [6, [4, 2]],
  [7, [4, 3]],
])('%i who stand make groups of %j', (debout, tailles) => expect(groupSizes(debout)).toEqual(tailles))

test('a seed gives one crowd: six stand in two groups, somebody texts, five wait', () => {
  const etat = (f: Crowd) => f.agents.map(({ x, z, gait, c }) => [x, z, gait, c.spec.name])
  const f = foule(20, 7)
  expect(etat(f)).toEqual(etat(foule(20, 7)))
  expect(etat(f)).not.toEqual(etat(foule(20, 8)))
  // Thirty percent of twenty is six, which splits into four and two.
  expect(f.groups.map(g => g.members.length)).toEqual([4, 2])
  expect(f.agents.some(a => a.gait === 'walk_text' && a.phone?.parent?.name === 'hand.R')).toBe(true)
  expect(f.spares).toHaveLength(5)
  f.clear()
  expect(f.group.children).toEqual([])
})

test('for two minutes people cross, talk and wave, and nobody walks through anything', () => {
  const f = foule(20, 3)
  const vus = new Set<CrowdEvent>()
  let [duCentre, dansUneBoite, texteursQuiSaluent] = [Infinity, 0, 0]
  attendre(f, 120, () => {
    // update trims the list now and then, so events are gathered in each frame. The set keeps an
    // event that stays in the list from counting twice.
    for (const e of f.events) vus.add(e)
    for (const a of f.agents) {
      const p = { x: a.x, z: a.z }
      // Pushes a copy out of the boxes; how far it moves is how deep he stood inside. The margin
      // is a centimetre under the 0.27 m that deplacer keeps.
      sortirDesBoites(f.boxes, p, 0.26)
      dansUneBoite = Math.max(dansUneBoite, distance(p, a))
      duCentre = Math.min(duCentre, distance(CENTRE, a))
      if (a.waveT >= 0 && a.gait === 'walk_text') texteursQuiSaluent++
    }
  })
  const compte = (ev: string) => [...vus].filter(e => e.ev === ev).length
  // deplacer keeps 0.27 + 0.32 = 0.59 m from the centre.
  expect(duCentre).toBeGreaterThan(0.589)
  expect([dansUneBoite, texteursQuiSaluent]).toEqual([0, 0])
  // Fourteen walkers, some ten metres each way.
  expect(compte('respawn')).toBeGreaterThan(80)
  expect(compte('talk')).toBeGreaterThan(30)
  // After 25 quiet seconds somebody waves, which makes about four in 120 even without chance
  // meetings.
  expect(compte('wave')).toBeGreaterThanOrEqual(4)
})

test('who is shoved off his place in a group stumbles, walks back and faces the others', () => {
  const f = foule(7, 2)
  const victime = f.groups[0].members[0]
  const presse = f.agents.at(-1)!
  // Only the group and one other stay, so nobody else can interfere.
  f.agents = [...f.groups[0].members, presse]
  const [sin, cos] = [Math.sin(victime.heading), Math.cos(victime.heading)]
  Object.assign(presse, { x: victime.x - 0.55 * sin, z: victime.z - 0.55 * cos, vx: 3 * sin, vz: 3 * cos })
  f.update(PAS)
  expect(f.events).toContainEqual(expect.objectContaining({ ev: 'shove', who: victime.i, walking: false }))
  f.agents.pop()
  // Sideways from his heading, and well over the 0.12 m at which rester sends him back.
  victime.x += 0.4 * cos
  victime.z -= 0.4 * sin
  const etats = new Set<string>()
  attendre(f, 8, () => etats.add(victime.state))
  // A set keeps the order of first entry, so this checks the sequence too.
  expect([...etats]).toEqual(['shoved', 'idle', 'walk'])
  expect(victime.state).toBe('idle')
  expect(distance(victime, victime.spot!)).toBeLessThan(0.061)
  expect(Math.cos(victime.heading - victime.spot!.h)).toBeGreaterThan(0.7)
})
