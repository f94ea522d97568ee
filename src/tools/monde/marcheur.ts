// The person whom the reviewer steers through a map: far lighter than the game's player, he only walks, runs,
// bumps into things and climbs stairs.
import { CircleGeometry, Group, Mesh, MeshBasicMaterial, Vector3 } from 'three'
import type { Character } from '../../characters/types'
import { angleDelta, clamp, damp } from '../../shared/maths'
import type { MapWorld, PushingBody, WalkerState } from '../../world/types'
import { estInterieur } from './etat'
import { loadCharacterModules, loadWalkerSheet } from './fiches'
import type { CharacterChoice } from './types'

export type Gait = 'idle' | 'walk' | 'run'

/** Forward and left, as the camera sees them. */
export interface WalkInput {
  f: number
  l: number
  run: boolean
}

/** `gait`: the speeds at which the clips play at their own pace. */
const WALKER_TUNING = { walk: 1.5, run: 3.4, accel: 10, gait: { walk: 1.25, run: 3.2 }, turn: 9, r: 0.28 }
const WALKER_BUILD = { detail: 'normal', textureSize: 256 } as const

/** Speeds above which he turns, and steps. */
const SEUIL = { tourne: 0.1, marche: 0.15 }
/** How near he comes to the edge of the map; indoors he may step past it. */
const MARGE = { dehors: 0.5, dedans: -1 }
const SANS_BORD = [10000, 10000] as const
const EAU_PROFONDE = 1.1
/** Lesser changes of height are eased, at `taux` per second. */
const DENIVELE = { saut: 1.5, taux: 18 }
/** Seconds after which his last known place says nothing of his speed. */
const POUSSEE_OUBLI = 0.2

const _voulue = new Vector3()
const _suivant = new Vector3()

export class Walker {
  /** At his feet. It never turns: the character under it carries the heading. */
  readonly root = new Group()
  /** Stands in for his shadow while cast shadows are off. */
  readonly blob = new Mesh(
    new CircleGeometry(0.42, 10).rotateX(-Math.PI / 2),
    new MeshBasicMaterial({ color: '#000', opacity: 0.45, transparent: true, depthWrite: false }),
  )
  readonly vel = new Vector3()
  c: Character | null = null
  name = ''
  /** He faces (sin yaw, 0, cos yaw). */
  yaw = 0
  gait: Gait = 'idle'
  gaitT = 0
  time = 0
  st: WalkerState = { floor: null, on: null, t: 0 }

  private applyPose: ((bones: Character['bones'], clip: string, t: number) => void) | null = null
  private readonly corps = { x: 0, z: 0, vx: 0, vz: 0, vu: -Infinity }

  constructor() {
    this.root.name = 'personnage'
    this.blob.position.y = 0.03
    this.blob.renderOrder = 1
    this.root.add(this.blob)
  }

  /** On stairs, the floor of the half that he is on. */
  get floor(): string | null {
    const { floor, on, t = 0 } = this.st
    if (!on) return floor
    return t > 0.5 && on.to ? on.to : on.from
  }

  /** A sheet that can't be read leaves him as he is. */
  async setCharacter(choice?: CharacterChoice): Promise<this> {
    const fiche = await loadWalkerSheet(choice)
    const { buildCharacter, applyPose, shadowed } = await loadCharacterModules()
    const nouveau = buildCharacter(fiche, WALKER_BUILD)
    this.c?.root.removeFromParent()
    this.c?.dispose()
    this.c = nouveau
    this.root.add(shadowed(nouveau.root))
    this.name = fiche.name || fiche.id
    this.applyPose = applyPose
    return this
  }

  place(x: number, y: number, z: number, yaw = this.yaw, floor: string | null = null): void {
    this.root.position.set(x, y, z)
    this.yaw = yaw
    this.vel.set(0, 0, 0)
    this.st = { floor, on: null, t: 0 }
    this.c?.jiggle?.reset()
  }

