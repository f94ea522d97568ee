// The small things that come with the map's people: machete, holster, crate, stake, and the blood under the dead.
import {
  BoxGeometry,
  type BufferGeometry,
  CylinderGeometry,
  Group,
  Mesh,
  MeshStandardMaterial,
  type MeshStandardMaterialParameters,
  type Object3D,
  PlaneGeometry,
  Shape,
  ShapeGeometry,
  TorusGeometry,
  Vector2,
} from 'three'
import { TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { curve, extrude } from '../../shared/shapes'
import { applyRetroSnap } from '../../world/render/snap'

/** The machete in the right hand's frame: `blade` is its axis there, `fist` the curl of the fingers. */
export const MACHETE_HOLD = {
  pos: [0.012, -0.1, -0.025],
  rot: [0, -Math.PI / 2, 0],
  fist: 1.35,
  blade: [0, 0, 1],
} as const

/**
 * The negative polygon offset draws the blood in front of the ground it lies on, which would
 * otherwise flicker through.
 */
const LOOKS = {
  steel: { color: '#5a5650', roughness: 0.45, metalness: 0.6 },
  stain: { color: '#5a2a14', roughness: 1 },
  handle: { color: '#3a2618', roughness: 0.8 },
  leather: { color: '#1c1a17', roughness: 0.7 },
  post: { color: '#4a3a2a', roughness: 0.9 },
  rope: { color: '#8a7a56', roughness: 1 },
  crate: { color: '#4d5638', roughness: 0.8 },
  blood: {
    color: '#360506',
    roughness: 0.16,
    polygonOffset: true,
    polygonOffsetFactor: -2,
    polygonOffsetUnits: -2,
  },
} satisfies Record<string, MeshStandardMaterialParameters>
/**
 * Heights above the stake's foot.
 */
const ROPE_HEIGHTS = [0.42, 0.55, 0.9]
const POOL_POINTS = 22

/**
 * One material for each look, shared by all pieces, so changing one changes every piece that wears
 * it.
 */
const materials = new Map<string, MeshStandardMaterial>()

/**
 * The blade points along +x, and the turn of −π/2 about y in `MACHETE_HOLD` takes that to +z, its
 * `blade` axis. Change one and the other must follow.
 */
export function buildMachete(): Group {
  const outline = [
    [0, 0.012] as const,
    [0.46, 0.02] as const,
    ...curve(4, [0.46, 0.02], [0.52, 0], [0.5, -0.035]),
    ...curve(6, [0.5, -0.035], [0.3, -0.06], [0, -0.03]),
  ]
  const machete = new Group().add(
    piece(extrude(outline, 0, 0.004).translate(0.07, 0, -0.002), 'steel'),
    piece(new PlaneGeometry(0.14, 0.03).translate(0.32, -0.012, 0.0025), 'stain'),
    piece(new BoxGeometry(0.13, 0.03, 0.022).translate(0, -0.008, 0), 'handle'),
  )
  machete.name = 'machette'
  return machete
}

/** With the pistol in it, placed for the hips bone. */
export function buildHolster(pistol: Object3D): Group {
  // The pistol itself is moved in, not a copy: its own placing is overwritten and it leaves any
  // former parent.
  pistol.rotation.set(Math.PI / 2, 0, 0)
  pistol.position.set(0, 0.07, -0.065)
  const holster = new Group().add(
    piece(new BoxGeometry(0.055, 0.17, 0.11).translate(0, -0.05, 0), 'leather'),
    piece(new BoxGeometry(0.06, 0.035, 0.07).translate(0, 0.05, -0.01), 'leather'),
    pistol,
  )
  holster.position.set(-0.19, -0.04, 0.02)
  return holster
}

/**
 * Centred on its origin, so it must be set 0.15 m above the ground to stand on it.
 */
export function supplyCrate(): Mesh {
  const crate = piece(new BoxGeometry(0.46, 0.3, 0.34), 'crate')
  crate.name = 'caisse'
  return crate
}

/**
 * The ropes hang in the stake but are handed out separately too, so they can be taken off without
 * the post.
 */
export function buildStake(): { stake: Group; ropes: Group } {
  const ropes = new Group()
  for (const y of ROPE_HEIGHTS) {
    ropes.add(piece(new TorusGeometry(0.13, 0.018, 4, 10).rotateX(Math.PI / 2).translate(0, y, 0), 'rope'))
  }
  // The post reaches from y = −0.1 to 2.1, its foot sunk in the ground. The ropes' inner radius of
  // 0.112 just clears its widest 0.11.
  const post = piece(new CylinderGeometry(0.09, 0.11, 2.2, 7).translate(0, 1, 0), 'post')
  return { stake: new Group().add(post, ropes), ropes }
}

/**
 * Takes 45 draws, 44 for the outline and then one for the size; another order would give other
 * pools from the same seed.
 */
export function bloodPool(draw: Generator): Mesh {
  const pool = piece(new ShapeGeometry(bloodPoolShape(draw)).rotateX(-Math.PI / 2), 'blood')
  pool.scale.setScalar(0.45 + 0.35 * draw())
  // `piece` has switched this on.
  pool.castShadow = false
  pool.name = 'flaque de sang'
  return pool
}

export function shadowed<T extends Object3D>(object: T): T {
  object.traverse(part => {
    if ((part as Mesh).isMesh) part.castShadow = part.receiveShadow = true
  })
  return object
}

/** Takes a thing out of the world; its materials stay, since others may share them. */
export function discard(thing: Object3D | null | undefined): void {
  // Does nothing without a thing.
  thing?.removeFromParent().traverse(part => (part as Mesh).geometry?.dispose())
}

function bloodPoolShape(draw: Generator): Shape {
  const outline = Array.from({ length: POOL_POINTS }, (_, i) => {
    const angle = (i / POOL_POINTS) * TAU
    // The radius stays between 0.6 and 1.3 for draws from 0 to 1. Being positive while the angle
    // only grows, it keeps the outline from crossing itself.
    const radius = 0.75 + 0.4 * draw() + 0.15 * Math.sin(3 * angle + 6 * draw())
    return new Vector2(1.25 * radius * Math.cos(angle), 0.9 * radius * Math.sin(angle))
  })
  return new Shape(outline)
}

function piece(geometry: BufferGeometry, look: keyof typeof LOOKS): Mesh {
  let material = materials.get(look)
  if (!material) {
    // The look is spread last, so it could override the flat shading.
    material = new MeshStandardMaterial({ flatShading: true, ...LOOKS[look] })
    applyRetroSnap(material)
    materials.set(look, material)
  }
  return shadowed(new Mesh(geometry, material))
}
