// What the pilot does next: everything that the map allows, nearest first; then another map on which something is
// left; last what can't be taken back. No route is written down here: it all comes from the maps and the solver.
import { battantDe } from '../../src/jeu/recit/presence'
import type { MapItem } from '../../src/world/types'
import { destinationDe, deType, nommes } from '../recit/cartes'
import type { Lieu, Region } from '../recit/plan'
import {
  type Action,
  actionsPossibles,
  type Endroit,
  type Etat,
  estPresent,
  etatDe,
  PORTEES,
  type Solveur,
  type Sortie,
} from '../recit/solveur'
import { distance, Itineraire } from './itineraire'
import { DERNIER_CHARGEUR, type Issue, type Ordre, type Point, type Rapport } from './types'

/** Tries of one errand, by what came of them, before he leaves it. */
const ESSAIS: Readonly<Record<Issue, number>> = { fait: 5, refuse: 3, coince: 6, derange: 80, fin: 1 }
/** Seconds after which a radio within so many metres is worth another save. */
const RADIO = { apres: 150, pres: 8 }
/** Metres from a charge at which he fires it; beyond the nearest place to a thing that will do as well. */
const ABRI = 7
const JEU = 0.5

interface But extends Omit<Ordre, 'chemin'> {
  /** Names it among all errands of a game. */
  cle: string
  /** From where it can be done, the best first. */
  lieux: Lieu[]
  /** Any of them is as good as another. */
  partout?: boolean
}

export class Guide {
  /** What he could have done and had to leave, and where he got stuck. */
  readonly accrocs: string[] = []
  private readonly essais = new Map<string, number>()
  private readonly laisses = new Set<string>()
  private readonly itineraires = new Map<string, Itineraire>()
  private sauveA = 0
  private enCours: But | null = null

  /** `oublies`: the names of the captives whom he leaves where they are. `radios`: those that he has tried. */
  constructor(
    private readonly solveur: Solveur,
    private readonly oublies: readonly string[],
    private readonly radios: Set<string>,
  ) {}

  /** Null when he knows nothing more to do. */
  choisir(rapport: Rapport): Ordre | null {
    const { partie, ou } = rapport
    const etat = { ...etatDe(partie), rebours: !!partie.rebours }
    const itineraire = this.itineraire(partie.carte)
    const depart = itineraire.sous(ou, etat)
    if (!depart) return null
    for (const buts of this.envies(rapport, etat, depart)) {
      const permis = buts.filter(({ cle }) => !this.laisses.has(cle))
      for (const large of [false, true]) {
        const parLieu = new Map(
          permis.flatMap(but => meilleurs(but, large, itineraire, etat).map(lieu => [lieu, but] as const)),
        )
        const chemin = parLieu.size ? itineraire.chercher(depart, parLieu, etat) : null
        if (!chemin) continue
        this.enCours = parLieu.get(chemin.at(-1)!)!
        const { sorte, id, nom, but } = this.enCours
        return { sorte, id, nom, but, chemin: chemin.map(({ x, y, z }) => ({ x, y, z })) }
      }
    }
    return null
  }

  /** What came of the last order. */
  apprendre({ issue, partie, ou, etage }: Rapport): void {
    const { cle, sorte, nom } = this.enCours!
    const lieu = `${partie.carte} ${ou.x.toFixed(1)},${ou.z.toFixed(1)} ${etage ?? ''}`.trim()
    if (issue === 'coince') {
      this.itineraire(partie.carte).eviter(ou, etage)
      this.accrocs.push(`${lieu}: stuck on the way to ${nom}`)
    }
    if (sorte === 'sauver' && issue === 'fait') {
      this.radios.add(cle)
      this.sauveA = partie.temps
      return
    }
    const essais = (this.essais.get(`${cle}:${issue}`) ?? 0) + 1
    this.essais.set(`${cle}:${issue}`, essais)
    if (essais < ESSAIS[issue]) return
    this.laisses.add(cle)
    this.accrocs.push(`${lieu}: gave up on ${sorte} ${nom} (${issue})`)
  }

  /** After a death, or at his wits' end: everything is worth another try. */
  reprendre(): void {
    this.laisses.clear()
    this.essais.clear()
  }

  private itineraire(carte: string): Itineraire {
    if (!this.itineraires.has(carte)) this.itineraires.set(carte, new Itineraire(this.solveur.plan(carte)))
    return this.itineraires.get(carte)!
  }

  /** Sets of errands, the most pressing first; each is worked out only when those before it give nothing. */
  private *envies(rapport: Rapport, etat: Etat, { region }: Lieu): Iterable<But[]> {
    const { map } = this.solveur.plan(etat.carte)
    const actions = actionsPossibles(map, etat).filter(action => this.voulue(action))
    const buts = (choix: Action[]) => choix.flatMap(action => this.butDAction(action, rapport) ?? [])
    if (rapport.charge) yield [this.abri(rapport.charge, rapport)]
    if (rapport.boss && aCourt(rapport))
      yield buts(actions.filter(({ item }) => item.kind === 'munitions' && item.floor === rapport.etage))
    if (rapport.boss) yield buts(actions.filter(({ item }) => item.id === rapport.boss))
    if (!etat.rebours) {
      yield [...buts(actions.filter(action => !sansRetour(action.item))), ...this.aSauver(rapport, etat)]
      yield buts(actions)
    }
    const versLa = (sortie: Sortie) => this.butDeSortie(sortie, etat)
    yield this.solveur.issues(etat.carte, etat, true).map(versLa)
    // What is left here can't be done: or he would come back for it for ever.
    const ici = { carte: etat.carte, region }
    const alentours = this.solveur.alentours(ici, etat)
    for (const action of actions)
      if ([...alentours].some(r => this.seFait(action, r))) this.laisses.add(action.fait)
    yield this.solveur.versAilleurs(ici, etat, endroit => this.attire(endroit, etat)).map(versLa)
  }

