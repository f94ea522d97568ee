// Rags on ropes, laundry and drapes: strips of three segments that flutter in the wind, rise in a fire's draught
// and give way to bodies. The props hang them; they move on the graphics card, or else by `stepRags`.

import { Vector3 } from 'three'
import { WIND_UNIFORMS } from '../../world/outdoors/weather'
import { chooseMode, hookRenderer } from '../../world/render/gpu'
import type { MapWorld, PushingBody } from '../../world/types'
import type { ClothSimulation, RagGroup, RagStrip } from '../types'
import { MAX_STEP, pushingBodies } from './simulation'
import { GpuRags, RAG_PROGRAMS } from './tissus-gpu'
import { CLOTH_SETTINGS, hasTerrain, windNow } from './tissus-regles'

export { CLOTH_SETTINGS }

const { n: SEGMENTS, body: BODY, heat: HEAT } = CLOTH_SETTINGS
/** The six corners of a segment: its upper or lower row, and the side. */
const ROWS = [0, 0, 1, 0, 1, 1]
/**
 * Read with ROWS, the corners make two triangles that share a diagonal. RIBBONS derives the same
 * order from gl_VertexID.
 */
const SIDES = [-1, 1, 1, -1, 1, -1]

/**
 * Scratch for one strip at a time: `stepRags` loads it, the helpers below change it in place, and
 * it is written back before the next strip. Index 0 is the top.
 */
const _p = Array.from({ length: SEGMENTS + 1 }, () => new Vector3())
const _q = Array.from({ length: SEGMENTS + 1 }, () => new Vector3())
const _air = new Vector3()
const _speed = new Vector3()
const _face = new Vector3()
const _flow = new Vector3()
const _link = new Vector3()

/**
 * A world has one simulation, kept on the world itself; asking again returns it and adds no second
 * animation step.
 */
export function clothSimulation(world: MapWorld): ClothSimulation {
  if (world._tissus) return world._tissus
  let gpu: GpuRags | null = null
  const groupes: RagGroup[] = []
  const sim: ClothSimulation = {
    mode: 'attente',
    groupes,
    stats: { pieces: 0, maillages: 0 },
    ajouter(group) {
      groupes.push(group)
      hookRenderer(group.mesh)
    },
    // Null until the rags have moved to the card.
    tampons: () => gpu?.buffers() ?? null,
  }
  // Groups are taken with the points that they have at this moment. `maillages` then doubles as
  // the index of the first group that the processor still has to step; while it is 0, the loop
  // below steps them all.
  const moveToCard = () => {
    gpu = new GpuRags(groupes)
    sim.stats = { pieces: gpu.strips, maillages: groupes.length }
  }
  world.anims.push((elapsed, step) => {
    const dt = Math.min(step, MAX_STEP)
    // Written as a negation so that NaN is turned away as well as 0.
    if (!(dt > 0) || !groupes.length) return
    if (chooseMode(sim, RAG_PROGRAMS, moveToCard)) gpu?.step(world, elapsed, dt)
    // Groups hung after the move stay with the processor.
    for (let i = sim.stats.maillages; i < groupes.length; i++) groupes[i].cpu(elapsed, dt)
  })
  world._tissus = sim
  return sim
}

/** A group's step on the processor, down to its mesh. */
export function stepRags(world: MapWorld, group: RagGroup, t: number, step: number): void {
  // Half of the capped step, for the two substeps below.
  const tau = Math.min(step, MAX_STEP) / 2
  if (!(tau > 0)) return
  const { list, P, Q } = group
  const bodies = pushingBodies(world)
  for (let s = 0; s < list.length; s++) {
    const strip = list[s]
    const first = 3 * (SEGMENTS + 1) * s
    for (let j = 0; j <= SEGMENTS; j++) {
      _p[j].fromArray(P, first + 3 * j)
      _q[j].fromArray(Q, first + 3 * j)
    }
    // The air is worked out once per strip, at its top, and both substeps use it.
    airAt(strip, group, t)
    // Tightening comes last because wind and bodies both stretch the links. It runs twice, since
    // correcting a lower link shifts the point above and disturbs the link before it.
    for (let substep = 0; substep < 2; substep++) {
      blow(strip, group, t, tau)
      for (const body of bodies) brush(strip, body, world, group, tau)
      tighten(strip)
      tighten(strip)
    }
    // Starts at 1: the top never moves, so it needs no writing back.
    for (let j = 1; j <= SEGMENTS; j++) {
      _p[j].toArray(P, first + 3 * j)
      _q[j].toArray(Q, first + 3 * j)
    }
  }
  shapeRags(group)
}

/** Writes the group's points into its mesh: ribbons that stay level across, and narrow towards the foot. */
export function shapeRags({ list, P, mesh }: RagGroup): void {
  const { position } = mesh.geometry.attributes
  for (let vertex = 0; vertex < 6 * SEGMENTS * list.length; vertex++) {
    const s = Math.floor(vertex / (6 * SEGMENTS))
    // Vertex 8 lies in segment 1 and is its corner 2, a lower one, so it takes row 2.
    const row = (Math.floor(vertex / 6) % SEGMENTS) + ROWS[vertex % 6]
    const { ax, w } = list[s]
    // Full width at the top and 0.88 of it at the foot, 4% less with each row, as in RIBBONS.
    const out = SIDES[vertex % 6] * (w / 2) * (1 - (0.12 * row) / SEGMENTS)
    const i = 3 * ((SEGMENTS + 1) * s + row)
    position.setXYZ(vertex, P[i] + ax.x * out, P[i + 1], P[i + 2] + ax.z * out)
  }
  position.needsUpdate = true
}

