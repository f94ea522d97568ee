// What the player page writes over the picture: the status line, notes, the attack flash, the retro look.
// Pages that lack an element (the game has no status line) simply don't show it.
import type { Engine, Panels as PanelsApi, WeaponMode } from '../types'

/** Milliseconds that a note stays: to be noticed, for each letter to be read, and at the least. */
const NOTE_MS = { notice: 600, letter: 60, least: 1600 }
const HIT_MS = 900

const PISTOL_MODES: Record<WeaponMode, string> = {
  ready: 'arme à une main',
  aim: 'visée (tir)',
  holster: "arme dans l'étui",
}
const LONG_GUN_MODES: Record<WeaponMode, string> = {
  ready: "prête (crosse sous l'épaule)",
  aim: 'visée (tir)',
  holster: 'dans le dos',
}

export const byId = (id: string) => document.getElementById(id)
export const ouiNon = (on: unknown) => (on ? 'oui' : 'non')

export function setText(id: string, text: string): void {
  const element = byId(id)
  if (element) element.textContent = text
}

/** Keys go on to the game after the click. */
export function onClick(id: string, action: () => void): void {
  const button = byId(id)
  button?.addEventListener('click', () => {
    button.blur()
    action()
  })
}

export class Panels implements PanelsApi {
  /** What the story has said since the last picture. */
  private readonly said: string[] = []

  constructor(private readonly engine: Engine) {
    onClick('retro', () => this.setRetro(!engine.state.retro))
  }

  /** For the story: of several notes in one picture, none takes another's place. */
  addNote(text: string): void {
    const { said } = this
    if (!said.length) requestAnimationFrame(() => void said.splice(0))
    if (!said.includes(text)) said.push(text)
    this.showNote(said.join('\n'))
  }

  showNote(text: string): void {
    const line = byId('note')
    if (!line) return
    const { state } = this.engine
    line.textContent = text
    line.hidden = false
    if (state.note) clearTimeout(state.note)
    state.note = setTimeout(
      () => {
        line.hidden = true
      },
      Math.max(NOTE_MS.least, NOTE_MS.notice + NOTE_MS.letter * text.length),
    )
  }

  flashAttack(text: string | null = 'Attaqué !'): void {
    if (!text) return
    const { state } = this.engine
    state.attacks++
    const flash = byId('hit')
    if (!flash) return
    flash.textContent = text
    flash.hidden = false
    flash.classList.remove('flash')
    // Reading the size lets the animation start anew.
    void flash.offsetWidth
    flash.classList.add('flash')
    if (state.hitT) clearTimeout(state.hitT)
    state.hitT = setTimeout(() => {
      flash.hidden = true
    }, HIT_MS)
  }

  refreshStatus(): void {
    const { state, weapons, shooter } = this.engine
    const { target, want, mode } = state
    if (!target) return
    const weapon = weapons[want]
    const who = state.targetOn ? `${target.spec.name} (${target.spec.id})` : 'aucune'
    const label = (weapon.build ? LONG_GUN_MODES : PISTOL_MODES)[mode]
    setText(
      'target',
      [
        `Cible : ${who}`,
        `${state.dist.toFixed(1).replace('.', ',')} m`,
        `arme : ${weapon.name} (${weapon.slot})`,
        label,
        `calibre ${shooter.size}× (pistolet)`,
        `lampe ${ouiNon(state.torch?.on)}`,
        `mur ${ouiNon(state.wall)}`,
        `rétro ${ouiNon(state.retro)}`,
      ].join(' · '),
    )
  }

  setRetro(on: boolean): void {
    const { state, vp } = this.engine
    state.retro = on
    vp.setRetro(on)
    setText('retro', `Rétro : ${ouiNon(on)}`)
    this.refreshStatus()
  }
}
