/*
 * Builds the pistol, the shotgun and the rifle with their real builders and measures what comes
 * out: named points, painted pixels, moving parts and the direction of the faces. Expected
 * positions are in the gun's own frame, where z runs towards the muzzle and y upwards. Small
 * helpers pull meshes out of a model by traversal or by name, and one sums signed volumes. Each
 * test builds its own guns, so a pose set in one does not carry over to another.
 */
import { Box3, type BufferAttribute, type Mesh, type MeshPhongMaterial, Vector3 } from 'three'
import { describe, expect, it } from 'vitest'
import { readPixels } from '../shared/canvas'
import { extrude, tube } from '../shared/shapes'
import { GunAtlas } from './atlas'
import { buildRifle } from './carabine'
import { buildShotgun } from './fusil'
import { Assembly } from './montage'
import { BERETTA, buildBeretta } from './pistolet'
import type { GunModel } from './types'

const meshes = (gun: GunModel): Mesh[] => {
  const found: Mesh[] = []
  gun.model.traverse(o => {
    if ((o as Mesh).isMesh) found.push(o as Mesh)
  })
  return found
}
/**
 * The cast hides a miss: an unknown name gives undefined, and the test fails only where the result
 * is first used.
 */
const mesh = (gun: GunModel, name: string) => gun.model.getObjectByName(name) as Mesh

/** Volume by the winding of the faces: wrong or negative where some look inward. */
function volume(
  position: BufferAttribute | Mesh['geometry']['attributes'][string],
  index?: ArrayLike<number>,
) {
  const [a, b, c] = [new Vector3(), new Vector3(), new Vector3()]
  const count = index?.length ?? position.count
  let sum = 0
  for (let i = 0; i < count; i += 3) {
    const at = (k: number) => (index ? index[i + k] : i + k)
    a.fromBufferAttribute(position, at(0))
    b.fromBufferAttribute(position, at(1))
    c.fromBufferAttribute(position, at(2))
    // Each triangle makes a tetrahedron with the origin, and over a closed surface the signed
    // volumes add up to the enclosed one. cross() overwrites b, so b has to be read again on every
    // turn.
    sum += a.dot(b.cross(c)) / 6
  }
  return sum
}

