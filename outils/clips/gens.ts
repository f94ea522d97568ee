// Real people to try the clips on: the game's own bodies, skinned in Node.
import { readdirSync, readFileSync } from 'node:fs'
import { Matrix4, Vector3 } from 'three'
import { PART_COLORS } from '../../src/characters/atlas'
import { applyPose } from '../../src/characters/motion/anim'
import { isMixamo, legLength, mixamoPose, mixamoRoot } from '../../src/characters/motion/mixamo'
import { BONES } from '../../src/characters/rig'
import { createDefaultSpec } from '../../src/characters/spec'
import type { BodySpec, Character } from '../../src/characters/types'
import { buildCharacter } from '../../src/characters/workshop/build'

export type Part = keyof typeof PART_COLORS

const GAME = new URL('../../app/jeu/', import.meta.url)

const built = (sex: 'male' | 'female', body: Partial<BodySpec> = {}) => {
  const sheet = createDefaultSpec(sex)
  return { ...sheet, body: { ...sheet.body, ...body } }
}
/** Builds that a clip made on an average man must also fit. */
const BUILDS = new Map<string, () => unknown>([
  ['homme', () => built('male')],
  ['femme', () => built('female')],
  ['lourd', () => built('male', { weight: 0.8, belly: 0.7, hipWidth: 1.1 })],
  ['lourde', () => built('female', { height: 158, weight: 0.6, butt: 0.6, hipWidth: 1.1 })],
  ['petit', () => built('male', { height: 155, legLength: 0.92 })],
])

/** Answers the game's requests for clips from the disk. */
export const fetchFromDisk = async (url: unknown) => new Response(readFileSync(new URL(String(url), GAME)))

export class Person {
  readonly character: Character
  /** Where the skin's corners are in the last pose; each place is there once. */
  readonly points: Vector3[] = []
  readonly parts: Part[] = []
  readonly triangles: [number, number, number][] = []
  /** The mesh's vertex behind each point. */
  readonly vertices: number[] = []

  /** One of the builds above, or a part of the name of somebody in the game. */
  constructor(who: string) {
    this.character = buildCharacter(BUILDS.get(who)?.() ?? sheetOf(who), { textureSize: 128 })
    const { attributes, index } = this.character.mesh.geometry
    const tags = Object.entries(PART_COLORS) as [Part, readonly number[]][]
    const known = new Map<string, number>()
    const pointOf = (vertex: number): number => {
      const at = new Vector3().fromBufferAttribute(attributes.position, vertex)
      const tag = new Vector3().fromBufferAttribute(attributes.color, vertex)
      const part = tags.find(([, rgb]) => tag.distanceTo(_v.fromArray(rgb)) < 0.01)?.[0] ?? 'extra'
      const key = `${part} ${at.toArray().map(v => Math.round(v * 1e4))}`
      if (!known.has(key)) {
        known.set(key, this.points.push(at) - 1)
        this.parts.push(part)
        this.vertices.push(vertex)
      }
      return known.get(key)!
    }
    for (let i = 0; i < index!.count; i += 3) {
      this.triangles.push([0, 1, 2].map(k => pointOf(index!.getX(i + k))) as [number, number, number])
    }
  }

  /** +1 for a point of a left limb, −1 of a right one. */
  side(point: number): number {
    const { skinIndex } = this.character.mesh.geometry.attributes
    const right = (k: number) => BONES[skinIndex.getComponent(this.vertices[point], k)].name.endsWith('.R')
    return right(0) || right(1) ? -1 : 1
  }

  /** Skins the body at a moment of a clip, `turn` radians to the left; returns how far it has travelled. */
  pose(id: string, t: number, turn = 0): Vector3 {
    const { bones, mesh, skeleton } = this.character
    applyPose(bones, isMixamo(id) ? 'rest' : id, t)
    mixamoPose(bones, id, t, true)
    bones.root.rotation.y = turn
    bones.root.updateMatrixWorld(true)
    const moves = skeleton.bones.map((b, i) =>
      new Matrix4().multiplyMatrices(b.matrixWorld, skeleton.boneInverses[i]),
    )
    const { position, skinIndex, skinWeight } = mesh.geometry.attributes
    this.vertices.forEach((vertex, i) => {
      const point = this.points[i].set(0, 0, 0)
      for (let k = 0; k < 4; k++) {
        const weight = skinWeight.getComponent(vertex, k)
        if (!weight) continue
        _v.fromBufferAttribute(position, vertex).applyMatrix4(moves[skinIndex.getComponent(vertex, k)])
        point.addScaledVector(_v, weight)
      }
    })
    const { x, z } = mixamoRoot(id, t)
    return new Vector3(x, 0, z).multiplyScalar(legLength(bones))
  }
}

const _v = new Vector3()

function sheetOf(name: string): unknown {
  const file = ['players', 'personnages']
    .flatMap(folder => readdirSync(new URL(`${folder}/`, GAME)).map(file => `${folder}/${file}`))
    .find(path => path.includes(name))
  if (!file) throw new Error(`no sheet of ${name}`)
  return JSON.parse(readFileSync(new URL(file, GAME), 'utf8'))
}
