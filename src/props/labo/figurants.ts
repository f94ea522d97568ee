// The blocky figures that stand in for a map's people: dressed by their outfit, and jointed into their pose.

import { Box3, type BufferGeometry, Group, type Material, Mesh, type Object3D } from 'three'
import { hashStr, pick, rng } from '../../shared/random'
import type { MapItem, Triple } from '../../world/types'
import { mergeByMaterial } from '../final'
import { block, cylinder, dome, QUARTER, SIDES } from '../vehicules/formes'
import { labBuilder } from './kit'
import { labMaterial } from './matieres'

/**
 * Each of these holds a colour and also works as a switch: vest, helmet, mask, tape and coat add
 * their blocks only when they are set. Without hands, the fists take the skin colour; skin and
 * hair have defaults.
 */
type Garment = 'skin' | 'hair' | 'hands' | 'suit' | 'visor' | 'tape' | 'coat' | 'vest' | 'helmet' | 'mask'
/**
 * An outfit with hood has to give suit and visor as well: hood() reads both with a non-null
 * assertion, and the type does not demand them.
 */
type Outfit = Record<'top' | 'legs' | 'shoes', string> &
  Partial<Record<Garment, string> & Record<'hood' | 'glasses' | 'rifle', boolean>>

/** Radians; the left limb first. */
interface Pose {
  /**
   * Positive bends forward, towards −z, where the face is. A positive turn about x would carry the
   * chest the other way, so body() negates it.
   */
  lean: number
  /**
   * A positive hip swings the thigh forward, and a positive knee folds the shin back.
   */
  legs: [hip: number, knee: number][]
  /**
   * A positive spread moves the arm outwards on either side, and a negative one brings it across
   * the chest, as in garde.
   */
  arms: [swing: number, spread: number, elbow: number][]
  /**
   * Added to lean, since the neck hangs from the torso: penché tips the face by 0.8 + 0.3 = 1.1.
   */
  head: number
  hold?: 'caisse' | 'fusil'
  wide?: number
  lie?: boolean
}

// biome-ignore format: a table
const OUTFITS: Record<string, Outfit> = {
  civil: { top: '#5a4a3a', legs: '#2c3448', skin: '#c49a78', hair: '#3a2a1c', shoes: '#2a2420' },
  combinaison: {
    top: '#dcdfd8', legs: '#dcdfd8', shoes: '#c8a228', hands: '#2f5fb0',
    suit: '#dcdfd8', hood: true, visor: '#14181c', tape: '#d8b030',
  },
  blouse: {
    top: '#e6e6e0', legs: '#2a3550', skin: '#c9a07a', hair: '#2a2018', shoes: '#1e1e1e',
    coat: '#e6e6e0', glasses: true,
  },
  'garde armé': {
    top: '#2b2f2a', legs: '#2b2f2a', skin: '#b08a6a', shoes: '#161616', hands: '#1a1a1a',
    vest: '#3a3d33', helmet: '#2a2d28', mask: '#1a1c1a', rifle: true,
  },
}
const CIVILIAN_TOPS = ['#5a4a3a', '#3e4a5a', '#5a3a3a', '#4a5a3e']

// biome-ignore format: a table
const POSES: Record<string, Pose> = {
  debout: { lean: 0.03, legs: [[0, 0], [0, 0]], arms: [[0.08, 0.12, 0.2], [0.08, 0.12, 0.2]], head: 0 },
  penché: { lean: 0.8, legs: [[0.1, 0.25], [0.1, 0.25]], arms: [[0.55, 0.15, 0.5], [0.75, 0.12, 0.35]], head: 0.3 },
  accroupi: { lean: 0.35, legs: [[1.75, 2.3], [1.45, 2.4]], arms: [[0.9, 0.2, 0.7], [1.1, 0.15, 0.5]], head: 0.4 },
  assis: { lean: 0.12, legs: [[1.5, 1.45], [1.45, 1.5]], arms: [[0.65, 0.12, 1], [0.6, 0.12, 1.05]], head: 0.2 },
  marche: { lean: 0.06, legs: [[0.42, 0.15], [-0.32, 0.55]], arms: [[-0.35, 0.1, 0.3], [0.38, 0.1, 0.35]], head: 0 },
  porte: {
    lean: -0.05, legs: [[0.15, 0.1], [-0.1, 0.2]], arms: [[0.95, 0.15, 0.85], [0.95, 0.15, 0.85]], head: 0.1,
    hold: 'caisse',
  },
  garde: {
    lean: 0.02, legs: [[0, 0.05], [0, 0.05]], arms: [[0.7, -0.15, 1.25], [0.95, -0.35, 1]], head: 0,
    hold: 'fusil', wide: 0.08,
  },
  patrouille: {
    lean: 0.08, legs: [[0.38, 0.12], [-0.3, 0.5]], arms: [[0.7, -0.15, 1.25], [0.95, -0.35, 1]], head: 0.05,
    hold: 'fusil',
  },
  mort: {
    lean: 0, legs: [[0.12, 0.05], [0.45, 0.8]], arms: [[0.2, 1.1, 0.3], [-0.1, 0.5, 0.7]], head: -0.35,
    lie: true,
  },
}
/**
 * Straight legs reach 0.06 + 0.45 + 0.43 + 0.08 = 1.02 below the hips, so a standing figure's
 * soles start at −0.06 and buildFigure has to raise it.
 */