  /** A group is fought when it comes; he goes looking only for those whose end the story waits for. */
  private voulue({ sorte, item, carte, fait }: Action): boolean {
    const map = this.solveur.cartes.get(carte)!
    if (this.laisses.has(fait) || (item.compte && this.oublies.includes(item.name!))) return false
    return (
      sorte !== 'abattre' ||
      map.items.some(({ apres }) => apres && nommes(map, 'monster', apres).includes(item))
    )
  }

  private seFait({ carte, item, portee }: Action, region: Region): boolean {
    return this.solveur.plan(carte).regionsDe(item, portee).has(region)
  }

  /** Something is left to do there, or the chapter can be ended. */
  private attire({ carte, region }: Endroit, etat: Etat): boolean {
    const actions = etat.rebours ? [] : actionsPossibles(this.solveur.cartes.get(carte)!, etat)
    return (
      actions.some(action => this.voulue(action) && this.seFait(action, region)) ||
      this.solveur.issues(carte, etat, true, region).length > 0
    )
  }

  private butDAction({ sorte, item, fait, portee, carte }: Action, { gens }: Rapport): But | null {
    const plan = this.solveur.plan(carte)
    const but = sorte === 'parler' ? gens[item.id] : { x: item.x, y: 0, z: item.y }
    if (!but) return null
    const lieux = plan.aPortee({ ...item, x: but.x, y: but.z }, portee)
    const partout = sorte === 'abattre' || (sorte === 'declencher' && !portee)
    return { cle: fait, sorte, id: item.id, nom: item.name || item.id, but, lieux, partout }
  }

  /** He tries every radio once; after that, only those that he passes. */
  private aSauver({ partie, ou }: Rapport, etat: Etat): But[] {
    const plan = this.solveur.plan(etat.carte)
    const longtemps = partie.temps - this.sauveA > RADIO.apres
    return deType(plan.map, 'trigger')
      .filter(item => item.kind === 'sauvegarde' && estPresent(item, plan.map, etat))
      .map(item => ({
        ...this.butDeBoite('sauver', item, PORTEES.bord, etat),
        cle: `${etat.carte}:${item.id}`,
      }))
      .filter(
        ({ cle, lieux: [lieu] }) =>
          !this.radios.has(cle) ||
          (longtemps && distance(lieu, ou) < RADIO.pres && Math.abs(lieu.y - ou.y) < 2),
      )
  }

  private butDeBoite(sorte: But['sorte'], item: MapItem, portee: number, { carte, chapitre }: Etat): But {
    const { id, name, x, y: z } = item
    const lieux = this.solveur.plan(carte).aPortee(item, portee)
    return { cle: `${chapitre}:${carte}:${id}`, sorte, id, nom: name || id, but: { x, y: 0, z }, lieux }
  }

  private abri(charge: Point, { partie, etage }: Rapport): But {
    const lieux = this.solveur
      .plan(partie.carte)
      .pres(charge.x, charge.z, etage, 2 * ABRI)
      .filter(lieu => distance(lieu, charge) > ABRI)
    return { cle: 'charge', sorte: 'detoner', id: '', nom: 'the charge', but: charge, lieux, partout: true }
  }

  private butDeSortie({ par }: Sortie, etat: Etat): But {
    if ('type' in par) return this.butDeBoite('declencher', par, par.requis ? PORTEES.bord : 0, etat)
    const { floor, name, item } = par
    const [x, z] = battantDe(par)
    const nom = item?.name || name
    const lieux = this.solveur.plan(etat.carte).pres(x, z, floor, PORTEES.porte)
    const cle = `${etat.chapitre}:${etat.carte}:${nom}`
    return { cle, sorte: 'franchir', id: item?.id ?? '', nom, but: { x, y: 0, z }, lieux }
  }
}

const aCourt = ({ partie: { armes, munitions } }: Rapport) =>
  armes.reduce((n, arme) => n + munitions[arme], 0) <= DERNIER_CHARGEUR

const sansRetour = (item: MapItem) => item.kind === 'compte à rebours' || !!item.fin || !!destinationDe(item)

/** He goes right up to a thing, and doesn't take it through a wall unless that is the only way. */
function meilleurs(
  { lieux, but, partout, sorte }: But,
  large: boolean,
  itineraire: Itineraire,
  etat: Etat,
): Lieu[] {
  const libres = lieux.filter(({ region }) => itineraire.ouverte(region, etat))
  if (large || partout || !libres.length) return libres
  const plus = distance(libres[0], but) + (sorte === 'parler' ? 2 * JEU : JEU)
  return libres.filter(lieu => distance(lieu, but) <= plus)
}
