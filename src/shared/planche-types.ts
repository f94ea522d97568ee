// What a room shows on the looking page (`planche.html`, for developers).
// A room's `src/<room>/dev/planche.ts` exports by default a table of kinds, and each kind makes a `Sujet`:
//
//   export default {
//     caisse: { texte: 'a crate', exemple: 'cote=0.8', montrer: q => ({ objet: faireCaisse(q.get('cote')) }) },
//   } satisfies Planche
//
// Look: npm run photo -- 'planche.html?quoi=world/caisse&cote=0.8' caisse.png
// Things stand on y = 0 and face +z. Only the room that is asked for is loaded. The page keeps for itself
// `quoi`, `vue` (cotes, jeu, grand, bande, libre), `angle`, `hauteur`, `distance`, `visee`, `temps` and `temoin`.
import type { Camera, Object3D, Scene, Texture, WebGLRenderer } from 'three'

export interface Sujet {
  /** A thing to be seen from all sides. */
  objet?: Object3D
  /** Or a scene with lights of its own (a map): the page adds neither light nor ground. */
  scene?: Scene
  /** Where `scene` is looked at from, when the query names no place. */
  camera?: Camera
  /** Or a picture: a painted texture, a menu's sheet. */
  image?: HTMLCanvasElement | OffscreenCanvas | HTMLImageElement | ImageBitmap | Texture
  /** Shows `image` 2 × 2, so that its seams are seen. */
  carreler?: boolean
  /** Brings the subject to this second. Called in rising order, so it may also simulate. */
  temps?: (secondes: number) => void | Promise<void>
  /** The seconds that a strip shows when the query names none; eight over one second by default. */
  instants?: number[]
  /** No 1.8 m figure beside it: for people, and what is far larger or smaller than one. */
  seul?: boolean
  /** A line under the picture: measures, budgets. */
  note?: string
}

export interface Genre {
  /** What it is, for the list of kinds. */
  texte: string
  /** Queries worth a click, without the page's own part: 'cle=chaise&variante=2'. */
  exemple?: string | string[]
  montrer: (question: URLSearchParams, renderer: WebGLRenderer) => Sujet | Promise<Sujet>
}

export type Planche = Record<string, Genre>
