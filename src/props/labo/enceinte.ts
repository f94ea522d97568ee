// The glass dome over the meteorite, fitted to the terrain: an octagon with one way in, along a raised walkway and
// through an airlock. In the item's frame the airlock points along −z.

import { Vector3 } from 'three'
import { hangFlaps } from '../../effects/air/rabats'
import { fillRect } from '../../shared/canvas'
import { lerp } from '../../shared/maths'
import { hashStr } from '../../shared/random'
import type { Deck, MapItem, MapWorld, Point2, Roof } from '../../world/types'
import { plane, QUARTER, range, SIDES } from '../vehicules/formes'
import { fitFont, write } from '../vehicules/textures'
import { addJets } from './jets'
import { type BuilderOf, labBuilder, Site, type Stairs } from './kit'
import { labMaterial, labPlainMaterial, labSurface, scaffoldMaterials, TWO_SIDED } from './matieres'
import { cachedCanvasTexture } from './textures'

/** How the map's people find the airlock. They count themselves in `spraying` while they stand under the jets. */
export interface Airlock {
  out: Vector3
  mid: Vector3
  in: Vector3
  /** Outwards. */
  dir: Vector3
  nozzles: Vector3[]
  spraying: number
}

declare module '../../world/types' {
  interface MapWorld {
    sas?: Airlock
  }
}

// biome-ignore format: a table
const GLASS_DOME = { R: 11.5, H: 3.6, rise: 4.3, rTop: 1.3, door: 2.2, doorH: 2.5, sasL: 3.6, sasW: 2.6, sasH: 2.7, sub: 4 }
const { R, sasH } = GLASS_DOME
const APOTHEM = R * Math.cos(Math.PI / 8)
const SIDE_LENGTH = 2 * R * Math.sin(Math.PI / 8)
const LOCK = { inner: -APOTHEM + 0.05, outer: -APOTHEM - GLASS_DOME.sasL, half: GLASS_DOME.sasW / 2 }
const DECK = { inner: LOCK.inner + 0.4, outer: LOCK.outer - 0.7, half: LOCK.half + 0.3 }
const DECK_MIDDLE = (LOCK.inner + DECK.outer) / 2
const STEP = { least: 0.18, rise: 0.19, tread: 0.3, most: 10, half: 0.4 * GLASS_DOME.sasW }
/** Into a deep crater they go down as steeply as a ship's, or their foot would stand in the rock. */
const STEEP_STEP = { ...STEP, rise: 0.29, tread: 0.2, most: 7 }
const LONGEST_INSIDE = 2
const WALL_HALF = 0.12
/** Metres that one steps up anywhere. */
const STEPPED_ONTO = 0.45

interface Dome extends BuilderOf<typeof materials> {
  site: Site
  /** Heights of the walls' top, of the top ring and of the deck. */
  eaves: number
  apex: number
  deck: number
}

export function buildGlassEnclosure(world: MapWorld, item: MapItem): void {
  const site = new Site(world, item)
  const dome = { ...labBuilder(hashStr(item.id), 9, materials()), site, ...levels(site) }
  const { apex, deck } = dome
  const flights = [site.stairs(deck, DECK.outer, -1, STEP), stepsInside(site, deck)]

  for (const flight of flights) closeFlanks(site, flight)
  for (const k of range(8)) side(dome, k)
  const { rTop } = GLASS_DOME
  dome.cyl(
    0.9 * rTop,
    0.6 * rTop,
    0.5,
    8,
    item.x,
    apex + 0.2,
    item.y,
    'ossature',
    0,
    0,
    Math.PI / 8 + site.yaw,
  )
  walkway(dome)
  for (const flight of flights) steps(dome, flight)
  airlockShell(dome)
  curtains(dome)
  const nozzles = airlockFittings(dome)
  site.raise(dome.parts, 'enceinte de verre', true)

  world.sas = {
    out: site.at(0, 0, DECK.outer - flights[0].run - 1.2),
    mid: site.at(0, 0, LOCK.inner - 1.7),
    in: site.at(0, 0, DECK.inner + flights[1].run + 1.4),
    dir: new Vector3(-Math.sin(site.yaw), 0, -Math.cos(site.yaw)),
    nozzles,
    spraying: 0,
  }
  addJets(world, world.sas, deck, hashStr(item.id) + 31)
  world.decks ??= []
  world.decks.push(deckOf(site, deck, flights))
  world.roofs ??= []
  world.roofs.push(roofOf(dome))
  const { x, y, z } = site.at(0, deck + sasH - 0.3, (LOCK.inner + LOCK.outer) / 2)
  world.light({ x, y, z, color: '#e8f0ff', power: 0.9, kind: 'néon', prio: 3 })
  if (item.name) world.label(item.name, item.x, apex + 1, item.y, { max: 120 })
}

