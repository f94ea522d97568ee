// Just enough of a session for its people: real people, civilians and horde on a flat map, and a dialogue box that
// turns its own pages. Needs a document.
import { PerspectiveCamera } from 'three'
import { essaiCivils, SMALL_BUILD } from '../../creatures/dev/essai-civils'
import { essaiMonde } from '../../creatures/dev/essai-gens'
import { navGridOf } from '../../creatures/nav'
import { People } from '../../creatures/people'
import type { MapItem } from '../../world/types'
import { newGame } from '../etat/partie'
import { pagesDe, replique } from '../interface/pages'
import { Escort } from '../recit/escorte'
import { people, scatter } from '../recit/gens'
import { who } from '../recit/gens-noms'
import { aDire, dire } from '../recit/gens-parole'
import { CultistSquad } from '../rencontres/baptises'
import type { DialogueOptions, Fugitive, Jeu } from '../types'

/** Dada stands at (50, 50) and faces +z. */
export async function essaiGens(items: MapItem[] = []) {
  const { dada, civ, horde, monster, live } = essaiCivils()
  const W = essaiMonde(items)
  // The closure hands over Dada's own position vector, not a copy, so the people see where he
  // stands now even after a test has moved him.
  const gens = new People(W, { build: SMALL_BUILD, others: () => [dada.root.position] })
  /** What was said, noted, handed over, and how much each blow hurt. */
  const journal = {
    pages: [] as string[],
    notes: [] as string[],
    dons: [] as string[],
    coups: [] as number[],
  }
  // Does the work of the dialogue box without waiting for a key. A speaker written into the page
  // itself wins over `qui`, and with neither the name is empty. Nothing is awaited inside, so all
  // the pages are in the journal by the time the call returns its promise.
  const texte = async (text: string, { qui, onPage }: DialogueOptions) => {
    for (const [i, page] of pagesDe(text).entries()) {
      const dit = replique(page)
      onPage?.(dit.qui ?? qui ?? '', i)
      journal.pages.push(dit.texte)
    }
  }
  const muet = () => {}
  // The cast through `unknown` silences the compiler: a member that is not listed here is simply
  // undefined when the game's code reaches for it. The arrows below may name `jeu` because they
  // run only once it has been assigned.
  const jeu = {
    p: newGame(),
    W,
    map: W.map,
    carte: 'essai',
    P: {
      dada,
      civ,
      horde,
      state: { people: gens },
      vp: { camera: new PerspectiveCamera() },
      note: (note: string) => journal.notes.push(note),
      life: { dead: false, safe: 0, hurt: (points: number) => journal.coups.push(points) },
      world: { floor: null, chemins: navGridOf(W), vue: () => true, voit: () => true, cast: () => null },
    },
    ui: { open: null, texte },
    son: { soin: muet, blessure: muet },
    sound: { now: () => null, blast: muet, rifle: muet, shot: muet },
    muzzle: muet,
    here: () => true,
    // An item without a condition passes; otherwise the fact that it names must already be truthy
    // in the game's state, which a test can set in `jeu.p.faits`.
    siOk: ({ si }: MapItem) => !si || !!jeu.p.faits[si],
    apresOk: () => true,
    chapitreOk: () => true,
    donner: (noms: string) => journal.dons.push(noms),
    people: () => people(jeu),
    who: (nom: string) => who(jeu, nom),
    aDire: (p: Fugitive['p']) => aDire(jeu, p),
    dire: (text: string, options: object) => dire(jeu, text, options),
    scatter: (fuyards: Fugitive[]) => scatter(jeu, fuyards),
  } as unknown as Jeu
  // Both take the session itself, so they can only be built once `jeu` exists.
  jeu.escorte = new Escort(jeu)
  jeu.baptises = new CultistSquad(jeu)
  dada.root.position.set(50, 0, 50)
  // No renderer runs here to refresh the matrices, so the move must be carried into them by hand.
  dada.root.updateMatrixWorld()
  civ.collide = horde.collide = muet
  await gens.load()
  // Adoption waits for `load()`, and goes through the list as it stands then. Only those dressed
  // exactly as 'garde armé' become guards.
  for (const p of gens.list) civ.adopt(p, { guard: p.o.tenue === 'garde armé' })

  /** Answers the seconds that went by. */
  const vivre = (secondes: number, image?: (step: number) => unknown) =>
    live(secondes, () => {
      // People first, then the cultists, then the escort; the test's own callback comes last and
      // so sees the finished step.
      gens.update(1 / 30)
      jeu.baptises.update(1 / 30)
      jeu.escorte.update(1 / 30)
      return image?.(1 / 30)
    })
  return { jeu, gens, journal, vivre, monster, dada: dada.root.position }
}
