// What stands on a map without being scenery: things to pick up, people, monsters, the player's start, triggers,
// lights and notes. Handlers of both kinds of map. The map viewer shows them all; the game keeps what can be
// picked up and hides the rest, since it brings in people and monsters of its own.
import {
  AdditiveBlending,
  BoxGeometry,
  BufferGeometry,
  Color,
  EdgesGeometry,
  Group,
  Line,
  LineBasicMaterial,
  LineSegments,
  Mesh,
  type Object3D,
  Sprite,
  SpriteMaterial,
  type Texture,
  Vector3,
} from 'three'
import { clamp, DEGREES, TAU } from '../../shared/maths'
import { hashStr, rng } from '../../shared/random'
import { catalogPlacement, placementMatrix } from '../geo'
import { materialForKind } from '../models/batch'
import { cachedBuild, catalogModel, renderMode } from '../models/catalog'
import { itemModel, sketchFigure, spawnModel } from '../models/figures-people'
import { cachedSketch } from '../models/sketch'
import { FINAL_HOOKS, SERVICES } from '../registre'
import { cellHash, makeTexture } from '../textures/tex'
import type { MapItem, MapWorld } from '../types'
import { deckHeight } from './settle'

// ------------------------------------------------------------------------------------- things to pick up

/** Metres across while it rests, and by how much it flares up every three seconds. */
const GLINT = { size: 0.14, flare: 0.4, rate: 2, sharpness: 12 }

/** The thing itself turns and bobs under a star that twinkles now and then. */
export function itemMarker(world: MapWorld, item: MapItem): void {
  // The map's y is the world's z, here and in the other handlers; world y is height.
  const { x, y: z, kind = '' } = item
  // Indoors a thing may lie on furniture. When there is none below it, the floor height counts.
  const h = (world.floors.length ? world.furnTop(item) : null) ?? world.baseY(item)
  const model = itemMarkerContent(world, item)
  const glint = new Sprite(
    new SpriteMaterial({
      map: glintTexture(),
      color: '#fff4c0',
      fog: false,
      transparent: true,
      depthWrite: false,
      blending: AdditiveBlending,
    }),
  )
  glint.position.y = 0.55
  // Rays pass through the star, so its flare does not widen what can be picked.
  glint.raycast = () => {}
  const marker = new Group().add(model, glint)
  marker.position.set(x, h + 0.02, z)
  world.add(marker, item)

  // Taken from the place, so that things lying apart do not move in step and a thing keeps its
  // rhythm when the map is built again.
  const phase = 6 * cellHash(10 * x, 10 * z)
  world.anims.push(t => {
    model.rotation.y = 0.9 * t + phase
    model.position.y = 0.05 + 0.03 * Math.sin(2 * t + phase)
    // The high power turns a sine into a short flash: 0.9 already gives only 0.28. Negative values
    // are cut off first, as an even power would make them flash too. At the peak the star measures
    // 0.14 + 0.4 = 0.54.
    const flare = Math.max(0, Math.sin(GLINT.rate * t + phase)) ** GLINT.sharpness
    glint.scale.setScalar(GLINT.size + GLINT.flare * flare)
    glint.material.opacity = 0.6 + 0.4 * flare
  })
  const label = world.label(item.name || kind, x, h + 0.9, z, {
    sub: (item.qty ?? 1) > 1 ? `× ${item.qty}` : '',
    max: 25,
    cls: 'item',
    floor: item.floor,
  })
  world.itemMarks ??= []
  // Kept with its label and its height without the 0.02, so that settling can lift mark and text
  // together.
  world.itemMarks.push({ g: marker, o: item, y: h, label })
}

/** Four rays, wide enough for the game's large pixels. */
function glintTexture(): Texture {
  // Fades to nothing at the end of the ray and falls off quickly beside it: 0.1 off the axis
  // leaves about a third.
  const ray = (along: number, across: number) =>
    (1 - Math.abs(along)) ** 1.5 * Math.exp(-11 * Math.abs(across))
  return makeTexture(
    'éclat',
    64,
    () => (u, v) => {
      const x = 2 * u - 1
      const y = 2 * v - 1
      // Both rays reach 1 at the centre, so their sum of 2 is capped before it becomes an alpha of
      // 255.
      return [255, 255, 255, 255 * Math.min(1, ray(x, y) + ray(y, x))]
    },
    { alpha: true, repeat: false },
  )
}

/**
 * In final mode a model that is ready is used at once. Otherwise the sketch stands in and its
 * children are replaced when the model arrives. The group itself has to stay the same, since the
 * caller's animation already holds it. If no model comes or loading fails, the sketch remains.
 */
function itemMarkerContent(world: MapWorld, item: MapItem): Group {
  const kind = item.kind ?? ''
  const sketch = () => world.marker(item, cachedBuild(`item/${kind}`, () => itemModel(kind)).group)
  if (renderMode() !== 'final') return sketch()

  const name = item.name || kind
  const model = SERVICES.inventoryModelNow(name, kind)
  if (model) return new Group().add(SERVICES.itemMarkerModel(model))
  const content = sketch()
  SERVICES.inventoryModelAsync(name, kind)
    .then(late => late && content.clear().add(SERVICES.itemMarkerModel(late)))
    .catch(error => console.warn(`Vue 3D : modèle de « ${name} » absent`, error))
  return content
}