function materials() {
  const clear = { transparent: true, depthWrite: false, ...TWO_SIDED }
  return {
    ...scaffoldMaterials(),
    socle: labMaterial('socle', '#4a4c4c', 0.9),
    verre: labSurface('verre', 0.05, { color: '#a8cdd8', opacity: 0.2, metalness: 0.3, ...clear }),
    panneau: labMaterial('panneau', '#d9dcd6', 0.55, 0.1, TWO_SIDED),
    danger: labSurface('danger', 0.6, { map: hazardTexture(), ...TWO_SIDED }),
    enseigne: labSurface('panneau-sas-en', 0.6, { map: signTexture() }),
    gyrophare: labPlainMaterial('gyrophare', '#ff8a1a'),
  }
}

/** The point at the fraction `t` of side k. Side 0 holds the door. */
function onSide(k: number, t: number, radius = R): Point2 {
  const [a, b] = [k - 0.5, k + 0.5].map(corner => -QUARTER + (corner * Math.PI) / 4)
  return [radius * lerp(Math.cos(a), Math.cos(b), t), radius * lerp(Math.sin(a), Math.sin(b), t)]
}

function levels(site: Site) {
  const eaves = site.highest(range(8).flatMap(k => range(4).map(i => onSide(k, i / 4)))) + GLASS_DOME.H
  const under = [-DECK.half, 0, DECK.half].flatMap(x =>
    (x ? [LOCK.inner, DECK_MIDDLE, DECK.outer] : [LOCK.inner, DECK.outer]).map((z): Point2 => [x, z]),
  )
  return { eaves, apex: eaves + GLASS_DOME.rise, deck: site.highest(under) + 0.2 }
}

function stepsInside(site: Site, deck: number): Stairs {
  const gentle = site.stairs(deck, DECK.inner, 1, STEP)
  return gentle.run > LONGEST_INSIDE ? site.stairs(deck, DECK.inner, 1, STEEP_STEP) : gentle
}

/** One climbs the steps from their foot, not over their sides. */
function closeFlanks(site: Site, { end, way, run, drop }: Stairs): void {
  if (drop < STEPPED_ONTO) return
  for (const s of SIDES) {
    const x = s * (STEP.half + 0.1)
    site.wall(x, end, x, end + way * run * (1 - STEPPED_ONTO / drop), 0.05, true)
    site.wall(x, end, s * DECK.half, end, 0.05, true)
  }
}

