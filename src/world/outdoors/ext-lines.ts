// The lines of an exterior: roads, streams and railways, cables, and fences. Handlers of the exterior table.

import { type BufferAttribute, Mesh, Vector3 } from 'three'
import { DEGREES } from '../../shared/maths'
import { hashStr, rng } from '../../shared/random'
import { CAMERA_BLOCKING_FENCES, FENCE_JUMP_MAX, placementMatrix } from '../geo'
import { materialForKind } from '../models/batch'
import { catalogModel, renderMode } from '../models/catalog'
import { FINAL_HOOKS } from '../registre'
import type { BatchBuilder, CatalogModel, MapItem, MapWorld, Point2 } from '../types'
import { Roads } from './roads'
import { groundRibbon, outlineLine } from './terrain'

// ------------------------------------------------------------------------------------------------- paths

interface PathKind {
  /** Material, and colour when it isn't water. */
  kind: string
  colour?: string
  /** Height above the ground. */
  lift: number
  /** Metres for one repeat of the texture. */
  repeat: number
}

/**
 * Also the look of a kind that is not in the table.
 */
const TRAIL: PathKind = { kind: 'decal-path', colour: '#8a6c48', lift: 0.07, repeat: 4 }
export const PATH_KINDS: ReadonlyMap<string, PathKind> = new Map([
  ['route', { kind: 'decal-asphalt', colour: '#7a7a78', lift: 0.08, repeat: 6 }],
  ['chemin', TRAIL],
  ['sentier', { kind: 'decal-path', colour: '#9a8260', lift: 0.06, repeat: 3 }],
  ['rivière', { kind: 'water', lift: 0.22, repeat: 6 }],
  ['ruisseau', { kind: 'water', lift: 0.14, repeat: 3 }],
  ['voie ferrée', { kind: 'decal-ballast', colour: '#6a645c', lift: 0.08, repeat: 3 }],
])
/** In the final look they are painted into the ground. */
const PAINTED: ReadonlySet<string> = new Set(['chemin', 'sentier'])
const WATER_REPEAT = 4

export function pathHandler(world: MapWorld, item: MapItem): void {
  const pts = item.pts!
  const kind = item.kind || 'chemin'
  // A width of 0 counts as not given.
  const width = item.width || 3
  const label = (x: number, z: number) =>
    world.label(item.name ?? '', x, world.heightAt(x, z) + 2, z, { max: 70, cls: 'zone' })

  if (renderMode() === 'final' && PAINTED.has(kind)) {
    // The middle is taken by number, not by length: of two points it is the second.
    label(...pts[Math.floor(pts.length / 2)])
    return
  }
  const look = PATH_KINDS.get(kind) ?? TRAIL
  // The track, the roads and the label below all use these samples, so they follow the same line
  // as the ribbon.
  const { geometry, samples } = groundRibbon(world, pts, width, look.lift, look.repeat)
  if (look.kind === 'water') {
    const position = geometry.attributes.position as BufferAttribute
    const uv = geometry.attributes.uv as BufferAttribute
    for (let i = 0; i < uv.count; i++) {
      // Replaces the ribbon's own coordinates with the place in the world, at the same 4 m as the
      // ponds, so the pattern runs on where a stream enters one.
      uv.setXY(i, position.getX(i) / WATER_REPEAT, position.getZ(i) / WATER_REPEAT)
    }
    const surface = new Mesh(geometry, materialForKind('water'))
    surface.renderOrder = 1
    world.add(surface, item)
  } else {
    world.batchOf(item).geo(geometry, look.colour, look.kind, { uv: 'keep', jitter: 0 })
    // Created by the first path that isn't water, then shared by the others. Water is never laid
    // in it.
    world.roads ??= new Roads()
    world.roads.lay(samples, width, look.lift, look.kind !== 'decal-path')
  }
  if (kind === 'voie ferrée') layTrack(world, world.batchOf(item), samples, width)
  const middle = samples[Math.floor(samples.length / 2)]
  label(middle.x, middle.z)
}

const SLEEPER_SPACING = 0.7
/** From the middle of the track to a rail. */
const HALF_GAUGE = 0.72

