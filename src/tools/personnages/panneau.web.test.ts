/*
 * Tries the settings panel in the document, with a host that stands in for the editor. `ouvrir`
 * builds it around a default male sheet; each message from a control is noted in `recus`, applied
 * to the sheet and followed by a refresh, so one event makes the full round from control to sheet
 * and back. The tests find controls by their visible label and read the outcome from the sheet or
 * the page.
 */
import { afterEach, expect, test } from 'vitest'
import { createDefaultSpec } from '../../characters/spec'
import { defautsDe, modifier, valeurA } from './fiche'
import { PANEL_TABS } from './onglets'
import { buildSettingsPanel } from './panneau'

// Opening a panel adds to the body and stores its tab: left there, the old controls would be found
// first by `reglage`, and the stored tab would open in the next test.
afterEach(() => {
  document.body.replaceChildren()
  localStorage.removeItem('vantorel.tab')
})

function ouvrir() {
  const spec = createDefaultSpec('male')
  const recus: unknown[][] = []
  const panneau = buildSettingsPanel(document.body, {
    getSpec: () => spec,
    getDefaults: () => defautsDe(spec),
    // `panneau` is assigned by the time this runs, since building the panel sends no message.
    onChange(...message) {
      recus.push(message)
      modifier(spec, ...message)
      panneau.refresh()
    },
    renderLibrary() {},
  })
  return { spec, recus, panneau }
}

const reglage = (libelle: string) =>
  [...document.querySelectorAll('label')]
    .find(l => l.textContent === libelle)!
    .closest<HTMLElement>('.reglage')!

function glisser(libelle: string, valeur: number, evenement: 'input' | 'change'): void {
  const curseur = reglage(libelle).querySelector('input')!
  curseur.value = `${valeur}`
  // Setting `value` from a script fires nothing, so the event is sent by hand: `input` for a move,
  // `change` for letting go.
  curseur.dispatchEvent(new Event(evenement))
}

test('every control names a field that sheets have', () => {
  const spec = createDefaultSpec('male')
  const paths = PANEL_TABS.flatMap(o => o.sections.flatMap(s => s.controls.flatMap(c => c.path ?? [])))
  // Only `undefined` counts as missing; an empty text or null is a field.
  expect(paths.filter(path => valeurA(spec, path) === undefined)).toEqual([])
})

test('a slider reports while it moves, commits when let go, and can then be reset', () => {
  const { spec, recus } = ouvrir()
  const remise = reglage('Taille').querySelector('button')!
  expect(remise.hidden).toBe(true)
  glisser('Taille', 185, 'input')
  glisser('Taille', 190, 'change')
  expect(recus).toEqual([
    ['body.height', 185, false],
    ['body.height', 190, true],
  ])
  expect([remise.hidden, reglage('Taille').querySelector('output')!.textContent]).toEqual([false, '190 cm'])
  remise.click()
  expect(spec.body.height).toBe(178)
})

test('controls follow the sheet: the sex buttons the slider, a chip its colour in any case', () => {
  const { spec } = ouvrir()
  expect(reglage('Maquillage').hidden).toBe(true)
  // Written straight into the sheet, in capitals. The slider's message on the next line brings the
  // refresh that shows it.
  spec.face.lipColor = '#C24A5A'
  glisser('Morphologie (masc. ↔ fém.)', 0.6, 'change')
  expect(reglage('Sexe').querySelector('[aria-checked=true]')!.textContent).toBe('Femme')
  expect(reglage('Maquillage').hidden).toBe(false)
  expect(reglage('Lèvres').querySelector<HTMLElement>('[aria-pressed=true]')!.title).toBe('#c24a5a')
})

test("a section's reset reaches its hidden controls, and leaves it open", () => {
  const { spec, panneau } = ouvrir()
  spec.face.beardColor = '#ff0000'
  panneau.refresh()
  const barbe = reglage('Barbe').closest('details')!
  const remise = barbe.querySelector<HTMLElement>('summary button')!
  expect([reglage('Couleur (vide = cheveux)').hidden, remise.hidden]).toEqual([true, false])
  // The button sits in the summary, where an unhandled click would fold the block: `barbe.open`
  // checks that it does not.
  remise.click()
  expect([spec.face.beardColor, barbe.open, remise.hidden]).toEqual(['', true, true])
})

test.each([
  ['clothes', 'clothes'],
  ['inconnu', 'body'],
])('with the tab %s stored, the panel opens on %s', (garde, montre) => {
  // Must come before `ouvrir`, as the stored tab is read only while the panel is built.
  localStorage.setItem('vantorel.tab', garde)
  expect(ouvrir().panneau.onglet()).toBe(montre)
})
