// Damages a map's palisades: where a fallen trunk crosses one, and in the gaps that lie near a trunk or that the
// map calls a breach.
import { Vector3 } from 'three'
import { rngOf } from '../../shared/random'
import { polylineDistance } from '../../world/geo'
import type { FallenTrunk, FenceSection, MapWorld } from '../../world/types'
import { mergeByMaterial } from '../final'
import { BreachKit, distanceToTrunks, segmentToSegment } from './decombres'
import { rebuildCrushedSection } from './ecrasement'
import { buildBreachGap, type FreeEnd, palisadeItems } from './trouee'

/** Metres: how near a trunk crushes a section, how wide a gap may be, and how near a trunk explains it. */
const CRUSHED_WITHIN = 0.35
const GAP = { least: 2.5, most: 14 }
const TRUNK_NEAR = 8

/**
 * The list of sections is taken before any is switched off, so a section crushed in the loop can
 * still give a free end to `dressGaps`. Both stages fill the same kit, which is merged once at the
 * end.
 */
export function breaches(world: MapWorld): void {
  const sections = world.sections?.filter(({ kind, rec }) => kind === 'palissade' && !rec.off) ?? []
  if (!sections.length) return
  const kit = new BreachKit(world)
  for (const trunk of world.futs ?? []) {
    for (const section of sections) {
      // Under several trunks a section is rebuilt for the first alone; otherwise its posts would
      // stand twice in one place.
      if (section.rec.off || !crushes(trunk, section)) continue
      section.rec.off = true
      rebuildCrushedSection(kit, section, trunk, rngOf(`${section.o.id}:${section.k}:${trunk.id}`))
    }
  }
  dressGaps(kit, freePalisadeEnds(world, sections))
  if (!kit.parts.length) return
  // The list of children is copied, since moving a mesh to another parent during the loop would
  // shorten it and skip some.
  for (const mesh of [...mergeByMaterial(kit.parts, 'palissade abîmée').children]) {
    mesh.receiveShadow = true
    world.add(mesh, palisadeItems(world)[0])
  }
}

function crushes({ pts }: FallenTrunk, { p, q }: FenceSection): boolean {
  // `slice(1)` shifts the index, so `pts[i]` is the point before `to`. With the axis 0.6 m away
  // and a radius of 0.3, 0.3 m is left, which counts. Heights are ignored here; `strike` compares
  // them post by post.
  return pts.slice(1).some((to, i) => segmentToSegment(p, q, pts[i], to) - pts[i].r <= CRUSHED_WITHIN)
}

/** The ends of palisades that meet no other fence. */
function freePalisadeEnds(world: MapWorld, sections: readonly FenceSection[]): FreeEnd[] {
  const fences = world.map.items.filter(o => o.type === 'fence' && o.pts?.length)
  return palisadeItems(world).flatMap(item =>
    [item.pts![0], item.pts!.at(-1)!].flatMap(([x, z]) => {
      if (fences.some(other => other !== item && polylineDistance(other.pts!, x, z) < 0.6)) return []
      const sec = sections.find(
        ({ o, p, q }) => o === item && [p, q].some(end => Math.hypot(end.x - x, end.z - z) < 0.05),
      )
      return sec ? [{ item, point: new Vector3(x, 0, z), sec }] : []
    }),
  )
}

function dressGaps(kit: BreachKit, ends: readonly FreeEnd[]): void {
  const dressed = new Set<string>()
  for (const end of ends) {
    const distanceTo = (other: FreeEnd) => other.point.distanceTo(end.point)
    const [partner] = ends.filter(other => other !== end).sort((a, b) => distanceTo(a) - distanceTo(b))
    if (!partner) continue
    // Sorted ids give one key from whichever end the pair is found. The key names palisades, not
    // ends, so two palisades get at most one dressed gap between them.
    const key = [end.item.id, partner.item.id].sort().join('|')
    if (dressed.has(key) || !isBreach(kit.world, end, partner)) continue
    dressed.add(key)
    buildBreachGap(kit, end, partner, rngOf(`${key}:brèche`))
  }
}

function isBreach(world: MapWorld, a: FreeEnd, b: FreeEnd): boolean {
  const width = a.point.distanceTo(b.point)
  const middle = a.point.clone().lerp(b.point, 0.5)
  // The map's y is the world's z. In a gap 6 m wide, a door within 4 m of the middle makes it an
  // entrance.
  const entrance = world.map.items.some(
    o => o.type === 'door' && Math.hypot(o.x - middle.x, o.y - middle.z) < width / 2 + 1,
  )
  if (entrance || width < GAP.least || width > GAP.most) return false
  return (
    distanceToTrunks(world, middle) < TRUNK_NEAR ||
    /brèche/i.test(`${a.item.description} ${b.item.description}`)
  )
}
