// The painted disc laid over the terrain: what one sees, what one walks on, and the firelight on it.

import { type BufferGeometry, Mesh, MeshBasicMaterial, type Object3D } from 'three'
import { TAU } from '../../shared/maths'
import { hashStr } from '../../shared/random'
import { bricLitMaterial, rawGeometry, times } from '../bric/kit'
import { finalMaterial, overlay } from '../final'
import { RITUAL_LAYOUT, type Site } from './chantier'
import type { Emblem } from './emblemes'
import { GLOWING } from './feu'
import { ritualGroundTex } from './sol-peint'
import { softGlowTex } from './textures'

/**
 * Builds one polar mesh and draws it twice, once as painted earth and once as a pulsing glow. The
 * vertices come from the site's own polar sampling, raised by the layout's lift. Besides the
 * meshes, the world receives an animation callback for the glow and a deck that answers the
 * walking height. The deck adds the same lift as the mesh, so the two must change together.
 */
const [RINGS, SPOKES] = [30, 96]

export function addGround(site: Site, emblems: readonly Emblem[]): void {
  const { world, item, centre } = site
  const radius = RITUAL_LAYOUT.R * site.scale
  const disc = discGeometry(site)
  const earth = finalMaterial(`final:rit:sol:${item.id}`, () => {
    const map = ritualGroundTex(
      `sol rituel:${item.id}`,
      radius,
      emblems,
      (hashStr(item.id || 'x') % 9000) + 17,
    )
    // Each rank hides one more row of pixels of whatever stands on the disc, and its lift clears the terrain already.
    return bricLitMaterial({ map, vertexColors: false, roughness: 1, alphaTest: 0.5, ...overlay(1) })
  })
  const glow = new MeshBasicMaterial({
    ...GLOWING,
    map: softGlowTex(),
    color: '#ff5a14',
    opacity: 0.4,
    fog: false,
    ...overlay(3),
  })
  const [ground, light] = [new Mesh(disc, earth), new Mesh(disc, glow)]
  Object.assign(ground, { name: 'sol du rituel', receiveShadow: true })
  Object.assign(light, { name: 'lueur du feu', renderOrder: 2 })
  for (const mesh of [ground, light]) addUnpicked(site, mesh)
  world.anims.push(t => {
    // The product of two sines stays within -1 and 1, so the opacity moves between 0.29 and 0.43
    // and soon replaces the 0.4 set above.
    glow.opacity = 0.36 + 0.07 * Math.sin(7.1 * t) * Math.sin(3.3 * t + 1)
  })
  world.decks ??= []
  world.decks.push({
    sol: 'terre',
    brume: true,
    // The rim itself counts as inside; beyond it null says there is no deck.
    at: (x, z) =>
      (x - centre.x) ** 2 + (z - centre.z) ** 2 <= radius ** 2
        ? world.heightAt(x, z) + RITUAL_LAYOUT.lift
        : null,
    clear: () => null,
  })
}

export function addUnpicked({ world, item }: Site, object: Object3D): void {
  object.userData.noPick = true
  world.add(object, item, false)
}

function discGeometry(site: Site): BufferGeometry {
  const { R: radius, lift } = RITUAL_LAYOUT
  const rings = times(RINGS, k =>
    times(SPOKES, j => site.polar((TAU * j) / SPOKES, (radius * (k + 1)) / RINGS)),
  )
  const points = [site.centre, ...rings.flat()]
  // Vertex 0 is the centre. The modulo closes a ring: at(0, 96) is 1 again, not 97, which starts
  // the next ring.
  const at = (ring: number, spoke: number) => 1 + ring * SPOKES + (spoke % SPOKES)
  const fan = times(SPOKES, j => [0, at(0, j + 1), at(0, j)])
  const quads = times(RINGS - 1, k =>
    times(SPOKES, j => [at(k, j), at(k, j + 1), at(k + 1, j + 1), at(k, j), at(k + 1, j + 1), at(k + 1, j)]),
  )
  const side = 2 * radius * site.scale
  const disc = rawGeometry(
    points.flatMap(({ x, y, z }) => [x, y + lift, z]),
    points.flatMap(({ x, z }) => [0.5 + (x - site.centre.x) / side, 0.5 - (z - site.centre.z) / side]),
  ).setIndex([fan, quads].flat(3))
  // Needs the index in place, since normals are averaged over triangles that share a vertex.
  disc.computeVertexNormals()
  return disc
}
