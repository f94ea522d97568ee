// How the map editor speaks to its user: a message that fades, and two questions.
import { bouton, champ, type Enfant, el, parId } from '../elements'

const DUREE_MESSAGE = 3500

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
  const saisies = fields.map(({ value = '', placeholder = '', multiline }) =>
    multiline ? el('textarea', { rows: 4, value, placeholder }) : el('input', { value, placeholder }),
  )
  const { dialogue, reponse } = questionner(
    title,
    text,
    ok,
    ...fields.map((f, i) => champ(f.label, saisies[i])),
  )
  dialogue.onkeydown = evenement => {
    if (evenement.key !== 'Enter' || !(evenement.target instanceof HTMLInputElement)) return
    evenement.preventDefault()
    dialogue.close('oui')
  }
  saisies[0]?.focus()
  saisies[0]?.select()
  if (!(await reponse)) return null
  return Object.fromEntries(fields.map((f, i) => [f.key, saisies[i].value])) as Record<K, string>
}

interface Question {
  title: string
  text: string
  option?: string
  optionDefault?: boolean
  yes?: string
}

export async function confirmChoice({
  title,
  text,
  option,
  optionDefault = false,
  yes = 'Confirmer',
}: Question): Promise<{ ok: boolean; opt: boolean }> {
  const boite = el('input', { type: 'checkbox', checked: optionDefault })
  const { annuler, reponse } = questionner(title, text, yes, option && el('label', 'coche', boite, option))
  annuler.focus()
  return { ok: await reponse, opt: Boolean(option) && boite.checked }
}

export async function confirmUnsaved(nom: string): Promise<boolean> {
  const { ok } = await confirmChoice({
    title: 'Carte non enregistrée',
    text: `« ${nom} » a des changements non enregistrés. Continuer sans les enregistrer ? (Ils restent dans la copie locale du navigateur.)`,
    yes: 'Continuer',
  })
  return ok
}

function questionner(titre: string, texte: string | undefined, oui: string, ...controles: Enfant[]) {
  const annuler = bouton('Annuler', () => dialogue.close())
  const confirmer = bouton(oui, () => dialogue.close('oui'), { className: 'principal' })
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
  document.body.append(dialogue)
  dialogue.showModal()
  return { dialogue, annuler, reponse }
}
