// The corpse of somebody bitten: it pales, twitches more and more, and the same body rises as a monster.
import { type Material, type Texture, Vector3 } from 'three'
import { applyPose } from '../../characters/motion/anim'
import { paintMonsterSkin } from '../../characters/paint/monster-skin'
import type { Character, CharacterSpec } from '../../characters/types'
import type { Context2D } from '../../shared/canvas'
import { hexToRgb } from '../../shared/colours'
import { lerp } from '../../shared/maths'
import { between, pick, rngOf } from '../../shared/random'
import { UNDEAD_BLOOD_CAP } from '../../wounds/blood/vitals'
import { MONSTER_SKINS, monsterSprouts } from '../monsters/recipe'
import type { CivilianRecord, MonsterRecord } from '../types'
import type { Civilians } from './civilians'

/** The share of the wait from which the contamination shows. */
export const FIRST_SIGNS = 0.35
const TWITCHING = ['spine', 'head', 'upperarm.L', 'upperarm.R', 'thigh.L', 'thigh.R']
/** With so many monsters listed, dead or not, a corpse waits so many seconds more. */
const CROWDED = { monsters: 8, wait: 5 }
/** A texel is skin when its hue is this near to the sheet's, and it has this share of its brightness. */
const SKIN = { hue: 0.03, darkest: 0.3 }

/** 0 to 1. */
export function contaminationOf(civ: Civilians, { deadT, turnAt }: CivilianRecord): number {
  return civ.contamination && turnAt !== null ? Math.min(1, deadT / turnAt) : 0
}

export function corpse(civ: Civilians, h: CivilianRecord, step: number): void {
  const { pallor } = h.shooter
  h.deadT += step
  applyPose(h.c.bones, 'rest', 0)
  const k = contaminationOf(civ, h)
  if (k > FIRST_SIGNS) twitch(h, k, step)
  h.shooter.update(step)
  pallor.value = Math.max(pallor.value, k)
  if (k >= 1) turn(civ, h)
}

function twitch(h: CivilianRecord, k: number, step: number): void {
  const { reactor } = h.shooter
  h.twitch -= step
  if (h.twitch > 0 || !reactor) return
  h.twitch = between(0.6, 2.2) * (1.3 - k)
  const bone = pick(Math.random, TWITCHING)
  // The matrices still hold the last frame, in which it lay; the bones are at rest already.
  const point = h.c.root.worldToLocal(new Vector3().setFromMatrixPosition(h.c.bones[bone].matrixWorld))
  const dir = new Vector3(between(-1, 1), 0.7, between(-1, 1)).normalize()
  reactor.hit({ bone, point, dir, strength: 0.06 + 0.12 * k })
}

function turn(civ: Civilians, h: CivilianRecord): MonsterRecord | null {
  const { c, shooter } = h
  const { blood } = shooter
  if (civ.horde.list.length >= CROWDED.monsters) {
    h.turnAt! += CROWDED.wait
    return null
  }
  const seed = Math.floor(Math.random() * 1e9)
  recolourSkin(c, MONSTER_SKINS[seed % MONSTER_SKINS.length])
  paintMonsterSkin(c, rngOf(`peau:${seed}`))
  if (blood) {
    blood.dead = blood.halt = blood.faint = blood.down = false
    blood.isch = 0
    blood.pump = 1
    blood.lost = Math.min(blood.lost, UNDEAD_BLOOD_CAP * blood.volume)
  }
  shooter.pallor.value = 0
  civ.release(h)
  // The body is the horde's from here on.
  if (h.npc) h.npc.gone = true

  const monster = civ.horde.adopt(c, shooter, {
    seed,
    sprouts: monsterSprouts(seed, shooter.damage?.cuts ?? []),
  })
  if (monster) civ.event(h, `se relève en monstre #${monster.id}`)
  return monster
}

/** Gives the skin another colour and keeps its shading; clothes, hair and eyes stay as they are. */
export function recolourSkin(
  { spec, mesh }: { spec: CharacterSpec; mesh: Pick<Character['mesh'], 'material'> },
  colour: string,
  strength = 0.85,
): void {
  const { map } = mesh.material as Material & { map?: Texture }
  const canvas = map?.image as HTMLCanvasElement | undefined
  const ctx: Context2D | null | undefined = canvas?.getContext?.('2d', { willReadFrequently: true })
  if (!map || !canvas || !ctx) return
  const [r, g, b] = hexToRgb(spec.body.skin)
  const bright = r + g + b
  const wanted = hexToRgb(colour)
  const image = ctx.getImageData(0, 0, canvas.width, canvas.height)
  const { data } = image
  for (let i = 0; i < data.length; i += 4) {
    const sum = data[i] + data[i + 1] + data[i + 2]
    if (sum < SKIN.darkest * bright) continue
    const off = (data[i] / sum - r / bright) ** 2 + (data[i + 1] / sum - g / bright) ** 2
    if (!(off + (data[i + 2] / sum - b / bright) ** 2 <= SKIN.hue ** 2)) continue
    for (let k = 0; k < 3; k++)
      data[i + k] = lerp(data[i + k], Math.min(255, (wanted[k] * sum) / bright), strength)
  }
  ctx.putImageData(image, 0, 0)
  map.needsUpdate = true
  spec.body.skin = colour
}
