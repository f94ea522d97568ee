// What the countdown does to a house: quakes shake dust from its ceilings, and in its halls plaster, stones, beams and
// the chandelier fall in Dada's way. They may hurt him, but only so much.
import { BoxGeometry, CircleGeometry, type Material, Mesh, MeshBasicMaterial, Vector3 } from 'three'
import { pointInPolygon, saturate, TAU } from '../../shared/maths'
import { between } from '../../shared/random'
import { passingThings } from '../../world/scene/passing'
import type { MapItem } from '../../world/types'
import { distanceADada, elevationDe, sonEtage } from '../recit/presence'
import type { Jeu } from '../types'
import { autour, CAILLOU, matiere, PESANTEUR, piece } from './decor'
import { Lustre } from './rebours-lustre'
import { Poussiere } from './rebours-poussiere'

const EBOULIS = {
  /** Seconds between two rocks, and metres from one that lands within which it hurts. */
  rock: [0.4, 0.95],
  hit: 0.95,
  damage: 12,
  lustre: 20,
  /** Seconds between two hurts; health that halls may cost; seconds outside them that renew it. */
  repit: 1.2,
  plafond: 30,
  sortie: 3,
  /** Rocks and shards in the scene. */
  keep: 240,
} as const
const HAUTEURS = { hall: 9, piece: 3 }
/**
 * One metre long on z, so a beam's `scale.z` is its length in metres.
 */
const POUTRE = new BoxGeometry(0.18, 0.18, 1)
/**
 * Radius 1 and laid flat, so a uniform scale is the shadow's radius in metres.
 */
const DISQUE = new CircleGeometry(1, 12).rotateX(-Math.PI / 2)

/**
 * A rock or one of its shards. `sol` is the height of the floor it lands on, `depart` the height
 * it started from; once `repos` is true it is no longer moved, but stays in the scene.
 */
interface Rock {
  mesh: Mesh
  /** Its shadow tells where it will land; a shard has none. */
  ombre: Mesh<CircleGeometry, MeshBasicMaterial> | null
  v: Vector3
  size: number
  sol: number
  depart: number
  spin: number
  repos: boolean
}

const _at = new Vector3()

const contient = ({ pts = [] }: MapItem, x: number, z: number) => pointInPolygon(pts, x, z)

/**
 * `update` moves whatever is already falling, while `hall` lets new rocks go as long as Dada is in
 * one. Rocks and shards share one list, in the order in which they were added. A rock's landing
 * and the chandelier's both end in `impact`, and harm goes through `blesse`, which keeps the
 * limits.
 */
export class Eboulis {
  readonly rocks: Rock[] = []
  /** Undefined until Dada has been in a hall: one falls on a visit, at most. */
  lustre: Lustre | null | undefined
  private readonly pieces: MapItem[]
  private readonly poussiere: Poussiere
  private readonly matieres = {
    platre: matiere('#b9ae9a', 0.95),
    pierre: matiere('#7d776c', 0.9),
    bois: matiere('#3e2a1c', 0.85),
  }
  private rockT = 0.6
  private horloge = 0
  /** When he was last hurt, the health lost so far, and seconds outside every hall. */
  private coupT = -Infinity
  private pris = 0
  private horsT = 0

  constructor(private readonly jeu: Jeu) {
    this.pieces = jeu.map.items.filter(({ type, pts = [] }) => type === 'room' && pts.length >= 3)
    this.poussiere = new Poussiere(passingThings(jeu.W))
  }

  /** What is in the air goes on falling, whatever becomes of the countdown. */
  update(step: number): void {
    this.horloge += step
    this.poussiere.update(step)
    // A landing rock appends its shards while this loop runs, so they take their first step in the
    // same frame.
    for (const rock of this.rocks) if (!rock.repos) this.tomber(rock, step)
    while (this.rocks.length > EBOULIS.keep) oter(this.rocks.shift()!).mesh.removeFromParent()
    if (this.lustre?.update(step)) this.fracas(this.lustre)
  }

  secouer(): void {
    const { P, W } = this.jeu
    const { x, z } = P.dada.root.position
    const etage = W.floors.find(({ id }) => id === P.world.floor)
    // The room's own height goes before the floor's. With neither, and an elevation of 0, the
    // ceiling is at 3 m and the dust starts at 2.8.
    const plafond = (etage?.elevation ?? 0) + (this.pieceDeDada()?.height ?? etage?.height ?? HAUTEURS.piece)
    for (let i = 0; i < 7; i++) {
      _at.set(x + autour(3.5), plafond - 0.2, z + autour(3.5))
      this.poussiere.puff(_at, { size: between(0.5, 1.1), life: 2.4, color: '#8a8070', falling: true })
    }
  }

