// What can be looked at without any other room: a plain crate, the example to copy.
import { BoxGeometry, Group, Mesh, MeshLambertMaterial } from 'three'
import type { Planche } from '../planche-types'

export default {
  caisse: {
    texte: 'a plain crate, the example to copy',
    exemple: ['cote=0.8', 'cote=0.8&vue=jeu', 'vue=bande'],
    montrer: question => {
      // A size that is missing, zero or not a number becomes 0.6.
      const cote = Number(question.get('cote')) || 0.6
      const caisse = new Group()
      const planches = new Mesh(
        new BoxGeometry(cote, cote, cote),
        new MeshLambertMaterial({ color: 0x8a6a44 }),
      )
      // Raised by half its height, the crate stands on y 0.
      planches.position.y = cote / 2
      const latte = new Mesh(
        new BoxGeometry(cote * 1.04, cote * 0.14, cote * 1.04),
        new MeshLambertMaterial({ color: 0x6d5233 }),
      )
      // The band covers 0.79 to 0.93 of the height and sticks out by 2% on each side, so its faces
      // never coincide with those of the crate.
      latte.position.y = cote * 0.86
      caisse.add(planches, latte)
      // Half a turn per unit of `t`.
      return { objet: caisse, temps: t => void (caisse.rotation.y = t * Math.PI) }
    },
  },
} satisfies Planche
