// What the endings are written with: black bands, camera moves, typed subtitles and a curtain. A script awaits one
// after the other. Its clock is the frame's step, so a slow machine loses nothing of a scene.

import { Vector3 } from 'three'
import { ramp } from '../../shared/maths'
import { jitter } from '../../shared/random'
import { currentLanguage } from '../etat/langue'
import { bloc, libererSouris, makeElement } from '../interface/elements'
import { replique } from '../interface/pages'
import { AVANCER } from '../interface/ui'
import type { Cinematic as Api, Jeu, KeyPress } from '../types'
import './cine.css'

/**
 * Seconds per typing step and characters added at each: at t = 0.05 two steps have passed, so four
 * characters show.
 */
const FRAPPE = { pas: 0.022, signes: 2 }
/** The shake's share that is left after a frame, and metres under which it stops. */
const SECOUSSE = { reste: 0.965, seuil: 0.002 }

interface Plan {
  from: Vector3
  to: Vector3
  look: Vector3
  lookTo: Vector3
  t: number
  dur: number
}

/**
 * `action` answers true to be called again on the next frame; its first false removes the loop and
 * resolves the promise through `fini`.
 */
interface Boucle {
  action(elapsed: number, step: number): boolean
  t: number
  fini(): void
}

/**
 * Scratch vectors that `cadrer` overwrites at each call, so nothing may hold on to them; the view
 * gets arrays made from them.
 */
const _oeil = new Vector3()
const _vise = new Vector3()

export class Cinematic implements Api {
  readonly bands = [bloc('cine-bande h'), bloc('cine-bande b')]
  readonly sous = bloc('cine-sous')
  readonly noir = bloc('cine-noir')
  shake = 0
  cam: Plan | null = null
  /**
   * The single slot for what an advancing key does. `say` and `press` both overwrite it, so the
   * last one called owns the key.
   */
  next: (() => void) | null = null
  dead = false
  private readonly boucles = new Set<Boucle>()

  constructor(readonly jeu: Jeu) {
    document.body.append(...this.bands, this.sous, this.noir)
    jeu.cine = this
  }

  begin(): void {
    const { P, ui } = this.jeu
    libererSouris()
    P.state.keys.clear()
    P.life.invincible = true
    ui.prompt(null)
    ui.hudEl.hidden = true
    // Reading the size lets the bands slide in from nothing.
    void this.noir.offsetWidth
    document.body.classList.add('cine-on')
  }

  /**
   * The vectors are cloned, so the caller may reuse its own. Without `to` or `lookTo` that end
   * stands still. The closing `cadrer(0)` cuts to the new view at once instead of on the next
   * frame.
   */
  shot(from: Vector3, look: Vector3, { to = from, lookTo = look, dur = 6 } = {}): void {
    this.cam = { from: from.clone(), to: to.clone(), look: look.clone(), lookTo: lookTo.clone(), t: 0, dur }
    this.cadrer(0)
  }

  frame(step: number): void {
    this.cadrer(step)
    for (const boucle of this.boucles) {
      boucle.t += step
      // `fini` only resolves a promise, so the awaiting script goes on after this frame's loops
      // have run, and what it adds then starts with the next frame.
      if (boucle.action(boucle.t, step)) continue
      this.boucles.delete(boucle)
      boucle.fini()
    }
  }

  chaque(action: Boucle['action']): Promise<void> {
    return new Promise(fini => this.boucles.add({ action, t: 0, fini }))
  }

  wait(seconds: number): Promise<void> {
    // Ends on the first frame that reaches the time: `wait(1)` with steps of 0.4 ends at 1.2, and
    // even `wait(0)` needs one frame.
    return this.chaque(t => t < seconds)
  }

  /** 1 is black. */
  fade(opacity: number, seconds = 1.4): Promise<void> {
    void this.noir.offsetWidth
    this.noir.style.transitionDuration = `${seconds}s`
    this.noir.style.opacity = String(opacity)
    return this.wait(seconds)
  }

  /** Takes a translated text. With `auto` it closes by itself, that long after a reader's time. */
  say(text: string, { auto = 0 } = {}): Promise<void> {
    const { qui, texte } = replique(text)
    const [tape, reste] = [makeElement('span'), makeElement('span', 'reste', texte)]
    this.sous.replaceChildren(tape, reste)
    if (qui)
      this.sous.prepend(makeElement('b', null, currentLanguage() === 'fr' ? `${qui} :` : `${qui}:`), ' ')

    return new Promise(fini => {
      let [signes, ouvert] = [0, true]
      // Only ever moves forward: once a key has shown the whole text, the lower counts that the
      // loop still sends are ignored.
      const taper = (n: number) => {
        if (n <= signes || signes >= texte.length) return
        signes = n
        tape.textContent = texte.slice(0, n)
        reste.textContent = texte.slice(n)
      }
      // A later `say` or `press` may have taken over the key or the subtitle box, so each is
      // cleared only if it is still this line's own.
      const fermer = () => {
        ouvert = false
        if (this.next === avancer) this.next = null
        if (tape.isConnected) this.sous.replaceChildren()
        fini()
      }
      const avancer = () => (signes < texte.length ? taper(texte.length) : fermer())
      this.next = avancer
      this.chaque(t => {
        taper(FRAPPE.signes * Math.floor(t / FRAPPE.pas))
        // The reader's time is 0.022 s a character, twice what typing takes: 50 characters with
        // `auto` 1.2 are typed by 0.55 s and close at 2.3 s. With `auto` 0 the line waits for a
        // key.
        if (ouvert && auto > 0 && t >= auto + FRAPPE.pas * texte.length) fermer()
        return ouvert
      })
    })
  }

  key({ key, repeat }: KeyPress): void {
    if (!repeat && AVANCER.has(key.toLowerCase())) this.next?.()
  }

  press(): Promise<void> {
    return new Promise(fini => {
      this.next = () => {
        this.next = null
        fini()
      }
    })
  }

  /** The curtain stays as it is. */
  end(): void {
    this.dead = true
    this.jeu.P.view()
    document.body.classList.remove('cine-on')
    for (const element of [...this.bands, this.sous]) element.remove()
    this.jeu.cine = null
  }

  private cadrer(step: number): void {
    const { cam } = this
    if (!cam || this.dead) return
    cam.t += step
    const k = cam.dur > 0 ? ramp(cam.t / cam.dur) : 1
    _oeil.lerpVectors(cam.from, cam.to, k)
    _vise.lerpVectors(cam.look, cam.lookTo, k)
    // The shake fades by frames, not by seconds: from 0.35 it takes about 145 of them to fall
    // under the threshold.
    if (this.shake > SECOUSSE.seuil) {
      _oeil.x += jitter(this.shake)
      _oeil.y += jitter(this.shake)
      _vise.x += jitter(this.shake / 2)
      this.shake *= SECOUSSE.reste
    }
    this.jeu.P.view(_oeil.toArray(), _vise.toArray())
  }
}
