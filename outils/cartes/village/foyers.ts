// Nineteen of the twenty houses, street by street; the deacon's is with the parish. Each yard shows what its
// people lived on, and what they were doing on the night when the star fell.
import type { Chantier } from '../chantier'
import { type Chose, type Cloture, Cour } from './cour'

interface Foyer {
  lieu: [x: number, y: number, rot: number]
  /** Width, depth and storeys. */
  taille: [number, number, number]
  etat: string
  /** Its fence, half the plot's width, and its depth behind the middle of the house. */
  enclos: [Cloture, number?, number?]
  cour: Chose[]
}

// biome-ignore format: a yard a block, its front on the first line
export const FOYERS = {
  // Main Street
  /** Keeps the gate, and sits up by it. */
  Sykes: { lieu: [92, 202, 270], taille: [8, 7, 1], etat: 'habité', enclos: ['bois'], cour: [
    ['tonneau:3', 5.4, 7], ['chaise:0', 6.6, 5.6, 40], ['tas de bois:2', -5.6, 6.4, 20], ['lanterne', 2, 8.2],
    ['tas de bois:0', -3, -10.6, 0], ['outils:1', 1.5, -7.5, 30], ['tas de bois:1', 5.4, -6, 80], ['latrines', 6.2, -10.4, 0],
  ] },
  /** The garage: he took the rotor out of every car in the village. */
  Hobbs: { lieu: [116, 197, 90], taille: [7, 7, 1], etat: 'usé', enclos: ['fil', 9], cour: [
    ['voiture:0', 6.4, 3.4, 6], ['pneus', -5.6, 7], ['pneus', -6.9, 6.1, 70], ['bidons:0', -7, 2.6, 80],
    ['voiture:1', 2.4, -8.4, 100], ['bidons:1', 6.8, -2.4, 200], ['pneus', -6.6, -9.8, 140], ['ronces', -4, -10.5], ['outils:2', -5, -5.8, 160],
  ] },
  /** Dyes the robes, and washes them. */
  Coyle: { lieu: [92, 177, 270], taille: [8, 8, 2], etat: 'habité', enclos: ['bois'], cour: [
    ['corde à linge', 6.3, 3.6, 90], ['tonneau:1', -6.4, 7.2], ['seau:0', -4.8, 7.6, 30], ['buisson', 3.4, 8],
    ['corde à linge', 0, -7.4], ['corde à linge', 0.6, -10, 4], ['pompe', -6, -7, 90], ['tonneau:1', 6.2, -6, 60],
  ] },
  /** Where Dada's mother was born. */
  Harlan: { lieu: [116, 177, 90], taille: [8, 7, 2], etat: 'abandonné', enclos: ['muret'], cour: [
    ['boîte aux lettres:1', -2.2, 9.8], ['érable', -6, 6.4, 0, 0.9], ['chaise:0', 5, 6, 340], ['hautes herbes', 3.2, 7.4], ['ronces', 6.4, 3],
    ['puits:0', 3, -8, 20], ['hautes herbes', -2, -7], ['ronces', -6, -10], ['brouette:1', -4.6, -6.4, 120], ['bouleau', 6.4, -10.4],
  ] },
  /** The gravedigger, who has had nothing to do for a year. */
  Wren: { lieu: [72.5, 202, 180], taille: [6, 6, 1], etat: 'usé', enclos: ['muret', 6, 9], cour: [
    ['brouette:0', 4, 6.6, 50], ['outils:0', 3.5, 1, 270], ['tombe:1', -4.6, 7.4, 15], ['tombe:2', -3, 7.7, 350], ['tombe:0', 4.6, -4.4, 30],
    ['outils:2', -2, -6, 170], ['épinette', -4.4, -7.4, 0, 0.8],
  ] },

  // round the green
  /** The store: what came last on the truck was never carried in. */
  Holloway: { lieu: [138, 141, 84], taille: [10, 8, 2], etat: 'habité', enclos: ['muret', 8.5, 11], cour: [
    ['caisse:1', 5.8, 7, 10], ['tonneau:0', 7.2, 5.2], ['banc:0', -5, 7.4], ['caisse:0', 6.6, 2.8, 35], ['caisse:1', 4.2, 7.9, 350], ['tonneau:0', 7.5, 7.9], ['bidons:1', -7, 5],
    ['charrette:0', 3, -7.6, 100], ['caisse:1', -3, -5.6, 170], ['tonneau:0', -4.8, -5.2], ['latrines', -6.8, -9.4],
  ] },
  /** The schoolteacher's. There were nine children. */
  Pell: { lieu: [128, 122, 45], taille: [8, 7, 2], etat: 'habité', enclos: ['bois'], cour: [
    ['banc:1', 5, 7.2, 170], ['indice:0', -3, 6.4, 60], ['chaise:1', 5.6, 5, 70], ['érable', -6, 6.6], ['bougies', 2.4, 9.8],
    ['potager', -2.6, -8], ['épouvantail', 1.4, -9, 10, 0.8], ['latrines', 6.2, -10.2], ['seau:0', 3.4, -5.4],
  ] },
  /** Carves the masks. */
  Gagnon: { lieu: [80, 122, 315], taille: [9, 7, 1], etat: 'habité', enclos: ['bois'], cour: [
    ['totem', 5.8, 7, 350], ['totem', 3.4, 8.1, 10, 0.7], ['totem', -7, 4.4, 30, 0.85], ['outils:1', -5.2, 7, 200], ['tas de bois:2', 6.2, 3.4],
    ['totem', -5.4, -9.6, 20], ['totem', -2.6, -10.2, 350, 0.8], ['tas de bois:1', 3, -7, 10], ['souche', 6, -9.6], ['banc:1', -1.6, -5, 180],
  ] },

  // below the manor
  /** The Ashfords' foreman had the one clipped hedge. */
  Lowell: { lieu: [84, 98, 270], taille: [9, 8, 2], etat: 'usé', enclos: ['haie', 8, 11], cour: [
    ['banc:0', 5.2, 7], ['bouleau', -5.8, 6.8, 0, 0.9],
    ['potager', 2.6, -7.4], ['brouette:0', -2, -7, 250], ['tonneau:1', -6.2, -5.6],
  ] },
  /** Where Crane lodged in 1971. Nobody has slept here since; they bring candles. */
  Crane: { lieu: [123, 98, 90], taille: [7, 7, 2], etat: 'abandonné', enclos: ['muret', 8, 10], cour: [
    ['boîte aux lettres:3', -2.2, 9.8], ['croix', 5, 6.4], ['bougies', 1.9, 7.8], ['bougies', -2, 7.4], ['mort', -6, 6, 0, 0.9],
    ['ronces', 0, -7], ['ronces', 5, -6, 0, 1.3], ['hautes herbes', -5, -7],
  ] },

  // Moss Lane and East Lane
  /** The farm. The cows were baptised first. */
  Moss: { lieu: [171, 176, 60], taille: [9, 8, 2], etat: 'habité', enclos: ['bois'], cour: [
    ['boîte aux lettres:2', 2.2, 9.8], ['seau:1', -4.8, 7.4], ['pompe', 5.6, 6.8, 300], ['botte de foin:1', -6.6, 5, 80], ['lanterne', -2, 8.2],
    ['poulailler', -3.4, -8.4], ['potager', 3.8, -8.2], ['botte de foin:0', 6.6, -2, 80],
  ] },
  /** Traps for the manor's table. */
  Cyr: { lieu: [173, 152, 95], taille: [7, 6, 1], etat: 'usé', enclos: ['fil'], cour: [
    ['séchoir:0', -5.2, 6.4, 10], ['séchoir:1', 5.4, 6], ['cage:0', -6.4, 2, 20], ['tas de bois:2', 6, 2],
    ['cage:0', 4, -8.6, 340], ['séchoir:0', -3.6, -8, 190], ['feu de camp', 0.2, -6.4, 0, 0.7], ['sapin', -6.2, -10.4],
  ] },
  /** Distils, and has been drinking what he made. */
  Tibbetts: { lieu: [174, 130, 85], taille: [8, 7, 1], etat: 'usé', enclos: ['bois'], cour: [
    ['tonneau:2', 4.6, 7, 60], ['caisse:2', -5, 6.8, 20], ['chaise:1', 6.4, 4.6, 130], ['tonneau:3', -3, 7.8], ['tonneau:0', -7.2, 8.1], ['tonneau:0', -7.2, 7.2],
    ['tonneau:0', -2, -4.6], ['tonneau:0', -0.9, -4.8], ['tonneau:3', 2.4, -7.4], ['caisse:1', 5.8, -6, 80], ['latrines', -6, -10.2], ['bidons:0', 5.6, -10],
  ] },
  /** Had packed the cart, and got as far as their own gate. */
  Dunning: { lieu: [167, 107, 62], taille: [8, 7, 2], etat: 'abandonné', enclos: ['muret', 8, 10], cour: [
    ['charrette:1', 5.4, 6, 20], ['caisse:0', -3.4, 7.6, 30], ['chaise:1', -5.4, 6.4, 200], ['caisse:2', 6.2, 1.4, 100],
    ['corde à linge', 0, -7.2], ['hautes herbes', -6, -6], ['chêne', 6, -8, 0, 0.8],
  ] },

  // Mill Lane: the company built them alike
  Michaud: { lieu: [49.5, 131, 268], taille: [6, 6, 1], etat: 'habité', enclos: ['bois', 6, 8], cour: [
    ['autel de route', 4, 7.2], ['chaise:0', -4, 6.6, 20], ['potager', 1.6, -5.6], ['seau:0', -4, -5.6],
  ] },
  Doucette: { lieu: [48.5, 118.4, 270], taille: [6, 6, 1], etat: 'usé', enclos: ['bois', 6, 8], cour: [
    ['tas de bois:0', 3.8, 8.1, 0], ['tas de bois:2', -4, 7], ['tas de bois:0', 0, -6.8], ['outils:0', 3.5, -1, 270],
  ] },
  Libby: { lieu: [48.5, 105.8, 272], taille: [6, 6, 1], etat: 'habité', enclos: ['bois', 6, 8], cour: [
    ['épouvantail', -4, 7, 350], ['brouette:0', 4.2, 6.8, 300], ['poulailler', 1, -5.6], ['latrines', -4.6, -6.6],
  ] },
  Roy: { lieu: [51, 92.6, 280], taille: [6, 6, 1], etat: 'usé', enclos: ['bois', 5.6, 7], cour: [
    ['pneus', 4, 7], ['seau:0', -2.8, 7.6], ['bidons:1', 4.4, 3.6, 60], ['outils:1', 0, -5.2, 90],
  ] },
  /** Said no, in front of everybody. */
  Cole: { lieu: [27, 130, 270], taille: [8, 7, 1], etat: 'brûlé', enclos: ['muret', 8, 8], cour: [
    ['croix', 3.6, 7.2], ['bidons:2', -7.6, 10.2, 40, 1.25], ['mort', -6.2, 6, 0, 0.8], ['chaise:1', 6, 3, 100], ['ronces', -6, -5], ['mort', 6, -6],
  ] },
} satisfies Record<string, Foyer>

export type Famille = keyof typeof FOYERS

export function foyers(lieu: Chantier): Record<Famille, Cour> {
  const cours = Object.entries<Foyer>(FOYERS).map(
    ([
      famille,
      {
        lieu: [x, y, rot],
        taille,
        etat,
        enclos,
        cour,
      },
    ]) => {
      const [w, d, floors] = taille
      const id = `bui-${famille.toLowerCase()}`
      const maison = new Cour(lieu, { id, kind: 'maison', x, y, rot, w, d, floors, condition: etat })
      return [famille, maison.enclore(...enclos).garnir(...cour)]
    },
  )
  return Object.fromEntries(cours)
}
