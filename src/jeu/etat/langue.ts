// French is what the code, the maps and the saves hold; English comes from a table when a text is shown.
// `outils/langue` finds the texts by their calls here: give these functions plain string literals.
import type { Language } from '../types'
import { readOptions } from './options'

const TABLE = './langues/en.json'

let anglais = new Map<string, string>()
let langue: Language | null = null
const auditeurs: ((language: Language) => void)[] = []
/** Bound elements, with the French text last put into each. */
const sources = new Map<Element, string>()
const reformulations = new WeakMap<Element, (source: string) => string | null>()

const langueDe = (options: { langue?: string } | null): Language => (options?.langue === 'fr' ? 'fr' : 'en')

export function currentLanguage(): Language {
  langue ??= langueDe(readOptions())
  return langue
}

export const currentLocale = () => (currentLanguage() === 'fr' ? 'fr-CA' : 'en-US')

/** `values` fill the {placeholders}. What is no text comes back as it is. */
export function translate<T>(text: T, values?: Record<string, unknown>): T extends string ? string : T
export function translate(text: unknown, values?: Record<string, unknown>): unknown {
  if (typeof text !== 'string' || !text) return text
  const dit = (currentLanguage() === 'en' && anglais.get(text)) || text
  if (!values) return dit
  return dit.replace(/\{(\w+)\}/g, (trou, nom) => (Object.hasOwn(values, nom) ? String(values[nom]) : trou))
}

/** For French that is stored or handed on, and translated later. */
export const markForTranslation = (text: string): string => text

export function onLanguageChange(listener: (language: Language) => void): void {
  auditeurs.push(listener)
}

/** Without the table everything stays French. */
export async function loadLanguage(): Promise<void> {
  try {
    const reponse = await fetch(TABLE, { cache: 'no-cache' })
    if (reponse.ok) anglais = new Map(Object.entries(await reponse.json()))
  } catch {}
  traduirePage()
  addEventListener('vantorel-options', ({ detail }) => {
    const voulue = langueDe(detail)
    if (voulue === currentLanguage()) return
    langue = voulue
    traduirePage()
    for (const auditeur of auditeurs) auditeur(voulue)
  })
}

/** From now on, whatever text is put into the element shows translated: the engine knows only French. */
export function bindTranslatedText(element: Element | null): void {
  if (!element || sources.has(element)) return
  sources.set(element, element.textContent)
  Object.defineProperty(element, 'textContent', {
    configurable: true,
    get: () => Reflect.get(Node.prototype, 'textContent', element),
    set: (text: unknown) => {
      sources.set(element, String(text ?? ''))
      montrer(element)
    },
  })
}

/** `reword` may answer a bound element's French text with another that is shown in its place. */
export function rewordTranslatedText(
  element: Element | null,
  reword: (source: string) => string | null,
): void {
  if (element) reformulations.set(element, reword)
}

function montrer(element: Element): void {
  const source = sources.get(element) ?? ''
  Reflect.set(
    Node.prototype,
    'textContent',
    reformulations.get(element)?.(source) ?? translate(source),
    element,
  )
}

function traduirePage(): void {
  const racine = document.documentElement
  racine.lang = currentLanguage()
  document.querySelectorAll('[data-t]').forEach(bindTranslatedText)
  for (const element of sources.keys()) montrer(element)
  racine.dataset.langue = currentLanguage()
}
