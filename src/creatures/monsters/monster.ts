// From a recipe to a body in the scene: character, damage model and ligaments, built in steps that the horde spreads
// over frames, and moved on together once a frame.
import type { MeshLambertMaterial, Object3D, Texture } from 'three'
import { buildCharacter, prepareSpec } from '../../characters/index'
import { paintMonsterSkin } from '../../characters/paint/monster-skin'
import type { BuildOptions, Character, CharacterBuild, CharacterSpec } from '../../characters/types'
import { prendre, preparer, pret } from '../../characters/workshop/atelier'
import { rngOf } from '../../shared/random'
import { ShootMode } from '../../wounds/shoot'
import type * as W from '../../wounds/types'
import type * as T from '../types'
import { recipeOf } from './recipe'
import { pieceTendrils, Tendrils } from './tendrils/tendrils'

const MONSTER_BUILD: BuildOptions = { detail: 'normal', textureSize: 512, interieur: true }

export interface MonsterOptions {
  /** Its scene gets the damage model's group. */
  vp: W.ShootStage
  /** Gets body and ligaments. */
  scene?: Object3D | null
  ShootModeClass?: T.ShootModeClass
  /** A damage model that is lent, in place of a new one. */
  shooter?: W.ShootMode | null
  build?: BuildOptions
  /** Leaves the monster outside every scene, until `attachMonster`. */
  hors?: boolean
}

/** Has a worker build the body ahead of time. */
export function prepareMonster(
  recipe: T.Recipe,
  { build, urgent = false }: { build?: BuildOptions; urgent?: boolean } = {},
): Promise<CharacterBuild | null> {
  const { spec, seed } = recipeOf(recipe)
  return preparer(spec, { ...MONSTER_BUILD, ...build }, { monstre: seed, urgent })
}

/** The body can be built without waiting for a worker. */
export function monsterReady(recipe: T.Recipe, build?: BuildOptions): boolean {
  const { spec, seed } = recipeOf(recipe)
  return pret(spec, { ...MONSTER_BUILD, ...build }, seed)
}

export function buildMonster(recipe: T.Recipe, options: Omit<MonsterOptions, 'hors'>): T.MonsterBody {
  return finish(buildMonsterSteps(recipe, { ...options, hors: false }))
}

/** Runs what is left of a build. */
export function finish(steps: W.Steps<T.MonsterBody>): T.MonsterBody {
  for (;;) {
    const { done, value } = steps.next()
    if (done) return value
  }
}

export function* buildMonsterSteps(from: T.Recipe, options: MonsterOptions): W.Steps<T.MonsterBody> {
  const { vp, scene = null, ShootModeClass = ShootMode, shooter: lent, build, hors = false } = options
  const recipe = recipeOf(from)
  const c = buildBody(recipe, { ...MONSTER_BUILD, ...build })
  if (!hors) scene?.add(c.root)
  yield

  const shooter = lent ?? new ShootModeClass(vp, () => c)
  if (lent) lent.getCharacter = () => c
  else if (hors) shooter.group.removeFromParent()
  while (shooter.syncStep()) yield
  if (shooter.blood) shooter.blood.undead = true
  for (const limb of recipe.missing) {
    yield
    shooter.amputate(limb.key, limb)
  }
  yield
  if (hors) yield* showCard(c, vp)

  const monster = assembleMonster(c, shooter, recipe, { scene, own: !lent })
  if (hors) monster.tendrils.mesh.removeFromParent()
  return monster
}

/** Its first picture would wait until the graphics card has the skin, and until its size is known. */
function* showCard({ root, mesh }: Character, { renderer }: W.ShootStage): Generator<void, void> {
  const { map } = mesh.material as MeshLambertMaterial
  for (const texture of [map, map?.userData.finishMap as Texture | undefined]) {
    if (texture) renderer.initTexture?.(texture)
    yield
  }
  root.updateMatrixWorld(true)
  if (!mesh.boundingSphere) mesh.computeBoundingSphere()
}