describe('guns', () => {
  it.each([
    ['pistol', buildBeretta, { muzzle: [0, 0.082, 0.2005] }],
    [
      'shotgun',
      buildShotgun,
      { muzzle: [0, 0.045, 0.72], butt: [0, -0.07, -0.261], pump: [0, 0.026, 0.409] },
    ],
    [
      'rifle',
      buildRifle,
      {
        muzzle: [0, 0.06, 0.838],
        butt: [0, -0.043, -0.264],
        fore: [0, 0.041, 0.378],
        bolt: [-0.048, 0.0365, 0.038],
        eyepiece: [0, 0.108, -0.052],
      },
    ],
  ] as const)('%s: its points lie where hands and eyes look for them', (_name, build, points) => {
    const gun = build()
    for (const [name, expected] of Object.entries(points)) {
      const point = gun.points[name as keyof typeof points] as Vector3
      for (let k = 0; k < 3; k++) expect(point.getComponent(k), name).toBeCloseTo(expected[k], 6)
    }
    // The muzzle is the foremost point of the metal, at the middle of the barrel.
    const box = new Box3().setFromObject(gun.model)
    expect(box.max.z).toBeCloseTo(gun.points.muzzle.z, 5)
    // Ejection is on the side of negative x. On the rifle, eject.x is -0.024 and the bolt's knob
    // sets box.min.x near -0.055, so the limit is about 0.005.
    expect(gun.points.eject.x).toBeLessThan(box.min.x + 0.06)
  })

  it('paints the same gun twice alike, and moves each on its own', () => {
    const [a, b] = [buildShotgun(), buildShotgun()]
    const pixels = (gun: GunModel) =>
      Buffer.from(
        readPixels((meshes(gun)[0].material as MeshPhongMaterial).map!.image as HTMLCanvasElement).data,
      )
    expect(pixels(a).equals(pixels(b))).toBe(true)
    expect(pixels(a).equals(pixels(buildRifle()))).toBe(false)
    // Moving one shotgun while the other stays at 0 shows that the two share no nodes; pose() with
    // no argument then has to bring the pump home.
    a.pose({ pump: 0.085 })
    expect(mesh(a, 'pompe').getWorldPosition(new Vector3()).z).toBeCloseTo(-0.085)
    expect(mesh(b, 'pompe').getWorldPosition(new Vector3()).z).toBe(0)
    a.pose()
    expect(mesh(a, 'pompe').getWorldPosition(new Vector3()).z).toBeCloseTo(0)
  })

  it('works the slide, the hammer and the bolt the way they move', () => {
    const pistol = buildBeretta()
    const hammer = () => new Box3().setFromObject(pistol.model.getObjectByName('chien (mobile)')!)
    const rest = hammer()
    pistol.pose({ slide: BERETTA.slide, hammer: BERETTA.cock })
    expect(mesh(pistol, 'culasse').getWorldPosition(new Vector3()).z).toBeCloseTo(-0.025)
    expect(hammer().min.z).toBeLessThan(rest.min.z - 0.01)

    const rifle = buildRifle()
    const knob = (pose: { lift?: number; back?: number }) => {
      rifle.pose(pose)
      return new Box3().setFromObject(rifle.model.getObjectByName('culasse (mobile)')!)
    }
    // Each call sets the whole pose, so a value left out goes back to 0. The lift swings the knob
    // from below the bore to above it, which raises max.y; a turn about z leaves z alone, so
    // drawing back shifts min.z by exactly 0.09.
    const [shut, open, drawn] = [knob({}), knob({ lift: 1.05 }), knob({ lift: 1.05, back: 0.09 })]
    expect(open.max.y).toBeGreaterThan(shut.max.y + 0.01)
    expect(drawn.min.z).toBeCloseTo(open.min.z - 0.09, 4)
  })

  it('closes every part with its faces outward', () => {
    const octagon = tube([
      [0, 1],
      [2, 1],
    ])
    // A regular octagon of circumradius 1 has an area of 2√2, and the tube is 2 long.
    expect(volume(octagon.attributes.position, octagon.index!.array)).toBeCloseTo(4 * Math.SQRT2, 5)
    const plate = extrude(
      [
        [0, 0],
        [1, 0],
        [1, 1],
        [0, 1],
      ],
      -0.5,
      0.5,
      0.1,
    )
    plate.computeBoundingBox()
    expect(plate.boundingBox!.min.toArray()).toEqual([0, 0, expect.closeTo(-0.5)])
    expect(plate.boundingBox!.max.toArray()).toEqual([1, 1, expect.closeTo(0.5)])
    // The bevel cuts inward, so the bounds stay those of the outline. A middle slab of 1 × 0.8 is
    // left between two frusta 0.1 high, whose areas go from 1 to 0.8² = 0.64, with the geometric
    // mean 0.8.
    expect(volume(plate.attributes.position)).toBeCloseTo(0.8 + (0.2 / 3) * (1 + 0.64 + 0.8), 5)
    for (const gun of [buildBeretta(), buildShotgun(), buildRifle()]) {
      for (const m of meshes(gun)) expect(volume(m.geometry.attributes.position), m.name).toBeGreaterThan(0)
    }
  })

  it('says which region of the atlas is missing', () => {
    const atlas = new GunAtlas(16, 1, { acier: [0, 0, 16, 16] })
    const gun = new Assembly(atlas, [0, 0])
    const bar = tube([
      [0, 1],
      [1, 1],
    ])
    expect(() => gun.mesh('x', [[bar, { side: 'acier', end: 'bois' }]])).toThrow(
      'atlas : région bois inconnue',
    )
    // Every plain object inherits toString, so a bare lookup in the regions would find something
    // here; only the atlas's own names may count.
    expect(() => atlas.paint('toString', () => [0, 0, 0])).toThrow('atlas : région toString inconnue')
  })
})
