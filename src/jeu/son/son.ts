// All that the game sounds like apart from its guns: music, the place, Dada's steps, the screens. The session and
// the title each make one and update it; it is silent until their sound kit has been unlocked by a key or a click.
import type { Vector3Like } from 'three'
import { readOptions } from '../etat/options'
import type { GameAudio as Api } from '../types'
import { Ambiances } from './ambiances'
import { blessure, type Gorge } from './blessure'
import * as bruitages from './bruitages'
import { AUDIO_MIX, Mixage } from './mixage'
import { Musique } from './musique'
import { oreille } from './oreille'
import { Footsteps } from './pas'
import { type ThemeName, zoneTheme } from './themes'
import type { Ecoute } from './types'

/** Milliseconds between two calls of the music's scheduler: its own clock, so that a slow frame leaves no gap. */
const BATTUE = 100
/** Metres at which other people's shots have lost half of their force. */
const PORTEE_TIR = 8
/** Metres at which a monster's stitching is last heard, and a door that somebody else opens. */
const PORTEE = 22
/** So many enemies near Dada are the greatest danger. */
const PIRE = 3

export class GameAudio implements Api {
  danger = 0
  /** Null until the kit's context runs. */
  actif: { mix: Mixage; musique: Musique; ambiances: Ambiances; pas: Footsteps } | null = null
  /** When the last body that was hit has cried out: two at once would be one too many. */
  private plainte = 0

  constructor(readonly jeu: Ecoute) {
    this.hooks()
    jeu.sound.ecoute = at => this.tir(at)
    this.reglerArmes(readOptions().effets)
    addEventListener('vantorel-options', ({ detail }) => {
      const options = { ...readOptions(), ...detail }
      this.reglerArmes(options.effets)
      this.actif?.mix.regler(options)
    })
  }

  update(step: number): void {
    if (!this.actif) {
      if (this.jeu.sound.ctx?.state === 'running') this.init(this.jeu.sound.ctx)
      return
    }
    const { musique, ambiances, pas } = this.actif
    musique.setTheme(this.theme())
    this.danger = Math.min(1, this.menaces() / PIRE)
    // Until the menu comes he lies there, and the fight is over.
    if (this.jeu.P.life.dead) musique.pause()
    else musique.update(step, this.danger)
    ambiances.update(step)
    pas.update(step)
  }

  bip(freq?: number, peak?: number, decay?: number): void {
    if (this.actif) bruitages.bip(this.actif.mix, freq, peak, decay)
  }

  /** Without a place it is Dada who opens. */
  porte(at?: Vector3Like): void {
    if (!this.actif) return
    if (at) this.situer(at, bruitages.porte)
    else bruitages.porte(this.actif.mix)
  }

  objet(kind: string): void {
    if (this.actif) bruitages.objet(this.actif.mix, kind)
  }

  soin(): void {
    if (this.actif) bruitages.soin(this.actif.mix)
  }

  radio(): void {
    if (this.actif) bruitages.radio(this.actif.mix)
  }

  reconstitution(kind: 'chair' | 'os' | 'reveil', at: Vector3Like): void {
    if (this.actif) this.situer(at, bruitages.COUTURES[kind])
  }

  blessure(at: Vector3Like, force: number, gorge: Gorge | null): void {
    if (!this.actif) return
    const { mix } = this.actif
    const { gain, pan } = this.tir(at)
    const muet = mix.now < this.plainte
    const fin = blessure(mix, force, gain, mix.cote(mix.fx, pan), muet ? null : gorge)
    if (fin) this.plainte = fin
  }

  /** Fades out, then calls `quitter`. A door's transition brings its own sound; any other way out gets one here. */
  partir(quitter: () => void): void {
    if (!this.actif) {
      quitter()
      return
    }
    const { master, now } = this.actif.mix
    if (this.jeu.passage) master.gain.setTargetAtTime(0, now, 0.03)
    else {
      this.porte()
      master.gain.setTargetAtTime(0, now + 0.15, 0.08)
    }
    setTimeout(quitter, this.jeu.passage ? 140 : 380)
  }

