// The game session: one visit to one map, on top of the engine. It holds what the visit knows and hands every
// deed over to the file that does it; `types.ts` tells what each member means.
import { chauffer } from '../characters/workshop/atelier'
import * as arrivee from './arrivee'
import { update } from './boucle'
import { key, pointer } from './commandes/clavier'
import { armerSouris, reprendreSouris } from './commandes/souris'
import { inventaire } from './interface/inventaire'
import * as menus from './interface/menus'
import { GameUi } from './interface/ui'
import { near, run } from './recit/cibles'
import * as gens from './recit/gens'
import * as noms from './recit/gens-noms'
import * as parole from './recit/gens-parole'
import * as tir from './recit/gens-tir'
import { declencheur, rouvrir } from './recit/histoire'
import * as objets from './recit/objets'
import * as presence from './recit/presence'
import { ouvrir, poserCle } from './recit/serrures'
import * as voyage from './recit/voyage'
import { monsters } from './rencontres/apparitions'
import { wakeSpawners } from './rencontres/apparitions-groupes'
import { preparer } from './rencontres/apparitions-pose'
import { parOuverture, rayon } from './rencontres/apparitions-vue'
import { etat, preparerChargement } from './rencontres/statut'
import type { Jeu as Api, GameState } from './types'

export class Jeu implements Api {
  ui: Api['ui'] = new GameUi()
  pret = false
  busy = false
  termine = false
  sourisArmee = false
  dt = 0
  deadT = 0
  ecranT = -Infinity
  occupeT = -Infinity
  mistT = 0
  shots = 0
  target: Api['target'] = null
  cine: Api['cine'] = null
  passage: Api['passage'] = null
  causeMort: Api['causeMort'] = null
  retouche: Api['retouche'] = null
  crane: Api['crane'] = null
  charged: Api['charged'] = null
  tactile: Api['tactile'] = null
  markers: Api['markers'] = new Map()
  spawners: Api['spawners'] = []
  endormis: Api['endormis'] = []

  // known once `attach` has found the engine
  P!: Api['P']
  W!: Api['W']
  map!: Api['map']
  carte!: Api['carte']
  levels!: Api['levels']
  items!: Api['items']
  triggers!: Api['triggers']
  dangers!: Api['dangers']
  taken!: Api['taken']
  killed!: Api['killed']
  locked!: Api['locked']
  battants!: Api['battants']
  win!: Api['win']
  baptises!: Api['baptises']
  escorte!: Api['escorte']
  rebours!: Api['rebours']
  recon!: Api['recon']
  sound!: Api['sound']
  son!: Api['son']
  manette!: Api['manette']

  constructor(public p: GameState) {
    chauffer()
    this.ui.surFermeture = () => this.reprendreSouris()
  }

  attach: Api['attach'] = () => arrivee.attach(this)
  hideAids: Api['hideAids'] = () => arrivee.hideAids(this)
  arrive: Api['arrive'] = () => {
    voyage.verifierArrivee(this)
    rouvrir(this)
    arrivee.arrive(this)
  }
  update: Api['update'] = step => update(this, step)
  key: Api['key'] = event => key(this, event)
  pointer: Api['pointer'] = event => pointer(this, event)
  reprendreSouris: Api['reprendreSouris'] = fromHost => reprendreSouris(this, fromHost)
  armerSouris: Api['armerSouris'] = () => armerSouris(this)

  // ways off the map
  carteDe: Api['carteDe'] = map => voyage.carteDe(this, map)
  aller: Api['aller'] = (map, arrival) => voyage.aller(this, map, arrival)
  finChapitre: Api['finChapitre'] = (n, map, arrival) => voyage.finChapitre(this, n, map, arrival)
  charger: Api['charger'] = slot => voyage.charger(this, slot)
  auTitre: Api['auTitre'] = () => voyage.auTitre(this)

  // menus
  radio: Api['radio'] = trigger => menus.radio(this, trigger)
  save: Api['save'] = (trigger, id) => menus.save(this, trigger, id)
  pause: Api['pause'] = () => menus.pause(this)
  mort: Api['mort'] = () => menus.mort(this)
  inventaire: Api['inventaire'] = () => inventaire(this)

  // what is there, and what Dada does with it
  here: Api['here'] = item => presence.here(this, item)
  siOk: Api['siOk'] = item => presence.siOk(this, item)
  chapitreOk: Api['chapitreOk'] = item => presence.chapitreOk(this, item)
  apresOk: Api['apresOk'] = item => presence.apresOk(this, item)
  near: Api['near'] = () => near(this)
  run: Api['run'] = target => run(this, target)
  declencheur: Api['declencheur'] = trigger => declencheur(this, trigger)
  ouvrir: Api['ouvrir'] = lock => ouvrir(this, lock)
  poserCle: Api['poserCle'] = (lock, cle) => poserCle(this, lock, cle)
  prendre: Api['prendre'] = item => objets.prendre(this, item)
  ajouter: Api['ajouter'] = (...items) => objets.ajouter(this, ...items)
  donner: Api['donner'] = names => objets.donner(this, names)
  armsOwned: Api['armsOwned'] = () => objets.armsOwned(this)

  // people
  people: Api['people'] = () => gens.people(this)
  who: Api['who'] = (name, max) => noms.who(this, name, max)
  dire: Api['dire'] = (text, options) => parole.dire(this, text, options)
  parler: Api['parler'] = person => parole.parler(this, person)
  aDire: Api['aDire'] = person => parole.aDire(this, person)
  scatter: Api['scatter'] = fugitives => gens.scatter(this, fugitives)
  muzzle: Api['muzzle'] = position => tir.muzzle(this, position)

  // monsters
  etat: Api['etat'] = (spawner, radius) => etat(this, spawner, radius)
  preparerChargement: Api['preparerChargement'] = () => preparerChargement(this)
  rayon: Api['rayon'] = () => rayon(this)
  parOuverture: Api['parOuverture'] = (floor, x, z, reach) => parOuverture(this, floor, x, z, reach)
  preparer: Api['preparer'] = (spawner, all, assemble) => preparer(this, spawner, all, assemble)
  monsters: Api['monsters'] = loading => monsters(this, loading)
  wakeSpawners: Api['wakeSpawners'] = position => wakeSpawners(this, position)
}
