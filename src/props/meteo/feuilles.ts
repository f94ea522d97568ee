// Leaves that a strong wind tears from the map's trees, tumbles along and lets settle.
import {
  Color,
  DoubleSide,
  type InstancedBufferAttribute,
  InstancedMesh,
  Matrix4,
  MeshLambertMaterial,
  PlaneGeometry,
  type Vector2,
  Vector3,
} from 'three'
import { clamp } from '../../shared/maths'
import { type Generator, pick, rngOf } from '../../shared/random'
import {
  chooseMode,
  createBuffer,
  createVertexArray,
  GpuBufferAttribute,
  type GpuPass,
  type GpuSimulation,
  gpuReady,
  hookRenderer,
  runPasses,
  terrainReliefTexture,
} from '../../world/render/gpu'
import { applyRetroSnap } from '../../world/render/snap'
import { singleLeafTex } from '../../world/textures/textures'
import type { MapWorld } from '../../world/types'
import { TREE_SHAPES } from '../vegetation/essences'
import { LEAF_MATRICES, LEAF_STEP } from './feuilles-gpu'

/**
 * Also decides which trees shed: a kind without an entry here loses no leaves.
 */
const LEAF_COLORS: ReadonlyMap<string, readonly string[]> = new Map([
  ['érable', ['#a83418', '#d0602a', '#8a2a14']],
  ['bouleau', ['#a0a048', '#c0b858', '#7a8a30']],
  ['chêne', ['#6e6e34', '#5a5426', '#8a7a3a']],
  ['pin', ['#566e3a', '#36502c']],
  ['épinette', ['#43603e', '#2c4430']],
  ['sapin', ['#4a6a44', '#2e4a32']],
])

/** The wind's strength from which leaves come off, and their number in the strongest. */
const LEAST_WIND = 0.35
const MOST_LEAVES = 750
/** Seconds that a leaf flies at most, and metres that it may leave the map by. */
const LIFE = 14
/**
 * `LEAF_STEP` has this and `LIFE` written out as numbers, so the two must be changed together.
 */
const OVERSHOOT = 6
const PROGRAMS = [LEAF_STEP, LEAF_MATRICES]

interface SheddingTree {
  x: number
  z: number
  ground: number
  height: number
  colors: readonly Color[]
}

/**
 * The state on the processor, packed into the card's buffer by `moveToCard`. `axis` must have
 * length 1 for the rotation to be right.
 */
export interface Leaf {
  p: Vector3
  axis: Vector3
  angle: number
  spin: number
  phase: number
  /** How hard the wind pushes it. */
  f: number
  age: number
  tree: SheddingTree
}

/**
 * Scratch objects, overwritten at each use, which spare an allocation per leaf and frame.
 */
const _matrix = new Matrix4()
const _color = new Color()

/** Null in too little wind, or without a tree that sheds. */
export function windLeaves(world: MapWorld, direction: Vector2, vent: number): WindLeaves | null {
  // Grows in a straight line from the least wind: none at 0.35, 375 at 0.675, 750 at 1. Weaker
  // winds give a negative number, hence the test below.
  const count = Math.round((MOST_LEAVES * (vent - LEAST_WIND)) / (1 - LEAST_WIND))
  if (count <= 0) return null
  // A tree without a state counts as intact, one without a scale as 1, and one without a known
  // shape as 9 m high. The map's y becomes z here.
  const trees = world.map.items
    .filter(o => o.type === 'tree' && LEAF_COLORS.has(o.kind ?? '') && (o.etat || 'intact') === 'intact')
    .map(({ x, y: z, kind = '', scale }) => ({
      x,
      z,
      ground: world.heightAt(x, z),
      height: (TREE_SHAPES.get(kind)?.h ?? 9) * (scale || 1),
      colors: LEAF_COLORS.get(kind)!.map(color => new Color(color)),
    }))
  return trees.length ? new WindLeaves(world, direction, vent, trees, count) : null
}