/** A worker's build comes with its skin spoiled already. */
function buildBody({ spec, seed }: T.MonsterSpec, options: BuildOptions): Character {
  const sheet = prepareSpec(spec)
  const reserved = prendre(sheet, options, seed)
  const c = buildCharacter(sheet, options, reserved)
  c.root.userData.monster = true
  if (!reserved) paintMonsterSkin(c, rngOf(`peau:${seed}`))
  return c
}

/** `own`: the damage model is disposed of with the monster. */
export function assembleMonster(
  c: Character,
  shooter: W.ShootMode,
  recipe: T.MonsterSpec,
  { scene = null, own = true }: { scene?: Object3D | null; own?: boolean } = {},
): T.MonsterBody {
  return new Monster(c, shooter, recipe, scene ?? shooter.group, own)
}

/** Puts into the world a monster that was built `hors`. */
export function attachMonster(
  { c, shooter, tendrils }: T.MonsterBody,
  { vp, scene }: Pick<MonsterOptions, 'vp' | 'scene'>,
): void {
  scene?.add(c.root)
  if (!shooter.group.parent) vp.scene.add(shooter.group)
  ;(scene ?? shooter.group).add(tendrils.mesh)
}

class Monster implements T.MonsterBody {
  readonly spec: CharacterSpec
  readonly missing: T.MissingLimb[]
  readonly sprouts: T.FibreSprout[]
  readonly seed: number
  readonly tendrils: Tendrils
  readonly pieces = new Map<W.SeveredPiece, Tendrils>()
  onPose?: T.MonsterBody['onPose']
  /** What the ligaments last saw of the cuts. */
  private damage: W.HoleDamage | null
  private cutCount: number

  constructor(
    readonly c: Character,
    readonly shooter: W.ShootMode,
    { spec, missing, sprouts, seed }: T.MonsterSpec,
    private readonly home: Object3D,
    private readonly own: boolean,
  ) {
    this.spec = spec
    this.missing = missing
    this.sprouts = sprouts
    this.seed = seed
    this.damage = shooter.damage
    this.cutCount = this.damage?.cuts.length ?? 0
    this.tendrils = new Tendrils(c, { stumps: this.damage?.cuts, sprouts, seed })
    home.add(this.tendrils.mesh)
  }

  get stumps(): T.TendrilStump[] {
    return this.tendrils.stumps
  }

  update(step: number, elapsed: number): void {
    const { c, shooter } = this
    shooter.update(step)
    c.jiggle?.update(step)
    c.root.updateMatrixWorld(true)
    this.followCuts()
    this.onPose?.(step, elapsed)
    this.tendrils.update(step, elapsed)
    for (const [piece, tendrils] of this.pieces) {
      if (!shooter.pieces.includes(piece)) {
        tendrils.dispose()
        this.pieces.delete(piece)
      } else if (!piece.hold) updateLoosePiece(piece, tendrils, step, elapsed)
    }
  }

  private followCuts(): void {
    const { damage, pieces } = this.shooter
    if (damage && (damage !== this.damage || damage.cuts.length !== this.cutCount)) {
      this.damage = damage
      this.cutCount = damage.cuts.length
      this.tendrils.syncCuts(damage.cuts)
    }
    for (const piece of pieces) {
      if (this.pieces.has(piece)) continue
      const tendrils = pieceTendrils(piece, { seed: this.seed + this.pieces.size + 1, cuts: damage?.cuts })
      this.home.add(tendrils.mesh)
      this.pieces.set(piece, tendrils)
    }
  }

  dispose(): void {
    for (const tendrils of this.pieces.values()) tendrils.dispose()
    this.pieces.clear()
    this.tendrils.dispose()
    this.c.root.removeFromParent()
    if (this.own) this.shooter.dispose()
    this.c.dispose()
  }
}

/** The ligaments of a piece that lies on the ground; a graft moves those of the piece it holds. */
export function updateLoosePiece(
  piece: W.SeveredPiece,
  tendrils: T.Tendrils,
  step: number,
  elapsed: number,
): void {
  tendrils.floor = piece.sim.floorY
  piece.root.updateMatrixWorld(true)
  tendrils.update(step, elapsed)
}
