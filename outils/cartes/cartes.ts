// Writes the maps that are made in code into app/jeu/worlds:
//   node outils/lancer.mjs outils/cartes/cartes.ts [map id …]
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { texte } from './chantier'
import { CARTES } from './toutes'

const DOSSIER = 'app/jeu/worlds'
const voulues = process.argv.slice(2)

mkdirSync(DOSSIER, { recursive: true })
for (const faire of CARTES) {
  const map = faire()
  if (voulues.length && !voulues.includes(map.id)) continue
  writeFileSync(join(DOSSIER, `${map.id}.json`), texte(map))
  console.log(`${map.id} : ${map.items.length} éléments`)
}
