// Textiles that swing from a hinge: banners, strip curtains, tent doors, hanging suits. A flap is a chain of a
// few rigid segments that gusts move and passing bodies push aside. Props hang them while the world is built.

import {
  BufferAttribute,
  type BufferGeometry,
  Color,
  type ColorRepresentation,
  Group,
  Mesh,
  PlaneGeometry,
} from 'three'
import { clamp, saturate } from '../../shared/maths'
import { chooseMode, hookRenderer } from '../../world/render/gpu'
import type { MapWorld, PushingBody } from '../../world/types'
import type { Flap, FlapDescription, FlapPreset, FlapSimulation } from '../types'
import { FLAP_PROGRAMS, FLAP_SEGMENTS, GpuFlaps } from './rabats-gpu'
import { MAX_STEP, pushingBodies } from './simulation'

/**
 * Terms of an angular acceleration: g pulls back to the vertical, bend ties a segment to its
 * neighbours, damp brakes, air scales the gusts, push and drag weigh what bodies do.
 */
const FLAP_PRESETS: Readonly<Record<string, FlapPreset>> = {
  plastique: { g: 7, bend: 14, damp: 1.1, air: 0.55, push: 45, drag: 8 },
  toile: { g: 11, bend: 34, damp: 2, air: 0.4, push: 55, drag: 9 },
  combinaison: { g: 13, bend: 10, damp: 2.6, air: 0.08, push: 45, drag: 7 },
}

export function hangFlaps(world: MapWorld, descriptions: readonly FlapDescription[]): Flap[] {
  const flaps = descriptions.map(buildFlap)
  for (const { root } of flaps) world.group.add(root)
  flapSimulation(world).ajouter(flaps)
  return flaps
}

/**
 * One simulation per world. The first call also registers the frame callback, and a second
 * callback would swing each flap twice a frame.
 */
export function flapSimulation(world: MapWorld): FlapSimulation {
  if (world._rabats) return world._rabats
  let gpu: GpuFlaps | null = null
  const items: Flap[] = []
  const sim: FlapSimulation = {
    mode: 'attente',
    items,
    ajouter(flaps) {
      items.push(...flaps)
      for (const { meshes } of flaps) for (const mesh of meshes) hookRenderer(mesh)
    },
    essai: () => gpu?.buffers() ?? null,
  }
  // Takes all flaps hung so far. As the list only grows at its end, those on the card remain its
  // first `count` entries.
  const moveToCard = () => {
    gpu = new GpuFlaps(items)
  }
  world.anims.push((elapsed, step) => {
    const dt = Math.min(step, MAX_STEP)
    // Written this way round, the test also stops a NaN step, which would spoil the angles for
    // good.
    if (!(dt > 0) || !items.length) return
    if (chooseMode(sim, FLAP_PROGRAMS, moveToCard)) gpu?.step(world, elapsed, dt)
    // Flaps hung after the move stay with the processor.
    const first = gpu?.count ?? 0
    if (first === items.length) return
    // Collected anew, because the card's step may have cut the same shared list down to the
    // nearest sixteen.
    const bodies = pushingBodies(world)
    for (let i = first; i < items.length; i++) swing(items[i], bodies, elapsed, dt)
  })
  world._rabats = sim
  return sim
}

/** A copy without index, darker towards its foot. */
export function shadeFlap(
  geometry: BufferGeometry,
  colour: ColorRepresentation,
  { dark = 0.75, seed = 1 } = {},
): BufferGeometry {
  // Without an index no two triangles share a vertex, so the normals computed below are flat and
  // each corner gets a shade of its own.
  const copy = geometry.index ? geometry.toNonIndexed() : geometry.clone()
  const { position } = copy.attributes
  const { r, g, b } = new Color(colour)
  const colours = new BufferAttribute(new Float32Array(3 * position.count), 3)
  // A small generator of repeatable noise: the same seed gives the same shades.
  let c = seed * 9301 + 49297
  for (let i = 0; i < position.count; i++) {
    c = (c * 9301 + 49297) % 233280
    // With dark at 0.75, a vertex at y = 0 gets 0.75 + 0.25 * 0.5 = 0.875, give or take 0.03 of
    // noise.
    const k = dark + (1 - dark) * saturate(0.5 + 0.6 * position.getY(i)) + (c / 233280 - 0.5) * 0.06
    colours.setXYZ(i, r * k, g * k, b * k)
  }
  copy.setAttribute('color', colours)
  copy.computeVertexNormals()
  return copy
}