const HIPS = 0.96

/**
 * Holds at most 4 outfits × 9 poses × 3 variants = 108 figures, because unknown names become
 * defaults before the key is made.
 */
const figureCache = new Map<string, Group>()

/** Shared: the caller clones it. An outfit has three figures for each pose. */
export function figure({ id, tenue = '', pose = '' }: MapItem): Group {
  // hasOwn keeps a name such as "constructor" from being found on the table's prototype.
  const outfit = Object.hasOwn(OUTFITS, tenue) ? tenue : 'civil'
  const stance = Object.hasOwn(POSES, pose) ? pose : outfit === 'garde armé' ? 'garde' : 'debout'
  // Taken from the id, so an item keeps its variant from one load to the next.
  const n = hashStr(id) % 3
  const key = `${outfit}:${stance}:${n}`
  // The seed depends on the key alone, so a figure comes out the same whichever item asks for it
  // first.
  if (!figureCache.has(key))
    figureCache.set(key, buildFigure(outfit, stance, 700 + 13 * n + (hashStr(key) % 97)))
  return figureCache.get(key)!
}

function buildFigure(outfit: string, pose: string, seed: number): Group {
  // The spread makes a copy, so the drawn colour never gets into the shared table.
  const clothes =
    outfit === 'civil' ? { ...OUTFITS.civil, top: pick(rng(seed), CIVILIAN_TOPS) } : OUTFITS[outfit]
  const { parts, add } = labBuilder(seed, 1.8)
  const root = body(clothes, POSES[pose])
  // The box and the baking below both need the joints composed into world matrices.
  root.updateMatrixWorld()
  // Measured vertex by vertex, since a loose box round a turned dome could reach below the dome
  // itself and leave the figure floating. It must come before the baking, which moves the geometry
  // while the meshes keep their matrices.
  const lowest = new Box3().setFromObject(root, true).min.y
  root.traverse(part => {
    if (part instanceof Mesh) add(part.geometry.applyMatrix4(part.matrixWorld), part.material)
  })
  for (const { geo } of parts) geo.translate(0, -lowest, 0)
  return mergeByMaterial(parts, `${outfit} ${pose}`)
}

/**
 * The colour is in the name, so two outfits with different trousers never ask for the same
 * material name.
 */
const cloth = (part: string, colour: string) => labMaterial(`perso:${part}:${colour}`, colour, 0.75)
const skinOf = ({ skin = '#c49a78' }: Outfit) => cloth('peau', skin)
const sleevesOf = ({ coat, top }: Outfit) => (coat ? cloth('blouse', coat) : cloth('haut', top))

/**
 * With three's default XYZ order, a limb is first spread about z and then swung about x.
 */
function joint(parent: Object3D, place: Triple, aboutX = 0, aboutZ = 0): Object3D {
  const child = new Group()
  child.position.set(...place)
  child.rotation.set(aboutX, 0, aboutZ)
  parent.add(child)
  return child
}

/**
 * Moves the geometry itself, so each call needs a fresh one. The mesh stays at the joint's origin
 * and turns about it.
 */
function hang(from: Object3D, geometry: BufferGeometry, material: Material, y = 0, z = 0, x = 0): void {
  from.add(new Mesh(geometry.translate(x, y, z), material))
}