  /** Each frame of the countdown, indoors. */
  hall(step: number): void {
    const hall = this.pieceDeDada('hall')
    this.horsT = hall ? 0 : this.horsT + step
    // Stepping out for 2 seconds renews nothing: the time outside must pass 3 seconds in one
    // stretch, since each frame in a hall sets it back to 0.
    if (this.horsT > EBOULIS.sortie) this.pris = 0
    if (!hall) return
    // Null means that nothing could fall, and keeps the search from being run again every frame.
    if (this.lustre === undefined) this.lustre = this.dropChandelier(hall)
    this.rockT -= step
    if (this.rockT > 0) return
    // Set before the tries: if all eight points miss the hall's outline, nothing falls until the
    // next turn.
    this.rockT = between(...EBOULIS.rock)
    const { position, quaternion } = this.jeu.P.dada.root
    const sol = elevationDe(this.jeu, hall)
    for (let essai = 0; essai < 8; essai++) {
      // Up to 3 m to either side and 1 to 6 m along his own z axis, turned with him into the
      // world.
      _at.set(autour(3), 0, between(1, 6)).applyQuaternion(quaternion).add(position)
      if (!contient(hall, _at.x, _at.z)) continue
      this.rock(_at.setY(sol + (hall.height ?? HAUTEURS.hall) - 0.4), sol)
      return
    }
  }

  private pieceDeDada(sorte?: string): MapItem | undefined {
    const { x, z } = this.jeu.P.dada.root.position
    return this.pieces.find(o => (!sorte || o.kind === sorte) && sonEtage(this.jeu, o) && contient(o, x, z))
  }

  // -------------------------------------------------------------------------------------------- rocks

  rock(at: Vector3, sol: number): void {
    const { platre, pierre, bois } = this.matieres
    // `u` picks the kind: plaster below 0.5, stone up to 0.85, a beam from there. `a` is the
    // radius that scales the first two.
    const [u, a] = [Math.random(), between(0.18, 0.52)]
    const poutre = u >= 0.85
    const mesh = poutre ? piece(POUTRE, bois) : piece(CAILLOU, u < 0.5 ? platre : pierre)
    if (poutre) mesh.scale.z = between(1.2, 2.3)
    else if (u < 0.5) mesh.scale.set(1.4, between(0.45, 0.75), 1.1).multiplyScalar(a)
    else mesh.scale.set(1.1, between(0.7, 1.1), 1).multiplyScalar(a)
    mesh.position.copy(at)
    mesh.rotation.y = between(0, TAU)
    // The disc is shared but the material is its own, because each shadow darkens at its own pace.
    const ombre = new Mesh(
      DISQUE,
      new MeshBasicMaterial({ color: '#000', transparent: true, opacity: 0, depthWrite: false }),
    )
    ombre.scale.setScalar(poutre ? 0.7 : 1.4 * a)
    ombre.position.copy(at).setY(sol + 0.03)
    passingThings(this.jeu.W).add(mesh, ombre)
    // Decides touchdown, resting height and reach of the hit. It stays below 1, above which
    // `impact` deals the chandelier's damage.
    const size = poutre ? 0.25 : a
    this.rocks.push({ mesh, ombre, v: new Vector3(), size, sol, depart: at.y, spin: autour(4), repos: false })
  }

  private tomber(rock: Rock, step: number): void {
    const { mesh, ombre, v, size, sol, depart, spin } = rock
    const { position, rotation } = mesh
    v.y -= PESANTEUR * step
    position.addScaledVector(v, step)
    rotation.x += spin * step
    rotation.z += 0.6 * spin * step
    // Darkens with the share of the fall that is done: halfway down it is 0.55 * 0.5 ** 1.5, about
    // 0.19, and 0.55 at the floor.
    if (ombre) ombre.material.opacity = 0.55 * saturate((depart - position.y) / (depart - sol)) ** 1.5
    if (position.y - size / 2 > sol) {
      // Scaled by the step, this makes about 14 puffs a second at any usual frame rate.
      if (ombre && Math.random() < 14 * step)
        this.poussiere.puff(position, { size: 0.25, life: 0.9, color: '#9a9080' })
      return
    }
    position.y = sol + 0.35 * size
    oter(rock).repos = true
    // `oter` has just cleared `rock.ombre`, but this local still holds the old value and so tells
    // a rock from a shard. Shards stop here; otherwise they would shatter in turn without end.
    if (!ombre) return
    rotation.x *= 0.15
    rotation.z *= 0.15
    this.shards(mesh, sol)
    this.impact(position, size)
  }