function layTrack(world: MapWorld, batch: BatchBuilder, samples: readonly Vector3[], width: number): void {
  // A track 3 m wide gets the full 2.4 m, one of 2 m gets 1.6 m.
  const sleeper = Math.min(2.4, 0.8 * width)
  // (nx, nz) points across the track. Either rail takes the height of the ground beneath itself,
  // so the two may differ on a side slope.
  const railAt = (p: Vector3, side: number, nx: number, nz: number) => {
    const x = p.x + side * HALF_GAUGE * nx
    const z = p.z + side * HALF_GAUGE * nz
    return new Vector3(x, world.heightAt(x, z) + 0.26, z)
  }
  // Carried over from one sample to the next, or the spacing would start again at each of them.
  let travelled = 0
  for (let i = 1; i < samples.length; i++) {
    const a = samples[i - 1]
    const b = samples[i]
    const length = a.distanceTo(b)
    // Two samples in the same place would give a direction of 0 / 0.
    if (length === 0) continue
    const dx = (b.x - a.x) / length
    const dz = (b.z - a.z) / length
    travelled += length
    while (travelled > SLEEPER_SPACING) {
      // Steps back from `b` by what was travelled too far. With pieces of 0.9 m the first sleeper
      // is at t = 0.78, 0.7 m along, and 0.2 m remain; the next one comes 0.5 m into the second
      // piece, at 1.4 m.
      const t = 1 - (travelled - SLEEPER_SPACING) / length
      const x = a.x + (b.x - a.x) * t
      const z = a.z + (b.z - a.z) * t
      const y = world.heightAt(x, z) + 0.1
      // The angle turns the box's depth along the track, so its long side lies across.
      batch.box(sleeper, 0.1, 0.25, x, y, z, '#3a2a20', 'wood', Math.atan2(dx, dz))
      travelled -= SLEEPER_SPACING
    }
    for (const side of [-1, 1]) {
      // (dz, -dx) is the direction turned by a quarter, and `side` picks the left or the right
      // rail.
      batch.beam(railAt(a, side, dz, -dx), railAt(b, side, dz, -dx), 0.07, 0.12, '#4a4440', 'metal')
    }
  }
}

// ------------------------------------------------------------------------------------------------ cables

const CABLE_COLOURS: ReadonlyMap<string, string> = new Map([
  ['gaine', '#d8b020'],
  ['tuyau', '#3c5a78'],
])

export function cableHandler(world: MapWorld, item: MapItem): void {
  // In the final look a registered hook draws the cable instead; otherwise the line below does.
  if (renderMode() === 'final' && FINAL_HOOKS.cable) {
    FINAL_HOOKS.cable(world, item)
    return
  }
  const colour = CABLE_COLOURS.get(item.kind ?? '') ?? '#141516'
  world.add(outlineLine(world, item.pts!, 0.05, colour, false), item, false)
}

// ------------------------------------------------------------------------------------------------ fences

const WOODEN = 'clôture de bois'
/** Metres of one section when no model gives them; 2.2 for any other kind. */
const SECTION_LENGTHS: ReadonlyMap<string, number> = new Map([
  ['barbelés', 3],
  ['palissade', 0.26],
  ['muret de pierre', 1.5],
  ['haie', 1.5],
])
/** Half thickness of the collider; 0.12 for any other kind. */
const HALF_THICKNESS: ReadonlyMap<string, number> = new Map([
  ['haie', 0.45],
  ['muret de pierre', 0.3],
])
/** Nobody vaults thorns. */
const NEVER_VAULTED: ReadonlySet<string> = new Set(['barbelés', 'haie'])

export function fenceHandler(world: MapWorld, item: MapItem): void {
  const kind = item.kind || WOODEN
  // A height of 0 falls back to 1.2 too.
  const h = item.height || 1.2
  // The resolved kind is passed on, so that a fence without one finds the model of the wooden
  // fence.
  const model = catalogModel({ ...item, kind })
  const own = model && (model.entry.length || model.size.x * model.entry.scale)
  // `||` lets the table answer when there is no model and also when the model's length comes out
  // as 0.
  const section = own || (SECTION_LENGTHS.get(kind) ?? 2.2)
  const points = groundPoints(world, item.pts!, section)

  // Made from the item's own points and not from the sections, so one bumps into the same fence
  // whatever the look.
  fenceColliders(world, item, kind, h)
  if (model) {
    placeSections(world, item, kind, h, model, points)
    // Called after the sections have been placed, and only for a fence that has a model.
    if (renderMode() === 'final') FINAL_HOOKS[`fence:${kind}`]?.(world, item, points, h)
  } else {
    sketchFence(world.batchOf(item), item.id, kind, h, points)
  }
  const middle = points[Math.floor(points.length / 2)]
  world.label(item.name ?? '', middle.x, middle.y + h + 1, middle.z, { max: 40 })
}

/** Where the sections meet, on the ground. */
function groundPoints(world: MapWorld, pts: readonly Point2[], section: number): Vector3[] {
  const points: Vector3[] = []
  const put = (x: number, z: number) => points.push(new Vector3(x, world.heightAt(x, z), z))
  for (let i = 1; i < pts.length; i++) {
    const [ax, az] = pts[i - 1]
    const [bx, bz] = pts[i]
    // Rounded to whole pieces, which are then stretched to fit: 10 m at 2.2 makes 4.5, so 5 pieces
    // of 2 m. At least one, or a short edge would leave a gap.
    const pieces = Math.max(1, Math.round(Math.hypot(bx - ax, bz - az) / section))
    // Stops before the end of the edge, since the next edge starts with that same corner. Only the
    // very last point has to be added after the loop.
    for (let k = 0; k < pieces; k++) put(ax + ((bx - ax) * k) / pieces, az + ((bz - az) * k) / pieces)
  }
  put(...pts[pts.length - 1])
  return points
}