class WindLeaves implements GpuSimulation {
  mode: GpuSimulation['mode'] = 'attente'
  private readonly random: Generator
  private readonly mesh: InstancedMesh
  private readonly leaves: Leaf[]
  private readonly speed: number
  /** The card's two states, and for each the passes that read it. */
  private states: WebGLBuffer[] = []
  /**
   * The passes at index i read state i and write the other one.
   */
  private passes: GpuPass[][] = []
  private current = 0
  /**
   * Time, step, speed and wind strength. The passes hold this very array, so it is changed in
   * place and must not be replaced.
   */
  private readonly uP: number[]
  private readonly toCard = () => this.moveToCard()

  constructor(
    private readonly world: MapWorld,
    private readonly direction: Vector2,
    private readonly vent: number,
    private readonly trees: readonly SheddingTree[],
    count: number,
  ) {
    // Seeded by the map's id, so the same map begins with the same leaves.
    this.random = rngOf(`${world.map.id}:feuilles`)
    // 6.85 m/s at the least wind, 14 at the strongest.
    this.speed = 3 + 11 * vent
    this.uP = [0, 0, this.speed, vent]
    const material = new MeshLambertMaterial({ map: singleLeafTex(), alphaTest: 0.5, side: DoubleSide })
    this.mesh = hookRenderer(
      new InstancedMesh(new PlaneGeometry(0.22, 0.15), applyRetroSnap(material), count),
    )
    this.mesh.name = 'feuilles au vent'
    // Leaves blow far from where they began, and a bounding sphere computed once would make them
    // vanish.
    this.mesh.frustumCulled = false
    // The mesh has to exist by now, since `tearOff` sets the colour and `place` the matrix in it.
    // The values below merely fill the object until `tearOff` replaces them.
    this.leaves = Array.from({ length: count }, (_, i) => {
      const leaf = {
        p: new Vector3(),
        axis: new Vector3(),
        angle: 0,
        spin: 0,
        phase: 0,
        f: 0,
        age: 0,
        tree: trees[0],
      }
      this.tearOff(leaf, i, true)
      this.place(leaf, i)
      return leaf
    })
    this.mesh.userData.noPick = true
    this.mesh.userData.essai = {
      L: this.leaves,
      cpu: (t: number, step: number) => this.stepOnProcessor(t, step),
      // A function, because the current buffer changes with each step on the card.
      etat: () => this.states[this.current],
      tampon: null,
    }
    world.group.add(this.mesh)
  }

  update(t: number, step: number): void {
    // The card's step needs the relief to know where the ground is. Without that texture the
    // leaves are settled on the processor before `moveToCard` could ask for it.
    if (this.mode === 'attente' && gpuReady() && !terrainReliefTexture(this.world)) this.mode = 'cpu'
    if (chooseMode(this, PROGRAMS, this.toCard)) this.stepOnCard(t, step)
    else this.stepOnProcessor(t, step)
  }

  /** The first leaves are on their way already. */
  private tearOff(leaf: Leaf, i: number, first = false): void {
    // Gives the leaf a new tree, colour and motion. It starts within 2 m of the trunk on each
    // axis, at 50 to 90 % of the tree's height.
    const { random, direction } = this
    const tree = (leaf.tree = pick(random, this.trees))
    leaf.p.set(
      tree.x + 4 * (random() - 0.5),
      tree.ground + tree.height * (0.5 + 0.4 * random()),
      tree.z + 4 * (random() - 0.5),
    )
    // Up to 20 m downwind at first, or the leaves would all set out from the trees together.
    // `direction.y` is the world's z.
    const blown = first ? 20 * random() : 0
    leaf.p.x += direction.x * blown
    leaf.p.z += direction.y * blown
    leaf.axis.set(random() - 0.5, random() - 0.5, random() - 0.5).normalize()
    leaf.angle = 6.28 * random()
    leaf.spin = (2 + 6 * random()) * (random() < 0.5 ? -1 : 1)
    leaf.phase = 10 * random()
    leaf.f = 0.6 + 0.7 * random()
    leaf.age = 0
    // The first call creates `instanceColor`, which the next line relies on.
    this.mesh.setColorAt(i, _color.copy(pick(random, tree.colors)).multiplyScalar(0.8 + 0.4 * random()))
    this.mesh.instanceColor!.needsUpdate = true
  }

  private place({ p, axis, angle }: Leaf, i: number): void {
    // The rotation rewrites the whole matrix, so the position has to be set after it.
    this.mesh.setMatrixAt(i, _matrix.makeRotationAxis(axis, angle).setPosition(p))
  }

