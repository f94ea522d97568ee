// The right-hand column of the character editor, made from `PANEL_TABS`. The sheet stays with the editor.

import type { CharacterSpec } from '../../characters/types'
import { readStoredText } from '../../shared/storage'
import { bouton, el } from '../elements'
import { makeControl, type SurChangement } from './controles'
import { memeValeur, valeurA } from './fiche'
import { CLE_ONGLET, retenir } from './memoire'
import { PANEL_TABS, type PanelSection, type PanelTab } from './onglets'

export interface HoteDuPanneau {
  getSpec(): CharacterSpec
  getDefaults(): CharacterSpec
  onChange: SurChangement
  renderLibrary(page: HTMLElement): void
}

export interface Panneau {
  refresh(): void
  showTab(id: PanelTab['id']): void
  onglet(): PanelTab['id']
}

/**
 * Builds the pages of all tabs at once and adds them after whatever `container` holds. Showing a
 * tab only unhides its page; values flow from the host's sheet to the controls in `refresh`, which
 * the host must call after a change.
 */
export function buildSettingsPanel(container: HTMLElement, hote: HoteDuPanneau): Panneau {
  const onglets = PANEL_TABS.map(({ id, label, sections }) => {
    const blocs = sections.map(section => bloc(section, hote.onChange))
    return {
      id,
      blocs,
      touche: bouton(label, () => showTab(id), { role: 'tab' }),
      page: el('div', { className: 'colonne', role: 'tabpanel' }, ...blocs.map(b => b.el)),
    }
  })
  container.append(
    el('div', { className: 'onglets', role: 'tablist' }, ...onglets.map(o => o.touche)),
    el('div', 'pages', ...onglets.map(o => o.page)),
  )
  // A stored id that no tab bears any more falls back to `body`, and the first `showTab` below
  // then stores that.
  let montre = PANEL_TABS.find(({ id }) => id === readStoredText(CLE_ONGLET))?.id ?? 'body'

  function showTab(choisi: PanelTab['id']): void {
    montre = choisi
    retenir(CLE_ONGLET, choisi)
    for (const { id, touche, page } of onglets) {
      page.hidden = id !== choisi
      touche.ariaSelected = String(id === choisi)
      touche.classList.toggle('actif', id === choisi)
      // Drawn anew at each showing, even if the tab was already open; `refresh` does not call it.
      if (id === choisi && id === 'library') hote.renderLibrary(page)
    }
  }

  function refresh(): void {
    // Hidden tabs are brought up to date too, which is why `showTab` needs no refresh.
    for (const { blocs } of onglets) for (const b of blocs) b.refresh(hote.getSpec(), hote.getDefaults())
  }

  showTab(montre)
  refresh()
  return { refresh, showTab, onglet: () => montre }
}

function bloc({ title, controls }: PanelSection, onChange: SurChangement) {
  // Two controls may share a path, hence the set. A `sex` control gives none, so it neither takes
  // part in the section's reset nor keeps the button in sight.
  const paths = [...new Set(controls.flatMap(def => (def.path && def.type !== 'sex' ? [def.path] : [])))]
  const controles = controls.map(def => ({ def, ...makeControl(def, onChange) }))
  const remise = el(
    'button',
    {
      type: 'button',
      className: 'remise',
      title: `Remettre « ${title} » par défaut`,
      onclick: clic => {
        // In a summary a click would fold the block.
        clic.preventDefault()
        onChange('@reset', paths, true)
      },
    },
    '↺ Réinitialiser',
  )
  return {
    el: el(
      'details',
      { open: true },
      el('summary', '', el('h2', '', title), remise),
      ...controles.map(c => c.el),
    ),
    refresh(spec: CharacterSpec, defauts: CharacterSpec): void {
      const parDefaut = (path: string) => memeValeur(valeurA(spec, path), valeurA(defauts, path))
      for (const { def, el: element, reset, update } of controles) {
        element.hidden = !(def.show?.(spec) ?? true)
        // A hidden control keeps its old value on screen; the refresh that unhides it also updates
        // it.
        if (element.hidden || !def.path) continue
        update(valeurA(spec, def.path), spec)
        if (reset) reset.hidden = parDefaut(def.path)
      }
      // Counts the paths of hidden controls as well, so a changed value behind one can still be
      // reset. With no paths at all, `every` is true and the button stays hidden.
      remise.hidden = paths.every(parDefaut)
    },
  }
}
