// Allies who shoot at monsters and cultists, and the muzzle flash of everybody but Dada.
import { AdditiveBlending, Sprite, SpriteMaterial, type Texture, Vector3 } from 'three'
import { bearing, groundDistance } from '../../creatures/monsters/senses'
import { turnTowards } from '../../creatures/people'
import type { MonsterRecord } from '../../creatures/types'
import { canvas2d } from '../../shared/canvas'
import { between } from '../../shared/random'
import { canvasTexture } from '../../shared/texture'
import { passingThings } from '../../world/scene/passing'
import { translate } from '../etat/langue'
import type { Cultist, Jeu, MapNpc } from '../types'
import { estLibre, tous } from './gens'
import { shortName } from './gens-noms'
import { armerLaMain, boutDuCanon } from './gens-pistolet'

/** `every` and `flash` in seconds. */
const ALLY_GUN = { range: 16, every: 1.3, pellets: 7, spread: 0.035, flash: 0.06 }
/** Seconds between two looks for a target, metres above or below, and how many of the nearest are tried. */
const GUET = { every: 0.3, hauteur: 2, essais: 4 }
/** He fires when he faces it this well. */
const EN_JOUE = 0.25
/** This near to Dada he stands and shoots; from further off he first catches up. */
const TIENT_BON = 8
/** Share of the recoil that is gone in a second. */
const RECUL = 4
/** Said once in a game. */
const CONSEIL = 'conseil:relève'

type Ennemi = MonsterRecord | Cultist

const _tete = new Vector3()
const _cible = new Vector3()
const _canon = new Vector3()
let eclair: SpriteMaterial | null = null

export function allyFire(jeu: Jeu, step: number): void {
  for (const p of tous(jeu)) {
    if (!p.o.combat || p.o.behavior === 'hostile') continue
    if (!estLibre(p) || p.routine.kind === 'flee') {
      p.aimAt = null
      continue
    }
    p.foeT = (p.foeT ?? 0) - step
    if (p.foeT <= 0) {
      p.foeT = GUET.every
      p.foeC = choisir(jeu, p)
      conseiller(jeu, p)
    }
    armerLaMain(p)
    const cible = p.foeC && menace(jeu, p.foeC) ? p.foeC : null
    faireFace(jeu, p, cible)
    if (cible) viser(jeu, p, cible, step)
    else p.aimAt = null
  }
}

/** The first time that something gets up again, whoever fights beside Dada and sees it says what ends it. */
function conseiller({ P, p: { faits } }: Jeu, p: MapNpc): void {
  if (faits[CONSEIL]) return
  const releve = P.horde.list.some(
    m => (m.heal || m.recon?.etat === 'releve') && estTemoin(P, p, m, ALLY_GUN.range),
  )
  if (!releve) return
  faits[CONSEIL] = true
  P.note(
    translate('{nom} : Il se relève ! Tire encore, jusqu’à ce qu’il reste couché.', { nom: shortName(p.o) }),
  )
}

export function muzzleSprite(): Sprite {
  eclair ??= new SpriteMaterial({
    map: muzzleFlashTexture(),
    color: '#ffc870',
    transparent: true,
    blending: AdditiveBlending,
    depthWrite: false,
    fog: false,
  })
  const sprite = new Sprite(eclair)
  sprite.scale.setScalar(0.55)
  return sprite
}

export function muzzle({ W }: Jeu, position: Vector3): void {
  const sprite = muzzleSprite()
  sprite.position.copy(position)
  passingThings(W).add(sprite)
  setTimeout(() => sprite.removeFromParent(), ALLY_GUN.flash * 1000)
}

/** He has it before his eyes. */
export function estTemoin({ world }: Jeu['P'], p: MapNpc, m: MonsterRecord, portee: number): boolean {
  if (groundDistance(p, m.c.root.position) >= portee) return false
  _tete.setFromMatrixPosition(p.c.bones.head.matrixWorld)
  return world.voit(_tete, poitrine(m, _cible))
}

function choisir(jeu: Jeu, p: MapNpc): Ennemi | null {
  const ici = p.c.root.position
  const place = (ennemi: Ennemi) => corpsDe(ennemi).root.position
  const loin = (ennemi: Ennemi) => groundDistance(ici, place(ennemi))
  _tete.setFromMatrixPosition(p.c.bones.head.matrixWorld)
  const vu = [...jeu.P.horde.list, ...jeu.baptises.list]
    .filter(e => menace(jeu, e) && loin(e) < ALLY_GUN.range && Math.abs(place(e).y - ici.y) < GUET.hauteur)
    .sort((a, b) => loin(a) - loin(b))
    .slice(0, GUET.essais)
    .find(ennemi => jeu.P.world.vue(_tete, poitrine(ennemi, _cible)))
  return vu ?? null
}

