/*
 * Shoots channels through a mannequin and checks the verdicts that follow. One helper builds a
 * body, its damage and its judge; each shot adds a hole to the damage and has everything judged
 * again, so wounds pile up within a test and results depend on the order of shots. What was
 * severed, broken or fatal is carried by the judge from one verdict to the next, which the tests
 * on rising, grafting and tearing rely on.
 */
import { Group, Vector3 } from 'three'
import { expect, it } from 'vitest'
import { BONE_INDEX } from '../../characters/rig'
import { HoleDamage } from '../cutting/holes'
import { makeMannequin } from '../dev/mannequin'
import { CHANNEL_RADIUS } from '../measures'
import type { Hole } from '../types'
import { LimbAssessment } from './limbs'

/** Front to back through a bone's body part, beside its middle. */
function body() {
  const character = makeMannequin({ hat: false })
  const damage = new HoleDamage(character, new Group())
  const judge = new LimbAssessment(character)
  const shoot = (bone: string, x: number, y: number, calibre = 1) => {
    const b = BONE_INDEX[bone]!
    const r = CHANNEL_RADIUS * calibre
    const hole: Hole = { A: new Vector3(x, y, 0.11), B: new Vector3(x, y, -0.11), r, b1: b, b2: b }
    damage.add(hole)
    return judge.evaluate(damage)
  }
  return { character, damage, judge, shoot }
}

it('adds up what a body bears', () => {
  const { judge, shoot } = body()
  shoot('spine', 0, 1.4)
  shoot('spine', 0, 1.1)
  // Past the limb's flesh: neither bone nor section suffers.
  shoot('thigh.L', 0.25, 0.7)
  const { dead, trauma } = shoot('thigh.R', -0.25, 0.7)
  // 1/4 for the chest, 1/6 for the belly and 2/12 for the limbs: 3/12 + 2/12 + 2/12 = 7/12, or 58
  // %. The limbs' two points stay out of the line, which names them from three on.
  expect(trauma.total).toBeCloseTo(7 / 12, 9)
  expect(trauma.worst).toBe('thorax')
  expect(dead).toBe(false)
  expect(judge.lines()[0]).toBe('Gravité 58 % : thorax 1/4, ventre 1/6')
})

it('dies of two channels in the neck', () => {
  const { judge, shoot } = body()
  // Beside the neck, so that neither its section nor the brain says it first.
  shoot('head', 0.09, 1.51)
  // Two points on the neck's capacity of two make a full share, so the region itself is the cause.
  const { dead, death } = shoot('head', -0.09, 1.51)
  expect([dead, death]).toEqual([true, { cause: 'cou' }])
  expect(judge.lines()[0]).toBe('Mort (cou détruit)')
})

it('knows the brain from the face', () => {
  expect(body().shoot('head', 0.06, 1.56).death).toBeNull()
  expect(body().shoot('head', 0, 1.68).death?.cause).toBe('tête')
})

it('tells a broken leg from a severed one, and remembers both', () => {
  const { damage, judge, shoot } = body()
  const broken = shoot('thigh.L', 0.096, 0.7).limbs['leg.L']
  expect(broken).toMatchObject({ state: 'limp', from: 'thigh.L', disabled: true, sever: null })
  expect(broken.text).toBe('Jambe gauche : inutilisable (os cassé)')

  const severed = shoot('shin.L', 0.1, 0.3, 3)
  expect(severed.limbs['leg.L']).toMatchObject({ state: 'severed', fresh: true, severedLeg: true })
  expect(severed.limbs['leg.L'].text).toBe('Jambe gauche : arrachée (à terre)')
  expect(severed.down).toBe(true)
  // Nothing beyond the cut is news; what is nearer to the trunk is.
  expect(shoot('foot.L', 0.104, 0.05, 3).limbs['leg.L'].fresh).toBe(false)
  // The limbs now bear 1 + 3 + 3 + 4 = 11 of their 12 points, so the body still lives.
  expect(shoot('thigh.L', 0.096, 0.7, 4).limbs['leg.L']).toMatchObject({
    fresh: true,
    sever: { bone: 'thigh.L' },
  })

  judge.rise(damage)
  expect(judge.last).toMatchObject({ dead: false, down: false })
  expect(judge.last!.limbs['leg.L'].text).toBe('Jambe gauche : amputée')
  judge.graft('leg.L', { text: 'greffée', limp: false })
  expect(judge.evaluate(damage).limbs['leg.L']).toMatchObject({
    disabled: false,
    text: 'Jambe gauche : greffée',
  })
})

it('lets a body rise with its limp limbs whole, and die once', () => {
  const { damage, judge, shoot } = body()
  expect(shoot('upperarm.R', -0.24, 1.28).limbs['arm.R'].state).toBe('limp')
  judge.bleedOut()
  // Comes too late: the first cause of death stands.
  judge.bleedOut('cœur')
  expect(judge.lines()[0]).toBe('Mort (hémorragie)')
  judge.rise(damage)
  expect(judge.last).toMatchObject({ dead: false, trauma: { total: 0 } })
  expect(judge.last!.limbs['arm.R'].text).toBe('Bras droit : tient')
  // Tearing writes the cut straight into the judge's memory, so the next verdict finds nothing
  // fresh.
  judge.tear('neck', 'head', 0)
  expect(judge.evaluate(damage)).toMatchObject({ death: { cause: 'décapité' }, neck: { fresh: false } })
})