/** Gusts run along the wind as waves; a fire draws the air in and up. */
function airAt({ T, ph }: RagStrip, { fire, wk, tk }: RagGroup, t: number): void {
  const { sin, cos } = Math
  const { strength, direction: d } = windNow()
  const crest = sin(0.9 * t - (T.x * d.x + T.z * d.y) * CLOTH_SETTINGS.gustLen + 0.05 * ph)
  // Runs from 0.2 in a lull to 1.15 on a crest, so the wind never reverses. The crest is cut at 0
  // first, because a negative number to the power 1.5 is NaN.
  const wave = 0.35 + 0.65 * Math.max(0, crest) ** 1.5 + 0.15 * sin(2.7 * t + ph)
  const wind = strength * CLOTH_SETTINGS.wind * (0.55 + 0.45 * WIND_UNIFORMS.uGust.value) * wave * wk
  const fx = fire ? fire.x - T.x : 0
  const fz = fire ? fire.z - T.z : 0
  // A strip right at the fire would divide by zero; with 1 it gets no sideways pull, just lift.
  const away = Math.hypot(fx, fz) || 1
  // Eight metres away this is 22 / 11 = 2 before the flicker. `pull` is then 0.2 per metre of
  // offset, which makes 1.6 towards the fire.
  const heat = fire
    ? (HEAT.k / (away + HEAT.d0)) * (1 + 0.55 * sin(7.3 * t + ph) * sin(3.1 * t + 0.7 * ph))
    : 0
  const pull = (heat * HEAT.in) / away
  const swirl = CLOTH_SETTINGS.turb * (0.6 + 0.4 * heat) * tk
  _air.set(
    d.x * wind + fx * pull + (sin(2.3 * t + ph) + 0.5 * sin(5.9 * t + 3.1 * ph)) * swirl,
    heat * HEAT.up * (0.6 + 0.4 * sin(5.1 * t + 1.3 * ph)) + 0.5 * sin(3.7 * t + 2.1 * ph) * swirl,
    d.y * wind + fz * pull + (cos(1.9 * t + 1.7 * ph) + 0.5 * cos(6.7 * t + 2.3 * ph)) * swirl,
  )
}

/**
 * Verlet integration: no speed is stored, it is the distance between a point's present and former
 * places.
 */
function blow({ ax, ph }: RagStrip, { cn, fl }: RagGroup, t: number, tau: number): void {
  for (let j = 1; j <= SEGMENTS; j++) {
    _speed.subVectors(_p[j], _q[j]).multiplyScalar(CLOTH_SETTINGS.damp)
    _face.crossVectors(ax, _link.subVectors(_p[j], _p[j - 1])).normalize()
    // The air as the moving cloth feels it. `_speed` is a distance per substep, so dividing by
    // `tau` makes it a speed.
    _flow.copy(_air).addScaledVector(_speed, -1 / tau)
    const excited = 0.3 + 0.35 * Math.min(3, Math.hypot(_flow.x, _flow.z))
    const flutter = Math.sin(t * (9 + 2.3 * j) + ph + 1.3 * j) * fl * excited * (j / SEGMENTS)
    // `acc` is `_face` itself, overwritten. The dot product is still right because the argument is
    // evaluated before the vector is scaled.
    const acc = _face
      .multiplyScalar(cn * _flow.dot(_face) + flutter)
      .addScaledVector(_flow, CLOTH_SETTINGS.ct)
    acc.y -= CLOTH_SETTINGS.g
    // Must come before the move, or the next substep would find no speed.
    _q[j].copy(_p[j])
    _p[j].add(_speed).addScaledVector(acc, tau * tau)
  }
}

function brush({ T, h }: RagStrip, body: PushingBody, world: MapWorld, group: RagGroup, tau: number): void {
  const { x, z, vx = 0, vz = 0 } = body
  // A cheap box test: a strip can't swing much farther than its length, so distant bodies are
  // dropped before the ground is looked up.
  if (Math.abs(x - T.x) > h + 0.8 || Math.abs(z - T.z) > h + 0.8) return
  const ground = hasTerrain(world) ? world.heightAt(x, z) : group.ground
  for (let j = 1; j <= SEGMENTS; j++) {
    const p = _p[j]
    const l = Math.hypot(p.x - x, p.z - z)
    if (p.y < ground + 0.1 || p.y > ground + BODY.h || l >= BODY.r) continue
    // Moves the point out to the body's radius: at 0.12 from the centre the factor is 2, which
    // adds 0.24 and makes 0.36. Dead centre there is no direction, and the body's speed alone
    // shifts it.
    const out = (BODY.r - l) / (l || 1)
    p.x += (p.x - x) * out + vx * tau * 0.4
    p.z += (p.z - z) * out + vz * tau * 0.4
  }
}

/** The top stays on the rope. */
function tighten({ sh }: RagStrip): void {
  // With links of 0.5 and one stretched to 0.6, the first link moves its lower point by the full
  // 0.1, as the top is fixed; further down both ends move 0.05.
  for (let j = 1; j <= SEGMENTS; j++) {
    const length = _link.subVectors(_p[j], _p[j - 1]).length() || 1e-6
    _link.multiplyScalar(((length - sh) / length) * (j > 1 ? 0.5 : 1))
    _p[j].sub(_link)
    if (j > 1) _p[j - 1].add(_link)
  }
}
