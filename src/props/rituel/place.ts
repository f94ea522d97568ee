// The place where the sect baptises, built straight into the world. Its altar is always to the west.

import { BufferGeometry, Mesh, MeshBasicMaterial, Points, PointsMaterial, Vector3 } from 'three'
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js'
import { candleFlameGeometry, candleFlameMaterial } from '../../effects/air/flammes'
import { haloTex } from '../../world/textures/textures'
import type { MapItem, MapWorld } from '../../world/types'
import { shifted } from '../bric/kit'
import { hangRags } from '../chiffons'
import { mergeByMaterial } from '../final'
import { addBanners, addBenches, addWoodPile } from './abords'
import { addAltar } from './autel'
import { RITUAL_LAYOUT, Site } from './chantier'
import { layOutEmblems } from './emblemes'
import { addEnclosure } from './enceinte'
import { addFireEffect, GLOWING } from './feu'
import { addSeat } from './siege'
import { addPlinth, dressFloor, dressPlinth } from './socle'
import { addGround, addUnpicked } from './sol'
import { addFireBowl } from './vasque'

/**
 * The radius is missing because it follows the place's scale; the height does not.
 */
const GREAT_FIRE = {
  h: RITUAL_LAYOUT.flame,
  n: 24,
  tongues: 34,
  sparks: 300,
  smoke: 16,
  halo: true,
  wide: 1.35,
}

/**
 * The builders draw in turn from one generator, so moving a call changes what comes after it. The
 * lists of parts, lamps, wicks and rags are read from `mergeParts` on: parts added to them later
 * would not be drawn.
 */
export function buildRitualPlace(world: MapWorld, item: MapItem): void {
  const site = new Site(world, item)
  // Laid out first, because the ground paints them and `dressFloor` sets candles on them.
  const emblems = layOutEmblems(site.scale, site.R)
  addGround(site, emblems)
  const { ledge, top } = addPlinth(site)
  const rim = addFireBowl(site, top)
  dressPlinth(site, ledge, top)
  dressFloor(site, emblems)
  addEnclosure(site)
  addAltar(site)
  addSeat(site)
  addBanners(site)
  addBenches(site)
  addWoodPile(site)

  mergeParts(site)
  hangRags(world, item, site.rags, site.mats.rag, shifted(rim, 0, 1, 0))
  addLampGlow(site)
  addSmallFlames(site)
  lightGreatFire(site, rim)
}

function mergeParts(site: Site): void {
  // A copy, since a mesh that goes to another parent leaves `children` and would upset the loop.
  const still = [...mergeByMaterial(site.still, 'place du rituel').children]
  // merged here, because the kit's merge would drop `aSway`
  const swaying = [...new Set(site.swaying.map(({ mat }) => mat))].map(material => {
    // Parts of one material must carry the same attributes: `mergeGeometries` answers null when
    // they differ.
    const mesh = new Mesh(
      mergeGeometries(site.swaying.filter(({ mat }) => mat === material).map(({ geo }) => geo))!,
      material,
    )
    // The tests find the mesh by this name. Lantern glass shines by itself and casts no shadow.
    return Object.assign(mesh, { name: material.name, castShadow: !(material instanceof MeshBasicMaterial) })
  })
  for (const mesh of [...still, ...swaying]) mesh.receiveShadow = true
  for (const mesh of still) site.world.add(mesh, site.item, false)
  for (const mesh of swaying) addUnpicked(site, mesh)
}

/**
 * One set of points holds the glow of all the lamps, so they pulse together, between 0.54 and 0.7.
 */
function addLampGlow(site: Site): void {
  const glow = new PointsMaterial({ ...GLOWING, map: haloTex(), size: 1.25, color: '#ffb060', opacity: 0.7 })
  const points = new Points(new BufferGeometry().setFromPoints(site.lamps), glow)
  points.renderOrder = 5
  addUnpicked(site, points)
  site.world.anims.push(t => {
    glow.opacity = 0.62 + 0.08 * Math.sin(5.1 * t)
  })
}

function addSmallFlames(site: Site): void {
  const flames = [
    ...site.wicks.map(({ x, y, z }) => candleFlameGeometry(x, y, z, 0.06, site.R())),
    ...site.lamps.map(({ x, y, z }) => candleFlameGeometry(x, y - 0.06, z, 0.085, site.R())),
  ]
  const mesh = new Mesh(mergeGeometries(flames)!, candleFlameMaterial())
  // Drawn after the lamps' glow, which has order 5.
  addUnpicked(site, Object.assign(mesh, { frustumCulled: false, renderOrder: 6 }))
}

function lightGreatFire({ world, item, scale, R }: Site, { x, y, z }: Vector3): void {
  // The foot lies 0.25 under the rim, so the flames rise from inside the bowl.
  addFireEffect(world, new Vector3(x, y - 0.25, z), { ...GREAT_FIRE, r: 0.7 * RITUAL_LAYOUT.bowl * scale }, R)
  world.light({ x, y: y + 2.6, z, color: '#ff7a30', power: 7.5, kind: 'feu', prio: 9 })
  // A place without a name gets no label.
  if (item.name) world.label(item.name, x, y + RITUAL_LAYOUT.flame + 1, z, { max: 60 })
}
