// Plays the story on paper: from a game's state it does whatever can be done in the places that can be walked
// to, until the chapter ends or nothing is left. Fights are won and nobody gets lost; locks, barriers, furniture
// and walls are real.
import { CHAPTERS } from '../../src/jeu/etat/chapitres'
import { endingFor } from '../../src/jeu/fins/textes'
import { battantDe } from '../../src/jeu/recit/presence'
import type { EndingId, GameState } from '../../src/jeu/types'
import type { MapDocument, MapItem, WorldDoor } from '../../src/world/types'
import { auChapitre, type Cartes, clesDe, destinationDe, deType, estSerrure, nommes, noms } from './cartes'
import { Plan, type Region } from './plan'

/** Metres from which Dada acts, and from which he is taken to have met a group of monsters. */
export const PORTEES = { objet: 1.5, personne: 1.8, porte: 2, bord: 0.8, monstre: 6 }

/** What the story remembers. Facts are named as in a saved game. */
export interface Etat {
  chapitre: number
  carte: string
  /** The door that one came in by, and from where. */
  arrivee: { from: string; porte: string } | null
  /** In lower case. */
  objets: Set<string>
  faits: Set<string>
  sauves: Set<string>
  rebours: boolean
}

export interface Action {
  /** The fact that says that it was done. */
  fait: string
  sorte: 'prendre' | 'parler' | 'declencher' | 'ouvrir' | 'abattre'
  carte: string
  item: MapItem
  portee: number
}

export interface Chapitre {
  /** Everything that could be done, in an order in which it can. */
  actions: Action[]
  /** With all of that done; of the next chapter when this one could be ended. */
  etat: Etat
  fini: boolean
  /** Maps that one can get to, and from which the chapter's end can't be reached any more. */
  pieges: string[]
}

export interface Endroit {
  carte: string
  region: Region
}

export interface Sortie {
  carte: string
  arrivee: Etat['arrivee']
  /** The door or the trigger. */
  par: WorldDoor | MapItem
}

export function etatDe(partie: GameState): Etat {
  const { chapitre, carte, objets, faits, pris, morts, sauves = [], escorte = [], rebours } = partie
  const parCarte = (sorte: string, listes: Record<string, string[]>) =>
    Object.entries(listes).flatMap(([id, items]) => items.map(item => `${id}:${sorte}:${item}`))
  return {
    chapitre,
    carte,
    arrivee: null,
    objets: new Set(objets.map(({ nom }) => nom.toLowerCase())),
    faits: new Set([...Object.keys(faits), ...parCarte('pris', pris), ...parCarte('mort', morts)]),
    sauves: new Set([...sauves, ...escorte.flatMap(({ o }) => (o.compte && o.name) || [])]),
    rebours: !!rebours,
  }
}

export class Solveur {
  private readonly plans = new Map<string, Plan>()

  constructor(
    readonly cartes: Cartes,
    private readonly options: { sauts?: boolean } = {},
  ) {}

  plan(carte: string): Plan {
    if (!this.plans.has(carte)) this.plans.set(carte, new Plan(this.cartes.get(carte)!, this.options))
    return this.plans.get(carte)!
  }

  /** Plays on to the countdown's end: the endings that can still be chosen. */
  fins(debut: Etat): EndingId[] {
    let etat = debut
    while (etat.chapitre < CHAPTERS.length) {
      const chapitre = this.jouer(etat)
      if (!chapitre.fini) return []
      etat = chapitre.etat
    }
    const aSauver = this.jouer(etat).actions.filter(({ item }) => item.compte)
    const choix = [[], ...aSauver.map(({ item }) => [item]), aSauver.map(({ item }) => item)]
    const fins = choix.flatMap(laisses => {
      const refus = aSauver.filter(({ item }) => laisses.includes(item)).map(({ fait }) => fait)
      const { fini, etat: fin } = this.jouer(etat, new Set(refus))
      return fini ? endingFor([...fin.sauves]) : []
    })
    return [...new Set(fins)].sort()
  }

