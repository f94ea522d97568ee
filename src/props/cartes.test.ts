// Over the game's maps, as players see them: what the rules that go by a material's name take it for, and that no
// doorway shows the bare wall between two finished rooms.
import { readdirSync, readFileSync } from 'node:fs'
import { type Material, type Mesh, type Object3D, Raycaster, Vector3 } from 'three'
import { beforeAll, expect, test } from 'vitest'
import { growthOf } from '../engine/render/see-through-cut'
import { appliquer, type MapEvent } from '../shared/evenements'
import { patchNames } from '../shared/patch'
import { buildExterior } from '../world/build'
import { buildInterior } from '../world/interior'
import { setRenderMode } from '../world/models/catalog'
import { surfaceOf } from '../world/surfaces'
import type { MapDocument, MapWorld } from '../world/types'
import { LandingGrid } from './meteo/assise'
import './registres'

/**
 * The closing slash matters: map names are resolved against this URL, and without it they would
 * replace the last folder instead of being looked up inside it.
 */
const WORLDS = new URL('../../app/jeu/worlds/', import.meta.url)
/** What stands there has leaves; what nobody has placed was sown. */
const PLANTED = ['forest', 'tree', 'bush', 'hedge', 'sown']

const read = (id: string) => JSON.parse(readFileSync(new URL(`${id}.json`, WORLDS), 'utf8'))

/**
 * An event's file holds changes to another map, so they are applied to its base. The base is read
 * as it is, so it must be a full map and not another event.
 */
function mapOf(id: string): MapDocument {
  const map = read(id)
  return map.kind === 'evenement' ? appliquer(read(map.base), map as MapEvent) : map
}

/**
 * Filled once before the tests and shared by them all, since building the maps is the costly part.
 */
const worlds: MapWorld[] = []

beforeAll(() => {
  setRenderMode('final')
  for (const file of readdirSync(WORLDS)) {
    if (file.includes('-essai')) continue
    const map = mapOf(file.replace('.json', ''))
    worlds.push(map.kind === 'interieur' ? buildInterior(map, { pieces: true }) : buildExterior(map))
  }
  // The tests loop over this list and collect offenders, so an empty or shortened list would let
  // them pass unnoticed. Adding a map means raising the number.
  expect(worlds).toHaveLength(9)
})

/**
 * Takes one material, an array of them or none: an object without a material yields an empty list,
 * so callers can loop without asking whether it is a mesh.
 */
const materialsOf = (object: Object3D) => [(object as Mesh).material ?? []].flat() as Material[]

/** The types of the items that a mesh belongs to. */
function typesOf({ map }: MapWorld, { userData }: Object3D): string[] {
  // A mesh may carry several ids or a single one. Null means sown, while an id that matches no
  // item, undefined included, ends up as scenery.
  const ids: (string | null)[] = userData.ids ?? [userData.itemId]
  return [...new Set(ids)].map(id => {
    if (id === null) return 'sown'
    const item = map.items.find(item => item.id === id)
    return item?.kind === 'haie' ? 'hedge' : (item?.type ?? 'scenery')
  })
}

// Gathers every mismatch before asserting, so that a failure lists each material, type and map at
// once.
test('only what was planted is thinned as growth before the camera', () => {
  const strangers = new Set<string>()
  const known = new Set<string>()
  for (const world of worlds) {
    world.group.traverse(object => {
      for (const { name } of materialsOf(object)) {
        if (!growthOf(name)) continue
        known.add(name)
        for (const type of typesOf(world, object))
          if (!PLANTED.includes(type)) strangers.add(`${name} on ${type} in ${world.map.id}`)
      }
    })
  }
  expect([...strangers]).toEqual([])
  // Guards the check itself: if the growth rule stopped recognising names, there would be no
  // strangers either and the line above would still hold.
  expect(known.size).toBeGreaterThan(10)
})

