// Makes the body data of the game from the clay: node outils/lancer.mjs outils/corps/generer.ts
// The same clay gives the same bytes.
import { writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { gabarits } from './gabarits'
import { coutures, maillages } from './maillages'
import { imageMain } from './main'
import { reliefs } from './reliefs'

/**
 * Resolved from this module, so the working directory doesn't matter. The slash at the end is
 * needed: file names are appended directly.
 */
const DOSSIER = fileURLToPath(new URL('../../src/characters/data/', import.meta.url))

/** One line for each list of numbers, so that a change shows where it is. */
function texte(v: unknown, marge = ''): string {
  if (Array.isArray(v)) {
    // flat() opens one level only. A single stitch such as [[4, 9], [0]] flattens to plain numbers
    // and stays on one line; a list of stitches still holds arrays after that, so each gets its
    // own line.
    if (v.flat().every(x => typeof x !== 'object')) return JSON.stringify(v).replaceAll(',', ', ')
    return `[\n${v.map(x => `${marge}  ${texte(x, `${marge}  `)},\n`).join('')}${marge}]`
  }
  if (typeof v === 'object' && v) {
    const cles = Object.entries(v).map(
      ([k, x]) => `${/^\w+$/.test(k) ? k : `'${k}'`}: ${texte(x, `${marge}  `)}`,
    )
    const court = `{ ${cles.join(', ')} }`
    if (court.length < 260 && !court.includes('\n')) return court
    return `{\n${cles.map(c => `${marge}  ${c},\n`).join('')}${marge}}`
  }
  // Strings go between the quotes unescaped, so they must hold no quote, backslash or line break.
  // The picture's base64 meets that.
  return typeof v === 'string' ? `'${v}'` : String(v)
}

function ecrire(
  fichier: string,
  intro: string,
  types: string,
  nom: string,
  type: string,
  valeur: unknown,
): void {
  writeFileSync(
    `${DOSSIER}${fichier}`,
    `// ${intro}\n// Made by outils/corps/generer.ts: change the clay there, not the numbers here.\n${types}\nexport const ${nom}: ${type} = ${texte(valeur)}\n`,
  )
}

const rapide = process.argv.includes('--sans-reliefs')
/**
 * One run serves all the files: mesh radii are stored as multiples of the raw rings' radii, so
 * meshes and templates only fit together when they come from the same g.
 */
const g = gabarits()
ecrire(
  'body-templates.ts',
  'The two reference figures: joints and outlines, in fractions of their height.',
  "import type { MeasuredTemplate } from '../types'\n",
  'BODY_TEMPLATES',
  "Record<'male' | 'female' | 'raw', MeasuredTemplate>",
  g,
)
ecrire(
  'part-meshes.ts',
  'The low-poly skin of the 15 body parts, measured against the raw template.',
  "import type { PartMesh, SegmentName } from '../types'\n",
  'PART_MESHES',
  'Record<SegmentName, PartMesh>',
  maillages(g.raw),
)
ecrire(
  'part-seams.ts',
  'The corners that the meshes of neighbouring body parts have in common.',
  "import type { PartSeam } from './forms'\n",
  'PART_SEAMS',
  'PartSeam[]',
  coutures(g.raw),
)
ecrire(
  'hand-image.ts',
  'The picture of a hand in a fingerless glove, and where the corners of the hand meshes lie on it.',
  "import type { HandImage } from './forms'\n",
  'HAND_IMAGE',
  'HandImage',
  imageMain(g.raw),
)
// With --sans-reliefs the existing relief-maps.ts stays as it was, even if the clay has changed;
// the other four files are written either way.
if (!rapide) {
  ecrire(
    'relief-maps.ts',
    "Hollows and bulges of the two reference figures' surfaces, unrolled like the atlas.",
    "import type { ReliefFigure, ReliefMap } from './forms'\n",
    'RELIEF_MAPS',
    'Record<ReliefFigure, Record<string, ReliefMap>>',
    reliefs(g),
  )
}