  /** Does all that the chapter allows, but for the actions whose fact is in `refus`. */
  jouer(debut: Etat, refus: ReadonlySet<string> = new Set()): Chapitre {
    const etat = structuredClone(debut)
    const actions: Action[] = []
    const origine = this.arriver(etat)
    if (!origine) return { actions, etat, fini: false, pieges: [etat.carte] }
    let atteints = this.explorer(origine, etat)
    for (let avance = true; avance; atteints = this.explorer(origine, etat)) {
      avance = false
      for (const carte of new Set(atteints.values())) {
        for (const action of actionsPossibles(this.cartes.get(carte)!, etat)) {
          if (refus.has(action.fait) || !this.atteint(atteints, carte, action.item, action.portee)) continue
          accomplir(action, this.cartes.get(carte)!, etat)
          actions.push(action)
          avance = true
        }
      }
    }
    const sortie = this.sortie(atteints, etat)
    if (!sortie) return { actions, etat, fini: false, pieges: [] }
    const pieges = [...atteints]
      .filter(([region, carte]) => !this.sortie(this.explorer({ carte, region }, etat), etat))
      .map(([, carte]) => carte)
    const suite = { ...etat, carte: sortie.carte, arrivee: sortie.arrivee, chapitre: etat.chapitre + 1 }
    return { actions, etat: suite, fini: true, pieges: [...new Set(pieges)] }
  }

  /** As one who hurries plays it: each action is left out, in this order, if the chapter still ends without. */
  bacler(debut: Etat, ordre: 'premiers' | 'derniers'): Chapitre {
    const { actions } = this.jouer(debut)
    const refus = new Set<string>()
    for (const { fait } of ordre === 'premiers' ? actions : actions.toReversed()) {
      refus.add(fait)
      if (!this.jouer(debut, refus).fini) refus.delete(fait)
    }
    return this.jouer(debut, refus)
  }

  /** The regions of its map that one can walk to from a place. */
  alentours({ carte, region }: Endroit, etat: Etat): Set<Region> {
    const map = this.cartes.get(carte)!
    const regions = new Set([region])
    for (const { voisines } of regions)
      for (const voisine of voisines)
        if (voisine.obstacles.every(obstacle => laissePasser(obstacle, map, etat))) regions.add(voisine)
    return regions
  }

  /** The ways out of the map that lead through the fewest doors to a place that is `voulu`. */
  versAilleurs(origine: Endroit, etat: Etat, voulu: (endroit: Endroit) => boolean): Sortie[] {
    const issuesDe = (carte: string, regions: Set<Region>) =>
      [...regions].flatMap(region => this.issues(carte, etat, false, region))
    const vues = this.alentours(origine, etat)
    let front = issuesDe(origine.carte, vues).map(sortie => ({ premiere: sortie, sortie }))
    while (front.length) {
      const arrivees = front.flatMap(({ premiere, sortie }) => {
        const endroit = this.arriver(sortie)
        if (!endroit || vues.has(endroit.region)) return []
        return { premiere, carte: endroit.carte, regions: this.alentours(endroit, etat) }
      })
      const bonnes = arrivees.filter(({ carte, regions }) =>
        [...regions].some(region => voulu({ carte, region })),
      )
      if (bonnes.length) return bonnes.map(({ premiere }) => premiere)
      for (const { regions } of arrivees) for (const region of regions) vues.add(region)
      front = arrivees.flatMap(({ premiere, carte, regions }) =>
        issuesDe(carte, regions).map(sortie => ({ premiere, sortie })),
      )
    }
    return []
  }

  private arriver({ carte, arrivee }: Pick<Etat, 'carte' | 'arrivee'>): Endroit | null {
    if (!this.cartes.has(carte)) return null
    const plan = this.plan(carte)
    const portes = plan.world.doors.filter(({ to }) => to && to === arrivee?.from.split('--')[0])
    const porte = portes.find(porte => nomDe(porte) === arrivee?.porte) ?? portes[0]
    const lieu = porte ? plan.seuilDe(porte) : plan.depart
    return lieu ? { carte, region: lieu.region } : null
  }

