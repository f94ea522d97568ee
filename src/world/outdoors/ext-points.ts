// What stands on the ground of an exterior, besides trees: bushes, rocks, and props with their lamps, fires and
// wheels. Handlers of the exterior table.
import type { Matrix4 } from 'three'
import { DEGREES, TAU } from '../../shared/maths'
import { hashStr, rng, rngOf } from '../../shared/random'
import { catalogPlacement, placementMatrix } from '../geo'
import { cachedBuild, catalogModel, renderMode } from '../models/catalog'
import { addRock, bushGeometry } from '../models/figures'
import { addProp } from '../models/figures-props'
import { cachedSketch, sketchMesh } from '../models/sketch'
import { FINAL_HOOKS } from '../registre'
import { deckHeight } from '../scene/settle'
import { addSolid } from '../scene/solids'
import type { CatalogModel, MapItem, MapWorld, ModelInfo, ScatterSpec } from '../types'
import { boxPlacement, radialProfile, wheeledPlacement } from './placement'
import { surfaceAt } from './roads'
import { redTint } from './trees'

export function bushHandler(world: MapWorld, item: MapItem): void {
  const { id, x, y: z, kind = '' } = item
  const scale = item.scale || 1
  const random = rng(hashStr(id))
  const yaw = random() * 6.28
  const tint = 0.85 + random() * 0.3
  const ground = world.heightAt(x, z)
  const model = catalogModel(item)
  if (model) {
    const M = catalogPlacement(model.entry, x, ground, z, yaw, scale)
    world.placeModel(item, model.root, M, model.final ? redTint(world, x, z, tint) : 1)
  } else {
    const sketch = cachedBuild(`bush/${kind}`, () => sketchMesh(bushGeometry(kind)))
    world.placeModel(item, sketch.group, placementMatrix(x, ground, z, yaw, scale), tint)
  }
  world.label(item.name ?? '', x, ground + 1.5, z, { max: 30 })
}

export function rockHandler(world: MapWorld, item: MapItem): void {
  const { id, x, y: z, kind = '' } = item
  const scale = item.scale || 1
  const base = world.baseY(item)
  const yaw = -(item.rot ?? 0) * DEGREES
  const model = catalogModel(item)
  const variant = hashStr(id) % 3
  const sketch = model
    ? null
    : cachedSketch(`rock/${kind}#${variant}`, batch => ({ r: addRock(batch, kind, `v${variant}`) }))
  const root = model?.root ?? sketch!.group
  const radius = model ? (Math.max(model.size.x, model.size.z) / 2) * model.entry.scale : sketch!.info.r!
  const M = model
    ? catalogPlacement(model.entry, x, base, z, yaw, scale)
    : placementMatrix(x, base - 0.15, z, yaw, scale)
  world.placeModel(item, root, M)
  addSolid(world, root, M)
  if (renderMode() === 'final' && FINAL_HOOKS.soilRim) {
    FINAL_HOOKS.soilRim(world, x, z, radius * scale * 1.3, radialProfile(world, root, M, x, z))
  }
  world.label(item.name ?? '', x, base + 2.5 * scale, z, { max: 50 })
}

// ------------------------------------------------------------------------------------------------- props

/** A `light` item this near replaces the lamp's own light. */
const LIGHT_TAKEN_OVER = 3

export function propHandler(world: MapWorld, item: MapItem): void {
  const { x, y: z, kind = '' } = item
  const hook = renderMode() === 'final' ? FINAL_HOOKS[`prop:${kind}`] : undefined
  if (hook) {
    hook(world, item)
    return
  }
  const base = Math.max(world.baseY(item), deckHeight(world, x, z))
  const yaw = -(item.rot ?? 0) * DEGREES
  const scale = item.scale || 1
  const model = catalogModel(item)
  const modelInfo: ModelInfo | undefined = model?.root.userData.info

  let info: ModelInfo
  if (model && modelInfo) {
    info = placeDescribed(world, item, model, modelInfo, base, yaw, scale)
  } else {
    const sketch = cachedSketch(`prop/${kind}`, batch => addProp(batch, kind))
    info = sketch.info
    if (model) {
      world.placeModel(item, model.root, catalogPlacement(model.entry, x, base, z, yaw, scale))
      const widest = Math.max(model.size.x, model.size.z)
      info = { ...info, r: (widest / 2) * model.entry.scale * scale * 0.8 }
    } else {
      world.placeModel(item, sketch.group, placementMatrix(x, base, z, yaw))
    }
  }

  if (info.r) world.obstacles.circle(x, z, info.r)
  const { light } = info
  if (light && !litByItem(world, x, z)) {
    const ahead = light.z ?? 0
    world.light({
      x: x + Math.sin(yaw) * ahead,
      y: base + light.y,
      z: z + Math.cos(yaw) * ahead,
      color: light.color,
      power: light.power,
      kind: light.kind,
      prio: light.prio ?? 1,
    })
  }
  world.label(item.name ?? '', x, base + 2.4, z, { max: 35 })
}