  update(step: number, input: WalkInput, cameraYaw: number, world: MapWorld): Gait {
    this.vel.lerp(vitesseVoulue(input, cameraYaw), damp(WALKER_TUNING.accel, step))
    this.avancer(step, world)
    const vitesse = this.vel.length()
    if (vitesse > SEUIL.tourne) {
      const ecart = angleDelta(this.yaw, Math.atan2(this.vel.x, this.vel.z))
      this.yaw += ecart * Math.min(1, WALKER_TUNING.turn * step)
    }
    this.time += step
    this.gait = allure(vitesse)
    if (this.gait !== 'idle') this.gaitT += (step * vitesse) / WALKER_TUNING.gait[this.gait]
    this.poser(step)
    return this.gait
  }

  /** His body as cloth and rags feel it, at `maintenant` seconds. */
  poussee(maintenant: number): PushingBody {
    const { corps } = this
    const { x, z } = this.root.position
    const ecoule = maintenant - corps.vu
    // Several simulations ask in one frame: all get the same answer.
    if (ecoule === 0) return corps
    const parSeconde = ecoule < POUSSEE_OUBLI ? 1 / Math.max(0.001, ecoule) : 0
    corps.vx = (x - corps.x) * parSeconde
    corps.vz = (z - corps.z) * parSeconde
    corps.x = x
    corps.z = z
    corps.vu = maintenant
    return corps
  }

  private avancer(step: number, world: MapWorld): void {
    const { position } = this.root
    const dedans = estInterieur(world)
    _suivant.copy(position).addScaledVector(this.vel, step)
    world.obstacles.resolve(_suivant, WALKER_TUNING.r, (dedans && this.floor) || '*', this.st.on?.id ?? null)

    const [largeur, profondeur] = world.size ?? SANS_BORD
    const marge = dedans ? MARGE.dedans : MARGE.dehors
    _suivant.x = clamp(_suivant.x, marge, largeur - marge)
    _suivant.z = clamp(_suivant.z, marge, profondeur - marge)
    if (!dedans) longerLaRive(world, position, _suivant)

    const { x, z } = _suivant
    const sol = dedans ? world.ground(x, z, this.st) : (world.walkAt ?? world.heightAt)(x, z)
    const ecart = sol - position.y
    const part = Math.abs(ecart) > DENIVELE.saut ? 1 : Math.min(1, step * DENIVELE.taux)
    position.set(x, position.y + ecart * part, z)
  }

  private poser(step: number): void {
    const { c, gait } = this
    if (!c) return
    c.root.rotation.y = this.yaw
    this.applyPose?.(c.bones, gait, gait === 'idle' ? this.time : this.gaitT)
    this.root.updateMatrixWorld(true)
    c.jiggle?.update(step)
  }
}

function vitesseVoulue({ f, l, run }: WalkInput, cameraYaw: number): Vector3 {
  const sin = Math.sin(cameraYaw)
  const cos = Math.cos(cameraYaw)
  return _voulue.set(-sin * f - cos * l, 0, -cos * f + sin * l).setLength(WALKER_TUNING[run ? 'run' : 'walk'])
}

function allure(vitesse: number): Gait {
  if (vitesse < SEUIL.marche) return 'idle'
  return vitesse > (WALKER_TUNING.walk + WALKER_TUNING.run) / 2 ? 'run' : 'walk'
}

/** Keeps of a step into deep water the part that runs along the shore. */
function longerLaRive(world: MapWorld, de: Vector3, vers: Vector3): void {
  const fond = world.waterLevel - EAU_PROFONDE
  if (world.heightAt(vers.x, vers.z) >= fond) return
  if (world.heightAt(vers.x, de.z) >= fond) vers.z = de.z
  else if (world.heightAt(de.x, vers.z) >= fond) vers.x = de.x
  else vers.copy(de)
}