  /**
   * The same motion as `LEAF_STEP`, term by term. A leaf that is torn off again is placed in the
   * same step, so it is not seen under the ground.
   */
  private stepOnProcessor(t: number, step: number): void {
    const { direction, leaves } = this
    for (let i = 0; i < leaves.length; i++) {
      const leaf = leaves[i]
      const { p, phase } = leaf
      // A gust swings between 0.2 and 1: in the strongest wind a leaf with `f` of 1 is pushed at
      // 2.8 to 14 m/s.
      const push = this.speed * leaf.f * (0.6 + 0.4 * Math.sin(1.7 * t + phase))
      p.x += (direction.x * push + 1.4 * Math.sin(2.3 * t + phase)) * step
      p.z += (direction.y * push + 1.4 * Math.cos(1.9 * t + phase)) * step
      // Sinks at 0.9 m/s on average; at full wind it varies from 2.7 down to 0.9 up.
      p.y += (1.8 * this.vent * Math.sin(3.1 * t + 2 * phase) - 0.9) * step
      leaf.angle += leaf.spin * step
      leaf.age += step
      if (leaf.age > LIFE || this.isDown(p)) this.tearOff(leaf, i)
      this.place(leaf, i)
    }
    this.mesh.instanceMatrix.needsUpdate = true
  }

  /** On the ground, or gone from the map. */
  private isDown(p: Vector3): boolean {
    const { map, heightAt } = this.world
    // Beyond the border the ground is taken from the nearest point of the map, and the distance to
    // that point tells how far the leaf has strayed.
    const x = clamp(p.x, 0, map.size[0])
    const z = clamp(p.z, 0, map.size[1])
    return Math.abs(p.x - x) > OVERSHOOT || Math.abs(p.z - z) > OVERSHOOT || p.y < heightAt(x, z) + 0.05
  }

  /**
   * Takes the leaves over as they are, so nothing jumps when the card continues from the
   * processor's last step.
   */
  private moveToCard(): void {
    const { leaves, mesh, world } = this
    const state = new Float32Array(
      leaves.flatMap(l => [...l.p, l.angle, l.age, 0, l.spin, l.phase, ...l.axis, l.f]),
    )
    // In the leaves' order, since the card finds a leaf's tree by its index.
    const trees = createBuffer(
      new Float32Array(leaves.flatMap(({ tree }) => [tree.x, tree.z, tree.ground, tree.height])),
    )
    this.states = [createBuffer(state), createBuffer(state)]
    const mirror = mesh.instanceMatrix.array as Float32Array
    const matrices = createBuffer(mirror)
    // frees the buffer of the matrices that the processor wrote
    mesh.dispose()
    // Put in after `dispose`, which must still find the old attribute to free its buffer.
    mesh.instanceMatrix = new GpuBufferAttribute(
      matrices,
      16,
      mirror,
      true,
    ) as unknown as InstancedBufferAttribute
    mesh.userData.calculGPU = 'feuilles'
    mesh.userData.essai.tampon = matrices

    const relief = terrainReliefTexture(world)!
    const uRel = { tex: relief.tex, unite: 0 }
    const u = { uP: this.uP, uTo: this.direction.toArray(), uTaille: world.map.size, uRel, uRelG: relief.g }
    const vectors = (b: WebGLBuffer) => [0, 16, 32].map(dec => ({ b, n: 4, pas: 48, dec }))
    // Two passes a step: the first writes the other state, and the second reads what was just
    // written, so the matrices are not a step late.
    this.passes = this.states.map((from, i) => {
      const [to, n] = [this.states[1 - i], leaves.length]
      return [
        { p: LEAF_STEP, vao: createVertexArray([...vectors(from), { b: trees, n: 4 }]), n, sorties: [to], u },
        { p: LEAF_MATRICES, vao: createVertexArray(vectors(to)), n, sorties: [matrices] },
      ]
    })
  }

  private stepOnCard(t: number, step: number): void {
    this.uP[0] = t
    this.uP[1] = step
    // If the passes did not run, the current state stays the one to read and the next frame starts
    // from it again.
    if (!runPasses(this.passes[this.current])) return
    this.current = 1 - this.current
    this.mesh.instanceMatrix.needsUpdate = true
  }
}
