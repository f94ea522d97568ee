/*
 * Builds skirts and coat tails on test bodies and measures the resulting mesh. The first group
 * checks the cloth at rest: its opening, width, detail, layering and pattern. The second poses
 * skeleton, body and cloth together with walking clips and counts the leg vertices that come
 * through. Rays against triangles do the measuring in both the layering and the leg tests, and the
 * clips must be loaded before any pose is applied.
 */
import { readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { Matrix4, Vector3 } from 'three'
import { beforeAll, describe, expect, it, vi } from 'vitest'
import { rayTriangle } from '../../shared/space'
import { MeshBuilder } from '../body/mesh-builder'
import { essaiCorps } from '../dev/essai-corps'
import { applyPose } from '../motion/anim'
import { loadMixamo, mixamoInfo } from '../motion/mixamo'
import { BONES, buildSkeleton } from '../rig'
import { createDefaultSpec } from '../spec'
import type { BottomSpec, CoatSpec, DetailName, PaintJob } from '../types'
import { DETAIL_LEVELS } from '../workshop/detail'
import { buildSkirt, openFront } from './skirt'

interface Cloth {
  coat?: Partial<CoatSpec>
  bottom?: Partial<BottomSpec>
  detail?: DetailName
}

/** What hangs from somebody, in a mesh of its own. */
function hang({ coat, bottom, detail = 'normal' }: Cloth) {
  // A garment with a bottom goes on the female default, all others on the male one.
  const spec = createDefaultSpec(bottom ? 'female' : 'male')
  Object.assign(spec.outfit.coat, coat)
  Object.assign(spec.outfit.bottom, bottom)
  const body = essaiCorps(spec)
  const cloth = new MeshBuilder(512)
  const jobs: PaintJob[] = []
  const { regions } = body.atlas
  // Tails win when a body has both. Whichever is chosen is laid out in the skirt's regions, so the
  // tests can look there for either.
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
    // A row has one vertex more than it has columns: the last stands at a full turn and must fall
    // on vertex 0, or the seam gapes.
    expect(closed[2 * DETAIL_LEVELS.normal.extra].distanceTo(closed[0])).toBeLessThan(1e-9)

    const { body, cloth } = hang({ coat: { type: 'long', open: true } })
    // Azimuth 0 points straight ahead from the vertical through the hips. The lining is inset
    // along the same directions, so its vertices do not narrow the gap.
    const azimuths = points(cloth).map(p => Math.abs(Math.atan2(p.x, p.z - body.rig.J.hips.z)))
    expect(Math.min(...azimuths)).toBeCloseTo(0.22, 5)
  })

  it('is wider at the hem the looser it is cut; an unknown cut counts as normal', () => {
    const girth = (fit: string) => {
      const job = hang(skirt(fit)).jobs[0]
      // The fabric job comes first, and its girth is a full turn times the largest reach of the
      // cloth.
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
    // Skirt and coat share one builder, and the skirt must go in first: the coat finds it there
    // and is hung around it. Indices before this mark belong to the skirt, those after it to the
    // coat.
    const first = cloth.idx.length
    buildSkirt(cloth, context, tails!, [], regions.tails, regions.tailsLining)
    const corner = (i: number) => new Vector3().fromArray(cloth.pos, 3 * cloth.idx[i])
    // Distance to the farthest hit among the triangles from `start` to `end`, so that a lining
    // never hides the outer sheet.
    const reach = (from: Vector3, towards: Vector3, start: number, end: number) => {
      let far = 0
      for (let i = start; i < end; i += 3) {
        far = Math.max(far, rayTriangle(from, towards, corner(i), corner(i + 1), corner(i + 2)))
      }
      return far
    }
    const { hips, knee_L, wrist_L, handEnd_L } = body.rig.J
    // 24 directions, 15 degrees apart, at a height halfway between hips and knees.
    for (let k = 0; k < 24; k++) {
      const towards = new Vector3(Math.sin((k * Math.PI) / 12), 0, Math.cos((k * Math.PI) / 12))
      const from = new Vector3(0, (hips.y + knee_L.y) / 2, hips.z)
      const under = reach(from, towards, 0, first)
      expect(reach(from, towards, first, cloth.idx.length)).toBeGreaterThan(under)
    }
    // Halfway down the hand, looking out to the left side.
    const beside = new Vector3(0, (wrist_L.y + handEnd_L.y) / 2, hips.z)
    expect(reach(beside, new Vector3(1, 0, 0), first, cloth.idx.length)).toBeLessThan(wrist_L.x)
  })

  it('weaves its pattern evenly from seam to hem', () => {
    const { cloth, body, jobs } = hang(skirt('normal'))
    const { y, h } = body.atlas.regions.skirt
    const len = jobs[0].kind === 'fabric' ? jobs[0].len : 0
    // The outer sheet was emitted first; the walk ends at the first vertex whose texture row lies
    // past the skirt's region.
    for (let v = 0; cloth.uv[2 * v + 1] * 512 < y + h; v++) {
      // Rows run from the middle of the first texel to that of the last: y + 0.5 gives 0, and y +
      // h - 0.5 gives 1.
      const down = (cloth.uv[2 * v + 1] * 512 - y - 0.5) / (h - 1)
      expect(cloth.pos[1] - cloth.pos[3 * v + 1]).toBeCloseTo(down * len, 5)
    }
  })
})