// ------------------------------------------------------------------------------------ people and monsters

const MOST_FIGURES = 12
const RING_STEPS = 48

/**
 * Figures and ring are children of one group at the item's ground height, so their own heights are
 * differences from it. That lets each stand on sloping ground.
 */
export function monsterMarker(world: MapWorld, item: MapItem): void {
  const { id, x, y: z, kind = '', radius } = item
  const h = world.baseY(item)
  const groundAt = (dx: number, dz: number) => world.baseY(item, x + dx, z + dz) - h
  // Rounded and held between 1 and 12: 0 gives one figure, 30 gives twelve.
  const count = clamp(Math.round(item.count ?? 1), 1, MOST_FIGURES)
  // Seeded by the id, so a group looks the same at each build. The draws come in a fixed order;
  // one more in between would shift all places after it.
  const random = rng(hashStr(id))
  // A single monster stands on its point. With radius 6, three spread over min(3, 2) = 2 m and
  // twelve over min(3, 5.6) = 3 m.
  const spread = count > 1 ? Math.min(0.5 * (radius ?? 3), 0.8 + 0.4 * count) : 0

  const group = new Group()
  const figures: Object3D[] = []
  for (let k = 0; k < count; k++) {
    const angle = (TAU * k) / count + random()
    const distance = spread * (0.4 + 0.6 * random())
    const dx = distance * Math.cos(angle)
    const dz = distance * Math.sin(angle)
    // One of three looks, v0 to v2. The look is part of the cache key, so a kind needs three
    // sketches at most, however many figures there are.
    const seed = `v${hashStr(id + k) % 3}`
    const sketch = cachedBuild(`monster/${kind}#${seed.slice(1)}`, () => sketchFigure('monster', kind, seed))
    const figure = world.marker(item, sketch.group)
    figure.position.set(dx, groundAt(dx, dz), dz)
    figure.rotation.y = 6.28 * random()
    group.add(figure)
    figures.push(figure)
  }
  // No ring for a missing or zero radius.
  if (radius) group.add(actionRing(radius, groundAt))
  group.position.set(x, h, z)
  world.add(group, item)

  const phase = 6 * random()
  world.anims.push(t => {
    for (let k = 0; k < figures.length; k++) {
      figures[k].rotation.z = 0.06 * Math.sin(1.3 * t + phase + k)
      figures[k].rotation.y += 0.002 * Math.sin(0.3 * t + k)
    }
  })
  const many = count > 1 ? ` × ${count}` : ''
  const behaviour = item.behavior ? ` · ${item.behavior}` : ''
  world.label(item.name || kind, x, h + 2.3, z, {
    sub: kind + many + behaviour,
    max: 45,
    cls: 'monster',
    floor: item.floor,
  })
}

/** How far the group goes from its place. */
function actionRing(radius: number, groundAt: (dx: number, dz: number) => number): Line {
  // One point more than there are steps: the last repeats the first, because a Line does not close
  // itself. Each point takes its own ground height, plus 0.08 to stay clear of the surface.
  const points = Array.from({ length: RING_STEPS + 1 }, (_, k) => {
    const a = (TAU * k) / RING_STEPS
    const dx = radius * Math.cos(a)
    const dz = radius * Math.sin(a)
    return new Vector3(dx, groundAt(dx, dz) + 0.08, dz)
  })
  const material = new LineBasicMaterial({ color: '#c0301e', transparent: true, opacity: 0.6 })
  return new Line(new BufferGeometry().setFromPoints(points), material)
}

export function npcMarker(world: MapWorld, item: MapItem): void {
  const { id, x, y: z, name, role } = item
  // On a deck the person stands on the boards instead of the ground below; the higher of the two
  // counts.
  const h = Math.max(world.baseY(item), deckHeight(world, x, z))
  const sketch = () => {
    const variant = hashStr(id) % 3
    return cachedBuild(`npc#${variant}`, () => sketchFigure('npc', role ?? '', `v${variant}`)).group
  }
  // The hook is asked in final mode only. Where it is absent or returns nothing, the sketch is
  // built, and not before.
  const hooked = renderMode() === 'final' ? FINAL_HOOKS.figure?.(item) : null
  const figure = world.marker(item, hooked ?? sketch())
  figure.position.set(x, h, z)
  // Map turns run the other way from rotations about y, hence the sign: 90 degrees become −π/2.
  figure.rotation.y = -(item.rot ?? 0) * DEGREES
  world.add(figure, item)
  // Without a name the role becomes the title, and the line below stays empty so that it does not
  // appear twice.
  world.label(name || role || 'PNJ', x, h + 2.2, z, {
    sub: name && role ? role : '',
    max: 40,
    cls: 'npc',
    floor: item.floor,
  })
}