function litByItem({ map }: MapWorld, x: number, z: number): boolean {
  return map.items.some(o => o.type === 'light' && Math.hypot(o.x - x, o.y - z) < LIGHT_TAKEN_OVER)
}

/** They bring a level floor, or stand on legs of their own. */
const NEVER_TILTED = /tente|enceinte|place|météorite|projecteur|camion|jeep|voiture/

/** A model that says itself how it stands, shines, smokes and what one bumps into. Answers what its lamp needs. */
function placeDescribed(
  world: MapWorld,
  item: MapItem,
  model: CatalogModel,
  info: ModelInfo,
  base: number,
  yaw: number,
  scale: number,
): ModelInfo {
  const { x, y: z, kind = '' } = item
  const { root, entry } = model
  const onDeck = () => world.decks?.some(deck => deck.at(x, z) !== null) ?? false
  let M: Matrix4
  if (info.wheels) M = wheeledPlacement(world, entry, x, z, yaw, scale, info.wheels)
  else if (info.box && !NEVER_TILTED.test(kind) && !entry.offset.some(Boolean) && !onDeck()) {
    M = boxPlacement(world, entry, x, z, yaw, scale, info.box)
  } else M = catalogPlacement(entry, x, base, z, yaw, scale)
  world.placeModel(item, root, M)

  if (info.scatter) scatterAround(world, item, info.scatter, scale)
  if (info.glow || info.notches) FINAL_HOOKS.meteorFx?.(world, item, info, M, scale)
  if (info.spots && !item.eteint) FINAL_HOOKS.headlights?.(world, item, info, M, scale)
  if (info.lamps && !item.eteint) FINAL_HOOKS.lamps?.(world, item, info, M, scale)
  if (info.wheels && item.traces) FINAL_HOOKS.tireTracks?.(world, item, info, M)
  if (info.burnt) FINAL_HOOKS.scorch?.(world, item, info, M)
  if (info.fire) FINAL_HOOKS.fire?.(world, item, info, M)

  for (const [x1, z1, x2, z2] of info.segs ?? []) {
    const a = M.elements
    const at = (lx: number, lz: number) =>
      [a[0] * lx + a[8] * lz + a[12], a[2] * lx + a[10] * lz + a[14]] as const
    world.obstacles.seg(...at(x1, z1), ...at(x2, z2), 0.12, '*', null, !info.low)
  }

  if (info.r || info.box) addSolid(world, root, M)
  if (info.rim) {
    const rim = info.r! * scale * (info.notches ? 1.25 : 2.1)
    const top = base + model.size.y * scale
    FINAL_HOOKS.soilRim?.(world, x, z, rim, radialProfile(world, root, M, x, z), top)
  }
  return { ...info, r: 0, light: info.light && { ...info.light, y: info.light.y * scale } }
}

/** How near debris may lie to what else stands there; 1.1 for any other kind. */
const CLEARANCES: ReadonlyMap<string, number> = new Map([
  ['tente militaire', 5.5],
  ['enceinte de verre', 12],
  ['poste de travail', 1.8],
  ['camion militaire', 4.5],
  ['jeep', 3],
  ['voiture', 3.2],
  ['caisses de matériel', 1.6],
  ['générateur', 1.4],
])

/** Strews pieces round a prop, such as what the meteorite threw up. */
export function scatterAround(world: MapWorld, item: MapItem, spec: ScatterSpec, scale = 1): void {
  const slash = spec.key.indexOf('/')
  const model = catalogModel({ type: spec.key.slice(0, slash), kind: spec.key.slice(slash + 1) })
  if (!model) return
  const random = rngOf(`${item.id}:éclats`)
  const others = world.map.items
    .filter(o => o !== item && (o.type === 'prop' || o.type === 'npc') && Number.isFinite(o.x))
    .map(o => ({ x: o.x, z: o.y, r: (CLEARANCES.get(o.kind ?? '') ?? 1.1) * (o.scale || 1) }))
  const [min, max] = spec.size ?? [1, 1]

  for (let i = 0; i < spec.n; i++) {
    for (let attempt = 0; attempt < 8; attempt++) {
      const angle = random() * TAU
      const radius = (spec.r0 + (spec.r1 - spec.r0) * Math.sqrt(random())) * scale
      const x = item.x + Math.cos(angle) * radius
      const z = item.y + Math.sin(angle) * radius
      if (others.some(o => Math.hypot(o.x - x, o.z - z) <= o.r)) continue
      const size = (min + random() * (max - min)) * Math.sqrt(scale)
      const y = surfaceAt(world, x, z) - 0.05
      const yaw = random() * 6.28
      const pitch = (random() - 0.5) * 0.6
      const roll = (random() - 0.5) * 0.6
      const M = placementMatrix(x, y, z, yaw, size, size, size, pitch, roll)
      world.placeModel(item, model.root, M)
      addSolid(world, model.root, M)
      break
    }
  }
}
