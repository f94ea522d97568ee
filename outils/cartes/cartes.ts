// Writes the maps that are made in code into app/jeu/worlds:
//   node outils/lancer.mjs outils/cartes/cartes.ts [map id …] [--ecraser]
// A map that was changed since it was last written here, as by the map editor, is left alone without `--ecraser`.
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { CARTES, fichierDe } from './toutes'

const DOSSIER = 'app/jeu/worlds'
/** For each map, the fingerprint of what was written last. */
const EMPREINTES = 'outils/cartes/empreintes'

const ecraser = process.argv.includes('--ecraser')
const voulues = process.argv.slice(2).filter(mot => !mot.startsWith('--'))
const empreinte = (texte: string) => `${createHash('sha256').update(texte).digest('hex')}\n`
const lire = (fichier: string) => (existsSync(fichier) ? readFileSync(fichier, 'utf8') : null)

mkdirSync(EMPREINTES, { recursive: true })
for (const id of voulues.length ? voulues : Object.keys(CARTES)) {
  const [fichier, temoin] = [`${DOSSIER}/${id}.json`, `${EMPREINTES}/${id}.txt`]
  const [ancien, nouveau] = [lire(fichier), fichierDe(id)]
  if (ancien !== null && ancien !== nouveau && empreinte(ancien) !== lire(temoin) && !ecraser) {
    console.error(`${id} : modifiée à la main, laissée telle quelle (--ecraser la remplace)`)
    process.exitCode = 1
    continue
  }
  writeFileSync(fichier, nouveau)
  writeFileSync(temoin, empreinte(nouveau))
  console.log(`${id} : écrite`)
}
