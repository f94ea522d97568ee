// Who stands on the looking page, and how its query says where he is shot.
import { DoubleSide, Vector3 } from 'three'
import { fiche } from '../../characters/dev/planche-personnes'
import { buildCharacter } from '../../characters/index'
import type { Character } from '../../characters/types'
import { TAU } from '../../shared/maths'
import type { Generator } from '../../shared/random'
import { acrossAxis } from '../cutting/prism'
import { makeMannequin } from './mannequin'

/** The test figure, or with `corps=<name or id>` somebody of the game. */
export async function corpsDe(question: URLSearchParams): Promise<Character> {
  const qui = question.get('corps') ?? 'mannequin'
  if (qui === 'mannequin') return makeMannequin({ hat: question.get('chapeau') !== '0' })
  return buildCharacter(await fiche(new URLSearchParams({ qui })))
}

/** One shot at a bone: the letters that follow the bone's name, each with a number, and what they mean. */
export const TIR = {
  /** Calibre, 1 to 4. */
  c: 1,
  /** Degrees around the body: 0 from the front, 90 from its left. */
  a: 0,
  /** Degrees from above. */
  h: 0,
  /** Second at which it is fired. */
  s: 0,
  /** Fraction along the bone. */
  t: 0.5,
  /** Metres beside and above the aim. */
  x: 0,
  y: 0,
  /** Pellets of a volley, and the strength of each. */
  n: 1,
  f: 1,
}
export type Tir = typeof TIR & { os: string }

/** Reads "spine c2 a90,thigh.L s0.5". */
export function lireTirs(texte: string | null): Tir[] {
  if (!texte) return []
  return texte.split(',').map(mots => {
    const [os = '', ...reste] = mots.trim().split(/\s+/)
    const tir: Tir = { ...TIR, os }
    for (const mot of reste) {
      const lettre = mot[0] as keyof typeof TIR
      const valeur = Number(mot.slice(1))
      if (!Object.hasOwn(TIR, lettre) || Number.isNaN(valeur)) throw new Error(`tir illisible : ${mot}`)
      tir[lettre] = valeur
    }
    return tir
  })
}

/** From where and whither a shot goes, in the world. */
export function viser(character: Character, tir: Tir): { origine: Vector3; vers: Vector3 } {
  const bone = character.bones[tir.os]
  if (!bone) throw new Error(`pas d'os « ${tir.os} »`)
  character.root.updateMatrixWorld(true)
  const vise = bone.getWorldPosition(new Vector3())
  const suite = bone.children.find(enfant => 'isBone' in enfant)
  if (suite) vise.lerp(suite.getWorldPosition(new Vector3()), tir.t)
  const [a, h] = [(tir.a * Math.PI) / 180, (tir.h * Math.PI) / 180]
  const vers = new Vector3(-Math.sin(a) * Math.cos(h), -Math.sin(h), -Math.cos(a) * Math.cos(h))
  const cote = new Vector3(Math.cos(a), 0, -Math.sin(a))
  vise.addScaledVector(cote, tir.x)
  vise.y += tir.y
  return { origine: vise.clone().addScaledVector(vers, -3), vers }
}

/** The load of Dada's shotgun; `ecart` is half the cone's opening. */
export const CHEVROTINE = { plombs: 7, ecart: 0.044, force: 0.45, calibre: 2 } as const

/** Pellets spread evenly over their cone. */
export function gerbe(vers: Vector3, hasard: Generator, plombs: number = CHEVROTINE.plombs): Vector3[] {
  const cote = acrossAxis(vers)
  return Array.from({ length: plombs }, () => {
    const ecart = cote.clone().applyAxisAngle(vers, TAU * hasard())
    return ecart
      .multiplyScalar(CHEVROTINE.ecart * Math.sqrt(hasard()))
      .add(vers)
      .normalize()
  })
}

/** Lets one look through a body at what lies inside: 0 hides the skin, 1 leaves it whole. */
export function voilerPeau({ mesh, glass }: Character, peau: number): void {
  for (const maille of [mesh, glass]) {
    if (!maille) continue
    maille.visible = peau > 0
    if (peau < 1)
      Object.assign(maille.material, {
        transparent: true,
        opacity: peau,
        depthWrite: false,
        side: DoubleSide,
      })
  }
}
