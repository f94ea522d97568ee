// The blockout shapes of people and monsters, of what can be picked up, and of the player's start. They face −z.
import { BufferGeometry, type Group, OctahedronGeometry, RingGeometry, TorusGeometry, Vector3 } from 'three'
import { TAU } from '../../shared/maths'
import { rngOf } from '../../shared/random'
import type { BatchBuilder as Batch } from '../types'
import { BatchBuilder } from './batch'
import { blade, blob } from './figures'

const SIDES = [-1, 1]

interface HumanFigureOptions {
  size?: number
  /** How far he bends forward from the hips, radians; the legs stay upright. */
  hunch?: number
  skin?: string
  top?: string
  legs?: string
  robe?: boolean
  /** The sect's bark mask with its antlers. */
  mask?: boolean
  eyes?: string
  /**
   * Radians, forward when positive, on top of the trunk's lean: −0.6 with a hunch of 0.9 leaves
   * the head 0.3 forward.
   */
  headTilt?: number
  /**
   * Radians forward from hanging down, measured against the trunk: 1.35 with a hunch of 0.35
   * leaves the arms about 1 from vertical.
   */
  armsUp?: number
}

/**
 * Works by nested frames: the body holds the legs and the trunk, and the trunk holds the head and
 * arms. Each part is drawn from its own joint, so a tilt carries along whatever hangs from it, and
 * `size` scales the whole from the ground. Unbent at size 1 he stands 0.82 + 0.58 + 0.29 = 1.69
 * high, antlers aside.
 */
export function humanFigure(batch: Batch, options: HumanFigureOptions = {}): void {
  const { size = 1, hunch = 0, headTilt = 0, armsUp = 0, robe, mask, eyes } = options
  const { skin = '#b08c70', top = '#3a4a5a', legs = '#2a2a30' } = options

  const head = () => {
    batch.box(0.22, 0.25, 0.24, 0, 0.04, 0, mask ? '#d8ccb0' : skin, mask ? 'birch' : 'vc')
    // The face lies at z = −0.12 and the eyes reach −0.135; any further back they would vanish
    // into the head.
    if (eyes) for (const s of SIDES) batch.box(0.04, 0.03, 0.02, 0.05 * s, 0.15, -0.125, eyes, 'glow')
    if (!mask) return
    for (const s of SIDES) {
      batch.beam(new Vector3(0.08 * s, 0.28, 0), new Vector3(0.3 * s, 0.6, 0.05), 0.03, 0.03, '#5a4a38')
    }
  }
  const trunk = () => {
    // Measured from the hips at 0.82, so on an upright figure the hem ends at −0.03, just under
    // the ground.
    if (robe) batch.cyl(0.22, 0.42, 0.95, 6, 0, -0.85, 0, top)
    batch.box(0.42, 0.6, 0.24, 0, 0, 0, top)
    batch.frame(0, 0.58, 0, 0, head, 1, [-headTilt, 0])
    for (const s of SIDES) {
      // Hangs its full length below the origin, so that the frame turns it about the shoulder.
      const arm = () => batch.box(0.11, 0.62, 0.12, 0, -0.62, 0, robe ? top : skin)
      batch.frame(0.27 * s, 0.55, 0, 0, arm, 1, [armsUp, 0.06 * s])
    }
  }
  const body = () => {
    for (const s of SIDES) batch.box(0.14, 0.82, 0.16, 0.11 * s, 0, 0, legs)
    // The hips sit on top of the legs: this 0.82 must follow their height.
    batch.frame(0, 0.82, 0, 0, trunk, 1, [-hunch, 0])
  }
  batch.frame(0, 0, 0, 0, body, size)
}

/**
 * Placed straight from the ground, without frames. The legs are 0.45 high and the belly starts at
 * 0.42, so they overlap by 0.03 and leave no gap.
 */
export function dogFigure(batch: Batch, colour = '#4a3e32'): void {
  batch.box(0.3, 0.32, 0.85, 0, 0.42, 0, colour)
  for (const x of SIDES) for (const z of SIDES) batch.box(0.07, 0.45, 0.07, 0.1 * x, 0, 0.32 * z, colour)
  batch.box(0.2, 0.2, 0.32, 0, 0.62, -0.5, colour)
  batch.box(0.12, 0.1, 0.18, 0, 0.6, -0.72, colour)
  for (const s of SIDES) batch.box(0.03, 0.03, 0.02, 0.04 * s, 0.7, -0.67, '#ff3020', 'glow')
  batch.beam(new Vector3(0, 0.66, 0.42), new Vector3(0, 0.5, 0.75), 0.05, 0.05, colour)
}

/** An NPC, or a monster of a kind; the seed text decides what he wears. */
export function sketchFigure(type: string, kind: string, seed = 'x'): Group {
  const batch = new BatchBuilder()
  const g = rngOf(seed)
  if (type === 'npc') {
    // A draw of 0.5 picks index 1; `g` must stay below 1, as there is no fourth colour.
    const top = ['#4a5a3a', '#5a4a3a', '#3a4a6a'][Math.floor(3 * g())]
    humanFigure(batch, { top, legs: '#2a2a34', skin: '#c09a7a' })
  } else {
    drawMonster(batch, kind, g)
  }
  return batch.flush(type)
}