function side(dome: Dome, k: number): void {
  const { site, eaves, apex, deck, quad } = dome
  const bar = (a: Vector3, b: Vector3, radius: number) => dome.beam(a, b, radius, 'ossature', 4)
  const at = (t: number, y: number, radius = R) => {
    const [x, z] = onSide(k, t, radius)
    return site.at(x, y, z)
  }
  const low = (t: number, lift: number) => at(t, site.ground(...onSide(k, t)) + lift)
  const wall = (from: number, to: number) => {
    const pieces = Math.max(1, Math.round(GLASS_DOME.sub * (to - from)))
    for (const piece of range(pieces)) {
      const [a, b] = [lerp(from, to, piece / pieces), lerp(from, to, (piece + 1) / pieces)]
      dome.beam(low(a, 0.1), low(b, 0.1), 0.15, 'socle', 4)
      quad(low(a, 0.22), low(b, 0.22), at(b, eaves), at(a, eaves), 'verre')
    }
    site.wall(...onSide(k, from), ...onSide(k, to), WALL_HALF)
  }
  const door = (a: number, b: number) => {
    const top = deck + GLASS_DOME.doorH
    quad(low(a, -0.1), low(b, -0.1), at(b, deck), at(a, deck), 'plateforme')
    quad(at(a, top), at(b, top), at(b, eaves), at(a, eaves), 'verre')
    for (const jamb of [a, b]) bar(low(jamb, -0.1), at(jamb, top), 0.07)
    bar(at(a, top), at(b, top), 0.06)
  }
  const rail = (from: number, to: number) => bar(at(from, eaves - 1.9), at(to, eaves - 1.9), 0.05)
  const [ring0, ring1] = [0, 1].map(t => at(t, apex, GLASS_DOME.rTop))
  const [left, right] = SIDES.map(s => 0.5 + (s * GLASS_DOME.door) / 2 / SIDE_LENGTH)

  bar(low(0, -0.2), at(0, eaves), 0.08)
  bar(at(0, eaves), ring0, 0.08)
  bar(ring0, ring1, 0.08)
  bar(at(0, eaves), at(1, eaves), 0.09)
  if (k === 0) {
    // the rail stops at the jambs, or it would bar the doorway
    rail(0, left)
    rail(right, 1)
    wall(0, left)
    door(left, right)
    wall(right, 1)
  } else {
    rail(0, 1)
    wall(0, 1)
  }
  quad(at(0, eaves), at(1, eaves), ring1, ring0, 'verre')
}

function slab(
  { site, quad }: Dome,
  { half, inner, outer }: typeof DECK,
  y: number,
  slot: 'plateforme' | 'panneau',
) {
  quad(
    site.at(-half, y, inner),
    site.at(half, y, inner),
    site.at(half, y, outer),
    site.at(-half, y, outer),
    slot,
  )
}

function walkway(dome: Dome): void {
  const { site, deck, beam } = dome
  const legs = [DECK.inner, DECK_MIDDLE, DECK.outer]
  slab(dome, DECK, deck, 'plateforme')
  for (const x of [-DECK.half, DECK.half]) {
    const brace = (from: number, to: number) =>
      beam(site.onGround(x, 0.1, from), site.at(x, deck - 0.05, to), 0.03, 'ossature', 4)
    beam(site.at(x, deck, DECK.inner), site.at(x, deck, DECK.outer), 0.06, 'ossature', 4)
    for (const z of legs) beam(site.onGround(x, -0.15, z), site.at(x, deck, z), 0.07, 'ossature', 4)
    for (const bay of [0, 1]) {
      brace(legs[bay], legs[bay + 1])
      brace(legs[bay + 1], legs[bay])
    }
  }
}

function steps({ site, deck, box }: Dome, { end, way, drop, count, run }: Stairs): void {
  const tread = run / count
  for (let step = 1; step <= count; step++) {
    const z = end + way * (step - 0.5) * tread
    const top = deck - (step * drop) / count
    const bottom = Math.min(...[-STEP.half, STEP.half, 0].map(x => site.ground(x, z))) - 0.1
    // where the ground rises again, the step lies buried in it
    if (top > bottom)
      box(2 * STEP.half, top - bottom, tread, ...site.xyz(0, (top + bottom) / 2, z), 'plateforme', site.yaw)
  }
}

function airlockShell(dome: Dome): void {
  const { site, deck, beam, quad } = dome
  const { inner, outer } = LOCK
  for (const s of SIDES) {
    const x = LOCK.half * s
    // facing out, or the panel would shadow itself
    const [z0, z1] = s < 0 ? [outer, inner] : [inner, outer]
    const band = (at: number, y0: number, y1: number, slot: 'panneau' | 'danger') =>
      quad(site.at(at, y0, z0), site.at(at, y0, z1), site.at(at, y1, z1), site.at(at, y1, z0), slot)
    band(x, deck, deck + sasH, 'panneau')
    // on both faces and clear of them: in the panel's own plane it would flicker
    for (const offset of [-0.01, 0.01]) band(x + offset, deck + 1, deck + 1.22, 'danger')
    for (const z of [inner, outer, (inner + outer) / 2])
      beam(site.at(x, deck, z), site.at(x, deck + sasH + 0.05, z), 0.06, 'ossature', 4)
    site.wall(x, inner, x, outer, WALL_HALF)
    site.wall(DECK.half * s, inner, DECK.half * s, outer, WALL_HALF, true)
    site.wall(DECK.half * s, outer, DECK.half * s, DECK.outer, WALL_HALF)
  }
  slab(dome, LOCK, deck + sasH, 'panneau')
}

