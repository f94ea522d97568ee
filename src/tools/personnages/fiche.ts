// What the character editor does to a sheet, apart from any page: changes by dotted path, defaults, undo.
import { createDefaultSpec, dressHazmat, typeDefaults } from '../../characters/spec'
import type { CharacterSpec, Sex } from '../../characters/types'

const ETAPES_GARDEES = 150
const DEFAUTS = { male: createDefaultSpec('male'), female: createDefaultSpec('female') }

/** What follows a change of sex, as long as the user hasn't set it himself. */
const SELON_LE_SEXE = [
  'body.chest',
  'body.butt',
  'body.waist',
  'body.hipWidth',
  'body.muscle',
  'body.height',
  'hair.style',
  'face.makeup',
  'face.lipColor',
  'outfit.top.color',
]

type Noeud = Record<string, unknown>

const sexeDe = (valeur: number): Sex => (valeur < 0.5 ? 'male' : 'female')

/** The default sheet of this sheet's sex. Shared: never to be edited. */
export const defautsDe = (spec: CharacterSpec): CharacterSpec => DEFAUTS[sexeDe(spec.body.sex)]

export const valeurA = (spec: CharacterSpec, path: string): unknown =>
  path.split('.').reduce<unknown>((noeud, cle) => (noeud as Noeud | undefined)?.[cle], spec)

export function memeValeur(a: unknown, b: unknown): boolean {
  if (typeof a === 'number' && typeof b === 'number') return Math.abs(a - b) < 1e-6
  return String(a ?? '').toLowerCase() === String(b ?? '').toLowerCase()
}

/** One message of the panel: a path with its value, or `@sex`, `@reset`, `@action`. */
export function modifier(spec: CharacterSpec, path: string, valeur: unknown, commit: boolean): void {
  if (path === '@sex') changerDeSexe(spec, Number(valeur))
  else if (path === '@reset') {
    const defauts = defautsDe(spec)
    for (const p of valeur as string[]) ecrire(spec, p, structuredClone(valeurA(defauts, p)))
  } else if (path === '@action') {
    if (valeur === 'hazmat') dressHazmat(spec)
  } else {
    ecrire(spec, path, valeur)
    if (commit) typeDefaults(spec, path, valeur)
  }
}

/** The same person with every setting at its default. */
export function reinitialisee({ id, name, created, body }: CharacterSpec): CharacterSpec {
  const neuve = createDefaultSpec(sexeDe(body.sex))
  return { ...neuve, id, name, created: created || neuve.created }
}

export class UndoHistory {
  stack: string[] = []
  index = -1

  get peutAnnuler(): boolean {
    return this.index > 0
  }

  get peutRetablir(): boolean {
    return this.index < this.stack.length - 1
  }

  push(spec: CharacterSpec): void {
    const texte = JSON.stringify(spec)
    const ici = this.stack[this.index]
    if (ici !== undefined && sansDate(ici) === sansDate(texte)) return
    this.stack = [...this.stack.slice(0, this.index + 1), texte].slice(-ETAPES_GARDEES)
    this.index = this.stack.length - 1
  }

  /** The sheet one step back or forward; null at an end. */
  aller(sens: -1 | 1): CharacterSpec | null {
    if (!(sens < 0 ? this.peutAnnuler : this.peutRetablir)) return null
    this.index += sens
    return JSON.parse(this.stack[this.index])
  }
}

/** When it was last saved is no edit. */
const sansDate = (fiche: string): string => JSON.stringify({ ...JSON.parse(fiche), updated: null })

function changerDeSexe(spec: CharacterSpec, sexe: number): void {
  const [avant, apres] = [defautsDe(spec), DEFAUTS[sexeDe(sexe)]]
  for (const path of SELON_LE_SEXE) {
    if (memeValeur(valeurA(spec, path), valeurA(avant, path))) ecrire(spec, path, valeurA(apres, path))
  }
  spec.body.sex = sexe
}

function ecrire(spec: CharacterSpec, path: string, valeur: unknown): void {
  const cles = path.split('.')
  let noeud = spec as unknown as Noeud
  for (const cle of cles.slice(0, -1)) {
    noeud[cle] ??= {}
    noeud = noeud[cle] as Noeud
  }
  noeud[cles.at(-1)!] = valeur
}