function buildFlap(description: FlapDescription, index: number): Flap {
  const { top, yaw, h, mat, kind = 'toile', name = 'rabat', shadow = false, order = 0 } = description
  const { reach = 0.32, wind = 1, min = -1.3, max = 1.3 } = description
  // The state of a flap has to fit one vector on the card. A request for six segments gives four
  // longer ones, and the height stays h.
  const n = clamp(description.n ?? 3, 1, FLAP_SEGMENTS)
  const sh = h / n
  const joints = Array.from({ length: n }, () => new Group())
  const meshes = joints.map((joint, k) => {
    // `geo` may answer nothing for a segment, which then gets a plain one. As k stays below 7, no
    // two segments of a call share a seed.
    const mesh = new Mesh(description.geo?.(k, n, sh) ?? plainSegment(description, sh, 7 * index + k), mat)
    mesh.name = name
    mesh.castShadow = shadow
    mesh.receiveShadow = true
    mesh.renderOrder = order
    mesh.userData.noPick = mesh.userData.loose = true
    joint.add(mesh)
    // Each joint hangs at the foot of the one above and inherits its turn. The first has none
    // above, and `top` replaces its position below.
    joint.position.y = -sh
    joints[k - 1]?.add(joint)
    return mesh
  })
  const root = joints[0]
  root.position.copy(top)
  // In this order the yaw is outermost, so the rotation.x that `swing` writes turns the flap about
  // its own hinge and not about the parent's x axis.
  root.rotation.set(0, yaw, 0, 'YXZ')
  // The description comes first, so that the clamped count and the defaults win over it. The phase
  // depends on index and place, which keeps neighbours from swaying in step.
  return {
    ...description,
    ...{ n, sh, reach, wind, min, max, root, joints, meshes },
    preset: FLAP_PRESETS[Object.hasOwn(FLAP_PRESETS, kind) ? kind : 'toile'],
    a: joints.map(() => 0),
    v: joints.map(() => 0),
    ph: 1.618 * index + 0.37 * (top.x + top.z),
    cos: Math.cos(yaw),
    sin: Math.sin(yaw),
  }
}

/** A little longer than its place, so that no light shows between two. */
function plainSegment({ w, mat }: FlapDescription, height: number, seed: number): BufferGeometry {
  // The hinge is at y = 0: a height of 0.6 runs from 0.002 down to -0.602.
  const plane = new PlaneGeometry(w, height + 0.004).translate(0, -height / 2, 0)
  return mat.vertexColors ? shadeFlap(plane, '#ffffff', { dark: 0.82, seed }) : plane
}

/** The card follows the same rule. */
function swing(flap: Flap, bodies: PushingBody[], t: number, dt: number): void {
  // The angles in `a` are measured from the vertical, not from the segment above.
  const { n, a, v, sh, ph, preset } = flap
  const tau = dt / 2
  const gust = preset.air * (0.6 + 0.4 * Math.sin(0.37 * t + ph)) * flap.wind
  for (let substep = 0; substep < 2; substep++) {
    let depth = 0
    for (let k = 0; k < n; k++) {
      const sin = Math.sin(a[k])
      let acc = -preset.g * sin - preset.damp * v[k] + gust * Math.sin(1.3 * t + ph + 0.8 * k)
      if (k > 0) acc -= preset.bend * (a[k] - a[k - 1])
      if (k + 1 < n) acc += 0.5 * preset.bend * (a[k + 1] - a[k])
      for (const body of bodies) acc += shove(flap, body, depth - (sin * sh) / 2) / (1 + 0.4 * k)
      // A positive angle carries the foot backwards: 0.1 rad over 0.6 m moves the next segment's
      // top to about -0.06.
      depth -= sin * sh
      v[k] += acc * tau
    }
    // Angles move only once all speeds are known, so every segment has reacted to the same shape.
    // One that hits a limit bounces back with 15% of its speed.
    for (let k = 0; k < n; k++) {
      const free = a[k] + v[k] * tau
      a[k] = clamp(free, flap.min, flap.max)
      if (a[k] !== free) v[k] *= -0.15
    }
  }
  // Nested joints add up, so each gets the difference: angles of 0.1 and 0.3 become turns of 0.1
  // and 0.2.
  for (let k = 0; k < n; k++) flap.joints[k].rotation.x = k ? a[k] - a[k - 1] : a[k]
}

/** What a body does to a segment at this depth: pushes it to its other side, and drags it along. */
function shove({ top, cos, sin, w, reach, preset }: Flap, body: PushingBody, depth: number): number {
  const dx = body.x - top.x
  const dz = body.z - top.z
  // The body is seen in the flap's own frame: `inside` is how far it is within the width plus its
  // reach, `ahead` its distance before the hinge.
  const inside = w / 2 + reach - Math.abs(dx * cos - dz * sin)
  const ahead = dx * sin + dz * cos
  const overlap = reach + 0.05 - Math.abs(ahead - depth)
  if (inside <= 0 || Math.abs(ahead) > 1.2 || overlap <= 0) return 0
  const across = (body.vx ?? 0) * sin + (body.vz ?? 0) * cos
  // A still body 0.1 m before a resting flap of toile, with a reach of 0.32, overlaps by 0.27 and
  // gives 0.27 * 55 = 14.85. Positive turns the flap away from it. Near the side edges the force
  // fades to zero, without a jump.
  return (
    (Math.sign(ahead - depth) * overlap * preset.push - across * preset.drag) * Math.min(1, inside / reach)
  )
}
