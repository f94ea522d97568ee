// The countdown from the charges on the Heart. Its seconds are in the game's record, so it follows Dada from map to
// map. At zero he dies indoors; outdoors, or at the village's exit, the endings take over.
import { between } from '../../shared/random'
import type { MapItem } from '../../world/types'
import { markForTranslation, onLanguageChange, translate } from '../etat/langue'
import { saveCurrentGame } from '../etat/partie'
import { bloc, makeElement } from '../interface/elements'
import type * as T from '../types'
import { Eboulis } from './rebours-eboulis'
import { Minuteur } from './rebours-minuteur'
import { centreDuCoeur, HAUTEUR_DU_COEUR } from './statut'
import './rebours.css'

/** Seconds: its length; between two quakes, and two collapses; left when quakes hurry, it blinks, it beeps twice. */
const COUNTDOWN_TUNING = {
  duree: 180,
  quake: [6, 11],
  fall: [3, 6],
  presse: 60,
  blink: 30,
  double: 10,
} as const
const SECOUSSES = { dedans: { k: 0.55, gronde: 1.1, coup: 0.9 }, dehors: { k: 0.25, gronde: 0.5, coup: 0.4 } }
const CAUSE = markForTranslation(
  "Le Cœur a sauté. Zidozaz Uvere s'est effondré sur son sous-sol, avec Dada dedans.",
)

export const formatClock = (seconds: number) =>
  `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`

export class FinalCountdown implements T.FinalCountdown {
  readonly eboulis: Eboulis
  private readonly cadran = bloc('jeu-rebours')
  private readonly dedans: boolean
  private minuteur: Minuteur | null = null
  private quakeT = 3
  private fallT = 2
  /** The second that shows. */
  private last = -1
  /** Over, on this visit. */
  private done = false
  private saidFall = false

  constructor(private readonly jeu: T.Jeu) {
    this.dedans = jeu.map.kind === 'interieur'
    this.eboulis = new Eboulis(jeu)
    if (this.on) this.setup()
    onLanguageChange(() => this.on && this.affiche())
  }

  get on(): boolean {
    const { rebours } = this.jeu.p
    return !!rebours && !rebours.fini
  }

  start({ id, duree }: MapItem): void {
    const { p, carte } = this.jeu
    p.rebours = { reste: Number(duree) > 0 ? Number(duree) : COUNTDOWN_TUNING.duree, carte, at: id }
    // Cut short, it goes on at the map's start: from a radio down here he might never get out in what is left.
    p.arrivee = null
    saveCurrentGame(p)
    this.setup()
  }

  private setup(): void {
    const { jeu } = this
    const { carte, at } = jeu.p.rebours!
    document.body.append(this.cadran)
    if (carte === jeu.carte) {
      const centre = centreDuCoeur(jeu, jeu.triggers.find(({ id }) => id === at) ?? { x: 0, y: 0 })
      this.minuteur = new Minuteur(
        jeu.crane?.core ?? centre.setY(centre.y + HAUTEUR_DU_COEUR),
        jeu.P.dada.root.position,
      )
      jeu.W.group.add(this.minuteur.group)
    }
    this.affiche()
  }

  private affiche(): void {
    const seconde = Math.ceil(this.jeu.p.rebours!.reste)
    const heure = formatClock(seconde)
    this.cadran.replaceChildren(heure, makeElement('small', null, translate('Le Cœur')))
    this.cadran.classList.toggle('vite', seconde <= COUNTDOWN_TUNING.blink)
    this.minuteur?.draw(heure)
  }

  update(step: number): void {
    const { rebours } = this.jeu.p
    this.eboulis.update(step)
    if (!rebours || rebours.fini || this.done) return
    rebours.reste = Math.max(0, rebours.reste - step)
    if (Math.ceil(rebours.reste) !== this.last) this.tic(Math.ceil(rebours.reste))
    this.quakeT -= step
    if (this.quakeT <= 0) this.quake(rebours.reste)
    this.fallT -= step
    if (this.fallT <= 0) this.fallOne()
    if (this.dedans) this.eboulis.hall(step)
    if (rebours.reste > 0) return
    if (!this.dedans) return void this.fin().catch(error => console.error('fin', error))
    this.done = true
    this.boom()
  }

  private tic(seconde: number): void {
    const { sound } = this.jeu
    const t = sound.now()
    this.last = seconde
    this.affiche()
    if (t === null) return
    for (const apres of seconde <= COUNTDOWN_TUNING.double ? [0, 0.18] : [0])
      sound.thump(t + apres, 1500, 1500, 0.1, 0.07, 'square')
  }

  private quake(reste: number): void {
    const { P, sound } = this.jeu
    const { k, gronde, coup } = this.dedans ? SECOUSSES.dedans : SECOUSSES.dehors
    const t = sound.now()
    this.quakeT = between(...COUNTDOWN_TUNING.quake) * (reste < COUNTDOWN_TUNING.presse ? 0.6 : 1)
    P.life.shakeK = Math.max(P.life.shakeK, k)
    if (this.dedans) this.eboulis.secouer()
    if (t === null) return
    sound.burst(t, 'lowpass', 110, gronde, 1.15, 0.45)
    sound.thump(t, 55, 28, coup, 1.3)
  }

  /** The Heart lets go of its own, one after another. */
  private fallOne(): void {
    const { jeu } = this
    this.fallT = between(...COUNTDOWN_TUNING.fall)
    const membre = jeu.baptises.list.find(
      ({ state, p, h }) => state !== 'mort' && !p.dead && h.state !== 'dead' && jeu.here(p.o),
    )
    if (!membre) return
    jeu.P.civ.arm(membre.h)
    jeu.P.civ.die(membre.h)
    if (!this.saidFall) jeu.P.note(translate("Les Baptized s'effondrent : le Cœur les lâche"))
    this.saidFall = true
  }

  private boom(): void {
    const { P, sound } = this.jeu
    const eclair = document.body.appendChild(bloc('jeu-flash'))
    setTimeout(() => eclair.remove(), 2600)
    sound.blast()
    setTimeout(() => sound.blast(), 90)
    if (P.life.dead) return
    this.jeu.causeMort = CAUSE
    P.life.invincible = false
    P.life.safe = 0
    P.life.hurt(9999)
  }

  /**
   * Ends when the ending is over. No ending comes to a dead man. The record's countdown is finished by the ending, in
   * the write that keeps it: a page that dies before finds the last seconds again.
   */
  async fin(): Promise<void> {
    const { jeu } = this
    const { p, P } = jeu
    if (!this.on || this.done || P.life.dead) return
    const sauves = [...new Set([...(p.sauves ?? []), ...jeu.escorte.sauves()])]
    this.done = true
    this.cadran.remove()
    // Monsters go on while the endings load.
    P.life.invincible = true
    const { finale } = await import('../fins/fins')
    await finale(jeu, sauves)
  }
}