describe('legs under cloth', () => {
  const CLIPS = ['mx.walk', 'mx.run', 'mx.crouch', 'mx.sneak']
  beforeAll(async () => {
    // Clips are read from disk by the last part of their address, so the loader needs no server.
    vi.stubGlobal('fetch', async (url: string) => {
      return new Response(readFileSync(`app/jeu/anims/mixamo/${basename(url)}`))
    })
    await Promise.all(CLIPS.map(loadMixamo))
    // Vitest runs a function returned from here after the group, which gives back the real fetch.
    return () => void vi.unstubAllGlobals()
  })

  it.each([
    ['a short coat', { coat: { type: 'short', open: true } }],
    ['a coat to the knees', { coat: { type: 'mid', open: false } }],
    ['a narrow coat to the ankles', { coat: { type: 'long', fit: 'tight', open: true } }],
    ['a wide robe', { coat: { type: 'long', fit: 'loose', open: false } }],
    ['a short narrow skirt', { bottom: { type: 'skirt', length: 'short', fit: 'tight' } }],
    ['a long skirt', skirt('normal')],
  ] as [string, Cloth][])('stay inside %s', (_, garment) => {
    const { body, cloth } = hang(garment)
    const { gb, parts, rig, atlas } = body
    // Joints that the rig lacks are put in the head, well away from the legs.
    for (const { joint } of BONES) if (joint) rig.J[joint] ??= parts.head.center(0.6)
    const { bones, byName } = buildSkeleton(rig)
    // Taken at rest, before any pose: these inverses bring a point into the space of its bone.
    const back = bones.map(bone => bone.matrixWorld.clone().invert())
    const hem = Math.min(...points(cloth).map(p => p.y))
    // The first of a vertex's four bones stands for it, here and for its normal below.
    const boneOf = (v: number) => BONES[gb.si[4 * v]].name
    const legs = points(gb).flatMap((p, v) => (/thigh|shin/.test(boneOf(v)) && p.y > hem + 0.02 ? [v] : []))
    const outside = triangles(cloth, v => cloth.uv[2 * v + 1] * 512 < atlas.regions.lining.y)
    const flesh = triangles(gb, v => /hips|spine|thigh|shin/.test(boneOf(v)))
    // With only a handful of vertices the share that comes through would say little.
    expect(legs.length).toBeGreaterThan(40)

    for (const clip of ['walk', ...CLIPS]) {
      for (const share of [0, 0.15, 0.3]) {
        // A clip without a known length counts as 1.1 seconds, so a share of 0.15 is then 0.165
        // seconds.
        applyPose(byName, clip, share * (mixamoInfo(clip)?.dur ?? 1.1))
        // World matrices must be brought up to date after the pose, or the moves would still be
        // those of the previous one.
        bones[0].updateMatrixWorld(true)
        const moves = bones.map((bone, i) => new Matrix4().multiplyMatrices(bone.matrixWorld, back[i]))
        const [worn, skin] = [posed(cloth, moves), posed(gb, moves)]
        // Through: cloth lies just under the skin there, and nothing lies over it.
        const through = legs.filter(v => {
          const out = new Vector3().fromArray(gb.nor, 3 * v).transformDirection(moves[gb.si[4 * v]])
          // Lifted 4 mm off the skin, so that the ray does not hit the triangles around its own
          // vertex.
          const above = skin[v].clone().addScaledVector(out, 0.004)
          // The last condition leaves out skin that other flesh covers, as where a bent thigh
          // meets the belly: nobody sees cloth missing there.
          return (
            meets(worn, outside, skin[v], out.clone().negate(), 0.04) &&
            !meets(worn, outside, skin[v], out, 1) &&
            !meets(skin, flesh, above, out, 1)
          )
        })
        // Of 200 leg vertices two may come through, but three, exactly 0.015, are too many.
        expect(through.length / legs.length, `${clip} at ${share}`).toBeLessThan(0.015)
      }
    }
  })
})

/** Corner numbers of the triangles whose first corner is of a kind. */
function triangles({ idx }: MeshBuilder, wanted: (vertex: number) => boolean): number[][] {
  return Array.from({ length: idx.length / 3 }, (_, i) => [...idx.slice(3 * i, 3 * i + 3)]).filter(([v]) =>
    wanted(v),
  )
}

/**
 * Moves each vertex by all four of its bones and adds up the results by weight. With weights 0.75
 * and 0.25 it lands a quarter of the way from the first bone's result to the second's. The weights
 * must sum to 1, or the mesh shrinks towards the origin.
 */
function posed(mesh: MeshBuilder, moves: Matrix4[]): Vector3[] {
  return points(mesh).map((p, v) => {
    const sum = new Vector3()
    for (let k = 4 * v; k < 4 * v + 4; k++) {
      sum.addScaledVector(p.clone().applyMatrix4(moves[mesh.si[k]]), mesh.sw[k])
    }
    return sum
  })
}

/**
 * True when a triangle lies ahead of the start and nearer than `within`; a distance of zero or
 * less is no hit.
 */
function meets(at: Vector3[], corners: number[][], from: Vector3, towards: Vector3, within: number): boolean {
  return corners.some(([a, b, c]) => {
    const distance = rayTriangle(from, towards, at[a], at[b], at[c])
    return distance > 0 && distance < within
  })
}
