// The three menus of a session: the radio, where the game is saved; the pause; and death.
import type { MapItem } from '../../world/types'
import { chapterByNumber } from '../etat/chapitres'
import { currentLocale, translate } from '../etat/langue'
import {
  deleteSave,
  formatPlayTime,
  lastSave,
  listSaves,
  saveCurrentGame,
  saveLabel,
  saveLines,
  writeSave,
} from '../etat/partie'
import { positionDe, recommencer } from '../recit/voyage'
import type { Jeu, SaveSlot } from '../types'
import { bloc, fiche, makeElement, touche } from './elements'
import { bouton, dualLabel } from './libelles'
import { renderOptionsMenu } from './menu-options'
import { peutRemplacer } from './remplacer'

const titre = (texte: string) => makeElement('h2', null, texte)
const tempsDeJeu = (secondes: number) =>
  translate('temps de jeu {temps}', { temps: formatPlayTime(secondes) })

// ---------------------------------------------------------------------------------------------------- radio

export function save(jeu: Jeu, trigger: MapItem, id: string | null): void {
  // A running countdown refuses the save before anything is written, so the stored slots and the
  // running game stay as they were.
  if (jeu.rebours.on) {
    jeu.P.note(translate('Pas le temps de sauvegarder !'))
    return
  }
  // With a null `id` a new slot is asked for, otherwise the named one is written over. A radio
  // without a name gives the map's name instead.
  const gardee = writeSave(jeu.p, trigger.name || jeu.map.name, positionDe(jeu), id)
  // The running game goes with it: who closes the window now goes on from here, and comes back here when he dies.
  if (gardee) Object.assign(jeu.p, { sauvegarde: gardee.id, arrivee: gardee.partie.arrivee })
  // The running game is stored second, because only now does it carry the id and arrival set just
  // above. Success is announced only if both writes went through.
  const faite = gardee && saveCurrentGame(jeu.p)
  jeu.P.note(faite ? translate('Partie sauvegardée') : translate('Sauvegarde impossible (stockage plein ?)'))
}

/**
 * Saving and deleting happen while the menu stays open. Only loading closes it with a slot, since
 * the running game must first be given up, and that question needs a menu of its own.
 */
export async function radio(jeu: Jeu, trigger: MapItem): Promise<void> {
  const choisie = await jeu.ui.menu<SaveSlot>((panneau, close) => {
    const [grille, detail, actions] = [bloc('grille'), bloc('detail'), bloc('actions')]
    const aide = dualLabel(translate('Échap : fermer'), translate('{b} : fermer', { b: bouton('b') }))
    panneau.append(titre(translate(trigger.name) || 'Radio'), grille, detail, actions, bloc('aide', aide))

    /** Always from storage, so that it shows what is really there. */
    const liste = () => {
      const enCours = `${chapterByNumber(jeu.p.chapitre).nom} · ${formatPlayTime(jeu.p.temps)}`
      const nouvelle = fiche([translate('+ Nouvelle sauvegarde'), enCours], () => sauver(null))
      const cartes = listSaves().map(slot => {
        const carte = fiche(saveLines(slot), () => {
          // The comparison lights the pressed card and puts out the others in one pass, so one
          // card at most is marked.
          for (const autre of cartes) autre.classList.toggle('on', autre === carte)
          examiner(slot)
        })
        return carte
      })
      // The old cards go with their closures, so none of them can still act on a slot that has
      // since been deleted or overwritten.
      grille.replaceChildren(nouvelle, ...cartes)
      detail.textContent = translate(
        "Choisis une sauvegarde pour l'écraser ou la charger, ou fais-en une nouvelle (illimitées).",
      )
      actions.replaceChildren(touche(translate('Fermer'), () => close()))
      // The button that led here may just have been removed, and the focus with it. The menu's
      // confirm keys click only a focused button inside the panel, so one must be chosen again.
      nouvelle.focus()
    }
    // The new card passes null and the overwrite button the slot's own id. The list is read again
    // afterwards, whether or not the save succeeded.
    const sauver = (id: string | null) => {
      jeu.save(trigger, id)
      liste()
    }
    const examiner = (slot: SaveSlot) => {
      const date = new Date(slot.date).toLocaleString(currentLocale())
      detail.textContent = `${saveLines(slot)[0]}\n${date} · ${tempsDeJeu(slot.temps)}`
      // The focus goes where a second press does no harm.
      const retour = touche(translate('Retour'), liste)
      actions.replaceChildren(
        touche(translate('Écraser'), () => sauver(slot.id)),
        touche(translate('Charger'), () => close(slot)),
        touche(translate('Effacer'), () => {
          // Deletion takes effect at once, without a question, and the redrawn list is the only
          // answer.
          deleteSave(slot.id)
          liste()
        }),
        retour,
      )
      retour.focus()
    }
    // The first drawing comes after the panel is filled, since an element can take the focus only
    // once it is on the page.
    liste()
  })
  if (!choisie) return
  // With nothing unsaved the answer is yes without a menu. A refusal opens the radio again from
  // the start, with a freshly read list.
  if (await peutRemplacer(jeu.ui, jeu.p, translate('Charger'))) jeu.charger(choisie)
  else await radio(jeu, trigger)
}

