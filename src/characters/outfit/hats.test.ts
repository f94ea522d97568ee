/*
 * Checks hats, the hazmat helmet and their geometry helpers by building real meshes and measuring
 * them, not by comparing stored output. A helper builds a body for a given hat type and notes the
 * vertex count; the builder under test then appends to the same mesh, so later vertices are the
 * hat's. Coverage is measured by shooting rays from a point inside the head and comparing where
 * they leave the hat with where the head's surface lies. The pure functions for hat lines,
 * rectangles, angles and shells are checked on small worked numbers.
 */
import { type BufferGeometry, type Material, MeshLambertMaterial, SkinnedMesh, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { rayTriangle } from '../../shared/space'
import { PART_COLORS } from '../atlas'
import { MeshBuilder } from '../body/mesh-builder'
import { essaiCorps } from '../dev/essai-corps'
import { BONE_INDEX, BONES, buildSkeleton } from '../rig'
import { createDefaultSpec } from '../spec'
import type { BuildContext, CharacterSpec, HatType, PaintJob } from '../types'
import { angleLookup, emitFacet, inflateShell, type Obstacle, splitRect } from './hat-kit'
import { flattenUnderHat, hatLine, headColumn, tailAnchor } from './hat-line'
import { buildHat } from './hats'
import { buildHazmatHelmet, visorMesh } from './helmet'

/**
 * The spec must be complete before the body is built from it, so `change` runs first; a test that
 * alters the spec afterwards would get a body made for the old one.
 */
function porter(type: HatType, change?: (spec: CharacterSpec) => void) {
  const spec = createDefaultSpec('male')
  spec.outfit.hat.type = type
  change?.(spec)
  const corps = essaiCorps(spec)
  const { gb, rig, detail, atlas, parts } = corps
  const glass = new MeshBuilder(atlas.size)
  const context: BuildContext = { spec, rig, detail, atlas, parts, glass }
  const extras: PaintJob[] = []
  // `first` is read before any hat exists. A test that adds vertices of its own before building
  // the hat has to take the count again.
  return { ...corps, context, glass, extras, first: gb.count }
}

/**
 * `from` counts vertices, while `pos` holds three numbers for each, hence the factor 3.
 */
function positions(builder: MeshBuilder, from: number): Vector3[] {
  return Array.from({ length: builder.count - from }, (_, i) =>
    new Vector3().fromArray(builder.pos, 3 * (from + i)),
  )
}

/** How far out the last triangle lies, seen from a point in a direction. */
function coque(builder: MeshBuilder, from: number, centre: Vector3, towards: Vector3): number {
  // A hair's breadth beside the edge that both halves of a face share.
  const dir = towards
    .clone()
    .add(new Vector3(1e-4, 1e-4, 0))
    .normalize()
  const at = (i: number) => new Vector3().fromArray(builder.pos, 3 * i)
  let far = 0
  for (let i = 0; i < builder.idx.length; i += 3) {
    const [a, b, c] = builder.idx.slice(i, i + 3)
    // A triangle is judged by its first corner alone, which is enough as long as none joins old
    // vertices to new ones.
    if (a >= from) far = Math.max(far, rayTriangle(centre, dir, at(a), at(b), at(c)))
  }
  // Stays 0 when the ray meets nothing, so a hole in a hat fails the "greater than" checks below
  // just as a hat that sits too deep does.
  return far
}

describe('the line of a hat', () => {
  it('falls from the forehead to the nape, the same on both sides', () => {
    expect(hatLine('tuque', 0)).toBeCloseTo(0.595)
    expect(hatLine('tuque', Math.PI / 2)).toBeCloseTo(0.47)
    expect(hatLine('tuque', Math.PI)).toBeCloseTo(0.38)
    // One turn more and the opposite sign give the same backness, 0.7 / π or about 0.22.
    expect(hatLine('cap', -0.7)).toBeCloseTo(hatLine('cap', 0.7 + 2 * Math.PI)!)
    expect(hatLine('none', 0)).toBeNull()
    expect(hatLine('hazmat', 0)).toBeNull()
    // The table is a Map, so a name that every plain object inherits finds nothing in it.
    expect(hatLine('constructor' as HatType, 0)).toBeNull()
  })

  it('flattens the hair above it and moves what is tied', () => {
    const spec = createDefaultSpec('female')
    expect(flattenUnderHat(spec, 0.07, 0.8, 0)).toBe(0.07)
    expect(tailAnchor(spec, 'bun')).toBeNull()
    spec.outfit.hat.type = 'cap'
    // The cap's front line is 0.635, so flattening is complete from 0.605 upwards and absent below
    // 0.515. At 0.61 only the 12 mm remain; at 0.5 the limit is 0.312, which leaves 0.07 as it
    // was.
    expect(flattenUnderHat(spec, 0.07, 0.61, 0)).toBeCloseTo(0.012)
    expect(flattenUnderHat(spec, 0.07, 0.5, 0)).toBe(0.07)
    expect(tailAnchor(spec, 'ponytail')).toBe(0.6)
    spec.outfit.hat.visor = 'back'
    expect([tailAnchor(spec, 'ponytail'), tailAnchor(spec, 'bun')]).toEqual([0.36, 0.26])
  })

  it('is found again on the head that a column measured', () => {
    const { head } = essaiCorps().parts
    const c = head.center(0.6)
    for (const azimuth of [0, 1, Math.PI, -2]) {
      const column = headColumn(head, c, azimuth)
      const phi = column.phiOfT(0.56)
      const p = column.dir(phi).multiplyScalar(column.distAt(phi)).add(c)
      // The column interpolates between samples 0.02 of head height apart, so the point found may
      // miss the true surface slightly; 3 mm is allowed.
      expect(p.distanceTo(head.point(0.56, azimuth, { clothed: false }))).toBeLessThan(0.003)
      // Heights are stored from the crown down. One above the crown is held at the first sample,
      // whose angle is 0.
      expect(column.phiOfT(2)).toBe(0)
    }
  })
})

describe('the kit', () => {
  it('cuts rectangles on whole pixels', () => {
    // The fractions are left, top, right and bottom: 0.75 of 48 moves x by 36, and a quarter of
    // the width leaves 12.
    const { a } = splitRect({ x: 320, y: 192, w: 48, h: 48 }, { a: [0.75, 0, 1, 0.5] })
    expect(a).toEqual({ x: 356, y: 192, w: 12, h: 24 })
  })

  it('finds the stretch of a table that an angle lies in', () => {
    expect(angleLookup([0, 2, 4], 3)).toEqual({ i: 1, f: 0.5 })
    // Just below 0 lies in the stretch that runs from the last entry round to the first, hence
    // index 2.
    expect(angleLookup([0, 2, 4], -0.0001).i).toBe(2)
  })

  it('meets a triangle from either side, and never along its plane', () => {
    const [a, b, c] = [new Vector3(-1, -1, 2), new Vector3(1, -1, 2), new Vector3(0, 1, 2)]
    const origin = new Vector3()
    expect(rayTriangle(origin, new Vector3(0, 0, 1), a, b, c)).toBeCloseTo(2)
    expect(rayTriangle(origin, new Vector3(0, 0, 1), c, b, a)).toBeCloseTo(2)
    expect(rayTriangle(origin, new Vector3(1, 0, 0), a, b, c)).toBe(0)
    // A triangle behind the origin counts as a miss, 0, not as a negative distance.
    expect(rayTriangle(origin, new Vector3(0, 0, -1), a, b, c)).toBe(0)
  })

  it('turns a facet to the side that it is to face', () => {
    const builder = new MeshBuilder(64)
    const corners = [new Vector3(), new Vector3(1, 0, 0), new Vector3(1, 0, 1), new Vector3(0, 0, 1)]
    for (const y of [1, -1]) {
      emitFacet(
        builder,
        corners,
        [
          [0, 0],
          [0, 0],
          [0, 0],
          [0, 0],
        ],
        new Vector3(0.3, y, 0),
      )
    }
    // Each facet adds four vertices, so index 13 is the y of the second facet's first normal. The
    // sideways 0.3 leaves no trace in it: the normal is the facet's own.
    expect([builder.nor[1], builder.nor[13]]).toEqual([1, -1])
  })

  it('blows a shell up over what sticks out, the same on both sides', () => {
    const ring = (y: number) =>
      Array.from({ length: 8 }, (_, i) => {
        const angle = (i * Math.PI) / 4
        return new Vector3(0.1 * Math.sin(angle), y, 0.1 * Math.cos(angle))
      })
    const rings = [ring(0), ring(0.06)]
    const before = rings[0][4].length()
    // Sits 0.141 from the axis, straight out from corner 1 of the rings (radius 0.1) and halfway
    // between their heights.
    const nose: Obstacle = { point: new Vector3(0.1, 0.03, 0.1), margin: 0.004 }
    inflateShell(new Vector3(), rings, new Vector3(0, 0.12, 0), [nose])
    expect(rings[0][1].length()).toBeGreaterThan(0.13)
    // Corner 7 mirrors corner 1 and has no obstacle near it, yet must grow as much.
    expect(rings[0][7].length()).toBeCloseTo(rings[0][1].length())
    // `inflateShell` changes the rings in place, so the old length was taken beforehand. The back
    // may grow but not shrink; 1e-12 absorbs rounding.
    expect(rings[0][4].length()).toBeGreaterThanOrEqual(before - 1e-12)
    const calm = [ring(0), ring(0.06)]
    inflateShell(new Vector3(), calm, null, [])
    expect(calm[0][3].distanceTo(ring(0)[3])).toBeLessThan(1e-9)
  })
})

describe('hats', () => {
  it.each(['cap', 'tuque', 'fedora', 'beret'] as const)('%s covers the head above its line', type => {
    const { gb, context, extras, first, parts } = porter(type)
    buildHat(gb, context, extras)
    expect(gb.pos.every(Number.isFinite)).toBe(true)
    // Four bone slots per vertex; the first hat vertex hangs wholly on the head.
    expect(gb.si[4 * first]).toBe(BONE_INDEX.head)
    expect(gb.sw[4 * first]).toBe(1)
    expect(extras).toMatchObject([{ kind: 'hatParts' }])
    const { head } = parts
    const c = head.center(0.6)
    for (const p of head.meshPositions!) {
      const { t, th } = head.project(p)
      const line = hatLine(type, th)!
      // The gap above the strap of a cap shows the hair.
      if (t < line + 0.03 || (type === 'cap' && Math.abs(th) > 2.6)) continue
      const from = p.clone().sub(c)
      expect(coque(gb, first, c, from.clone().normalize())).toBeGreaterThan(from.length())
    }
  })

  it('turns a cap worn backwards', () => {
    const reach = (visor: 'front' | 'back') => {
      const { gb, context, extras, first } = porter('cap', spec => {
        spec.outfit.hat.visor = visor
      })
      buildHat(gb, context, extras)
      const z = positions(gb, first).map(p => p.z)
      // The face looks along +z, so these are the reach forwards and the reach backwards.
      return [Math.max(...z), -Math.min(...z)]
    }
    const [front, back] = reach('front')
    const [turnedFront, turnedBack] = reach('back')
    expect(front).toBeGreaterThan(turnedFront + 0.05)
    expect(turnedBack).toBeGreaterThan(back + 0.05)
  })

  it('lifts a brim over hair that stands out below it', () => {
    const height = (hair: boolean) => {
      const { gb, context, extras, parts } = porter('fedora')
      const { head } = parts
      if (hair) {
        for (const th of [-0.3, 0, 0.3]) {
          const p = head.point(0.62, th, { extra: 0.03 })
          // Loose vertices without triangles suffice to raise the brim. They lie at 0.62, just
          // under the fedora's front line of 0.64, and stand out by 0.03.
          gb.vertex(p, head.axis, [0, 0], [[BONE_INDEX.head, 1]], PART_COLORS.hair)
        }
      }
      // Counted after the hair, so that the foremost vertex found below belongs to the hat.
      const first = gb.count
      buildHat(gb, context, extras)
      const brim = positions(gb, first).reduce((a, b) => (b.z > a.z ? b : a))
      return brim.y
    }
    expect(height(true)).toBeGreaterThan(height(false) + 0.004)
  })

  it('leaves a bare head alone, and the helmet to its own step', () => {
    for (const type of ['none', 'hazmat'] as const) {
      const { gb, context, extras, first } = porter(type)
      buildHat(gb, context, extras)
      expect([gb.count, extras.length]).toEqual([first, 0])
    }
  })
})

describe('the hazmat helmet', () => {
  it('keeps clear of the face behind its glass, and hangs over the shoulders', () => {
    const { gb, context, extras, first, glass, parts, rig } = porter('hazmat')
    buildHazmatHelmet(gb, context, extras)
    const { head } = parts
    const c = head.center(0.6)
    for (const p of head.meshPositions!) {
      const { t, th } = head.project(p)
      // Only the front of the face is compared with the glass, about 40 degrees to either side.
      if (t < 0.45 || t > 0.6 || Math.abs(th) > 0.7) continue
      const from = p.clone().sub(c)
      expect(coque(glass, 0, c, from.clone().normalize())).toBeGreaterThan(from.length() + 0.005)
    }
    const lowest = positions(gb, first).reduce((a, b) => (b.y < a.y ? b : a))
    expect(lowest.y).toBeLessThan(rig.J.neck.y - 0.05)
    // The index found is 3v + 1 for vertex v, so taking off 1 and scaling by 4/3 gives 4v, its
    // first bone slot. Vertex 10 is found at 31 and gives 40.
    expect(gb.si[(4 * (gb.pos.indexOf(lowest.y) - 1)) / 3]).toBe(BONE_INDEX.spine)
  })

  it('gives way to a beard', () => {
    const chin = (beard: boolean) => {
      const { gb, context, extras, atlas, parts } = porter('hazmat')
      const { head } = parts
      const { x, y } = atlas.regions.beard
      if (beard) {
        const p = head.point(0.12, 0, { extra: 0.06 })
        // Unlike the hair vertex above, this one gets no colour; its place inside the atlas region
        // for beards sets it apart.
        gb.vertex(p, head.axis, [x + 2, y + 2], [[BONE_INDEX.head, 1]])
      }
      const first = gb.count
      buildHazmatHelmet(gb, context, extras)
      // Aims at the bare chin in both runs, so the two distances are measured along the same ray.
      return coque(gb, first, head.center(0.6), head.point(0.12, 0).sub(head.center(0.6)).normalize())
    }
    expect(chin(true)).toBeGreaterThan(chin(false) + 0.01)
  })

  it('is worn by nobody else', () => {
    const { gb, context, extras, first } = porter('tuque')
    buildHazmatHelmet(gb, context, extras)
    expect([gb.count, extras.length]).toEqual([first, 0])
  })

  it('has a visor that fades with its wearer and throws no shadow', () => {
    const { gb, context, extras, glass, rig } = porter('hazmat')
    buildHazmatHelmet(gb, context, extras)
    // Joints still unset borrow the neck's position, so that every bone that names a joint has one
    // before the skeleton is built.
    for (const { joint } of BONES) if (joint) rig.J[joint] ??= rig.J.neck
    const { skeleton } = buildSkeleton(rig)
    const skin = new MeshLambertMaterial({ transparent: true, opacity: 0.5 })
    const body = new SkinnedMesh<BufferGeometry, Material>(gb.build(), skin)
    body.bind(skeleton)
    const visor = visorMesh(glass.build(), body, skeleton)
    // The assignment must have no effect, so code that switches shadows on for a whole figure
    // cannot make the glass cast one.
    visor.castShadow = true
    expect(visor.castShadow).toBe(false)
    // Three.js calls this hook just before it draws the object; calling it by hand shows the
    // opacity without a renderer.
    const drawn = () => {
      ;(visor.onBeforeRender as () => void)()
      return visor.material.opacity
    }
    // Half of 0.12, following the skin's 0.5. Once the skin is no longer transparent its opacity,
    // still 0.5, is ignored and the full 0.12 returns.
    expect(drawn()).toBeCloseTo(0.06)
    skin.transparent = false
    expect(drawn()).toBeCloseTo(0.12)
  })
})
