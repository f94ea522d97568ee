// Dada's tracks on soft ground. The frame loop tells his gait; a foot that has come down leaves its print, which fills
// with water in the rain and fades with the minutes.
import {
  type Bone,
  BufferGeometry,
  Color,
  DynamicDrawUsage,
  Float32BufferAttribute,
  InstancedBufferAttribute,
  InstancedMesh,
  Matrix4,
  type Object3D,
  Vector3,
} from 'three'
import type { Character } from '../../characters/types'
import { clamp, lerp, saturate, smoothstep } from '../../shared/maths'
import type * as T from '../types'
import { PRINT_LENGTH, PRINT_WIDTH, printMaterial } from './sole-print'

/**
 * Size of the ring: instances in the mesh, slots in `P` and places in both attributes. Print
 * number 401 takes slot 0 again.
 */
const MAX = 400
/** The oldest of a full ring fade out. */
const FADING = 60
/** Boot length that the picture is drawn for. */
const SOLE = 0.3
/**
 * Metres above its resting height that the whole foot must rise before it may print again. The gap
 * to `TOUCH` keeps a foot that trembles near one height from stamping over and over.
 */
const ARMED = 0.045
const TOUCH = 0.025
/** Seconds on the ground after which the print is taken. */
const CONTACT = 0.12
/**
 * Seconds between two rounds of fading; a new print starts a round at once.
 */
const REFRESH = 0.1
/** Share of soft ground that takes a print, and that takes it fully. */
const SOFT = [0.55, 0.9] as const
const CLEARANCE = 0.006
const MAX_LIFT = 0.08
/**
 * Metres that the ground may lie below the water level and still take a print.
 */
const UNDER_WATER = 0.02
const MAX_WATER = 0.92
/**
 * Share of water gained per second in the heaviest rain. A print in mud starts at 0.35 and reaches
 * the cap of 0.92 after about 71 seconds.
 */
const WATER_RATE = 0.008

/**
 * `deep`, `smooth` and `rim` go to the shader through `aSoil`, while `fill` and `life` stay here
 * and steer `refresh`.
 */
interface Soil {
  deep: number
  smooth: number
  rim: number
  color: Color
  /** Water at once. */
  fill: number
  /** Seconds. */
  life: number
}
type SoilKind = 'terre' | 'mouillée' | 'boue' | 'sable'

/** Wet earth is not a ground of the map: rain turns earth into it. */
export const FOOTPRINT_SOILS: Readonly<Record<SoilKind, Soil>> = {
  terre: { deep: 0.3, smooth: 0.4, rim: 0.22, color: new Color('#5c4a36'), fill: 0, life: 300 },
  mouillée: { deep: 0.55, smooth: 0.75, rim: 0.25, color: new Color('#2a2016'), fill: 0.12, life: 240 },
  boue: { deep: 0.6, smooth: 0.85, rim: 0.3, color: new Color('#211911'), fill: 0.35, life: 240 },
  sable: { deep: 0.2, smooth: 0.5, rim: 0.35, color: new Color('#8c7c5a'), fill: 0, life: 180 },
}
const SOFT_KINDS = ['terre', 'boue', 'sable'] as const
type SoftKind = (typeof SOFT_KINDS)[number]

/**
 * `k` is the strength at birth and `rate` the water gained per second; `fore` is 1 for a running
 * step, whose weight lies on the toes.
 */
interface Print {
  born: number
  life: number
  k: number
  fill: number
  rate: number
  fore: number
  side: number
  /** Serial number; −1 when free. */
  seq: number
}

interface Foot {
  /** 1 left, −1 right. */
  side: number
  bone: Bone
  /** In the bone's frame. */
  heel: Vector3
  toe: Vector3
  /** Heights while he stands. */
  restHeel: number
  restToe: number
  armed: boolean
  down: boolean
  downT: number
  /** The flattest moment of the contact, and where the foot was then. */
  best: number
  /**
   * Own vectors, because the heel and toe measured in `follow` live in scratch vectors that the
   * other foot overwrites.
   */
  bh: Vector3
  bt: Vector3
  gait: T.Gait
  h: number
}

const _heel = new Vector3()
const _toe = new Vector3()
const _at = new Vector3()
const _forward = new Vector3()
const _side = new Vector3()
const _up = new Vector3()
const _matrix = new Matrix4()
const _colour = new Color()
const GONE = new Matrix4().makeScale(0, 0, 0)