  /** Every region that one can walk to, also through doors to other maps, with its map. */
  private explorer(origine: Endroit, etat: Etat): Map<Region, string> {
    const atteints = new Map([[origine.region, origine.carte]])
    for (const [region, carte] of atteints) {
      const map = this.cartes.get(carte)!
      for (const voisine of region.voisines)
        if (voisine.obstacles.every(obstacle => laissePasser(obstacle, map, etat)))
          atteints.set(voisine, carte)
      for (const sortie of this.issues(carte, etat, false, region)) {
        const ailleurs = this.arriver(sortie)
        if (ailleurs) atteints.set(ailleurs.region, ailleurs.carte)
      }
    }
    return atteints
  }

  private sortie(atteints: Map<Region, string>, etat: Etat): Sortie | undefined {
    return [...atteints].flatMap(([region, carte]) => this.issues(carte, etat, true, region))[0]
  }

  /** The ways out of a map, or of one of its regions: those that end the chapter, or those that don't. */
  issues(carte: string, etat: Etat, finales: boolean, region?: Region): Sortie[] {
    const plan = this.plan(carte)
    const { map } = plan
    const suivante = CHAPTERS[etat.chapitre]?.carte ?? ''
    const sorties: Sortie[] = []
    const aPortee = (item: MapItem, portee: number) => !region || plan.regionsDe(item, portee).has(region)
    const sortir = (par: Sortie['par'], vers: string, arrivee: Etat['arrivee'] = null) =>
      sorties.push({ carte: vers, arrivee, par })
    for (const porte of plan.world.doors) {
      const { item, to, floor } = porte
      if (
        !to ||
        (item && !(auChapitre(item, etat.chapitre) && clesDe(item).every(cle => porteSurLui(etat, cle))))
      )
        continue
      const finit = !!item && Number(item.fin) === etat.chapitre && apresDeclencheur(item, map, etat)
      if (finit !== finales || !aPortee(pointDe(...battantDe(porte), floor), PORTEES.porte)) continue
      const arrivee = { from: carte, porte: nomDe(porte) }
      if (finit) sortir(porte, suivante, to === suivante ? arrivee : null)
      else sortir(porte, carteDe(to, etat.chapitre), arrivee)
    }
    for (const item of deType(map, 'trigger')) {
      if (!estPresent(item, map, etat) || !porteSurLui(etat, item.requis)) continue
      if (!aPortee(item, item.requis ? PORTEES.bord : 0)) continue
      const vers = destinationDe(item)
      if (item.kind === 'fin du jeu') {
        if (finales && etat.rebours) sortir(item, carte)
      } else if (item.fin) {
        if (finales) sortir(item, carteDe(vers ?? suivante, etat.chapitre + 1))
      } else if (vers && !finales) sortir(item, carteDe(vers, etat.chapitre), { from: carte, porte: '' })
    }
    return sorties
  }

  private atteint(atteints: Map<Region, string>, carte: string, item: MapItem, portee: number): boolean {
    return [...this.plan(carte).regionsDe(item, portee)].some(region => atteints.has(region))
  }
}

/** What could be done on a map now, wherever it lies. */
export function actionsPossibles(map: MapDocument, etat: Etat): Action[] {
  return map.items.flatMap(item => {
    const action = actionDe(item, map, etat)
    return action && !etat.faits.has(action.fait) ? [{ ...action, carte: map.id, item }] : []
  })
}

/** Whether a lock or a barrier lets Dada through. */
export function laissePasser(obstacle: MapItem, map: MapDocument, etat: Etat): boolean {
  if (obstacle.type === 'door')
    return obstacle.ouverte === 'oui' || etat.faits.has(`${map.id}:porte:${obstacle.id}`)
  return !estPresent(obstacle, map, etat) || (!!obstacle.requis && porteSurLui(etat, obstacle.requis))
}