/** What a companion does by himself is to turn to Dada: he attends to his target as to somebody who speaks. */
function faireFace({ P }: Jeu, p: MapNpc, ennemi: Ennemi | null): void {
  const { people } = P.state
  if (ennemi && groundDistance(p, P.dada.root.position) < TIENT_BON)
    people?.talk(p, null, corpsDe(ennemi).root.position, false)
  else if (p.aimAt) people?.quiet(p)
}

function viser(jeu: Jeu, p: MapNpc, ennemi: Ennemi, step: number): void {
  p.aimAt = poitrine(ennemi, p.aimAt ?? new Vector3())
  p.kick = Math.max(0, (p.kick ?? 0) - RECUL * step)
  const ecart = turnTowards(p, bearing(p, corpsDe(ennemi).root.position), 6 * step)
  p.fireT = (p.fireT ?? ALLY_GUN.every * Math.random()) - step
  if (p.fireT > 0 || Math.abs(ecart) > EN_JOUE) return
  p.fireT = ALLY_GUN.every * between(0.8, 1.3)
  p.kick = 1
  tirer(jeu, p, ennemi, p.aimAt)
}

function tirer(jeu: Jeu, p: MapNpc, ennemi: Ennemi, cible: Vector3): void {
  const { c, gunName = '' } = p
  const { civ, horde } = jeu.P
  const { pellets, spread } = ALLY_GUN
  const bouche = new Vector3().setFromMatrixPosition(c.bones.head.matrixWorld)
  bouche.y -= 0.22
  const sens = cible.clone().sub(bouche).normalize()
  bouche.addScaledVector(sens, 0.7)
  const ecart = () => between(-spread, spread)
  const plomb = () => new Vector3(ecart(), ecart(), ecart()).add(sens).normalize()

  const pompe = gunName.includes('pompe')
  const shooter = 'h' in ennemi ? civ.arm(ennemi.h) : ennemi.shooter
  jeu.son.blessure(cible, pompe ? Math.sqrt(pellets) : 1, 'h' in ennemi ? 'humain' : 'monstre')
  if (pompe) shooter.fireRays(bouche.clone(), Array.from({ length: pellets }, plomb), 1)
  else shooter.fireRay(bouche.clone(), sens, 1)
  if ('h' in ennemi) {
    civ.shot(ennemi.h, bouche)
    jeu.baptises.alarm(ennemi)
  } else horde.hurt(shooter, bouche)

  if (pompe) jeu.sound.blast(bouche)
  else if (gunName.includes('carabine')) jeu.sound.rifle(bouche)
  else jeu.sound.shot(bouche)
  // Of an ally who is left out of the picture nothing flashes in mid-air.
  if (!jeu.P.state.bystanders?.hides(p.c)) jeu.muzzle(boutDuCanon(p, _canon) ?? bouche)
}

function menace({ P }: Jeu, ennemi: Ennemi): boolean {
  if ('h' in ennemi) return ennemi.state !== 'mort' && !ennemi.retenu
  return P.horde.list.includes(ennemi) && !ennemi.shooter.reactor?.dead && !ennemi.brain.retenu
}

function corpsDe(ennemi: Ennemi) {
  return 'h' in ennemi ? ennemi.p.c : ennemi.c
}

function poitrine(ennemi: Ennemi, out: Vector3): Vector3 {
  return out.setFromMatrixPosition(corpsDe(ennemi).bones.spine.matrixWorld)
}

/** A hot core with four spikes. */
function muzzleFlashTexture(): Texture {
  const { canvas, ctx } = canvas2d(64, 64)
  const lueur = ctx.createRadialGradient(32, 32, 0, 32, 32, 32)
  lueur.addColorStop(0, 'rgba(255,255,240,1)')
  lueur.addColorStop(0.25, 'rgba(255,200,110,0.9)')
  lueur.addColorStop(1, 'rgba(255,120,30,0)')
  ctx.fillStyle = lueur
  ctx.fillRect(0, 0, 64, 64)
  ctx.globalCompositeOperation = 'lighter'
  ctx.fillStyle = 'rgba(255,190,90,0.7)'
  ctx.translate(32, 32)
  ctx.rotate(0.3)
  for (let k = 0; k < 4; k++) {
    ctx.beginPath()
    ctx.moveTo(0, -3)
    ctx.lineTo(30, 0)
    ctx.lineTo(0, 3)
    ctx.fill()
    ctx.rotate(Math.PI / 2)
  }
  return canvasTexture(canvas, { filter: 'smooth' })
}