export class Footprints implements T.Footprints {
  readonly fx: Object3D[]
  readonly mesh: InstancedMesh
  /** 0 dry, 1 the heaviest rain. */
  readonly rain: number
  /**
   * The index is the same as the instance's in the mesh and in both attributes.
   */
  readonly P: Print[] = Array.from({ length: MAX }, () => ({
    born: 0,
    life: 0,
    k: 0,
    fill: 0,
    rate: 0,
    fore: 0,
    side: 1,
    seq: -1,
  }))
  feet: Foot[] = []
  private length = SOLE
  private time = 0
  private sinceRefresh = 0
  private next = 0
  /**
   * Slots filled since the last `clear`; only so many instances are drawn.
   */
  private used = 0
  private serial = 0
  private readonly print = perInstance()
  private readonly soils = perInstance()

  constructor(
    scene: Object3D,
    private readonly world: T.WorldRuntime,
    private readonly dada: Character,
  ) {
    const { meteo = 'nuageux', meteoForce = 40 } = world.map
    // Even the weakest rain counts 0.35. With the default force of 40 it is 0.35 + 0.65 × 0.4 =
    // 0.61.
    this.rain = meteo === 'pluie' || meteo === 'orage' ? 0.35 + 0.65 * (meteoForce / 100) : 0
    const geometry = square()
    geometry.setAttribute('aPrint', this.print)
    geometry.setAttribute('aSoil', this.soils)
    this.mesh = new InstancedMesh(geometry, printMaterial(), MAX)
    this.mesh.name = 'empreintes'
    this.mesh.renderOrder = -3
    this.mesh.receiveShadow = true
    // Three.js works out the bounds of an instanced mesh once and doesn't follow matrices set
    // later, so culling could drop prints that are in view.
    this.mesh.frustumCulled = false
    // The first call creates `instanceColor`, which `stamp` counts on being there.
    for (let i = 0; i < MAX; i++) this.mesh.setColorAt(i, _colour.set('#ffffff'))
    this.clear()
    this.fx = [this.mesh]
    scene.add(this.mesh)
  }

  update(step: number, gait: T.Gait): void {
    this.time += step
    // Asked again at each update until the bones and the rig are there.
    if (this.feet.length === 0 && !this.setupFeet()) return
    const { x, z } = this.dada.root.position
    // Both feet are measured against the ground under his root, not under each foot.
    const ground = this.world.ground(x, z)
    for (const foot of this.feet) this.follow(foot, ground, step, gait)
    this.sinceRefresh += step
    if (this.sinceRefresh >= REFRESH) this.refresh()
  }

  clear(): void {
    for (let i = 0; i < MAX; i++) {
      this.mesh.setMatrixAt(i, GONE)
      // Serial numbers and the clock run on; `refresh` only uses differences, so they needn't
      // start anew.
      this.P[i].seq = -1
      this.print.setXYZW(i, 1, 0, 0, 0)
    }
    this.next = this.used = this.mesh.count = 0
    this.mesh.instanceMatrix.needsUpdate = this.print.needsUpdate = true
  }

  // ------------------------------------------------------------------------------------------------ his feet

  private setupFeet(): boolean {
    const { bones, rig, root } = this.dada
    if (!bones?.['foot.L'] || !bones['foot.R'] || !rig) return false
    // `_at` is only scratch space here. The scale turns the rig's measures into heights in the
    // world.
    const scale = root.getWorldScale(_at).y
    this.feet = (['L', 'R'] as const).map(side => {
      const { [`heelMid_${side}`]: heel, [`toeMid_${side}`]: toe, [`ankle_${side}`]: ankle } = rig.J
      // Less the ankle, the points become offsets that the bone's matrix can carry along, which
      // takes the bone's origin to be at the ankle.
      return {
        side: side === 'L' ? 1 : -1,
        bone: bones[`foot.${side}`],
        heel: heel.clone().sub(ankle),
        toe: toe.clone().sub(ankle),
        restHeel: heel.y * scale,
        restToe: toe.y * scale,
        armed: false,
        down: false,
        downT: 0,
        best: Number.POSITIVE_INFINITY,
        bh: new Vector3(),
        bt: new Vector3(),
        gait: 'walk',
        h: 0,
      }
    })
    const { heel, toe } = this.feet[0]
    // A distance of 0.30 m between heel and toe gives a boot of 0.279 m, and prints at 0.93 of the
    // drawn size.
    this.length = clamp(heel.distanceTo(toe) * scale * 0.93, 0.24, 0.31)
    return true
  }

