// Glasses and sunglasses, fitted to the face that wears them.
import type { Vector3 } from 'three'
import { TAU } from '../../shared/maths'
import { FACE_LANDMARKS } from '../body/template'
import type { BuildStep } from '../types'
import { emitFacet, rectCentre, type Uv } from './hat-kit'

/**
 * Builds a frame, two arms and a bridge from flat facets, with dark panes added for sunglasses.
 * The face is measured first: eye distance sets the size of the lenses, head width the spread of
 * the arms, and the foremost skin near the eyes how far forward the frame sits. Positions are then
 * given in the head's own axes, sideways, up and forward from a point on its axis at eye height.
 */
const { abs, cos, max, sign, sin, PI } = Math

const { eyeT, eyeTheta } = FACE_LANDMARKS
const DEPTH = 0.004
/** The frame bends round the face. */
const WRAP = 0.6 * sin(0.14)
const CORNERS = 12
const LENS = '#101418'

export const buildGlasses: BuildStep = (builder, { atlas, parts: { head }, spec }, extras) => {
  const { type, color } = spec.outfit.glasses
  if (type !== 'glasses' && type !== 'sunglasses') return
  const eyes = head.axisPoint(eyeT)
  const at = (x: number, y: number, z: number) =>
    eyes.clone().addScaledVector(head.o, x).addScaledVector(head.axis, y).addScaledVector(head.f, z)
  const skin = (t: number, theta: number) => head.point(t, theta, { clothed: false }).sub(eyes)

  const eye = abs(skin(eyeT, eyeTheta).dot(head.o))
  const temple = abs(skin(eyeT, PI / 2).dot(head.o))
  // Takes the foremost skin over a patch around both eyes, so that the frame's front plane starts
  // 0.006 beyond it.
  let face = 0
  for (const dt of [-0.07, -0.04, -0.01, 0.02, 0.05, 0.08]) {
    for (let k = -7; k <= 7; k++) {
      // Below the bridge the nose passes between the lenses.
      if (dt < 0 && abs(k) < 2) continue
      face = max(face, skin(eyeT + dt, 0.1 * k).dot(head.f))
    }
  }
  const width = 1.25 * eye
  const height = 0.62 * width
  const front = face + 0.006
  // Each lens stays on one side of x = 0, where this is a straight line, so rim and pane are flat
  // although the two lenses slant apart.
  const bend = (x: number) => front - abs(x) * WRAP

  const forward = head.f
  const backward = forward.clone().negate()
  const up = head.axis
  const frame = rectCentre(atlas.regions.glasses)
  const facet = (points: Vector3[], facing: Vector3, uv: Uv = frame) =>
    emitFacet(
      builder,
      points,
      points.map(() => uv),
      facing,
    )
  const back = (p: Vector3, by = DEPTH) => p.clone().addScaledVector(forward, -by)

  /** A lens's edge: a rectangle with generous corners. */
  const outline = (centre: number, scale: number) =>
    Array.from({ length: CORNERS }, (_, i) => {
      const a = (TAU * i) / CORNERS
      // An exponent of 1 would give an ellipse; 0.55 pushes the points towards the corners. At 30
      // degrees the sine of 0.5 becomes about 0.68.
      const round = (v: number) => (scale / 2) * sign(v) * abs(v) ** 0.55
      const x = centre + width * round(cos(a))
      return at(x, height * round(sin(a)) - 0.08 * height, bend(x))
    })

  for (const side of [-1, 1]) {
    const middle = 0.97 * eye * side
    const centre = at(middle, 0, front)
    const outer = outline(middle, 1)
    const inner = outline(middle, 0.8)
    outer.forEach((a, i) => {
      const next = (i + 1) % CORNERS
      const rim = [a, outer[next], inner[next], inner[i]]
      facet(rim, forward)
      // The arrow function matters: passed straight to map, back would take the index as its
      // distance.
      facet(
        rim.map(p => back(p)),
        backward,
      )
      const outward = a.clone().add(outer[next]).multiplyScalar(0.5).sub(centre)
      facet([a, outer[next], back(outer[next]), back(a)], outward)
    })
    if (type === 'sunglasses') {
      const dark = rectCentre(atlas.regions.lens)
      // The pane sits halfway into the frame's depth, and the hub below is set back equally to lie
      // in its plane.
      const pane = inner.map(p => back(p, DEPTH / 2))
      const hub = at(middle, -0.08 * height, bend(middle) - DEPTH / 2)
      pane.forEach((p, i) => {
        for (const facing of [forward, backward]) facet([hub, p, pane[(i + 1) % CORNERS]], facing, dark)
      })
    }

    const hinge = side * (0.97 * eye + width / 2)
    const ear = side * (temple + 0.004)
    const y = 0.25 * height
    const arm: [number, number][] = [
      [hinge, bend(hinge) - DEPTH],
      [ear, -0.01],
    ]
    // The second edge is reversed so that the four points go round the quad instead of crossing
    // it.
    const strip = (dx: number, dy: number) => [
      ...arm.map(([x, z]) => at(x, y, z)),
      ...arm.map(([x, z]) => at(x - side * dx, y - dy, z)).reverse(),
    ]
    facet(strip(0, 0.004), head.o.clone().multiplyScalar(side))
    facet(strip(0.002, 0), up)
  }

  // Half the inner outline is 0.4 of the width, so the bridge ends level with the inner edge of
  // each rim: 0.97 - 0.4 * 1.25 = 0.47 of the eye distance.
  const reach = 0.97 * eye - 0.4 * width
  const y = 0.12 * height
  const bridge = (z: number, dy: number) => [at(-reach, y - dy, z), at(reach, y - dy, z)]
  facet([...bridge(front, 0), ...bridge(front, 0.004).reverse()], forward)
  facet([...bridge(front, 0), ...bridge(front - DEPTH, 0).reverse()], up)

  extras.push({ kind: 'solid', rect: atlas.regions.glasses, color })
  extras.push({ kind: 'solid', rect: atlas.regions.lens, color: LENS })
}