function actionDe(item: MapItem, map: MapDocument, etat: Etat): Omit<Action, 'carte' | 'item'> | null {
  const { id, type, kind, requis } = item
  if (estSerrure(map, item)) {
    const cles = clesDe(item).flatMap(cle => (/\bC4\b/i.test(cle) ? [cle, 'Detonator'] : [cle]))
    if (item.ouverte === 'oui' || !cles.every(cle => porteSurLui(etat, cle))) return null
    const portee = kind === 'grille' && map.kind !== 'interieur' ? (item.width ?? 4) / 2 + 0.9 : PORTEES.porte
    return { sorte: 'ouvrir', fait: `${map.id}:porte:${id}`, portee }
  }
  if (!estPresent(item, map, etat)) return null
  if (type === 'monster') return { sorte: 'abattre', fait: `${map.id}:mort:${id}`, portee: PORTEES.monstre }
  if (type === 'npc') {
    if (item.behavior !== 'parle' || etat.faits.has(`${map.id}:parti:${id}`)) return null
    const servi = requis && item.avec && porteSurLui(etat, requis)
    if (!servi && !item.texte) return null
    return { sorte: 'parler', fait: `${map.id}:${id}${servi ? ':avec' : ''}`, portee: PORTEES.personne }
  }
  if (!porteSurLui(etat, requis)) return null
  if (type === 'item') return { sorte: 'prendre', fait: `${map.id}:pris:${id}`, portee: PORTEES.objet }
  if (type !== 'trigger' || ['sauvegarde', 'changement de carte', 'barrage', 'fin du jeu'].includes(kind!))
    return null
  if (!requis && kind !== 'message' && kind !== 'cinématique') return null
  return { sorte: 'declencher', fait: `${map.id}:${id}`, portee: requis ? PORTEES.bord : 0 }
}

/** The fact, and what comes of it. */
export function accomplir({ fait, sorte, item }: Action, map: MapDocument, etat: Etat): void {
  etat.faits.add(fait)
  if (sorte === 'prendre') etat.objets.add((item.name ?? '').toLowerCase())
  if (item.kind === 'compte à rebours') etat.rebours = true
  const comble = sorte === 'parler' && (!item.requis || fait.endsWith(':avec'))
  if (sorte === 'parler') etat.faits.add(`${map.id}:${item.id}`)
  if (sorte === 'parler' && item.compte && (item.emmene || fait.endsWith(':avec')))
    etat.sauves.add(item.name!)
  if (comble && item.fuite) etat.faits.add(`${map.id}:parti:${item.id}`)
  if (!comble && sorte !== 'declencher') return
  for (const cadeau of noms(item.donne, ';').flatMap(nom => nommes(map, 'item', nom).slice(0, 1))) {
    etat.faits.add(`${map.id}:pris:${cadeau.id}`)
    etat.objets.add(cadeau.name!.toLowerCase())
  }
}

export function estPresent(item: MapItem, map: MapDocument, etat: Etat): boolean {
  if (!auChapitre(item, etat.chapitre) || !apresDeclencheur(item, map, etat)) return false
  if (!item.apres) return true
  const groupes = nommes(map, 'monster', item.apres)
  return groupes.length > 0 && groupes.every(({ id }) => etat.faits.has(`${map.id}:mort:${id}`))
}

function apresDeclencheur({ si }: MapItem, map: MapDocument, etat: Etat): boolean {
  return !si || etat.faits.has(`${map.id}:${nommes(map, 'trigger', si)[0]?.id}`)
}

function porteSurLui({ objets }: Etat, nom: string | undefined): boolean {
  return noms(nom, '+').every(un => objets.has(un.toLowerCase()))
}

/** A door to a base map leads into the event on which the chapter plays. */
function carteDe(carte: string, chapitre: number): string {
  const voulue = CHAPTERS[chapitre - 1]?.carte
  return voulue?.startsWith(`${carte}--`) ? voulue : carte
}

function nomDe({ item, name }: WorldDoor): string {
  return item?.name || name
}

function pointDe(x: number, y: number, floor: WorldDoor['floor']): MapItem {
  return { id: `${x},${y},${floor}`, type: 'door', x, y, floor }
}
