// How the map editor speaks to its user: a message that fades, and two questions.
import { bouton, champ, type Enfant, el, parId } from '../elements'
import { etat } from './etat'

const DUREE_MESSAGE = 3500

/** Long texts of questions that were closed without an answer: Escape is quickly pressed. */
const brouillons = new Map<string, string>()

let minuterie: ReturnType<typeof setTimeout> | undefined

export function flashMessage(texte: string): void {
  const boite = parId('flash')
  boite.textContent = texte
  // As a popover shown anew, it lies above any open dialog.
  boite.hidePopover()
  boite.showPopover()
  clearTimeout(minuterie)
  minuterie = setTimeout(() => boite.hidePopover(), DUREE_MESSAGE)
}

interface Formulaire<K extends string> {
  title: string
  text?: string
  fields: { key: K; label: string; value?: string; placeholder?: string; multiline?: boolean }[]
  ok?: string
}

export async function promptForFields<K extends string>({
  title,
  text,
  fields,
  ok = 'OK',
}: Formulaire<K>): Promise<Record<K, string> | null> {
  const cleDe = (key: K) => `${etat.fileId} ${title} ${key}`
  const saisies = fields.map(({ key, value = '', placeholder = '', multiline }) =>
    multiline
      ? el('textarea', { rows: 4, value: brouillons.get(cleDe(key)) ?? value, placeholder })
      : el('input', { value, placeholder }),
  )
  const { dialogue, fermer, reponse } = questionner(
    title,
    text,
    ok,
    ...fields.map((f, i) => champ(f.label, saisies[i])),
  )
  dialogue.onkeydown = evenement => {
    if (evenement.key !== 'Enter' || !(evenement.target instanceof HTMLInputElement)) return
    evenement.preventDefault()
    fermer('oui')
  }
  saisies[0]?.focus()
  saisies[0]?.select()
  const oui = await reponse
  for (const [i, { key, multiline }] of fields.entries())
    if (multiline) oui ? brouillons.delete(cleDe(key)) : brouillons.set(cleDe(key), saisies[i].value)
  if (!oui) return null
  return Object.fromEntries(fields.map((f, i) => [f.key, saisies[i].value])) as Record<K, string>
}

interface Question {
  title: string
  text: string
  option?: string
  optionDefault?: boolean
  yes?: string
  no?: string
}

export async function confirmChoice({
  title,
  text,
  option,
  optionDefault = false,
  yes = 'Confirmer',
  no,
}: Question): Promise<{ ok: boolean; opt: boolean }> {
  const boite = el('input', { type: 'checkbox', checked: optionDefault })
  const { annuler, reponse } = questionner(title, text, yes, option && el('label', 'coche', boite, option))
  if (no) annuler.textContent = no
  annuler.focus()
  return { ok: await reponse, opt: Boolean(option) && boite.checked }
}

/** `gardee`: the browser holds a copy of them. */
export async function confirmUnsaved(nom: string, gardee: boolean): Promise<boolean> {
  const suite = gardee
    ? 'Ils restent dans la copie locale du navigateur.'
    : 'Ils seront perdus : le stockage du navigateur est plein ou bloqué.'
  const { ok } = await confirmChoice({
    title: 'Carte non enregistrée',
    text: `« ${nom} » a des changements non enregistrés. Continuer sans les enregistrer ? (${suite})`,
    yes: 'Continuer',
  })
  return ok
}

function questionner(titre: string, texte: string | undefined, oui: string, ...controles: Enfant[]) {
  const quitte = document.activeElement as HTMLElement | null
  const fermer = (choix?: 'oui') => {
    dialogue.close(choix)
    quitte?.focus({ preventScroll: true })
  }
  const annuler = bouton('Annuler', () => fermer())
  const confirmer = bouton(oui, () => fermer('oui'), { className: 'principal' })
  const pied = el('footer', '', confirmer, annuler)
  const dialogue: HTMLDialogElement = el(
    'dialog',
    'question',
    el('h2', '', titre),
    texte && el('p', '', texte),
    ...controles,
    pied,
  )
  const reponse = new Promise<boolean>(repondre => {
    dialogue.onclose = () => {
      dialogue.remove()
      repondre(dialogue.returnValue === 'oui')
    }
  })
  dialogue.oncancel = () => fermer()
  // After a click in the question, browsers would give the field its focus back without its cursor: no key would arrive.
  quitte?.blur()
  document.body.append(dialogue)
  dialogue.showModal()
  return { dialogue, annuler, fermer, reponse }
}
