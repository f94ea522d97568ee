/*
 * Checks the bark mask by its geometry and carving data instead of by pictures. For most worn
 * masks, `masked` searches for a spec and `wear` builds beard, hat and mask on a trial body,
 * handing back points in the mask's own frame. The tests file the mask's triangles with `shellOf`
 * and ask `shellHeightAt` whether the bark lies in front of skin or whiskers. The carvings are
 * tested without a body, and the strap and antler tests build their own, because they measure from
 * the head or along the raw axes.
 */
import { Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { rayTriangle } from '../../shared/space'
import { buildClearance } from '../body/clearance'
import { MASK_SCULPTS } from '../data/mask-sculpts'
import { essaiCorps } from '../dev/essai-corps'
import { sculptTexture } from '../paint/mask-paint'
import { createDefaultSpec } from '../spec'
import type { BuildContext, CharacterSpec, HatType, MaskJob, Rect, Sex } from '../types'
import { buildAntlers, drawAntlers } from './antlers'
import { buildFacialHair } from './beard'
import { buildHair } from './hair'
import { liesIn } from './hat-kit'
import { hatLine } from './hat-line'
import { buildHat } from './hats'
import { buildMask, faceSurfacePoints, maskFrame, maskParams } from './mask'
import { shellHeightAt, shellOf, type Triangle } from './mask-fit'

/** The first variant with this carving and, for rags to measure, all of its cloth. */
function masked(base: number, sex: Sex = 'male', hat: HatType = 'none'): CharacterSpec {
  const spec = createDefaultSpec(sex)
  // `maskParams` seeds its draws with id and variant, so a fixed id makes the search below find
  // the same mask on each run.
  spec.id = 'KZV-ESSAI1'
  const { mask } = spec.outfit
  mask.type = 'cult'
  spec.outfit.hat.type = hat
  // Ends only when a variant fits both wishes, so `base` must be an index into `MASK_SCULPTS`.
  while (maskParams(spec).base !== base || maskParams(spec).cloth !== 1) mask.variant++
  return spec
}

/**
 * The order matters: clearance comes before the mask, whose rags are laid on the chest by it, and
 * beard and hat come before the mask, which is fitted over the one and cut off under the other.
 * `low` and `high` bracket the beard's indices, and `first` marks where the mask's vertices begin.
 */
function wear(spec: CharacterSpec) {
  const body = essaiCorps(spec)
  const context = body as unknown as BuildContext
  context.clearance = buildClearance(body.parts, body.gb)
  const low = body.gb.idx.length
  buildFacialHair(body.gb, context, [])
  const high = body.gb.idx.length
  buildHat(body.gb, context, [])
  const face = faceSurfacePoints(body.gb, body)
  const first = body.gb.count
  const jobs: MaskJob[] = []
  buildMask(body.gb, context, jobs)
  const frame = maskFrame(body.parts.head)
  const { uv, pos, idx, S } = body.gb
  const inside =
    ({ x, y, w, h }: Rect) =>
    (i: number) => {
      // Texture coordinates are stored as shares of the sheet; times `S` they can be compared with
      // the atlas rectangles.
      const [u, v] = [uv[2 * i] * S, uv[2 * i + 1] * S]
      return i >= first && u >= x && u <= x + w && v >= y && v <= y + h
    }
  // Every vertex of the body is converted, not just the mask's, so that the builder's indices stay
  // valid for `points`.
  const points = Array.from({ length: body.gb.count }, (_, i) =>
    frame.loc(frame.origin.clone().fromArray(pos, 3 * i)),
  )
  // Strap, antlers and the dark skin behind the eyes are painted from other regions and so stay
  // out of `triangles`.
  const onShell = inside(body.atlas.regions.mask)
  const triangles: Triangle[] = []
  for (let i = 0; i < idx.length; i += 3) {
    const triangle: Triangle = [idx[i], idx[i + 1], idx[i + 2]]
    if (triangle.every(onShell)) triangles.push(triangle)
  }
  // Centres of the beard's triangles: corners alone would miss bark that is pierced between them.
  const whiskers = Array.from({ length: (high - low) / 3 }, (_, i) => {
    const [a, b, c] = Array.from(idx.slice(low + 3 * i, low + 3 * i + 3), v => points[v])
    return a.clone().add(b).add(c).divideScalar(3)
  })
  return { ...body, frame, face: face.map(frame.loc), points, triangles, jobs, inside, whiskers }
}

/** The mean colour of a carving above its chin in each square of a coarse grid; null beside it. */
function fromAfar(base: number): (Vector3 | null)[] {
  const { v, uv, tri, feat } = MASK_SCULPTS[base]
  const pixels = sculptTexture(base)
  const points = Array.from({ length: v.length / 3 }, (_, i) => new Vector3().fromArray(v, 3 * i))
  const triangles = Array.from(
    { length: tri.length / 3 },
    (_, i): Triangle => [tri[3 * i], tri[3 * i + 1], tri[3 * i + 2]],
  )
  const shell = shellOf(points, triangles)
  // A third of the way from chin to eyes, so the grid scales with each carving and its nine rows
  // reach three such heights above the chin.
  const square = (feat.eyeL[1] - feat.chin[1]) / 3
  return Array.from({ length: 9 * 9 }, (_, cell) => {
    const sum = new Vector3()
    let count = 0
    for (let k = 0; k < 16; k++) {
      // Sixteen samples to a square, four by four. The middle column, 4, samples at -0.375,
      // -0.125, 0.125 and 0.375 of a square, so the grid is centred on x = 0.
      const x = square * ((cell % 9) - 4.375 + (k % 4) / 4)
      const y = feat.chin[1] + square * (Math.floor(cell / 9) + 0.125 + (k >> 2) / 4)
      const { triangle, weights } = shellHeightAt(shell, x, y)
      if (!triangle) continue
      // The weights of the hit blend the corners' texture coordinates into those of the sampled
      // place.
      const [u, w] = [0, 1].map(c => triangle.reduce((at, i, n) => at + weights[n] * uv[2 * i + c], 0))
      sum.add(new Vector3().fromArray(pixels, 4 * (256 * Math.floor(256 * w) + Math.floor(256 * u))))
      count++
    }
    // A square that the carving covers with fewer than 6 of its 16 samples counts as empty, which
    // keeps ragged edges from adding stray colours.
    return count < 6 ? null : sum.divideScalar(count)
  })
}

describe('the carvings', () => {
  it.each(MASK_SCULPTS.map(sculpt => [sculpt.name, sculpt] as const))('%s is whole', (_, sculpt) => {
    const { v, uv, tri, tex, pal, feat } = sculpt
    const texels = Buffer.from(tex, 'base64')
    // One palette index per texel, and 64 colours of three numbers each make 192; an index of 64
    // or more would read past the palette.
    expect([texels.length, pal.length, uv.length / 2]).toEqual([256 * 256, 192, v.length / 3])
    expect(texels.every(index => index < 64)).toBe(true)
    expect(Array.from(tri).every(i => i < v.length / 3)).toBe(true)
    expect(feat.chin[1]).toBeLessThan(feat.eyeL[1])
    expect(feat.top[1]).toBeGreaterThan(feat.eyeL[1])
    const along = (axis: number) => Array.from(v).filter((_, i) => i % 3 === axis)
    expect(Math.max(...along(0).map(Math.abs), ...along(2).map(Math.abs))).toBeLessThan(0.35)
    // Horns to break off, and rags to tear.
    expect(Math.max(...along(1))).toBeGreaterThan(feat.top[1] + 0.02)
    // `buildBarkMask` keeps the share `cloth` of this drop: at 0.25, the least that is drawn, a
    // drop of 0.15 still leaves 0.0375 of rag.
    expect(Math.min(...along(1))).toBeLessThan(feat.chin[1] - 0.15)
  })

  it('differ from each other in pixels of four centimetres', () => {
    const seen = MASK_SCULPTS.map((_, base) => fromAfar(base))
    for (const [i, a] of seen.entries()) {
      for (const b of seen.slice(i + 1)) {
        // Squares empty in both carvings are left out, or shared emptiness would count as
        // likeness. A square that only one of them fills is unlike whatever its colour: of 40
        // drawn squares, at least 21 must differ.
        const drawn = a.filter((colour, k) => colour || b[k])
        const unlike = a.filter((colour, k) =>
          colour && b[k] ? colour.distanceTo(b[k]) > 70 : colour || b[k],
        )
        expect(unlike.length / drawn.length).toBeGreaterThan(0.5)
      }
    }
  })
})

describe('a worn mask', () => {
  it('is kept by its wearer, and every carving and pair of antlers is worn by somebody', () => {
    const spec = masked(2)
    expect(maskParams(structuredClone(spec))).toEqual(maskParams(spec))
    const seen = new Set<string | number>()
    for (spec.outfit.mask.variant = 0; spec.outfit.mask.variant < 100; spec.outfit.mask.variant++) {
      const { base, antlers } = maskParams(spec)
      seen.add(base).add(antlers)
    }
    // Carvings are numbers and antlers are strings, so one set holds both without a clash.
    expect(seen.size).toBe(6 + 6)
  })

  it.each([0, 1, 2, 3, 4, 5])('lets no nose through, and its rags hang before the chest (%i)', base => {
    for (const sex of ['male', 'female'] as const) {
      const { face, points, triangles, parts, frame } = wear(masked(base, sex))
      const shell = shellOf(points, triangles)
      const through = face.filter(p => {
        const { z } = shellHeightAt(shell, p.x, p.y)
        // Beside the shell the height is −Infinity, and such a point cannot come through.
        return z > -Infinity && z < p.z
      })
      expect(through).toEqual([])

      // The lowest corner of the shell is the tip of the longest rag, and `masked` has made sure
      // that no cloth was torn off.
      const hem = triangles
        .flat()
        .reduce((low, i) => (points[i].y < points[low].y ? i : low), triangles[0][0])
      const { x, y, z } = points[hem]
      const { t, th, r } = parts.torso.project(frame.glob(x, y, z))
      // Radius of the torso's surface at the hem's own height and angle, to set against the hem's
      // distance `r` from the axis.
      const cloth = parts.torso.point(t, th).distanceTo(parts.torso.center(t))
      expect(r).toBeGreaterThan(cloth)
    }
  })

  it.each([0, 2])('lets no moustache through between its corners (%i)', base => {
    const spec = masked(base)
    spec.face.moustache = 'horseshoe'
    const { points, triangles, whiskers } = wear(spec)
    const shell = shellOf(points, triangles)
    const through = whiskers.filter(p => {
      const { z } = shellHeightAt(shell, p.x, p.y)
      return z > -Infinity && z < p.z
    })
    // Without whiskers the next check would pass on an empty list.
    expect(whiskers.length).toBeGreaterThan(50)
    expect(through).toEqual([])
  })

  it.each(['long', 'short', 'curly'] as const)('is strapped on over %s hair', style => {
    const spec = masked(0, 'female')
    spec.hair.style = style
    const body = essaiCorps(spec)
    const { gb, atlas, parts } = body
    // Hair goes first, because `buildMaskStrap` reads its triangles from the builder to find how
    // far out the strap must run.
    buildHair(gb, body as unknown as BuildContext, [])
    buildMask(gb, body as unknown as BuildContext, [])
    // The same height on the head's axis as `STRAP_T` in the mask's code; the two must change
    // together, or the rays miss the strap.
    const centre = parts.head.center(0.62)
    const reach = (region: Rect, theta: number) => {
      let far = 0
      for (let i = 0; i < gb.idx.length; i += 3) {
        if (!liesIn(gb, gb.idx[i], region)) continue
        const [a, b, c] = [0, 1, 2].map(k => new Vector3().fromArray(gb.pos, 3 * gb.idx[i + k]))
        far = Math.max(far, rayTriangle(centre, parts.head.dir(theta), a, b, c))
      }
      return far
    }
    // Angle 0 is the front of the head and π the back, so these rays stay behind the ears, away
    // from the dark skin that shares the strap's region.
    for (let theta = 2; theta < 4.3; theta += 0.1) {
      expect(reach(atlas.regions.maskStrap, theta)).toBeGreaterThan(reach(atlas.regions.hair, theta))
    }
  })

  it.each(['cap', 'tuque', 'fedora', 'beret'] as const)('ends under a %s, without antlers', type => {
    const { points, triangles, parts, frame, inside, atlas } = wear(masked(4, 'male', type))
    expect(triangles.length).toBeGreaterThan(100)
    for (const [a, b, c] of triangles) {
      const middle = points[a].clone().add(points[b]).add(points[c]).divideScalar(3)
      const { t, th } = parts.head.project(frame.glob(middle.x, middle.y, middle.z))
      // The mask is cut a margin below this line, by the middles of its triangles, so middles are
      // what is measured here. The `!` relies on these four hats having a line at each angle.
      expect(t).toBeLessThan(hatLine(type, th)!)
    }
    const horn = inside(atlas.regions.maskHorn)
    expect(points.some((_, i) => horn(i))).toBe(false)
  })
})

it('leaves a stump on the other side of a broken pair', () => {
  const body = essaiCorps()
  // A constant draw fixes the remaining parameters, and the two that matter here are then set by
  // hand.
  const params = { ...drawAntlers(() => 0.5), antlers: 'casse', antlerBroken: 1 } as const
  const first = body.gb.count
  buildAntlers(body.gb, body as unknown as BuildContext, params)
  // Highest new vertex on one side of x = 0, in the body's own coordinates; counting from `first`
  // keeps the head out of it.
  const heights = (side: 1 | -1) =>
    Array.from({ length: body.gb.count - first }, (_, i) =>
      body.gb.pos.slice(3 * (first + i), 3 * (first + i) + 3),
    )
      .filter(([x]) => x * side > 0)
      .reduce((top, [, y]) => Math.max(top, y), 0)
  expect(heights(1)).toBeGreaterThan(heights(-1) + 0.08)
})