function body(outfit: Outfit, pose: Pose): Object3D {
  const root = new Group()
  const hips = joint(root, [0, HIPS, 0])
  hang(hips, block(0.32, 0.18, 0.2), cloth('bas', outfit.legs))
  // Legs hang from the hips and arms from the torso, so lean carries the arms along and leaves the
  // feet where they are.
  for (const [i, side] of SIDES.entries()) leg(hips, outfit, side, pose.legs[i], pose.wide ?? 0)
  const torso = joint(hips, [0, 0.06, 0], -pose.lean)
  hang(torso, block(0.36, 0.5, 0.22), sleevesOf(outfit), 0.25)
  if (outfit.vest) hang(torso, block(0.39, 0.34, 0.27), cloth('gilet', outfit.vest), 0.3)
  const neck = joint(torso, [0, 0.5, 0], -pose.head)
  if (outfit.hood) hood(neck, outfit)
  else head(neck, outfit)
  for (const [i, side] of SIDES.entries()) arm(torso, outfit, side, pose.arms[i])
  if (pose.hold === 'caisse') hang(torso, block(0.46, 0.3, 0.34), cloth('caisse', '#4d5638'), 0.12, -0.42)
  // Turned on its back, then shifted so that the hips come to rest over the origin. Only a figure
  // that is not lying gets a rifle, whatever its outfit.
  if (pose.lie) {
    root.rotation.x = QUARTER
    root.position.z = -HIPS
  } else if (pose.hold === 'fusil' || outfit.rifle) rifle(joint(torso, [0.02, 0.24, -0.2], 0, 0.9))
  return root
}

function leg(hips: Object3D, outfit: Outfit, side: number, [hip, knee]: Pose['legs'][0], wide: number): void {
  const trousers = cloth('bas', outfit.legs)
  const thigh = joint(hips, [0.09 * side, -0.06, 0], hip, side * wide)
  hang(thigh, block(0.14, 0.45, 0.15), trousers, -0.225)
  const shin = joint(thigh, [0, -0.45, 0], -knee)
  hang(shin, block(0.12, 0.43, 0.13), trousers, -0.215)
  // The ankle undoes hip and knee, which keeps the sole level: in accroupi, 1.75 − 2.3 + 0.55 = 0.
  hang(
    joint(shin, [0, -0.43, 0], knee - hip),
    block(0.11, 0.08, 0.26),
    cloth('chaussures', outfit.shoes),
    -0.04,
    -0.06,
  )
  if (outfit.tape) hang(shin, block(0.13, 0.04, 0.14), cloth('ruban', outfit.tape), -0.38)
  // The coat's skirt is split between the thighs, so it follows each leg.
  if (outfit.coat) hang(thigh, block(0.17, 0.4, 0.18), cloth('blouse', outfit.coat), -0.2)
}

function arm(torso: Object3D, outfit: Outfit, side: number, [swing, spread, elbow]: Pose['arms'][0]): void {
  const upper = joint(torso, [0.22 * side, 0.46, 0], swing, side * spread)
  hang(upper, block(0.1, 0.3, 0.11), sleevesOf(outfit), -0.15)
  const fore = joint(upper, [0, -0.3, 0], elbow)
  hang(fore, block(0.09, 0.27, 0.1), sleevesOf(outfit), -0.135)
  hang(fore, block(0.08, 0.1, 0.06), outfit.hands ? cloth('gants', outfit.hands) : skinOf(outfit), -0.31)
  if (outfit.tape) hang(fore, block(0.1, 0.04, 0.11), cloth('ruban', outfit.tape), -0.25)
}

/**
 * Replaces the head altogether, so hair, helmet, mask and glasses have no effect under a hood.
 */
function hood(neck: Object3D, { suit, visor }: Outfit): void {
  hang(neck, block(0.25, 0.28, 0.26), cloth('capuche', suit!), 0.15, 0.01)
  hang(neck, block(0.19, 0.13, 0.03), cloth('visiere', visor!), 0.17, -0.125)
  for (const s of SIDES)
    hang(neck, cylinder(0.035, 0.06, 6, 'z'), cloth('filtre', '#4a4e52'), 0.07, -0.14, 0.07 * s)
}

function head(neck: Object3D, outfit: Outfit): void {
  const { helmet, hair = '#3a2a1c', mask, glasses } = outfit
  hang(neck, block(0.19, 0.24, 0.21), skinOf(outfit), 0.14)
  if (helmet) hang(neck, dome(0.135, 6, 3).scale(1, 0.8, 1.05), cloth('casque', helmet), 0.22, 0.01)
  else hang(neck, block(0.2, 0.07, 0.22), cloth('cheveux', hair), 0.27, 0.01)
  if (mask) hang(neck, block(0.17, 0.1, 0.04), cloth('masque', mask), 0.09, -0.11)
  if (glasses) hang(neck, block(0.17, 0.035, 0.02), cloth('lunettes', '#151515'), 0.16, -0.11)
}

/**
 * Modelled along y; the 0.9 turn of its joint lays it slantwise across the chest.
 */
function rifle(sling: Object3D): void {
  const steel = cloth('fusil', '#151617')
  hang(sling, block(0.06, 0.62, 0.08), steel)
  hang(sling, block(0.05, 0.14, 0.06), steel, -0.05, 0.05)
  hang(sling, block(0.06, 0.22, 0.1), steel, 0.38, 0.02)
}
