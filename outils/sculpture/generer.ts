// Casts the sculpted meshes: node outils/lancer.mjs outils/sculpture/generer.ts [table …]
// The same clay gives the same bytes. To look at them: planche.html?quoi=props/sculpture&cle=rituel/cerf
import { writeFileSync } from 'node:fs'
import { TABLES, type Table } from './tables'

function source({ nom, type, maillages }: Table): string {
  // `couler` is called here, so each name is logged before its mesh is cast.
  const lignes = Object.entries(maillages).map(([cle, couler]) => {
    console.log(nom, cle)
    return [cle, JSON.stringify(couler())]
  })
  const valeur =
    '' in maillages
      ? `${type} = ${lignes[0][1]}`
      : `Readonly<Record<string, ${type}>> = {\n${lignes.map(([cle, json]) => `  ${cle}: ${json},\n`).join('')}}`
  return `// Made by outils/sculpture/generer.ts: sculpt there, not here.
import type { ${type} } from '../types'

export const ${nom}: ${valeur}
`
}

const demandees = process.argv.slice(2)
// With no arguments each table is cast.
for (const fichier of demandees.length ? demandees : Object.keys(TABLES)) {
  // Only own keys pass, so an inherited name such as toString is refused as well. The check comes
  // inside the loop: tables named before an unknown one are already written when it throws.
  if (!Object.hasOwn(TABLES, fichier)) throw new Error(`table inconnue : ${fichier}`)
  writeFileSync(
    new URL(`../../src/props/sculptures/data/${fichier}.ts`, import.meta.url),
    source(TABLES[fichier]),
  )
}
