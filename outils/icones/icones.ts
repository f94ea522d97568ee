// Runs in the browser: every item's icon is its model, framed and lit as the inventory's showcase shows it.

import { loadItemModel } from '../../src/props/items'
import { ITEM_KEYS, referenceForKey } from '../../src/props/items/names'
import { InventoryViewer } from '../../src/props/items/viewer'

const COTE = 128
/** Rendered this many times larger, so that lettering and wires survive being made small. */
const FINESSE = 4

export async function fichiers(): Promise<Record<string, Blob>> {
  const vitrine = new InventoryViewer()
  if (!vitrine.init()) throw new Error('icônes : pas de rendu 3D')
  const rendu = vitrine.r!
  rendu.setSize(COTE * FINESSE, COTE * FINESSE, false)
  const icones: Record<string, Blob> = {}
  for (const cle of ITEM_KEYS) {
    const modele = await loadItemModel(referenceForKey(cle))
    if (!modele) throw new Error(`icônes : « ${cle} » n'a pas de modèle`)
    vitrine.poser(modele)
    rendu.render(vitrine.scene, vitrine.cam)
    icones[`${cle}.png`] = await reduire(rendu.domElement)
  }
  return icones
}

function reduire(image: HTMLCanvasElement): Promise<Blob> {
  const icone = new OffscreenCanvas(COTE, COTE)
  const ctx = icone.getContext('2d', { willReadFrequently: true })!
  ctx.imageSmoothingQuality = 'high'
  ctx.drawImage(image, 0, 0, COTE, COTE)
  return icone.convertToBlob({ type: 'image/png' })
}
