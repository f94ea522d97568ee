// The inventory's items on the looking page: one from all sides, its atlas, or a sheet as the showcase shows them.

import { Group, type Mesh, type MeshLambertMaterial } from 'three'
import { canvas2d } from '../../shared/canvas'
import { DEGREES } from '../../shared/maths'
import type { Planche } from '../../shared/planche-types'
import { itemMarkerModel, loadItemModel } from '../items'
import { ITEM_KEYS, referenceForKey } from '../items/names'
import type { InventoryItemModel } from '../items/types'
import { InventoryViewer } from '../items/viewer'

/** Metres between markers. */
const ECART = 0.45

/**
 * Throws on an unknown key rather than returning null, so callers need no check of their own;
 * inside a `Promise.all` one bad key rejects the whole sheet.
 */
async function modele(cle: string | null): Promise<InventoryItemModel> {
  const objet = await loadItemModel(referenceForKey(cle))
  if (!objet) throw new Error(`objet « ${cle} » inconnu`)
  return objet
}

/** The keys that the query names, or a stretch of them all. */
function cles(q: URLSearchParams): readonly string[] {
  // A list in `cles` wins over `de` and `a`. The end is exclusive: `de=0&a=12` takes indices 0 to
  // 11, and without `a` the slice runs to the last key.
  return (
    q.get('cles')?.split(',') ?? ITEM_KEYS.slice(Number(q.get('de') ?? 0), Number(q.get('a') ?? Infinity))
  )
}

async function vitrines(q: URLSearchParams): Promise<HTMLCanvasElement> {
  // Loads run side by side, yet the results keep the order of the keys, which decides each item's
  // place on the sheet.
  const objets = await Promise.all(cles(q).map(modele))
  const [cote, colonnes] = [Number(q.get('cote') ?? 200), Number(q.get('colonnes') ?? 9)]
  // Twelve items with `cote=400&colonnes=4` need three rows, so 1600 × 1200 pixels; a last row
  // that is partly filled still gets its full height.
  const { canvas, ctx } = canvas2d(colonnes * cote, Math.ceil(objets.length / colonnes) * cote)
  ctx.fillStyle = '#2a2426'
  ctx.fillRect(0, 0, canvas.width, canvas.height)
  const vitrine = new InventoryViewer()
  vitrine.init()
  const rendu = vitrine.r!
  rendu.setSize(cote, cote, false)
  // One viewer serves all items in turn. Its canvas is copied straight after each render, since
  // the next item is drawn over the same pixels.
  objets.forEach((objet, k) => {
    vitrine.poser(objet)
    vitrine.pivot.rotation.y = Number(q.get('tour') ?? 0) * DEGREES
    rendu.render(vitrine.scene, vitrine.cam)
    // With four columns of 400 pixels, item 5 falls in column 1 of row 1, at 400, 400.
    ctx.drawImage(rendu.domElement, (k % colonnes) * cote, Math.floor(k / colonnes) * cote)
  })
  // The sheet holds its own pixels by now, so the renderer's resources can go.
  rendu.dispose()
  return canvas
}

export default {
  objet: {
    texte: 'an item of the inventory',
    exemple: 'cle=kevins-camcorder',
    montrer: async q => {
      const objet = await modele(q.get('cle'))
      const taille = objet.userData.taille!.toArray().map(metres => metres.toFixed(3))
      // A clone goes out, so that placing or turning it on the page does not move the loaded
      // model; geometry and materials stay shared between the two.
      return { objet: objet.clone(), seul: true, note: `${taille.join(' × ')} m` }
    },
  },
  objets: {
    texte: 'items as the showcase shows them',
    exemple: ['', 'de=0&a=12&cote=400&colonnes=4', 'cles=star-seal,doe-medallion&colonnes=2&tour=180'],
    montrer: async q => ({ image: await vitrines(q) }),
  },
  'objet-atlas': {
    texte: "an item's texture",
    exemple: 'cle=federal-pass',
    montrer: async q => {
      // The search goes depth first and stops at the first mesh, so a texture on a later mesh
      // would not show.
      const mesh = (await modele(q.get('cle'))).getObjectByProperty('isMesh', true) as Mesh
      return { image: (mesh.material as MeshLambertMaterial).map! }
    },
  },
  'objets-au-sol': {
    texte: 'pick-up markers beside a person',
    exemple: 'de=0&a=43',
    montrer: async q => {
      const marques = (await Promise.all(cles(q).map(modele))).map(itemMarkerModel)
      // As near to a square as it gets: 43 markers give rows of 7, six of them full and one marker
      // in the seventh.
      const rang = Math.ceil(Math.sqrt(marques.length))
      for (const [k, marque] of marques.entries())
        marque.position.set((k % rang) * ECART, 0, Math.floor(k / rang) * ECART)
      return { objet: new Group().add(...marques) }
    },
  },
} satisfies Planche
