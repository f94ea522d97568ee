// The pad while Dada is played: sticks, buttons, and what the pad feels of it.
import { Vector2 } from 'three'
import { angleDelta, damp } from '../../shared/maths'
import type { Jeu } from '../types'
import { arme, aSec, BOUTON, clic, Lutte, lacherPointeur, pointer, prete, touche, tourner } from './doublure'
import { PAD_TUNING, type Prise, type Stick } from './manette-lecture'

/** Strong motor, weak motor, milliseconds. */
type Secousse = readonly [number, number, number]

const PAD_RUMBLE: Readonly<Record<string, Secousse>> = {
  pistol: [0.15, 0.35, 70],
  rifle: [0.45, 0.5, 110],
  shotgun: [0.7, 0.6, 150],
}
const SAISI: Secousse = [0.7, 0.4, 260]
/** The free camera's pitch at rest. */
const REPOS = -0.18

export class ManetteEnJeu {
  /** The left trigger holds the aim. */
  private vise = false
  private court = false
  private recentre = false
  private readonly lutte = new Lutte()
  private avant: { tirs: number; pv: number; tenu: boolean } | null = null

  constructor(private readonly jeu: Jeu) {}

  /** `active`: the page is in pad mode, and the mouse rests. */
  update(step: number, prise: Prise, active: boolean): void {
    if (active) prete(this.jeu.P)
    this.marcher(prise)
    if (active) this.regarder(step, prise.stick(1))
    this.boutons(prise)
    this.viser(prise.tenu('lt'))
  }

  lacher(): void {
    lacherPointeur(this.jeu.P)
    this.jeu.P.state.manche = null
    this.courir(false)
    this.recentre = false
  }

  viser(tenue: boolean): void {
    if (tenue === this.vise) return
    this.vise = tenue
    const { P } = this.jeu
    if (tenue !== (P.state.mode === 'aim')) clic(P, BOUTON.visee, 'mouse')
  }

  /** Every frame, with the pad that may rumble. */
  retours(pad: Gamepad | null): void {
    const { state, life } = this.jeu.P
    const { avant } = this
    this.avant = { tirs: state.shots, pv: life.hp, tenu: life.infest.held }
    if (!pad || !avant) return
    if (state.shots > avant.tirs) vibrer(pad, PAD_RUMBLE[state.kickGun ?? ''] ?? PAD_RUMBLE.pistol)
    const perte = avant.pv - life.hp
    if (perte > 0.4)
      vibrer(pad, [
        Math.min(1, 0.3 + perte / 20),
        Math.min(1, 0.25 + perte / 30),
        Math.round(140 + Math.min(260, 9 * perte)),
      ])
    else if (life.infest.held && !avant.tenu) vibrer(pad, SAISI)
  }

  private marcher(prise: Prise): void {
    const { state, life, moves } = this.jeu.P
    const { x, y, force } = prise.stick(0)
    const tenu = life.infest.held
    this.lutte.pousser(tenu ? Number(prise.tenu('droite')) - Number(prise.tenu('gauche')) || x : 0)
    state.manche = force > 0 && !tenu ? { f: -y, l: -x } : null
    this.courir(!tenu && !moves.crouch && force > (this.court ? PAD_TUNING.marche : PAD_TUNING.course))
  }

  private courir(court: boolean): void {
    const { keys } = this.jeu.P.state
    if (court) keys.add('shift')
    else if (this.court) keys.delete('shift')
    this.court = court
  }

  private regarder(step: number, stick: Stick): void {
    const { P } = this.jeu
    const { state } = P
    const courbe = stick.force ** (PAD_TUNING.courbe - 1)
    const [x, y] = [stick.x * courbe, stick.y * courbe]
    state.mouse ??= new Vector2()
    if (state.mode === 'holster') {
      state.mouse.set(0, 0)
      this.recentre &&= stick.force === 0
      if (stick.force > 0) tourner(P, x * PAD_TUNING.cam[0] * step, y * PAD_TUNING.cam[1] * step)
      else if (this.recentre) this.recentrer(step)
    } else if (state.mode === 'aim') {
      const { clientWidth, clientHeight } = P.vp.renderer.domElement
      const chemin = PAD_TUNING.vise * (state.scope > 0.5 ? PAD_TUNING.lunette : 1) * step
      if (stick.force > 0) pointer(P, (x * chemin * clientHeight) / Math.max(1, clientWidth), y * chemin)
    } else {
      const k = damp(PAD_TUNING.suivi, step)
      pointer(P, (x - state.mouse.x) * k, (y + state.mouse.y) * k)
    }
  }

  private recentrer(step: number): void {
    const { P } = this.jeu
    const { explore, rig } = P.state
    const k = damp(PAD_TUNING.recentre, step)
    tourner(P, -angleDelta(explore.yaw, rig!.yaw) * k, (explore.pitch - REPOS) * k)
    this.recentre = Math.abs(angleDelta(explore.yaw, rig!.yaw)) >= 0.01
  }

  private boutons(prise: Prise): void {
    const { jeu } = this
    const { state, life } = jeu.P
    if (prise.appui('a')) touche('e')
    if (prise.appui('b')) this.sauter(prise.stick(0))
    if (prise.appui('x', 'haut')) touche('f')
    if (prise.appui('y')) touche('Tab')
    if (!life.infest.held && prise.appui('lb', 'gauche')) arme(jeu, -1)
    if (!life.infest.held && prise.appui('rb', 'droite')) arme(jeu, 1)
    if (prise.appui('bas')) this.etui()
    if (prise.appui('l3')) touche('c')
    if (prise.appui('r3')) this.recentre = state.mode === 'holster'
    if (prise.appui('rt')) this.tir()
    if (prise.appui('start') && !jeu.busy && !jeu.ui.open) void jeu.pause()
  }

  /** With the stick to Dada's side it is a dodge. */
  private sauter({ x, y, force }: Stick): void {
    const { state, moves } = this.jeu.P
    const aGauche = Math.sin(state.camYaw + Math.atan2(-x, -y) - state.rig!.yaw)
    if (!moves.crouch && force > 0.5 && Math.abs(aGauche) > 0.6)
      touche(aGauche > 0 ? 'a' : 'd', { altKey: true })
    else touche(' ')
  }

  private etui(): void {
    const { P, busy } = this.jeu
    if (!busy && !P.moves.act && !P.life.dead) P.setMode(P.state.mode === 'holster' ? 'ready' : 'holster')
  }

  private tir(): void {
    const { P } = this.jeu
    if (P.state.mode === 'holster') this.etui()
    else if (!aSec(this.jeu)) clic(P, BOUTON.tir, 'mouse')
  }
}

function vibrer(pad: Gamepad, [strongMagnitude, weakMagnitude, duration]: Secousse): void {
  try {
    const effet =
      pad.vibrationActuator?.playEffect?.('dual-rumble', {
        startDelay: 0,
        duration,
        strongMagnitude,
        weakMagnitude,
      }) ?? pad.hapticActuators?.[0]?.pulse?.(Math.max(strongMagnitude, weakMagnitude), duration)
    effet?.catch(() => {})
  } catch {
    // A pad that can't rumble plays as well.
  }
}