function curtains({ site, deck }: Dome): void {
  const clear = { transparent: true, opacity: 0.45, depthWrite: false, forceSinglePass: true, ...TWO_SIDED }
  const mat = labSurface('lanieres', 0.2, { color: '#cfe4ea', ...clear })
  const strip = { yaw: site.yaw, w: 0.26, h: sasH - 0.15, n: 4, mat, kind: 'plastique', order: 3, reach: 0.3 }
  const hinges = [LOCK.inner - 0.02, LOCK.outer + 0.02].flatMap(z =>
    range(9).map(i => site.at(-1.12 + 0.28 * i, deck + sasH - 0.07, z + 0.02 * (i % 2))),
  )
  hangFlaps(
    site.world,
    hinges.map(top => ({ ...strip, top, name: 'lanière' })),
  )
}

/** The sign, the nozzles and the beacon. Answers where the spray comes out. */
function airlockFittings({ site, deck, put, cyl }: Dome): Vector3[] {
  const roof = deck + sasH
  const nozzles = [LOCK.inner - 1, LOCK.inner - 2.4]
  put(plane(1.6, 0.4, '-z').rotateY(site.yaw), ...site.xyz(0, roof - 0.38, LOCK.outer - 0.06), 'enseigne')
  for (const z of nozzles) cyl(0.07, 0.11, 0.08, 6, ...site.xyz(0, roof - 0.12, z), 'ossature')
  cyl(0.11, 0.13, 0.22, 8, ...site.xyz(1, roof + 0.17, LOCK.outer + 0.3), 'gyrophare')
  put(plane(1.6, 0.4).rotateY(site.yaw), ...site.xyz(0, roof - 0.38, LOCK.outer - 0.055), 'panneau') // its back
  return nozzles.map(z => site.at(0, roof - 0.17, z))
}

/** Over the dome and its airlock. */
function roofOf({ site, eaves, apex, deck }: Dome): Roof {
  return {
    x: site.item.x,
    z: site.item.y,
    r: Math.max(R, -LOCK.outer),
    at(x, z) {
      const [aside, along] = [site.across(x, z), site.along(x, z)]
      const far = Math.hypot(aside, along)
      if (far < R) return lerp(apex, eaves, far / R)
      return Math.abs(aside) <= LOCK.half && along < 0 && along >= LOCK.outer ? deck + sasH : null
    },
  }
}

/** The steps walk as a ramp. */
function deckOf(site: Site, height: number, flights: Stairs[]): Deck {
  return {
    sol: 'metal',
    at(x, z) {
      const aside = Math.abs(site.across(x, z))
      const along = site.along(x, z)
      if (aside <= DECK.half && along >= DECK.outer && along <= DECK.inner) return height
      for (const { end, way, drop, run } of flights) {
        const down = (along - end) * way
        if (run && aside <= STEP.half && down >= 0 && down <= run) return height - (drop * down) / run
      }
      return null
    },
  }
}

function hazardTexture() {
  return cachedCanvasTexture('danger', 32, 8, ctx => {
    fillRect(ctx, '#e8b818', 0, 0, 32, 8)
    // sheared, upright bars lean by their own height
    ctx.transform(1, 0, -1, 1, 8, 0)
    for (let x = -8; x < 32; x += 8) fillRect(ctx, '#151515', x, 0, 4, 8)
  })
}

function signTexture() {
  return cachedCanvasTexture('panneau-sas-en', 128, 32, ctx => {
    const line = (text: string, colour: string, size: number, y: number) => {
      fitFont(ctx, text, 120, size, 'sans-serif')
      write(ctx, colour, text, 64, y)
    }
    fillRect(ctx, '#e8e8e2', 0, 0, 128, 32)
    fillRect(ctx, '#c01818', 0, 0, 128, 7)
    line('DECONTAMINATION', '#151515', 14, 22)
    line('AUTHORIZED PERSONNEL ONLY', '#c01818', 7, 30)
  })
}
