/*
 * Builds skirts and coat tails on a test body and checks the mesh by geometry: gaps, girth, vertex
 * count and what covers what. Most cases dress a default character through one helper, which keeps
 * the hanging cloth in a builder apart from the body. Rays against the cloth's triangles then tell
 * which layer lies outside, and whether legs stay covered. For the walking test the skeleton is
 * posed and the cloth skinned by hand, since the builder holds rest positions only.
 */
import { Matrix4, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { applyPose } from './anim'
import { DETAIL_LEVELS } from './detail'
import { essaiCorps } from './essai-corps'
import { rayTriangle } from './hat-kit'
import { MeshBuilder } from './mesh-builder'
import { BONES, buildSkeleton } from './rig'
import { buildSkirt, openFront } from './skirt'
import { createDefaultSpec } from './spec'
import type { BottomSpec, CoatSpec, DetailName, PaintJob } from './types'

interface Cloth {
  coat?: Partial<CoatSpec>
  bottom?: Partial<BottomSpec>
  detail?: DetailName
}

/** What hangs from somebody, in a mesh of its own. */
function hang({ coat, bottom, detail = 'normal' }: Cloth) {
  // Asking for a bottom picks the female default sheet, anything else the male one.
  const spec = createDefaultSpec(bottom ? 'female' : 'male')
  Object.assign(spec.outfit.coat, coat)
  Object.assign(spec.outfit.bottom, bottom)
  const body = essaiCorps(spec)
  const cloth = new MeshBuilder(512)
  const jobs: PaintJob[] = []
  const { regions } = body.atlas
  const extra = (body.garments.extras.tails ?? body.garments.extras.skirt)!
  const context = { ...body, detail: DETAIL_LEVELS[detail], glass: cloth }
  buildSkirt(cloth, context, extra, jobs, regions.skirt, regions.lining)
  return { body, cloth, jobs }
}

const points = ({ pos, count }: MeshBuilder) =>
  Array.from({ length: count }, (_, i) => new Vector3().fromArray(pos, 3 * i))
const skirt = (fit: string) => ({ bottom: { type: 'skirt', length: 'long', fit } as BottomSpec })

describe('cloth that hangs free', () => {
  it('closes a skirt, and leaves a coat open in front', () => {
    const closed = points(hang(skirt('normal')).cloth)
    // A row runs from azimuth 0 through a full turn, so its last point falls on its first. Index
    // 12 counts on twelve columns at normal detail.
    expect(closed[12].distanceTo(closed[0])).toBeLessThan(1e-9)

    const { body, cloth } = hang({ coat: { type: 'long', open: true } })
    // Measured round the vertical axis through the hips, as buildSkirt lays its columns. `abs`
    // folds the two front edges together, and the smallest angle is half the opening.
    const azimuths = points(cloth).map(p => Math.abs(Math.atan2(p.x, p.z - body.rig.J.hips.z)))
    expect(Math.min(...azimuths)).toBeCloseTo(0.22, 5)
  })

  it('is wider at the hem the looser it is cut; an unknown cut counts as normal', () => {
    const girth = (fit: string) => {
      // The first job is the outer fabric, whose `circ` is a full turn times the widest reach of
      // any row.
      const job = hang(skirt(fit)).jobs[0]
      return job.kind === 'fabric' ? job.circ : 0
    }
    const [tight, normal, loose] = ['tight', 'normal', 'loose'].map(girth)
    expect(tight).toBeLessThan(normal)
    expect(normal).toBeLessThan(loose)
    expect(girth('baggy')).toBe(normal)
  })

  it('is coarser in a crowd', () => {
    const { cloth } = hang(skirt('normal'))
    expect(hang({ ...skirt('normal'), detail: 'ps1' }).cloth.count).toBeLessThan(cloth.count / 2)
  })

  it('shows under an open coat what is worn there', () => {
    const under = (open: boolean) => {
      const { parts, garments } = hang({ coat: { type: 'long', open } }).body
      // openFront paints the layer under the outermost one back in, and skips bands whose
      // outermost cloth is not open.
      return openFront(parts.pelvis, garments.mats).some(job => job.kind === 'fabric' && job.mat === 'bottom')
    }
    expect(under(true)).toBe(true)
    expect(under(false)).toBe(false)
  })

  it('hangs a coat outside the skirt, and inside the hands', () => {
    const spec = createDefaultSpec('female')
    Object.assign(spec.outfit.coat, { type: 'mid', open: false })
    Object.assign(spec.outfit.bottom, { type: 'skirt', length: 'bermuda' })
    const body = essaiCorps(spec)
    const { regions } = body.atlas
    const { skirt, tails } = body.garments.extras
    const cloth = new MeshBuilder(512)
    const context = { ...body, detail: DETAIL_LEVELS.normal, glass: cloth }
    buildSkirt(cloth, context, skirt!, [], regions.skirt, regions.lining)
    // The skirt has to be built first: buildSkirt looks in the same builder for cloth that hangs
    // there already and keeps the tails outside it. Indices before this mark are the skirt's, the
    // rest the coat's.
    const first = cloth.idx.length
    buildSkirt(cloth, context, tails!, [], regions.tails, regions.tailsLining)
    const corner = (i: number) => new Vector3().fromArray(cloth.pos, 3 * cloth.idx[i])
    const reach = (from: Vector3, towards: Vector3, start: number, end: number) => {
      let far = 0
      for (let i = start; i < end; i += 3) {
        far = Math.max(far, rayTriangle(from, towards, corner(i), corner(i + 1), corner(i + 2)))
      }
      return far
    }
    const { hips, knee_L, wrist_L, handEnd_L } = body.rig.J
    // Every 15 degrees round the body, half-way between hips and knees.
    for (let k = 0; k < 24; k++) {
      const towards = new Vector3(Math.sin((k * Math.PI) / 12), 0, Math.cos((k * Math.PI) / 12))
      const from = new Vector3(0, (hips.y + knee_L.y) / 2, hips.z)
      const under = reach(from, towards, 0, first)
      expect(reach(from, towards, first, cloth.idx.length)).toBeGreaterThan(under)
    }
    // At the height of the hand, the coat must end nearer the body than the wrist joint.
    const beside = new Vector3(0, (wrist_L.y + handEnd_L.y) / 2, hips.z)
    expect(reach(beside, new Vector3(1, 0, 0), first, cloth.idx.length)).toBeLessThan(wrist_L.x)
  })

  it.each([
    ['a narrow coat to the ankles', { coat: { type: 'long', fit: 'tight', open: true } }],
    ['a coat to the knees', { coat: { type: 'mid', open: false } }],
    ['a long skirt', skirt('normal')],
  ] as [string, Cloth][])('keeps walking legs inside %s', (_, garment) => {
    const { body, cloth } = hang(garment)
    const { gb, parts, rig } = body
    for (const { joint } of BONES) if (joint) rig.J[joint] ??= parts.head.center(0.6)
    const { bones, byName } = buildSkeleton(rig)
    // Inverse rest matrices, taken before any pose is applied; later they would cancel the pose.
    const back = bones.map(bone => bone.matrixWorld.clone().invert())
    const hem = Math.min(...points(cloth).map(p => p.y))

    let seen = 0
    let bare = 0
    for (const t of [0.1, 0.275, 0.8]) {
      applyPose(byName, 'walk', t)
      bones[0].updateMatrixWorld(true)
      // Takes a point from its rest position to where the posed bone carries it.
      const moves = bones.map((bone, i) => new Matrix4().multiplyMatrices(bone.matrixWorld, back[i]))
      const posed = points(cloth).map((p, i) => {
        const sum = new Vector3()
        // Each vertex has four bone indices and four weights; the posed point is the weighted sum
        // of where those bones would take it.
        for (let k = 4 * i; k < 4 * i + 4; k++) {
          sum.addScaledVector(p.clone().applyMatrix4(moves[cloth.si[k]]), cloth.sw[k])
        }
        return sum
      })
      const covered = (p: Vector3, towards: Vector3) => {
        for (let i = 0; i < cloth.idx.length; i += 3) {
          const [a, b, c] = cloth.idx.slice(i, i + 3).map(k => posed[k])
          if (rayTriangle(p, towards, a, b, c) > 0) return true
        }
        return false
      }
      points(gb).forEach((p, i) => {
        // Skin is moved by its first listed bone alone, without blending. Points near the hem and
        // close under the hip joint are left out below.
        const bone = gb.si[4 * i]
        if (!/thigh|shin/.test(BONES[bone].name) || p.y < hem + 0.04 || p.y > rig.J.hip_L.y - 0.06) return
        const normal = new Vector3().fromArray(gb.nor, 3 * i)
        const outward = new Vector3(p.x, 0, p.z - rig.J.hips.z).normalize()
        // The inside of a leg, and what shows between the edges of a coat.
        if (normal.dot(outward) < 0.4 || Math.abs(Math.atan2(p.x, p.z)) < 0.45) return
        seen++
        // The filters above need the rest position, so `p` and `normal` are moved into the pose
        // only here, in place. A ray from the skin along its normal must then meet cloth.
        if (!covered(p.applyMatrix4(moves[bone]), normal.transformDirection(moves[bone]))) bare++
      })
    }
    // Without enough points tested, the share below would prove nothing. Up to 5 percent may be
    // bare, over the three moments of the walk together.
    expect(seen).toBeGreaterThan(100)
    expect(bare / seen).toBeLessThan(0.05)
  })
})
