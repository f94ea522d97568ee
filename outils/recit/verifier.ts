// For whoever is making a map: its faults, and how far each chapter gets from its own starting kit.
//   node outils/lancer.mjs outils/recit/verifier.ts [map ids and chapter numbers …]
import { CHAPTERS } from '../../src/jeu/etat/chapitres'
import { gameAtChapter } from '../../src/jeu/etat/partie'
import { relireAbords } from './abords'
import { cartesDuJeu } from './cartes'
import { relire, relireSurPlace } from './relecture'
import { etatDe, Solveur } from './solveur'

const voulus = process.argv.slice(2)
const voulu = (nom: string | number) => voulus.length === 0 || voulus.includes(String(nom))
const cartes = cartesDuJeu()
const solveur = new Solveur(cartes)

for (const [id, map] of cartes) {
  if (!voulu(id)) continue
  const fautes = [
    ...relire(map, cartes),
    ...relireSurPlace(solveur.plan(id)),
    ...relireAbords(solveur.plan(id)),
  ]
  console.log(`${id} : ${fautes.length} fautes`)
  for (const faute of fautes) console.log(`  ${faute}`)
}

for (const { n, nom } of CHAPTERS) {
  if (!voulu(n)) continue
  const debut = etatDe(gameAtChapter(n))
  const { fini, actions, pieges } = solveur.jouer(debut)
  console.log(`chapitre ${n}, ${nom} : ${fini ? 'se finit' : 'NE SE FINIT PAS'}`)
  const utiles = new Set(fini ? solveur.bacler(debut, 'premiers').actions.map(({ fait }) => fait) : [])
  for (const { fait, sorte, item, carte } of actions)
    console.log(`  ${utiles.has(fait) ? '!' : ' '} ${sorte} ${item.name || item.id} (${carte})`)
  if (pieges.length) console.log(`  sans retour : ${pieges.join(', ')}`)
}
