/*
 * Checks strips of cloth from mesh to simulation, in a test room emptied of its items. `hang`
 * builds the world and hands back the mesh, found by name, and its material. The simulation is
 * then stepped by hand through the group's `cpu`, at 60 steps a second, and the vertices are read
 * straight from the geometry.
 */
import { type Mesh, MeshStandardMaterial, Texture, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { buildInterior } from '../../world/interior'
import { salleDEssai } from '../dev/salle-essai'
import { hangRags, type Rag } from '.'

const RAG: Rag = {
  T: new Vector3(2, 2, 2),
  ax: new Vector3(1, 0, 0),
  w: 0.5,
  h: 1.5,
  tint: [1, 0.5, 0],
  ph: 7,
}
/**
 * Without wind, turbulence or flutter, only pushers and gravity move the cloth.
 */
const CALM = { wind: 0, turb: 0, flutter: 0 }

function hang(rags: Rag[]) {
  const world = buildInterior({ ...salleDEssai(), items: [] })
  const material = new MeshStandardMaterial({ map: new Texture(), alphaTest: 0.5 })
  hangRags(world, { id: 'corde' }, rags, material, null, CALM)
  return { world, material, mesh: world.group.getObjectByName('chiffons') as Mesh }
}

test('no strips, no mesh and no simulation', () => {
  const { world, mesh } = hang([])
  expect([mesh, world._tissus]).toEqual([undefined, undefined])
})

test('a strip narrows and darkens towards its end, and its shadow has its holes', () => {
  const { mesh, material } = hang([RAG])
  const { position, uv, color } = mesh.geometry.attributes
  const vertex = (i: number) => [position.getX(i), position.getY(i), uv.getX(i), uv.getY(i), color.getY(i)]
  expect(vertex(0)).toEqual([1.75, 2, 0, 1, 0.5 * 0.95 * 0.94].map(n => expect.closeTo(n, 4)))
  // Vertex 16 is the right corner of the hem: six vertices a segment, so the fifth of the third
  // and last. It sits 0.22 from the middle instead of 0.25.
  expect(vertex(16)).toEqual([2.22, 0.5, 1, 0, 0.5 * 0.7 * 0.94].map(n => expect.closeTo(n, 4)))
  expect(mesh.customDepthMaterial).toMatchObject({ map: material.map, alphaTest: 0.5 })
})

test('a body pushes it aside, never out of its bounds, and in still air it comes back under its anchor', () => {
  const { world, mesh } = hang([RAG])
  const [group] = world._tissus!.groupes
  const aside = (seconds: number) => {
    for (let t = 0; t < seconds; t += 1 / 60) group.cpu(t, 1 / 60)
    return Math.abs(mesh.geometry.attributes.position.getZ(16) - 2)
  }
  world.pushers = [() => [{ x: 2, z: 1.9 }]]
  expect(aside(1)).toBeGreaterThan(0.2)
  // The bounds were set once, when the strip was hung, and must still hold the pushed vertices.
  const { attributes, boundingSphere } = mesh.geometry
  const places = Array.from({ length: attributes.position.count }, (_, i) =>
    new Vector3().fromBufferAttribute(attributes.position, i),
  )
  expect(places.every(place => boundingSphere!.containsPoint(place))).toBe(true)
  world.pushers = []
  expect(aside(20)).toBeLessThan(0.01)
})
