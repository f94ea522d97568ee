// The Heart as the boss fight shows it: a bud of six dark petals round a red core, and the root that it lashes with.
import {
  AdditiveBlending,
  CatmullRomCurve3,
  DoubleSide,
  Group,
  IcosahedronGeometry,
  Mesh,
  MeshBasicMaterial,
  type PointLight,
  QuadraticBezierCurve3,
  SphereGeometry,
  TubeGeometry,
  Vector3,
} from 'three'
import { TAU } from '../../shared/maths'
import { between } from '../../shared/random'
import type { MapWorld } from '../../world/types'
import { emprunter, matiere, piece } from './decor'

/** Metres and radians: longitude that a petal spans, where it starts and ends below the top, how far it opens. */
const PETALES = { n: 6, rayon: 0.56, large: 1.1, haut: 0.12, bas: 1.57, ouvre: 1.15 }

/** `every`: seconds between two, by phase. Metres of reach, and from the aimed point within which it hurts. */
export const LASH_TUNING = {
  every: [
    [3.6, 5.6],
    [2.6, 4],
  ],
  reach: 11,
  windup: 0.55,
  strike: 0.16,
  back: 0.5,
  hit: 1.25,
  damage: 12,
} as const
const FOUET = { points: 15, leve: 0.35, arc: 2.6, rayon: 0.07 }

export class Heart {
  /** The opening that it shows, 0 to 1. */
  k = 0
  private readonly core = new Mesh(
    new IcosahedronGeometry(0.34, 2),
    new MeshBasicMaterial({ color: '#ff3a1c', transparent: true, opacity: 0.95 }),
  )
  private readonly halo = new Mesh(
    new SphereGeometry(0.62, 16, 10),
    new MeshBasicMaterial({
      color: '#ff2a10',
      blending: AdditiveBlending,
      transparent: true,
      depthWrite: false,
      fog: false,
    }),
  )
  private readonly petales = buildPetals()
  private readonly light: PointLight

  constructor(W: MapWorld, at: Vector3) {
    const group = new Group().add(this.core, this.halo, ...this.petales.map(({ pivot }) => pivot))
    group.name = 'le Cœur'
    group.position.copy(at)
    W.group.add(group)
    this.light = emprunter(W, at, '#ff3a1c', 9, 1.6)
    this.pose(0, 0)
  }

  /** `k`: how far open. `b`: the beat, 0 to 1. */
  pose(k: number, b: number): void {
    this.k = k
    for (const { pivot, axe } of this.petales) pivot.quaternion.setFromAxisAngle(axe, -PETALES.ouvre * k)
    this.core.scale.setScalar(0.7 + 0.35 * k + 0.08 * b)
    this.halo.material.opacity = 0.35 * k * (0.7 + 0.3 * b)
    this.light.intensity = 0.6 + 7 * k * (0.75 + 0.25 * b)
  }
}

/** Each hinges on its foot, so that the bud opens as a flower does. */
function buildPetals(): { pivot: Group; axe: Vector3 }[] {
  const { n, rayon, large, haut, bas } = PETALES
  const peau = matiere('#2a0d0a', 0.55, { metalness: 0.1, side: DoubleSide })
  return Array.from({ length: n }, (_, i) => {
    const a = (i / n) * TAU
    const [x, z] = [rayon * Math.cos(a), rayon * Math.sin(a)]
    // A sphere's longitudes start at −x and turn the other way.
    const tranche = new SphereGeometry(rayon, 8, 6, Math.PI - a - large / 2, large, haut, bas - haut)
    const pivot = new Group().add(piece(tranche, peau, [-x, 0, -z]))
    pivot.position.set(x, 0, z)
    return { pivot, axe: new Vector3(-Math.sin(a), 0, Math.cos(a)) }
  })
}

let peauDeFouet: Mesh['material'] | undefined

/** It rears, strikes where Dada stood when it started, and draws back. */
export class Lash {
  readonly mesh: Mesh
  age = 0
  /** Its blow has fallen. */
  tested = false
  private readonly arc: QuadraticBezierCurve3
  private readonly ligne = new CatmullRomCurve3(Array.from({ length: FOUET.points }, () => new Vector3()))

  constructor(
    centre: Vector3,
    readonly cible: Vector3,
  ) {
    const base = new Vector3().setFromCylindricalCoords(1.2, between(0, TAU), 0.2).add(centre)
    this.arc = new QuadraticBezierCurve3(base, base.clone().setY(base.y + FOUET.arc), cible)
    peauDeFouet ??= matiere('#3a0a0a', 0.35, { emissive: '#4a0606' })
    this.mesh = new Mesh(undefined, peauDeFouet)
  }

  get frappe(): boolean {
    return this.age >= LASH_TUNING.windup + 0.8 * LASH_TUNING.strike
  }

  get fini(): boolean {
    return this.age >= LASH_TUNING.windup + LASH_TUNING.strike + LASH_TUNING.back
  }

  /** `t`: seconds of the fight. */
  update(step: number, t: number): void {
    this.age += step
    const e = Math.max(0.01, extension(this.age))
    for (const [j, point] of this.ligne.points.entries()) {
      const u = (j / (FOUET.points - 1)) * e
      const w = 0.08 * Math.sin(9 * t + 0.7 * j) * (1 - u)
      this.arc.getPoint(u, point)
      point.x += w
      point.z -= w
    }
    this.ligne.updateArcLengths()
    this.mesh.geometry.dispose()
    this.mesh.geometry = new TubeGeometry(this.ligne, 18, FOUET.rayon, 5)
  }

  dispose(): void {
    this.mesh.removeFromParent().geometry.dispose()
  }
}

function extension(age: number): number {
  const { windup, strike, back } = LASH_TUNING
  if (age < windup) return (FOUET.leve * age) / windup
  if (age < windup + strike) return FOUET.leve + ((1 - FOUET.leve) * (age - windup)) / strike
  return 1 - (age - windup - strike) / back
}
