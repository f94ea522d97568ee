// Paints the manor's pictures and Eli's: node outils/lancer.mjs outils/tableaux/generer.ts [name …]
// The same strokes give the same bytes. To look at them: planche.html?quoi=props/toiles
import { mkdirSync, writeFileSync } from 'node:fs'
import { CIMAISE, TABLEAUX } from './catalogue'

const demandes = process.argv.slice(2)
mkdirSync(CIMAISE, { recursive: true })
for (const nom of demandes.length ? demandes : TABLEAUX.map(t => t.nom)) {
  const tableau = TABLEAUX.find(t => t.nom === nom)
  if (!tableau) throw new Error(`tableau inconnu : ${nom}`)
  writeFileSync(new URL(`${nom}.png`, CIMAISE), tableau.image())
  console.log(nom)
}
