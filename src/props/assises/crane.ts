// The skull on the desk: one skin over six ellipsoids, as seen from a point within, with its sockets pressed in.

import { BoxGeometry, SphereGeometry, Vector3 } from 'three'
import { boxAt } from '../../shared/shapes'
import type { Triple } from '../../world/types'
import { displaceVertices } from '../final'
import { vec } from '../meubles/solides'
import { addSeatingPart as add, frameAt, inFrame, type SeatingBuilder } from './kit'
import { tintedFoodMaterial as food, ivoryMaterial, smoothBoneMaterial } from './matieres'

/**
 * Shapes a skull by sending a ray from one inner point through each vertex of a unit sphere and
 * moving the vertex to where that ray leaves the outermost ellipsoid. Near a socket the point is
 * then drawn back inwards, and dark balls, a dark mouth slot and two rows of teeth are added in
 * the same turned frame. The sockets are placed on the bare surface once, at load, so the inner
 * point and the masses must be declared before them.
 */
const { cos, hypot, max, sin, sqrt } = Math

/**
 * It has to lie inside at least one mass, here the cranium, so that a ray in any direction finds a
 * surface.
 */
const WITHIN = new Vector3(0, 0.072, -0.008)
/** Cranium, face, cheekbones, jaw and its two branches. */
const MASSES: { centre: Triple; half: Triple }[] = [
  { centre: [0, 0.1, 0.012], half: [0.056, 0.06, 0.075] },
  { centre: [0, 0.056, -0.03], half: [0.039, 0.034, 0.036] },
  { centre: [0, 0.061, -0.024], half: [0.047, 0.016, 0.033] },
  { centre: [0, 0.019, -0.03], half: [0.033, 0.016, 0.026] },
  { centre: [-0.031, 0.036, -0.006], half: [0.01, 0.022, 0.017] },
  { centre: [0.031, 0.036, -0.006], half: [0.01, 0.022, 0.017] },
]
/** Eyes and nose; `squash` above 1 makes one wider than high. */
const SOCKETS = [
  { x: -0.0215, y: 0.08, radius: 0.0195, depth: 0.016, squash: 1.1 },
  { x: 0.0215, y: 0.08, radius: 0.0195, depth: 0.016, squash: 1.1 },
  { x: 0, y: 0.055, radius: 0.0085, depth: 0.008, squash: 0.6 },
].map(socket => {
  // The x and y only aim the ray, from a point well forward at z = −0.07; the true centre is where
  // that ray meets the bone.
  const outward = new Vector3(socket.x, socket.y, -0.07).sub(WITHIN).normalize()
  return { ...socket, outward, centre: surfaceTowards(outward) }
})
const TOOTH_ROWS = [
  { y: 0.0275, radius: 0.0255 },
  { y: 0.0195, radius: 0.0245 },
]

/** It rests on (x, y, z); unturned, it looks towards −z. */
export function addSkull(b: SeatingBuilder, x: number, y: number, z: number, turn: number): void {
  const hollow = food('orbite', '#120c08', 0.9)
  inFrame(b, frameAt(x, y, z, turn), () => {
    add(
      b,
      displaceVertices(new SphereGeometry(1, 24, 18), p => p.copy(boneTowards(p))),
      smoothBoneMaterial(),
      { smooth: 1, dark: 0.75 },
    )
    for (const { centre, outward, radius, depth, squash } of SOCKETS) {
      // The bone sinks by the full depth here, so a ball set at three quarters shows in front of
      // the pit's floor: for an eye, 0.012 against 0.016.
      const back = centre.clone().addScaledVector(outward, -0.75 * depth)
      add(
        b,
        new SphereGeometry(0.7 * radius, 8, 6).scale(1, 1 / squash, 0.6).translate(back.x, back.y, back.z),
        hollow,
      )
    }
    add(b, boxAt(0.034, 0.004, 0.014, 0, 0.0235, -0.044), hollow)
    addTeeth(b)
  })
}

function addTeeth(b: SeatingBuilder): void {
  for (let k = 0; k < 8; k++) {
    // The eight teeth spread evenly from −0.95 to 0.95 radians, with 0 straight ahead. Turning
    // each by −a makes it face outwards along the arc.
    const a = (0.95 * (k - 3.5)) / 3.5
    for (const { y, radius } of TOOTH_ROWS) {
      const tooth = new BoxGeometry(0.0055, 0.0075, 0.005).rotateY(-a)
      add(b, tooth.translate(radius * sin(a), y, -0.031 - radius * cos(a)), ivoryMaterial(), { dark: 0.8 })
    }
  }
}

function boneTowards(direction: Vector3): Vector3 {
  const p = surfaceTowards(direction)
  for (const { centre, radius, depth, squash } of SOCKETS) {
    const out = hypot(p.x - centre.x, (p.y - centre.y) * squash, p.z - centre.z) / radius
    // The dent fades with the square of the distance: full depth at the centre, three quarters of
    // it halfway out, and nothing at the rim, so no step appears in the skin.
    if (out < 1) p.addScaledVector(direction, -depth * (1 - out * out))
  }
  return p
}

/** Where a ray from within leaves the last of the masses. */
function surfaceTowards(direction: Vector3): Vector3 {
  // Dividing by the half-axes turns each ellipsoid into a unit sphere without changing the
  // distance along the ray, so a single quadratic serves them all. The larger root is the exit.
  // Straight up, the cranium gives about 0.086, a point at height 0.158.
  const exits = MASSES.map(({ centre, half }) => {
    const origin = WITHIN.clone().sub(vec(centre)).divide(vec(half))
    const ray = direction.clone().divide(vec(half))
    const along = origin.dot(ray)
    const discriminant = along ** 2 - ray.lengthSq() * (origin.lengthSq() - 1)
    // A ray that misses a mass answers 0, which can never beat the exit from the cranium.
    return discriminant < 0 ? 0 : (sqrt(discriminant) - along) / ray.lengthSq()
  })
  return WITHIN.clone().addScaledVector(direction, max(0, ...exits))
}