/** Colours, numbers and lettering don't decide. */
const plainName = (name: string) =>
  name.replace(/^final:/, '').replace(/:(#|\d|[^:]*[A-Z])[^:]*(?=:|$)/g, ':…')

/** What the builder covers a wall, a floor and a ceiling with before anybody dresses them. */
const BARE = ['wallpaper', 'planks', 'tiles', 'carpet', 'concrete', 'dirt', 'flagstone']

// From the middle of each opening, points inside the wall's thickness look both ways along the
// wall, up and down. The nearest surface must be something other than the builder's plain
// coverings, and hitting nothing counts as a failure too.
test('between two rooms no opening shows the bare wall or floor', () => {
  const bare = new Set<string>()
  const ray = new Raycaster()
  for (const world of worlds) {
    // Rays are tested against world matrices, which a renderer would normally refresh. Nothing is
    // rendered here.
    world.group.updateMatrixWorld(true)
    for (const floor of world.floors) {
      // The door leaves are left out, as one standing in the opening would stop the rays before
      // they reach the frame.
      const leaves = new Set<Object3D>()
      floor.battants?.traverse(leaf => leaves.add(leaf))
      const around: Object3D[] = []
      floor.group.traverse(object => {
        if ((object as Mesh).isMesh && !leaves.has(object)) around.push(object)
      })
      const openings = [...world.openings].flatMap(([wall, list]) =>
        list.map(opening => ({ wall, ...opening })),
      )
      for (const { wall, k, a, b, top, sill = 0, item } of openings) {
        if (world.floorOf(item) !== floor) continue
        const { pts, thickness = 0.15 } = world.map.items.find(({ id }) => id === wall)!
        // The opening lies on the stretch from point k to k + 1, with a and b measured along it.
        // With a = 1, b = 1.9, sill 0 and top 2.1, the middle is 1.45 along and 1.05 above the
        // floor.
        const [p, q] = [pts![k], pts![k + 1]]
        const along = new Vector3(q[0] - p[0], 0, q[1] - p[1]).normalize()
        const across = new Vector3(-along.z, 0, along.x)
        const middle = new Vector3(p[0], floor.elevation + (sill + top) / 2, p[1]).addScaledVector(
          along,
          (a + b) / 2,
        )
        // Shares of the wall's thickness, two on each side of its centre line. For the default
        // 0.15 they lie 0.045 and 0.0675 from that line.
        for (const depth of [-0.45, -0.3, 0.3, 0.45]) {
          const from = middle.clone().addScaledVector(across, depth * thickness)
          const room = from.clone().addScaledVector(across, Math.sign(depth) * 0.5)
          // Half a unit further out there must be a room on this floor. An outer door is thus
          // checked on its inner half alone.
          if (!world.polyAt(room.x, room.z, floor.id)) continue
          for (const way of [along, along.clone().negate(), new Vector3(0, 1, 0), new Vector3(0, -1, 0)]) {
            ray.set(from, way)
            // Far enough for the longer half of the opening and a little more: 0.9 wide and 2.1
            // high gives 1.05 + 0.1 = 1.15.
            ray.far = Math.max(b - a, top - sill) / 2 + 0.1
            const [hit] = ray.intersectObjects(around, false)
            // Hits come nearest first. On a mesh with several materials the face says which one
            // was struck.
            const name = hit ? materialsOf(hit.object)[hit.face?.materialIndex ?? 0]!.name : 'nothing'
            if (!hit || BARE.includes(name))
              bare.add(`${world.map.id}: ${item.kind} ${item.id}, ${name} ${way.y}`)
          }
        }
      }
    }
  }
  expect([...bare]).toEqual([])
})

test('it is dry in the greenhouse', () => {
  for (const world of worlds.filter(({ map }) => map.id.startsWith('ext-elk-hollow'))) {
    const { x, z, dedans } = world.portesSens!.find(({ name }) => name === 'Greenhouse Door')!
    // Steps 1.5 inwards from the door, so that the point lies under the roof and not on the
    // threshold.
    const [px, pz] = [x + 1.5 * dedans[0], z + 1.5 * dedans[1]]
    const floor = Math.max(...world.decks!.map(deck => deck.at(px, pz) ?? 0))
    // Whatever falls at that point must land more than 4 above the highest deck there, on the roof
    // and not on the floor. A deck that doesn't reach the point counts as 0.
    expect(new LandingGrid(world).at(px, pz) - floor).toBeGreaterThan(4)
  }
})

// A new material shows up here: read what it is taken for before you accept the table (`vitest -u`).
test('every material is hit and rained on as what it is', async () => {
  const rows = new Map<string, Set<string>>()
  // Names starting with final: are shortened so that variants share an entry. Others are put in
  // brackets to stand out in the table.
  const note = (what: string, { name }: Material) =>
    rows.set(
      what,
      (rows.get(what) ?? new Set()).add(name.startsWith('final:') ? plainName(name) : `(${name})`),
    )
  for (const { pick, group, map } of worlds) {
    for (const object of pick)
      for (const material of materialsOf(object).slice(0, 1))
        note(`hit as ${surfaceOf(material.name)}`, material)
    // Rain is noted for outdoor maps alone. One material can be entered both as dripping and as
    // wet.
    if (map.kind !== 'interieur')
      group.traverse(object => {
        for (const material of materialsOf(object)) {
          const patches = patchNames(material)
          if (patches.some(name => name.startsWith('gouttes'))) note('drips', material)
          if (patches.some(name => name.startsWith('pluie'))) note('wet', material)
        }
      })
  }
  // Both the headings and the names are sorted, so the file doesn't change when meshes are merely
  // built in another order.
  const table = [...rows]
    .sort(([a], [b]) => a.localeCompare(b))
    .map(([what, names]) => {
      const lines = ['']
      for (const name of [...names].sort()) {
        // The length is tested before the two spaces are added, so a line of several names can
        // reach 107 characters.
        if (lines.at(-1)!.length + name.length > 105) lines.push('')
        lines.push(`${lines.pop()}  ${name}`)
      }
      return `${what}\n${lines.join('\n')}\n`
    })
  await expect(table.join('\n')).toMatchFileSnapshot('./matieres.txt')
})
