// Dada's footsteps: heard when his animated feet come down, on the ground that he stands on.
import { type Bone, Vector3 } from 'three'
import type { Character } from '../../characters/types'
import { between } from '../../shared/random'
import { AUDIO_MIX, type Mixage } from './mixage'
import { type Allure, type FootstepSurface, synthFootstep, synthWoodCreak } from './pas-synthese'
import { solDedans, solDehors } from './sols'
import type { Tampon } from './synthese'
import type { Ecoute } from './types'

export const FOOTSTEP_PARAMS = {
  /** Metres above rest: a heel that is lifted, a heel or toe that is down, a toe that is down with its heel. */
  leve: 0.07,
  pose: 0.02,
  plante: 0.05,
  vmin: 0.05,
  /** Seconds between two steps, at least. */
  ecart: 0.09,
  sr: 32000,
  variantes: 5,
  cles: 24,
}
/** Milliseconds after which a sound in use gets one more variant. */
const VARIANTE_APRES = 40

export interface FootTracker {
  pied: -1 | 1
  bone: Bone
  /** From the ankle, and their heights at rest. */
  heel: Vector3
  toe: Vector3
  restHeel: number
  restToe: number
  /** It was flat, and then lifted: its next landing counts. */
  plat: boolean
  armed: boolean
  /** The toe's height in the last frame. */
  ht: number | null
}

const _point = new Vector3()

export class Footsteps {
  pieds: FootTracker[] | null = null
  dernierPas: (FootstepSurface & { pied: number; allure: Allure }) | null = null
  private pasT = -Infinity
  private readonly reserve = new Map<string, { tampons: AudioBuffer[]; attendu: boolean }>()
  private dernier: AudioBuffer | null = null

  /** `mouille`: how wet the rain has made the ground. */
  constructor(
    private readonly jeu: Ecoute,
    private readonly mix: Mixage,
    private readonly mouille: number,
  ) {}

  update(step: number): void {
    const { dada, state, life, moves } = this.jeu.P
    this.pieds ??= footTrackers(dada)
    if (!this.pieds || step <= 0) return
    const speed = Math.hypot(state.vel.x, state.vel.z)
    const moving = speed > FOOTSTEP_PARAMS.vmin && !life.dead && !moves.act
    for (const foot of this.pieds) {
      if (!strikes(foot, dada.root.position.y) || !moving || state.time - this.pasT < FOOTSTEP_PARAMS.ecart)
        continue
      this.pasT = state.time
      this.pas(foot.pied, state.gait === 'run' ? 'course' : moves.crouch ? 'accroupi' : 'marche', speed)
    }
  }

  sol(): FootstepSurface {
    const { W, P, map, levels } = this.jeu
    const { x, y, z } = P.dada.root.position
    return map.kind === 'interieur' || levels
      ? solDedans(W, x, z, y, P.world.floor)
      : solDehors(W, x, z, y, this.mouille)
  }

  pas(pied: number, allure: Allure, speed: number): void {
    const { ctx, fx, revIn, volumes } = this.mix
    const exact = this.sol()
    // Rounded, so that few sounds serve a whole map.
    const salle = exact.salle === undefined ? undefined : Math.round(exact.salle * 5) / 5
    const surface = { ...exact, salle, mouille: Math.round((exact.mouille ?? 0) * 4) / 4, allure }
    const { sol, creux, marbre, net, dessous, mouille } = surface
    const key = [sol, allure, creux, marbre, net, dessous, salle, mouille].join()

    const cote = new StereoPannerNode(ctx, { pan: 0.12 * pied })
    cote.connect(fx)
    if (salle !== undefined && salle > 0.3)
      cote
        .connect(new GainNode(ctx, { gain: AUDIO_MIX.echoPas * (salle - 0.3) * volumes.effets }))
        .connect(revIn)
    const jouer = (buffer: AudioBuffer, playbackRate: number, gain: number, delay: number) => {
      const source = new AudioBufferSourceNode(ctx, { buffer, playbackRate })
      source.connect(new GainNode(ctx, { gain: AUDIO_MIX.pas * gain })).connect(cote)
      source.start(ctx.currentTime + delay)
    }

    const { sr } = FOOTSTEP_PARAMS
    const buffer = this.tampon(key, () => synthFootstep(sr, sol, surface))
    jouer(buffer, (1 + 0.03 * pied) * between(0.96, 1.04), niveau(allure, speed) * between(0.85, 1.1), 0)
    if (sol === 'bois' && Math.random() < ((creux ?? 0) >= 0.5 ? 0.12 : 0.06))
      jouer(
        this.tampon('craquement', () => synthWoodCreak(sr)),
        between(0.9, 1.1),
        between(0.6, 1),
        between(0.04, 0.14),
      )
    this.dernierPas = { ...surface, pied }
  }