  private init(ctx: AudioContext): void {
    const { sound, P } = this.jeu
    const mix = new Mixage(ctx, sound.noise, readOptions(), sound.sortie)
    // Dada's guns join the rest: apart, they would clip together, and what they hit could be heard before them.
    P.sound.ctx?.close().catch(() => {})
    P.sound.connect(ctx, sound.sortie)
    const ambiances = new Ambiances(this.jeu, mix)
    const musique = new Musique(mix)
    this.actif = { mix, musique, ambiances, pas: new Footsteps(this.jeu, mix, ambiances.mouille) }
    setInterval(() => ctx.state === 'running' && musique.schedule(), BATTUE)
  }

  /** Shots, and what they hit, are heard from afar. */
  private tir(at: Vector3Like): { gain: number; pan: number } {
    const { distance, pan } = oreille(this.jeu, at)
    return { gain: PORTEE_TIR / (PORTEE_TIR + distance), pan }
  }

  private situer(at: Vector3Like, bruit: (mix: Mixage, fort: number, bus: AudioNode) => void): void {
    const { mix } = this.actif!
    const { distance, pan } = oreille(this.jeu, at)
    const fort = Math.max(0, 1 - distance / PORTEE) ** 1.5
    if (fort >= 0.02) bruit(mix, fort, mix.cote(mix.fx, pan))
  }

  /** Dada's guns sound on a kit of the engine's. */
  private reglerArmes(volume: number): void {
    this.jeu.sound.setVolume(volume)
    this.jeu.P.sound.setVolume(volume)
  }

  private theme(): ThemeName | null {
    const { cine, p, rebours, carte, levels, P } = this.jeu
    if (cine) return 'fin'
    if (p?.fin) return null
    return rebours?.on ? 'fuite' : zoneTheme(carte, levels ? P.world.floor : null)
  }

  private menaces(): number {
    const { P, baptises, crane } = this.jeu
    const { x, y, z } = P.dada.root.position
    let n = crane && !crane.done ? PIRE : 0
    for (const { c, shooter, brain } of P.horde.list) {
      const at = c.root.position
      if (shooter.reactor?.dead || brain.retenu) continue
      if (Math.hypot(at.x - x, at.z - z) < AUDIO_MIX.combat && Math.abs(at.y - y) < 3) n++
    }
    for (const { state, p } of baptises?.list ?? [])
      if (state === 'combat' && Math.hypot(p.x - x, p.z - z) < 1.4 * AUDIO_MIX.combat) n++
    return n
  }

  private hooks(): void {
    const { jeu } = this
    const { ui } = jeu
    const menu = ui.menu.bind(ui)
    ui.menu = async (build, options) => {
      this.actif?.musique.pause()
      this.bip(660)
      const choix = await menu(build, options)
      this.bip(440)
      return choix
    }
    ui.texte = precede(ui, ui.texte, () => {
      this.actif?.musique.pause()
      this.bip(990, 0.2, 0.04)
    })
    ui.chapitre = precede(ui, ui.chapitre, () => {
      this.actif?.musique.pause()
      this.bip(330, 0.1, 0.4)
    })
    jeu.ouvrir &&= precede(jeu, jeu.ouvrir, () => this.porte())
    jeu.P.targets.onBody = ({ point, kind, owner }, force) => {
      // A hat makes no sound, and what has come off a body has no breath left.
      if (kind === 'accessoire' || !owner) return
      const vit = kind !== 'morceau' && !owner.shooter.reactor?.dead
      this.blessure(point, force, vit ? (owner.m ? 'monstre' : 'humain') : null)
    }
    jeu.radio &&= precede(jeu, jeu.radio, () => this.radio())
    jeu.ajouter &&= precede(jeu, jeu.ajouter, item => {
      if (!item || jeu.taken?.has(item.id)) return
      const prise = () => this.objet(item.kind ?? '')
      if (jeu.apresTexte) jeu.apresTexte.push(prise)
      else prise()
    })
  }
}

/** A method, with a sound before it. */
function precede<A extends unknown[], R>(
  owner: object,
  method: (...args: A) => R,
  son: (...args: A) => void,
): (...args: A) => R {
  return (...args) => {
    son(...args)
    return method.apply(owner, args)
  }
}
