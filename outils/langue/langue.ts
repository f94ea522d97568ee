// Keeps the English table in step with the game, and prints what is still wrong with it:
//   node outils/lancer.mjs outils/langue/langue.ts [batch.json …] [--manque=out.json] [--purger]
// Texts that the table lacks get an empty entry. A batch is a flat object from French to English, merged in.
// --manque writes the texts without English as such a batch, to be filled; --purger drops entries that nothing shows.
import { writeFileSync } from 'node:fs'
import { defautsDe, ecrireTable, lireTable } from './table'
import { rassembler } from './textes'

const args = process.argv.slice(2)
const manque = args.find(arg => arg.startsWith('--manque='))?.slice('--manque='.length)
const lots = args.filter(arg => !arg.startsWith('--')).map(fichier => lireTable(fichier))
const { textes, composes } = rassembler()

// Read last and written at once: others may be adding theirs.
const table = lireTable()
for (const lot of lots) for (const [francais, anglais] of lot) if (anglais) table.set(francais, anglais)
for (const francais of textes.keys()) if (!table.has(francais)) table.set(francais, '')
const inutiles = [...table.keys()].filter(francais => !textes.has(francais))
for (const francais of inutiles) if (args.includes('--purger') || !table.get(francais)) table.delete(francais)
ecrireTable(table)

if (manque) {
  const vides = [...textes.keys()].filter(francais => !table.get(francais)).map(francais => [francais, ''])
  writeFileSync(manque, `${JSON.stringify(Object.fromEntries(vides), null, 2)}\n`)
}
const defauts = [...composes.map(fichier => `${fichier} : texte composé`), ...defautsDe(textes, table)]
for (const defaut of defauts) console.log(defaut)
console.log(
  `${textes.size} textes, ${defauts.length} défauts, ${table.size - textes.size} entrées que rien ne montre`,
)
if (defauts.length) process.exitCode = 1
