// The C4 on a root wall: planted with a blinking diode, fired from a safe distance, and what flies when it goes.
import { Group, type Material, Mesh, MeshBasicMaterial, SphereGeometry, Vector3 } from 'three'
import { between } from '../../shared/random'
import { UP } from '../../shared/space'
import { passingThings } from '../../world/scene/passing'
import { translate } from '../etat/langue'
import { saveCurrentGame } from '../etat/partie'
import { bouton, gamepadActive } from '../interface/libelles'
import { cote, distanceADada, elevationDe } from '../recit/presence'
import type { Blast, Jeu, LockRecord } from '../types'
import { blowRootWall } from './c4-racines'
import { autour, CAILLOU, emprunter, fil, matiere, PESANTEUR, pave, piece, rendre } from './decor'

/** Metres from which it may be fired, and within which it hurts; its flash; pieces; seconds of dust. */
export const C4_TUNING = { safe: 6, hurt: 4.5, damage: 70, light: 90, chunks: 46, life: 3.2 }
/** Metres out of the wall's centre line, and above the floor. */
const POSE = { saillie: 0.25, hauteur: 1.05 }
/** Seconds of the flash, after the dust until all is forgotten, and between the two reports. */
const SOUFFLE = { eclair: 0.6, oubli: 6, echo: 0.07 }
const POUSSIERE = 0.55
/** Of what flies: flesh and roots. */
const ECLATS = { chair: '#3a0d0a', racine: '#2a1810' }

export function plantCharge(jeu: Jeu, lock: LockRecord): void {
  const { W, P } = jeu
  // There is one charge at a time: an older one comes off its wall.
  if (jeu.charged?.charge) rendre(W, jeu.charged.charge.light)
  decrocher(jeu)
  const { x, z, d, n } = lock
  lock.dir = Math.sign(cote(jeu, lock, n)) || 1
  const dehors = new Vector3(n[0], 0, n[1]).multiplyScalar(lock.dir)

  const { group, diode } = buildCharge()
  group.position
    .set(x, elevationDe(jeu, { x, y: z, floor: d.floor }) + POSE.hauteur, z)
    .addScaledVector(dehors, POSE.saillie)
  group.rotation.set(Math.PI / 2, Math.atan2(dehors.x, dehors.z), 0, 'YXZ')
  W.group.add(group)
  lock.charge = { group, diode, light: emprunter(W, group.position, '#ffb070', 22, 1.4), t: 0 }
  jeu.charged = lock
  const mots = { m: C4_TUNING.safe, a: bouton('a') }
  P.note(
    gamepadActive()
      ? translate("Charge posée. Éloigne-toi d'au moins {m} m, puis {a} : Detonator.", mots)
      : translate("Charge posée. Éloigne-toi d'au moins {m} m, puis E : Detonator.", mots),
  )
}

/** It lies on its back: y points away from the wall. */
function buildCharge(): { group: Group; diode: Mesh } {
  const diode = new Mesh(new SphereGeometry(0.012, 6, 4), new MeshBasicMaterial({ color: '#ff2010' }))
  diode.position.set(0.12, 0.08, 0.02)
  const group = new Group().add(
    pave([0.28, 0.06, 0.16], matiere('#c9c2a8', 0.9)),
    pave([0.09, 0.05, 0.07], matiere('#2a2a2c', 0.6), [0.12, 0.05, 0]),
    fil(
      [
        [-0.1, 0.03, 0],
        [0, 0.1, 0.04],
        [0.1, 0.06, 0.01],
      ],
      0.005,
      '#a01818',
    ),
    diode,
  )
  return { group, diode }
}

function decrocher(jeu: Jeu): void {
  if (!jeu.charged) return
  jeu.charged.charge?.group.removeFromParent()
  jeu.charged.charge = undefined
  jeu.charged = null
}