function fenceColliders(world: MapWorld, item: MapItem, kind: string, h: number): void {
  const pts = item.pts!
  const half = HALF_THICKNESS.get(kind) ?? 0.12
  // The limit itself can still be vaulted.
  const vaulted = h <= FENCE_JUMP_MAX && !NEVER_VAULTED.has(kind)
  // A fence of at most the vaulting height never hides, so a low hedge stops the walker but not
  // the view.
  const hides = h > FENCE_JUMP_MAX && CAMERA_BLOCKING_FENCES.has(kind)
  for (let i = 1; i < pts.length; i++) {
    const [ax, az] = pts[i - 1]
    const [bx, bz] = pts[i]
    if (!vaulted) {
      world.obstacles.seg(ax, az, bx, bz, half, '*', null, hides)
      continue
    }
    // One tag to a segment, shared by its collider and its jump, so that a vault can lift exactly
    // the collider it crosses.
    const tag = `saut:${item.id}:${i - 1}`
    world.obstacles.seg(ax, az, bx, bz, half, '*', tag)
    world.jumps ??= []
    world.jumps.push({ ax, az, bx, bz, r: half, top: h, tag })
  }
}

function placeSections(
  world: MapWorld,
  item: MapItem,
  kind: string,
  h: number,
  model: CatalogModel,
  points: readonly Vector3[],
): void {
  const { root, size, entry } = model
  world.sections ??= []
  for (let k = 0; k + 1 < points.length; k++) {
    const p = points[k]
    const q = points[k + 1]
    const length = Math.hypot(q.x - p.x, q.z - p.z)
    // Too short to have a direction. `k` still advances, so the recorded numbers may skip one.
    if (length < 0.001) continue
    // Stands at the lower end and is pitched up to the higher one. Its width is stretched to the
    // gap: a 3 m section on a 10 m edge covers 3.33 m, a factor of 1.11. The angle is negated
    // because a positive turn about y takes x towards -z.
    const placement = placementMatrix(
      (p.x + q.x) / 2,
      Math.min(p.y, q.y),
      (p.z + q.z) / 2,
      -Math.atan2(q.z - p.z, q.x - p.x) + entry.rotY * DEGREES,
      length / size.x,
      h / size.y,
      entry.scale,
      0,
      Math.atan2(q.y - p.y, length),
    )
    const rec = world.placeModel(item, root, placement)
    world.sections.push({ o: item, kind, k, p, q, h, rec, size })
  }
}

/**
 * Scratch vectors, overwritten by each beam of a sketch; nothing may hold on to them.
 */
const _raised = new Vector3()
const _raisedEnd = new Vector3()

function sketchFence(
  batch: BatchBuilder,
  id: string,
  kind: string,
  h: number,
  points: readonly Vector3[],
): void {
  // Seeded by the id, so a fence keeps its uneven tops and turned posts from one build to the
  // next.
  const random = rng(hashStr(id))
  const beam = (p: Vector3, q: Vector3, up: number, w: number, d: number, colour: string, grain: string) => {
    // Works on a copy, because the points are used again for the next section and by the caller
    // for the label.
    _raised.copy(p).y += up
    _raisedEnd.copy(q).y += up
    batch.beam(_raised, _raisedEnd, w, d, colour, grain)
  }
  for (let k = 0; k < points.length; k++) {
    const p = points[k]
    // Undefined at the last point, where no section begins. Hedges, walls and palisades stop
    // there, while the other kinds still set their closing post.
    const q: Vector3 | undefined = points[k + 1]
    switch (kind) {
      case 'haie':
      case 'muret de pierre': {
        if (!q) break
        const hedge = kind === 'haie'
        // One draw to a section, so the top is uneven from piece to piece: 0.9 to 1.15 of the
        // height for a hedge, 0.8 to 1.1 for a wall.
        const top = h * (hedge ? 0.9 + random() * 0.25 : 0.8 + random() * 0.3)
        if (hedge) beam(p, q, top / 2, 0.9, top + 0.3, '#2e4a24', 'leaves')
        else beam(p, q, top / 2, 0.55, top + 0.3, '#7a766c', 'stone')
        break
      }
      case 'palissade': {
        if (!q) break
        const along = -Math.atan2(q.z - p.z, q.x - p.x)
        // One board to a point. Sections are 0.26 m without a model, so boards of 0.22 m leave a
        // gap of about 4 cm.
        batch.box(0.22, h + random() * 0.3, 0.1, p.x, p.y - 0.1, p.z, '#5a4632', 'boards', along)
        break
      }
      default: {
        const wire = kind === 'barbelés'
        const w = wire ? 0.07 : 0.12
        // The post is let down by 0.1 and made longer by as much, so that it doesn't hover on
        // uneven ground. Its turn is drawn too, up to 1 radian.
        batch.box(w, h + 0.1, w, p.x, p.y - 0.1, p.z, wire ? '#4a4038' : '#6a5440', 'wood', random())
        if (!q) break
        // The strands are shares of the height: 0.42, 0.78 and 1.14 m for a fence of 1.2 m.
        if (wire) for (const up of [0.35, 0.65, 0.95]) beam(p, q, h * up, 0.02, 0.02, '#3a3632', 'metal')
        else for (const up of [0.45, 0.88]) beam(p, q, h * up, 0.07, 0.12, '#7a6448', 'wood')
      }
    }
  }
}