  /** One of a few variants of a sound, never the same twice in a row. All but the first are made off the frame. */
  tampon(key: string, maker: () => Tampon): AudioBuffer {
    const { reserve } = this
    const { sr, variantes, cles } = FOOTSTEP_PARAMS
    const faire = () => {
      const samples = maker()
      const buffer = this.mix.ctx.createBuffer(1, samples.length, sr)
      buffer.copyToChannel(samples, 0)
      return buffer
    }
    if (!reserve.has(key)) {
      if (reserve.size >= cles) reserve.delete(reserve.keys().next().value!)
      reserve.set(key, { tampons: [faire()], attendu: false })
    }
    const son = reserve.get(key)!
    const { tampons } = son
    if (tampons.length < variantes && !son.attendu) {
      son.attendu = true
      setTimeout(() => {
        son.attendu = false
        tampons.push(faire())
      }, VARIANTE_APRES)
    }
    const tire = Math.floor(Math.random() * tampons.length)
    this.dernier = tampons[tampons[tire] === this.dernier ? (tire + 1) % tampons.length : tire]
    return this.dernier
  }
}

export function footTrackers(dada: Character | null): FootTracker[] | null {
  const J = dada?.rig?.J
  if (!J || !dada.bones?.['foot.L'] || !dada.bones['foot.R']) return null
  const scale = dada.root.getWorldScale(_point).y
  return (['L', 'R'] as const).map(side => {
    const [ankle, heel, toe] = [J[`ankle_${side}`], J[`heelMid_${side}`], J[`toeMid_${side}`]]
    return {
      pied: side === 'L' ? -1 : 1,
      bone: dada.bones[`foot.${side}`],
      heel: heel.clone().sub(ankle),
      toe: toe.clone().sub(ankle),
      restHeel: heel.y * scale,
      restToe: toe.y * scale,
      plat: false,
      armed: false,
      ht: null,
    }
  })
}

/** Follows a foot for one frame. True when it lands: flat, or toe first as in running. */
export function strikes(foot: FootTracker, ground: number): boolean {
  const { leve, pose, plante } = FOOTSTEP_PARAMS
  const { matrixWorld } = foot.bone
  const heel = _point.copy(foot.heel).applyMatrix4(matrixWorld).y - ground - foot.restHeel
  const toe = _point.copy(foot.toe).applyMatrix4(matrixWorld).y - ground - foot.restToe
  if (heel < pose) foot.plat = true
  if (heel > leve && foot.plat) foot.armed = true
  const toeFirst = heel > leve && foot.ht !== null && foot.ht >= pose && toe < pose
  foot.ht = toe
  if (!foot.armed || !((heel < pose && toe < plante) || toeFirst)) return false
  foot.armed = false
  foot.plat = heel < pose
  return true
}

function niveau(allure: Allure, speed: number): number {
  if (allure === 'course') return 0.9 + 0.1 * Math.min(1, speed / 3.4)
  return allure === 'marche' ? 0.75 + 0.25 * Math.min(1, speed / 1.5) : 1.6
}
