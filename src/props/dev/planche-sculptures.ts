// The sculpted meshes as their decoders give them, and the paintings that ship with the game.
import { Box3, type BufferGeometry, Group, Mesh, MeshStandardMaterial } from 'three'
import { canvas2d } from '../../shared/canvas'
import type { Planche } from '../../shared/planche-types'
import { decodeAccessoryMesh } from '../sculptures/accessoires'
import { decodeBricMesh } from '../sculptures/bric'
import { stagSkullGeometry } from '../sculptures/massacre'
import { decodeRitualMesh } from '../sculptures/rituel'

/**
 * The part of `cle` before the slash picks the decoder, the rest goes to it. `massacre` has a
 * single mesh and ignores the rest; its clone keeps the half turn below, which changes vertices in
 * place, off the geometry that `stagSkullGeometry` returns.
 */
const DECODEURS = new Map<string, (cle: string) => BufferGeometry | null>([
  ['rituel', decodeRitualMesh],
  ['bric', decodeBricMesh],
  ['accessoires', decodeAccessoryMesh],
  ['massacre', () => stagSkullGeometry().clone()],
])
/**
 * File names without their ending: 0 to 17, then `chevalet-0` to `chevalet-7`, 26 in all. At seven
 * a row that makes four rows, a sheet of 1848 × 1056 pixels.
 */
const TOILES = [...Array(18).keys(), ...Array.from({ length: 8 }, (_, n) => `chevalet-${n}`)]
const [CASE, COLONNES] = [264, 7]

export default {
  sculpture: {
    texte: 'a sculpted mesh; trophies and statues are models of the registry',
    exemple: ['cle=rituel/elan', 'cle=bric/carcasse_tinet', 'cle=accessoires/statue', 'cle=massacre'],
    montrer(question) {
      const [table, cle] = (question.get('cle') ?? 'rituel/cerf').split('/')
      // A table that is not in the map and a decoder that returns null both end in the error
      // below.
      const geometry = DECODEURS.get(table)?.(cle)
      if (!geometry) throw new Error(`no mesh "${table}/${cle}"`)
      const mesh = new Mesh(
        geometry.rotateY(Math.PI),
        new MeshStandardMaterial({ vertexColors: true, roughness: 0.8 }),
      )
      // Sets the lowest point on the ground: a mesh that reaches down to −0.4 is lifted by 0.4.
      mesh.position.y = -new Box3().setFromObject(mesh).min.y
      return { objet: new Group().add(mesh), seul: true }
    },
  },
  toiles: {
    texte: 'all paintings, framed and on easels',
    async montrer() {
      const { canvas, ctx } = canvas2d(CASE * COLONNES, CASE * Math.ceil(TOILES.length / COLONNES))
      for (const [k, nom] of TOILES.entries()) {
        const image = await createImageBitmap(await (await fetch(`./textures/tableaux/${nom}.png`)).blob())
        // Drawn at its own size, not scaled to the cell, so an image larger than 264 pixels would
        // run into its neighbours.
        ctx.drawImage(image, (k % COLONNES) * CASE, Math.floor(k / COLONNES) * CASE)
      }
      return { image: canvas }
    },
  },
} satisfies Planche