  private shards({ position, material }: Mesh, sol: number): void {
    const depart = sol + 0.15
    // Five to eight shards, flung outwards and up; they borrow the rock's material, which must
    // therefore not be disposed of with them.
    for (let n = 5 + Math.floor(4 * Math.random()); n > 0; n--) {
      const size = between(0.03, 0.1)
      const mesh = new Mesh(CAILLOU, material as Material)
      mesh.position.copy(position).setY(depart)
      mesh.scale.setScalar(size)
      const v = new Vector3().setFromCylindricalCoords(between(1.5, 4.5), between(0, TAU), between(1.5, 4))
      passingThings(this.jeu.W).add(mesh)
      this.rocks.push({ mesh, ombre: null, v, size, sol, depart, spin: autour(7), repos: false })
    }
  }

  private impact(at: Vector3, size: number): void {
    const { x, y, z } = at
    const { P, sound } = this.jeu
    const d = distanceADada(this.jeu, x, z)
    for (let i = 0; i < 5; i++) {
      _at.set(x + autour(size), y + 0.15, z + autour(size))
      this.poussiere.puff(_at, { size: 0.6 + 2 * size, life: 1.6, color: '#8f877a', grow: 1.8 })
    }
    const t = sound.now()
    if (t !== null) {
      // Goes from 1 beside Dada down to 0.15 from about 21 m on; at 10 m it is 0.6.
      const ici = sound.from(at, Math.max(0.15, 1 - d / 25))
      ici.burst(t, 'bandpass', 380, 0.9, 0.35, 0.7)
      ici.thump(t, 90, 40, 0.8, 0.4)
    }
    // A stronger shake that is already running is kept. At 5 m this gives 0.3, and beyond 7.5 m
    // the floor of 0.15 holds.
    P.life.shakeK = Math.max(P.life.shakeK, 0.15, 0.6 - 0.06 * d)
    // Not on the gallery above it.
    const dessous = Math.abs(P.dada.root.position.y - y) < 2
    // Bigger pieces reach further: 1.1 m for a beam, about 1.6 m for the chandelier.
    if (dessous && d < EBOULIS.hit + 0.6 * size && !P.life.dead)
      this.blesse(size > 1 ? EBOULIS.lustre : EBOULIS.damage)
  }

  private blesse(damage: number): void {
    // With hits of 12, a visit costs 12, 12, then 6, and nothing more until `hall` renews the
    // allowance. Hits within 1.2 seconds of the last are dropped, not saved up. What `hurt`
    // returns is counted, not what was asked.
    const reste = EBOULIS.plafond - this.pris
    if (reste <= 0 || this.horloge - this.coupT < EBOULIS.repit) return
    this.coupT = this.horloge
    this.pris += this.jeu.P.life.hurt(Math.min(damage, reste))
  }

  // --------------------------------------------------------------------------------------- chandelier

  private dropChandelier(hall: MapItem): Lustre | null {
    const { map, W, sound } = this.jeu
    // The map's y is the world's z. A hall that names no floor accepts a chandelier from any.
    const sien = (o: MapItem) => (!hall.floor || o.floor === hall.floor) && contient(hall, o.x, o.y)
    const item = map.items.find(o => o.type === 'furniture' && o.kind === 'lustre' && sien(o))
    const lustre = item ? Lustre.decrocher(W, item, elevationDe(this.jeu, item)) : null
    const t = sound.now()
    if (lustre && t !== null) sound.from(lustre.pivot.position, 1).burst(t, 'highpass', 2200, 0.5, 0.6, 1.4)
    return lustre
  }

  private fracas({ pivot, sol }: Lustre): void {
    const { sound } = this.jeu
    // Cloned, so that lowering the point of impact leaves the fallen chandelier where it lies. The
    // size of 1.1 selects its heavier damage.
    this.impact(pivot.position.clone().setY(sol + 0.2), 1.1)
    const t = sound.now()
    if (t === null) return
    const ici = sound.from(pivot.position, 1)
    ici.burst(t, 'highpass', 3000, 1, 1.2, 1.6)
    ici.burst(t + 0.05, 'highpass', 4200, 0.6, 1.6, 2)
  }
}

/** Takes its shadow away. */
function oter(rock: Rock): Rock {
  // Only the material goes, since the other shadows still use the disc. A second call finds null
  // and does nothing.
  rock.ombre?.removeFromParent().material.dispose()
  rock.ombre = null
  return rock
}