/** Where the player begins; the last one of the map counts. */
export function spawnHandler(world: MapWorld, item: MapItem): void {
  const { x, y: z, floor } = item
  const y = world.baseY(item)
  const yaw = -(item.rot ?? 0) * DEGREES
  const marker = world.marker(item, cachedBuild('spawn', spawnModel).group)
  marker.position.set(x, y, z)
  marker.rotation.y = yaw
  world.add(marker, item)
  world.spawn = { x, y, z, yaw, floor: floor ?? null }
  world.label(item.name || 'Départ', x, y + 1.2, z, { max: 40, cls: 'spawn', floor })
}

// -------------------------------------------------------------------------------- triggers, lights, notes

const TRIGGER_HEIGHT = 2.5

/** A volume that only soft picking finds: one points through it at what it holds. */
export function triggerVolume(world: MapWorld, item: MapItem): void {
  const { x, y: z, kind, floor } = item
  const y = world.baseY(item)
  const box = new BoxGeometry(item.w ?? 2, TRIGGER_HEIGHT, item.d ?? 2)
  const volume = new Mesh(box, materialForKind('trigger'))
  // A box is centred on its origin, so it is raised by half its height to stand on the ground.
  volume.position.set(x, y + TRIGGER_HEIGHT / 2, z)
  volume.rotation.y = -(item.rot ?? 0) * DEGREES
  volume.renderOrder = 3
  // Set by hand because the volume goes straight to its parent and to the soft list, instead of
  // through `world.add`.
  volume.userData.itemId = item.id
  const edge = new LineBasicMaterial({ color: '#d94aa0', transparent: true, opacity: 0.7 })
  volume.add(new LineSegments(new EdgesGeometry(box), edge))
  world.parentOf(item).add(volume)
  world.soft.push(volume)
  world.label(item.name || kind || '', x, y + 2.8, z, {
    sub: `déclencheur · ${kind ?? ''}`,
    max: 30,
    cls: 'trigger',
    floor,
  })
}

/** Height above the floor indoors, by the light's kind. */
export const LIGHT_ITEM_HEIGHTS: ReadonlyMap<string, number> = new Map([
  ['ampoule', 2.4],
  ['lampe', 1.2],
  ['bougie', 0.9],
  ['feu', 0.6],
  ['néon clignotant', 2.5],
  ['lune par la fenêtre', 1.8],
])
/** They hang from the ceiling, which may be low. */
const HANGING: ReadonlySet<string> = new Set(['ampoule', 'néon clignotant'])
const LAMP_EDGE = 0.12

export function lightItem(world: MapWorld, item: MapItem): void {
  const { x, y: z, kind = '', floor } = item
  const indoors = world.floors.length > 0
  const base = world.baseY(item)
  let h = indoors ? (LIGHT_ITEM_HEIGHTS.get(kind) ?? 2) : kind === 'feu' ? 0.6 : 2.6
  // Keeps 0.3 m clear of the ceiling: a room 2.4 high brings a bulb from 2.4 down to 2.1. An
  // unknown or zero height counts as 2.8, as does the open air.
  if (HANGING.has(kind)) h = Math.min(h, ((indoors && world.floorOf(item).height) || 2.8) - 0.3)
  const color = item.color || '#ffd9a0'

  const model = catalogModel(item)
  if (model) {
    world.placeModel(item, model.root, catalogPlacement(model.entry, x, base, z, 0))
  } else if (kind !== 'lune par la fenêtre') {
    // The cube's upper face is level with the light. Moonlight gets no cube, only its light.
    const y = base + h - LAMP_EDGE / 2
    world.batchOf(item).box(LAMP_EDGE, LAMP_EDGE, LAMP_EDGE, x, y, z, new Color(color), 'glow')
  }
  // This only files a request; the real lights are made when the world is finished. Priority 3
  // counts as 18 m in the pool's ranking, against 6 m for a request that names none. The default
  // power of 2 gives intensity 8 and a range of 12 m.
  world.light({ x, y: base + h, z, color, power: item.power ?? 2, kind, prio: 3, floor })
}

/** What an author wants to remember about a place. */
export function noteMarker(world: MapWorld, item: MapItem): void {
  const { x, y: z, floor } = item
  const y = world.baseY(item)
  const model = catalogModel(item)
  if (model) {
    world.placeModel(item, model.root, catalogPlacement(model.entry, x, y, z, 0))
  } else {
    // Built once around the origin and shared by all notes; the placement matrix carries it to its
    // place.
    const sketch = cachedSketch('note', batch => {
      batch.box(0.06, 1.3, 0.06, 0, 0, 0, '#5a4430', 'wood')
      // One board on either side of the post, each standing out beyond it, so the note shows from
      // front and back.
      for (const side of [-0.04, 0.04]) batch.box(0.4, 0.4, 0.03, 0, 1.15, side, '#e8d870', 'glow')
      return undefined
    })
    world.placeModel(item, sketch.group, placementMatrix(x, y, z))
  }
  world.label(`📝 ${item.name || 'Note'}`, x, y + 1.9, z, { max: 40, cls: 'note', floor })
}