/**
 * Only the default case draws from `g`; the kinds named here look the same for any seed.
 */
function drawMonster(batch: Batch, kind: string, g: () => number): void {
  switch (kind) {
    case 'chien':
      dogFigure(batch)
      return
    case 'secte (masqué)':
      humanFigure(batch, { robe: true, top: '#2a2420', mask: true, eyes: '#000000' })
      return
    case 'créature':
      batch.put(blob(0.6), '#5a4048', 'vc', 0, 0.55, 0, 0, 0, 0, 1.3, 0.7, 1.5)
      for (let e = 0; e < 6; e++) {
        // Six legs, 60° apart, run from the middle of the body to a circle of radius 1.1 on the
        // ground.
        const a = (TAU * e) / 6
        const foot = new Vector3(1.1 * Math.cos(a), 0, 1.1 * Math.sin(a))
        batch.beam(new Vector3(0, 0.5, 0), foot, 0.07, 0.07, '#3a2a30')
      }
      for (const s of SIDES) batch.box(0.06, 0.06, 0.04, 0.12 * s, 0.7, -0.85, '#ff3020', 'glow')
      return
    case 'rôdeur':
      humanFigure(batch, {
        hunch: 0.9,
        skin: '#7a8a6a',
        top: '#5a6a4a',
        legs: '#4a5a3a',
        eyes: '#ff3020',
        armsUp: 0.4,
        headTilt: -0.6,
      })
      return
    default:
      humanFigure(batch, {
        size: kind === 'boss' ? 1.6 : 1,
        hunch: 0.35,
        skin: '#8a9478',
        top: ['#5a4a42', '#4a4a52', '#5a5240'][Math.floor(3 * g())],
        legs: '#3a3632',
        eyes: '#ff4020',
        armsUp: 1.35,
        headTilt: 0.3,
      })
  }
}

/** Something to pick up, about life-size. */
export function itemModel(kind: string): Group {
  const batch = new BatchBuilder()
  batch.jitter = 0
  drawItem(batch, kind)
  return batch.flush('item')
}

function drawItem(batch: Batch, kind: string): void {
  switch (kind) {
    case 'clé': {
      const brass = '#d8b040'
      // A torus lies in x and y; the quarter turn about y brings it in line with the shaft, which
      // starts at the edge of the hole, z = −0.04.
      batch.put(new TorusGeometry(0.06, 0.02, 4, 8), brass, 'vc', 0, 0.12, 0, 0, Math.PI / 2)
      batch.box(0.025, 0.025, 0.18, 0, 0.11, -0.13, brass)
      batch.box(0.025, 0.05, 0.025, 0, 0.08, -0.2, brass)
      return
    }
    case 'arme':
      batch.box(0.05, 0.08, 0.3, 0, 0.1, 0, '#1a1a1c', 'metal')
      batch.box(0.05, 0.14, 0.06, 0, 0, 0.1, '#2a2018')
      return
    case 'munitions':
      batch.box(0.22, 0.12, 0.14, 0, 0, 0, '#3a5a2a')
      batch.box(0.2, 0.02, 0.12, 0, 0.12, 0, '#d8a040')
      return
    case 'soin':
      batch.cyl(0.08, 0.06, 0.12, 6, 0, 0, 0, '#6a4a30')
      for (let e = 0; e < 5; e++) {
        batch.put(blade(0.07, 0.01, 0.22), '#3ab04a', 'vc', 0, 0.12, 0, -0.7, (TAU * e) / 5, 0)
      }
      return
    case 'document':
    case 'carte':
      batch.box(0.21, 0.01, 0.29, 0, 0.01, 0, '#e8e0c8', 'plaster', 0.3)
      return
    case 'objet de quête':
      batch.put(new OctahedronGeometry(0.12), '#c040d8', 'glow', 0, 0.15, 0)
      return
    default:
      batch.box(0.18, 0.18, 0.18, 0, 0, 0, '#8a7a5a', 'wood')
  }
}

/** A ring on the ground, and an arrow to where the player looks. */
export function spawnModel(): Group {
  const batch = new BatchBuilder()
  batch.jitter = 0
  const flat = -Math.PI / 2
  batch.put(new RingGeometry(0.45, 0.6, 12), '#ffcf5a', 'glow', 0, 0.04, 0, flat)
  // Laid out upright, then tipped by `flat`, which sends +y to −z: the tip at 1.1 ends up pointing
  // the way the figures face. The corners run counterclockwise so that the front side lands facing
  // up; in the other order it would face the ground.
  const corners = [new Vector3(0, 1.1, 0), new Vector3(-0.3, 0.55, 0), new Vector3(0.3, 0.55, 0)]
  // Lies 0.01 above the ring, because its base at 0.55 crosses the ring's band of 0.45 to 0.6 and
  // would otherwise share its plane.
  batch.put(new BufferGeometry().setFromPoints(corners), '#ffcf5a', 'glow', 0, 0.05, 0, flat)
  return batch.flush('spawn')
}
