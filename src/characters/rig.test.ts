/*
 * Checks where joints land for given proportions, and that bones built on them rest in the same
 * places. One helper turns a few body settings into a rig on a shared template; the expectations
 * then measure that rig against the template, against its own mirrored side or against plain
 * numbers. The last test passes a rig on to the skeleton builder, after filling in the joints that
 * computeRig does not place.
 */
import { Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { bodyTemplate } from './body/template'
import { BONE_INDEX, BONES, buildSkeleton, computeRig } from './rig'
import { createDefaultSpec } from './spec'
import type { BodySpec } from './types'

const man = bodyTemplate(0)
/**
 * With all proportions at 1 the template is only scaled, so a test sees just the effect of what it
 * passes in `body`, which is spread last and wins.
 */
const rigOf = (body: Partial<BodySpec> = {}, sole = 0) => {
  const sheet = createDefaultSpec('male')
  const plain = { headSize: 1, neckLength: 1, torsoLength: 1, armLength: 1, legLength: 1 }
  sheet.body = { ...sheet.body, ...plain, shoulderWidth: 1, hipWidth: 1, height: 180, ...body }
  return computeRig(sheet, man, sole)
}

describe('computeRig', () => {
  it('scales the template to the height and stands it on its soles', () => {
    const rig = rigOf()
    expect(rig.k).toBeCloseTo(1.8, 9)
    expect(rig.J.headTop.y).toBeCloseTo(1.8, 9)
    for (const name of ['elbow', 'knee', 'heelMid'] as const) {
      const template = new Vector3(...Array.from(man.joints[name]))
      expect(rig.J[`${name}_L`].distanceTo(template.multiplyScalar(1.8))).toBeLessThan(1e-9)
    }
    const shod = rigOf({}, 0.025)
    // The sole is added after scaling: it lifts all joints by the same 25 mm and leaves `k` alone.
    for (const name of Object.keys(rig.J)) expect(shod.J[name].y - rig.J[name].y).toBeCloseTo(0.025, 9)
  })

  it('carries the legs outward with wide hips, and mirrors the right side', () => {
    const rig = rigOf({ hipWidth: 1.2 })
    const wider = 0.2 * man.joints.hip[0] * rig.k
    const moved = (joint: 'hip' | 'knee' | 'ankle') => rig.J[`${joint}_L`].x - man.joints[joint][0] * rig.k
    expect([moved('hip'), moved('knee'), moved('ankle')]).toEqual([
      expect.closeTo(wider, 9),
      expect.closeTo(0.6 * wider, 9),
      expect.closeTo(0.35 * wider, 9),
    ])
    for (const name of Object.keys(rig.J).filter(n => n.endsWith('_L'))) {
      const right = rig.J[name.replace(/L$/, 'R')]
      expect(right.toArray()).toEqual([-rig.J[name].x, rig.J[name].y, rig.J[name].z])
    }
  })

  it('stretches only the lowest part of the head axis with the neck', () => {
    const { head, J } = rigOf({ neckLength: 1.5 })
    expect(head.map(0.06)).toBeCloseTo(0.09, 9)
    // Above the split the map only shifts, here by 0.12 * 0.5 = 0.06, so distances there are
    // unchanged.
    expect(head.map(0.5) - head.map(0.3)).toBeCloseTo(0.2, 9)
    for (const f of [0, 0.05, 0.12, 0.4, 1]) expect(head.unmap(head.map(f))).toBeCloseTo(f, 9)
    expect(J.headTop.y - J.neck.y).toBeCloseTo(head.len * head.map(1), 9)
    expect(J.headTop.y).toBeCloseTo(1.8, 9)
  })
})

it('builds the bones in their fixed order, each on its joint', () => {
  const rig = rigOf()
  // buildSkeleton reads a position for each joint named in BONES, and computeRig gives none for
  // fingers, breasts, hair or locks. Any point will do here.
  for (const { joint } of BONES) if (joint) rig.J[joint] ??= new Vector3(0.1, 1.3, 0.1)
  const { bones, byName, skeleton } = buildSkeleton(rig)
  expect(bones).toHaveLength(24)
  BONES.forEach(({ name, joint }, i) => {
    expect(BONE_INDEX[name]).toBe(i)
    expect(skeleton.bones[i]).toBe(byName[name])
    const at = new Vector3().setFromMatrixPosition(byName[name].matrixWorld)
    expect(at.distanceTo(joint ? rig.J[joint] : new Vector3())).toBeLessThan(1e-9)
  })
})