  /**
   * A foot goes from lifted (`armed`) to `down` to stamped. Heights are taken relative to the
   * standing pose, so 0 means flat on the ground for heel and toe alike.
   */
  private follow(foot: Foot, ground: number, step: number, gait: T.Gait): void {
    _heel.copy(foot.heel).applyMatrix4(foot.bone.matrixWorld)
    _toe.copy(foot.toe).applyMatrix4(foot.bone.matrixWorld)
    const heel = _heel.y - ground - foot.restHeel
    const toe = _toe.y - ground - foot.restToe
    const low = Math.min(heel, toe)
    const high = Math.max(heel, toe)
    foot.h = low
    if (!foot.down) {
      // A foot that is already standing at the start isn't armed, and so leaves no print until it
      // has been lifted once.
      if (low > ARMED) foot.armed = true
      if (!foot.armed || low >= TOUCH) return
      foot.down = true
      foot.downT = 0
      foot.best = Number.POSITIVE_INFINITY
      foot.gait = gait
    }
    foot.downT += step
    // Breaking into a run during the contact still makes it a running print.
    if (gait === 'run') foot.gait = gait
    // The foot lies flattest when its higher end is lowest, so that moment gives the best place
    // and direction.
    if (high < foot.best) {
      foot.best = high
      foot.bh.copy(_heel)
      foot.bt.copy(_toe)
    }
    // Lifting the foot ends the contact early, so a running step shorter than `CONTACT` still
    // leaves its print.
    if (foot.downT < CONTACT && low <= ARMED) return
    this.stamp(foot)
    foot.down = false
    // While he stands the foot stays unarmed and prints once; if it has left the ground already,
    // it is ready for the next step.
    foot.armed = low > ARMED
    foot.gait = 'walk'
  }

  // ---------------------------------------------------------------------------------------------- the ground

  /** What a print is pressed into, and how well; null where the ground is hard. */
  soil(x: number, z: number): { kind: SoftKind; strength: number } | null {
    const { map, W } = this.world
    if (!map.terrain || this.world.groundName(x, z) === null) return null
    // Roads and decks count as hard, whatever the ground below them is called.
    if (W.roads?.hardAt(x, z) || W.decks?.some(deck => deck.at(x, z) !== null)) return null
    const { step } = map.terrain
    const [u, v] = [x / step, z / step]
    const [i, j] = [Math.floor(u), Math.floor(v)]
    // Each of the four grid corners around the point averages its four cells, and the corners are
    // blended by nearness. At any point its own cell counts for a quarter, so a single soft cell
    // amid hard ones stays below the 0.55 needed.
    const shares = { terre: 0, boue: 0, sable: 0 }
    for (const a of [0, 1]) {
      for (const b of [0, 1]) {
        const weight = (a ? u - i : 1 - u + i) * (b ? v - j : 1 - v + j)
        for (const c of [-0.5, 0.5]) {
          for (const d of [-0.5, 0.5]) {
            const name = this.world.groundName((i + a + c) * step, (j + b + d) * step)
            // Other grounds, and places without a name, add nothing and so count as hard.
            if (name !== null && Object.hasOwn(shares, name)) shares[name as SoftKind] += weight / 4
          }
        }
      }
    }
    const soft = shares.terre + shares.boue + shares.sable
    if (soft < SOFT[0]) return null
    // On a tie the earlier one in `SOFT_KINDS` wins.
    const kind = SOFT_KINDS.reduce((best, other) => (shares[other] > shares[best] ? other : best))
    return { kind, strength: smoothstep(...SOFT, soft) }
  }