export function detonate(jeu: Jeu): void {
  const { charged: lock, P, W, sound } = jeu
  if (!lock?.charge) return
  const { light, group } = lock.charge
  const at = group.position
  decrocher(jeu)
  const la = at.clone()
  sound.blast(la, 1)
  setTimeout(() => sound.blast(la, 1), SOUFFLE.echo * 1000)
  jeu.muzzle(at)
  light.intensity = C4_TUNING.light
  if (jeu.boom) oublier(jeu, jeu.boom)
  jeu.boom = { age: 0, light, dust: nuage(at), debris: gravats(lock, at), sol: at.y - POSE.hauteur }
  passingThings(W).add(jeu.boom.dust, ...jeu.boom.debris.map(({ mesh }) => mesh))

  lock.open = true
  blowRootWall(lock)
  // A gate isn't gone: it flies open, away from the charge, and the flash shows it halfway.
  if (lock.leaves) lock.swing = 0.5
  jeu.p.faits[lock.key] = true
  saveCurrentGame(jeu.p)

  const d = distanceADada(jeu, at.x, at.z)
  P.life.shakeK = Math.max(P.life.shakeK, d < 12 ? 1.2 : 0.5)
  if (d < C4_TUNING.hurt) P.life.hurt(C4_TUNING.damage * (1 - d / C4_TUNING.hurt) + 10)
  P.horde.noise(at, 40, 'coup de feu')
  P.note(translate('{porte} : soufflé', { porte: translate(lock.d.name) || translate('Le passage') }))
}

function nuage(at: Vector3): Blast['dust'] {
  const voile = new MeshBasicMaterial({
    color: '#3a2a20',
    transparent: true,
    opacity: POUSSIERE,
    depthWrite: false,
  })
  const dust = new Mesh(new SphereGeometry(1.2, 10, 8), voile)
  dust.position.copy(at)
  return dust
}

function gravats({ x, z }: LockRecord, at: Vector3): Blast['debris'] {
  const matieres: Material[] = [matiere(ECLATS.chair, 0.5), matiere(ECLATS.racine, 0.8)]
  return Array.from({ length: C4_TUNING.chunks }, (_, i) => {
    const mesh = piece(CAILLOU, matieres[i % 2], [at.x + autour(0.6), at.y + autour(0.8), at.z + autour(0.3)])
    mesh.scale.setScalar(between(0.05, 0.21)).y *= between(0.6, 1.6)
    const v = new Vector3(mesh.position.x - x, 0, mesh.position.z - z).setLength(between(2, 8))
    v.add(new Vector3(autour(1.5), 0, autour(1.5))).addScaledVector(UP, between(1.5, 5.5))
    return { mesh, v, spin: autour(6), repos: false }
  })
}

export function stepCharges(jeu: Jeu, step: number): void {
  const { charged, boom } = jeu
  if (charged?.charge) {
    charged.charge.t += step
    charged.charge.diode.visible = Math.sin(12 * charged.charge.t) > 0
  }
  if (!boom) return
  boom.age += step
  const { age, light, dust, debris, sol } = boom
  light.intensity = C4_TUNING.light * Math.max(0, 1 - age / SOUFFLE.eclair) ** 2
  for (const morceau of debris) if (!morceau.repos) voler(morceau, sol + 0.04, step)
  dust.material.opacity = POUSSIERE * Math.max(0, 1 - age / C4_TUNING.life)
  dust.scale.setScalar(1 + 2.2 * age)
  if (age > C4_TUNING.life + SOUFFLE.oubli) oublier(jeu, boom)
}

function voler(morceau: Blast['debris'][number], sol: number, step: number): void {
  const { mesh, v, spin } = morceau
  v.y -= PESANTEUR * step
  mesh.position.addScaledVector(v, step)
  mesh.rotation.x += spin * step
  mesh.rotation.z += 0.7 * spin * step
  if (mesh.position.y >= sol) return
  mesh.position.y = sol
  v.multiplyScalar(0.3).setY(0.25 * Math.abs(v.y))
  morceau.repos = v.length() < 0.3
}

/** The debris stays where it lies. */
function oublier(jeu: Jeu, { light, dust }: Blast): void {
  rendre(jeu.W, light)
  dust.removeFromParent().geometry.dispose()
  dust.material.dispose()
  jeu.boom = null
}
