// Writes the globe's coasts: node outils/lancer.mjs outils/globe/generer.ts
import { writeFileSync } from 'node:fs'
import { tracerLeGlobe } from './cotes'

/**
 * Keys go out unquoted, so each must be a valid property name: `jav` with [1, 2] becomes `jav: [1,
 * 2],`.
 */
function table(nom: string, contours: Record<string, number[]>): string {
  const lignes = Object.entries(contours).map(([cle, degres]) => `  ${cle}: [${degres.join(', ')}],\n`)
  return `export const ${nom}: Readonly<Record<string, readonly number[]>> = {\n${lignes.join('')}}\n`
}

const { terres, mers } = tracerLeGlobe()
const entete = '// Made by outils/globe/generer.ts. Closed outlines, as longitudes and latitudes in turn.\n'
// Each piece ends in a line break, so joining with another leaves a blank line between them.
writeFileSync(
  'src/props/salon/data/cotes.ts',
  [entete, table('GLOBE_OUTLINES', terres), table('GLOBE_INLAND_SEAS', mers)].join('\n'),
)