  private stamp(foot: Foot): void {
    const { world, dada, rain } = this
    const at = _at.addVectors(foot.bh, foot.bt).multiplyScalar(0.5)
    const soil = this.soil(at.x, at.z)
    const ground = world.ground(at.x, at.z)
    // A world that gives no water level is taken to have it at 0.
    if (!soil || ground < (world.W.waterLevel ?? 0) - UNDER_WATER) return

    const up = _up.copy(world.W.normalAt?.(at.x, at.z) ?? Y)
    const forward = _forward.subVectors(foot.bt, foot.bh).projectOnPlane(up)
    // With heel and toe nearly one above the other along the normal, the foot shows no direction;
    // his heading takes over.
    if (forward.lengthSq() < 1e-6) {
      const yaw = dada.root.rotation.y
      forward.set(Math.sin(yaw), 0, Math.cos(yaw)).projectOnPlane(up)
    }
    forward.normalize()
    // Up × forward gives a right-handed basis: on flat ground, with forward along z, the side is
    // x.
    const side = _side.crossVectors(up, forward).normalize()
    const scale = this.length / SOLE
    const [width, length] = [PRINT_WIDTH * scale, PRINT_LENGTH * scale]

    // over a crease of the ground it lies on the ridge
    let lift = 0
    for (const [a, b] of PROBES) {
      const dx = (side.x * a * width + forward.x * b * length) / 2
      const dz = (side.z * a * width + forward.z * b * length) / 2
      // Height of the tangent plane at the probe. Only ground that rises above it lifts the print;
      // hollows don't lower it, as `lift` starts at 0.
      const plane = ground - (up.x * dx + up.z * dz) / up.y
      lift = Math.max(lift, world.ground(at.x + dx, at.z + dz) - plane)
    }
    at.y = ground + Math.min(MAX_LIFT, lift) + CLEARANCE

    const slot = this.next
    this.next = (slot + 1) % MAX
    this.used = Math.max(this.used, slot + 1)
    // This scales `side` and `forward` in place, so the probes, which need them at unit length,
    // have to come first.
    _matrix.makeBasis(side.multiplyScalar(width), up, forward.multiplyScalar(length)).setPosition(at)
    this.mesh.setMatrixAt(slot, _matrix)
    this.mesh.instanceMatrix.needsUpdate = true

    const dry = FOOTPRINT_SOILS[soil.kind]
    const wet = soil.kind === 'terre' ? FOOTPRINT_SOILS.mouillée : dry
    // Only earth has two different ends to blend: at rain 0.61 its depth is 0.3 + 0.25 × 0.61 ≈
    // 0.45. For mud and sand both ends are the same entry.
    const mixed = (key: 'deep' | 'smooth' | 'rim' | 'fill' | 'life') => lerp(dry[key], wet[key], rain)
    this.soils.setXYZW(slot, mixed('deep'), mixed('smooth'), mixed('rim'), 0)
    this.soils.needsUpdate = true
    this.mesh.setColorAt(slot, _colour.lerpColors(dry.color, wet.color, rain))
    this.mesh.instanceColor!.needsUpdate = true

    // Rain also shortens the life: earth keeps a print for 300 seconds when dry, but for 240 / 2.5
    // = 96 in the heaviest rain. Sand gains no water.
    Object.assign(this.P[slot], {
      born: this.time,
      life: mixed('life') / (1 + 1.5 * rain),
      k: soil.strength * (0.9 + 0.2 * Math.random()),
      fill: mixed('fill'),
      rate: soil.kind === 'sable' ? 0 : WATER_RATE * rain,
      fore: foot.gait === 'run' ? 1 : 0,
      side: foot.side,
      seq: this.serial++,
    })
    // Until this runs, the slot still carries the strength and side of its former print, and a new
    // slot isn't counted in the mesh.
    this.refresh()
  }

  /** Age, and the prints that came after, wear each one away. */
  private refresh(): void {
    this.sinceRefresh = 0
    for (let i = 0; i < this.used; i++) {
      const print = this.P[i]
      if (print.seq < 0) continue
      const age = this.time - print.born
      const worn = age / print.life
      const later = this.serial - 1 - print.seq
      // Full strength up to 60 % of its life, then a smooth fall to 0. The last factor thins
      // prints near the end of the ring: 1 with 340 later ones, 0.5 with 370, 1/60 with 399, so
      // that overwriting one doesn't show.
      let strength = print.k * (1 - smoothstep(0.6, 1, worn)) * saturate((MAX - later) / FADING)
      if (worn >= 1 || strength <= 0.002) {
        strength = 0
        // A worn print gets strength 0 written once and is skipped from then on; its slot waits
        // until the ring comes round.
        print.seq = -1
      }
      const water = Math.min(MAX_WATER, print.fill + age * print.rate)
      this.print.setXYZW(i, print.side, strength, water, print.fore)
    }
    this.print.needsUpdate = true
    this.mesh.count = this.used
  }
}

/**
 * Flat ground, for a world that gives no normal. It is copied before use and must stay unchanged.
 */
const Y = new Vector3(0, 1, 0)
/** Across and along the print, in half sizes. */
const PROBES = [
  [-0.8, -0.8],
  [0.8, -0.8],
  [-0.8, 0.8],
  [0.8, 0.8],
  [0, -0.85],
  [0, 0.85],
] as const

const perInstance = () =>
  new InstancedBufferAttribute(new Float32Array(4 * MAX), 4).setUsage(DynamicDrawUsage)

/** One metre, lying on the ground. */
function square(): BufferGeometry {
  const geometry = new BufferGeometry()
  const corners = [-0.5, 0, -0.5, 0.5, 0, -0.5, 0.5, 0, 0.5, -0.5, 0, 0.5]
  geometry.setAttribute('position', new Float32BufferAttribute(corners, 3))
  geometry.setAttribute('normal', new Float32BufferAttribute([0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1, 0], 3))
  // Wound so that the front faces up. There are no texture coordinates: the shader takes them from
  // the position.
  geometry.setIndex([0, 2, 1, 0, 3, 2])
  return geometry
}
