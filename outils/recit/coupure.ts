// The story as the session really tells it, on paper: one action is done with the game's own code until its text has
// opened, and the page is closed there, or the text is read to its end. Answers the record that storage then holds.
import { PerspectiveCamera, Quaternion, Vector3 } from 'three'
import { loadCurrentGame, newGame, saveCurrentGame } from '../../src/jeu/etat/partie'
import { Escort } from '../../src/jeu/recit/escorte'
import { people, scatter } from '../../src/jeu/recit/gens'
import { who } from '../../src/jeu/recit/gens-noms'
import { dire, parler } from '../../src/jeu/recit/gens-parole'
import { declencheur, rouvrir } from '../../src/jeu/recit/histoire'
import { ajouter, donner } from '../../src/jeu/recit/objets'
import { apresOk, chapitreOk, siOk } from '../../src/jeu/recit/presence'
import { FinalCountdown } from '../../src/jeu/rencontres/rebours'
import type { GameState, Jeu, MapNpc } from '../../src/jeu/types'
import type { MapDocument, MapItem } from '../../src/world/types'
import { deType } from './cartes'
import { type Etat, estPresent } from './solveur'

const rien = () => {}

/** The record of a game that is at this point. */
export function partieDe({ chapitre, carte, objets, faits, sauves, rebours }: Etat): GameState {
  const partie = { ...newGame(), chapitre, carte, sauves: [...sauves] }
  partie.objets = [...objets].map(nom => ({ nom, sorte: '', texte: '' }))
  for (const fait of faits) {
    const [map, sorte, id] = fait.split(':')
    const liste = { pris: partie.pris, mort: partie.morts }[sorte]
    if (liste) liste[map] = [...(liste[map] ?? []), id]
    else partie.faits[fait] = true
  }
  if (rebours) partie.rebours = { reste: 180, carte, at: 'charges' }
  return partie
}

/** `item` is a trigger, or somebody to talk to. Needs a storage. */
export async function raconter(
  map: MapDocument,
  etat: Etat,
  item: MapItem,
  { coupe }: { coupe: boolean },
): Promise<GameState> {
  let ouvert = rien
  const texteOuvert = new Promise<void>(suite => (ouvert = suite))
  const texte = () => {
    ouvert()
    return coupe ? new Promise<void>(rien) : Promise.resolve()
  }
  const jeu = sessionSurPapier(map, etat, texte)
  saveCurrentGame(jeu.p)
  const personne = jeu.people().find(({ o }) => o === item)
  const action = personne ? parler(jeu, personne) : declencheur(jeu, item)
  await (coupe ? Promise.race([texteOuvert, action]) : action)
  return loadCurrentGame()!
}

/** The record as a visit to the map begins with it. */
export function arriver(map: MapDocument, etat: Etat): GameState {
  const jeu = sessionSurPapier(map, etat, async () => {})
  rouvrir(jeu)
  return jeu.p
}

function sessionSurPapier(map: MapDocument, etat: Etat, texte: () => Promise<void>): Jeu {
  const list = deType(map, 'npc')
    .filter(o => estPresent(o, map, etat) && !etat.faits.has(`${map.id}:parti:${o.id}`))
    .map(
      o =>
        ({
          o,
          x: o.x,
          z: o.y,
          c: { root: { position: new Vector3(o.x, 0, o.y) } },
          routine: { kind: 'still', pose: 'debout' },
        }) as MapNpc,
    )
  const gens = { ready: true, list, talk: rien, quiet: rien, free: rien, leaveGroups: rien }
  const dada = { root: { position: new Vector3() }, bones: { head: { quaternion: new Quaternion() } } }
  const vp = { camera: new PerspectiveCamera(), scene: {} }
  const jeu = {
    p: { ...partieDe(etat), carte: map.id },
    map,
    carte: map.id,
    items: deType(map, 'item'),
    triggers: deType(map, 'trigger'),
    markers: new Map(),
    ui: { texte },
    son: { soin: rien },
    P: {
      dada,
      life: { safe: 0 },
      state: { people: gens },
      civ: { list: [] },
      world: { W: {}, voit: () => false },
      vp,
      note: rien,
    },
    battants: { montrer: rien, lacher: rien },
    apresOk: (o: MapItem) => apresOk(jeu, o),
    siOk: (o: MapItem) => siOk(jeu, o),
    chapitreOk: (o: MapItem) => chapitreOk(jeu, o),
    ajouter: (...objets: MapItem[]) => ajouter(jeu, ...objets),
    donner: (noms: string) => donner(jeu, noms),
    people: () => people(jeu),
    who: (nom: string, max: number) => who(jeu, nom, max),
    dire: (dit: string, options: object) => dire(jeu, dit, options),
    scatter: (fugitives: Parameters<Jeu['scatter']>[0]) => scatter(jeu, fugitives),
    // Leaving is the page's business: nothing is stored before.
    finChapitre: async () => {},
    aller: () => true,
  } as unknown as Jeu
  jeu.taken = new Set(jeu.p.pris[map.id])
  jeu.escorte = new Escort(jeu)
  // Its clock has a face, which needs a page.
  jeu.rebours = Object.assign(Object.create(FinalCountdown.prototype), { jeu, setup: rien })
  return jeu
}