// ---------------------------------------------------------------------------------------------------- pause

export async function pause(jeu: Jeu): Promise<void> {
  const { n, nom } = chapterByNumber(jeu.p.chapitre)
  const lignes = [
    translate('Chapitre {n} — {nom}', { n, nom }),
    `${translate(jeu.map.name ?? '')} · ${tempsDeJeu(jeu.p.temps)}`,
  ]
  if (jeu.rebours.on) lignes.push(translate('Le Cœur : le temps est arrêté tant que ce menu est ouvert'))
  const aide = dualLabel(
    translate('Échap : reprendre · Tab : inventaire · on sauvegarde aux radios'),
    translate('{b} ou {start} : reprendre · on sauvegarde aux radios', {
      b: bouton('b'),
      start: bouton('start'),
    }),
  )
  // Resuming and Escape both give null, which matches neither branch below, so the game simply
  // goes on. The options are drawn into this same panel, and the menu ends only when they are
  // left.
  const choix = await jeu.ui.menu<'options' | 'titre'>((panneau, close) => {
    const actions = bloc(
      'actions',
      touche(translate('Reprendre'), () => close()),
      touche('Options', () => renderOptionsMenu(panneau, () => close('options'))),
      touche(translate('Retour au titre'), () => close('titre')),
    )
    panneau.append(titre('Pause'), bloc('detail', lignes.join('\n')), actions, bloc('aide', aide))
  })
  // Leaving the options leads back to a new pause menu, not straight into the game.
  if (choix === 'options') await jeu.pause()
  else if (choix === 'titre') jeu.auTitre()
}

// ---------------------------------------------------------------------------------------------------- death

/** A way out of a menu that has no other; false when the page couldn't leave after all. */
export type Issue = [label: string, partir: () => boolean]

/** Stays, and holds the session, until one of its buttons has left the page. */
export async function menuSansRetour(
  jeu: Jeu,
  texte: { titre: string; lignes: string[]; aide?: string },
  issues: Issue[],
): Promise<void> {
  // Neither flag is lowered here, so the session stays held even between two showings of the menu.
  jeu.busy = jeu.termine = true
  for (let parti = false; !parti; ) {
    // The menu's value is the chosen action itself, run only after the menu has closed. `fixe`
    // takes away the closing keys, which leaves the buttons as the way out.
    const partir = await jeu.ui.menu<Issue[1]>(
      (panneau, close) => {
        const actions = issues.map(([label, action]) => touche(label, () => close(action)))
        panneau.append(
          titre(texte.titre),
          bloc('detail', texte.lignes.join('\n')),
          bloc('actions', ...actions),
        )
        if (texte.aide) panneau.append(bloc('aide', texte.aide))
      },
      { fixe: true },
    )
    // An action that returns false, or a menu closed without a choice, brings the same menu up
    // again.
    parti = partir?.() ?? false
  }
}

export function mort(jeu: Jeu): Promise<void> {
  const lignes = [translate('La partie reprend à ta dernière sauvegarde, ou au début du chapitre.')]
  if (jeu.causeMort) lignes.unshift(translate(jeu.causeMort))
  // Restarting the chapter is offered in every case, so the menu has a button even when there is
  // no save.
  const issues: Issue[] = [
    [translate('Recommencer le chapitre {n}', { n: jeu.p.chapitre }), () => recommencer(jeu)],
  ]
  const derniere = lastSave(jeu.p)
  if (derniere) {
    const ou = { nom: chapterByNumber(derniere.chapitre).nom, lieu: saveLabel(derniere) }
    // Loading goes in front of restarting, and the menu focuses its first button when nothing else
    // has the focus. With a save, a plain confirm therefore loads it.
    issues.unshift([translate('Charger : {nom} — {lieu}', ou), () => jeu.charger(derniere)])
  }
  return menuSansRetour(jeu, { titre: translate('Tu es mort'), lignes }, issues)
}
