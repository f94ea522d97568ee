// Makes the bark masks of the baptised: node outils/lancer.mjs outils/masques/generer.ts
// The same carving gives the same bytes.
import { writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { MODELES, type Modele } from './modeles'
import { MENTON } from './pieces'

/** Centimetres in one unit of the stored masks. */
const UNITE = 54
/** Height of the eyes in units. */
const YEUX = 0.48
/** Half the width of the head that the masks are drawn on, with the air that a mask has. */
const JOUE = 7.1

const arrondi = (v: number) => Math.round(v * 1e4) / 1e4
const hauteur = (y: number) => arrondi(y / UNITE + YEUX)

function ligne({ nom, haut, maille, image }: Modele): string {
  const { p, uv, tri } = maille
  const lieu = (x: number, y: number) => `[${arrondi(x / UNITE)}, ${hauteur(y)}]`
  return `  {
    name: '${nom}',
    v: [${p.flatMap(([x, y, z]) => [arrondi(x / UNITE), hauteur(y), arrondi(z / UNITE)]).join(', ')}],
    uv: [${uv.flat().map(arrondi).join(', ')}],
    tri: [${tri.flat().join(', ')}],
    feat: {
      eyeL: ${lieu(3.1, 0)},
      eyeR: ${lieu(-3.1, 0)},
      top: ${lieu(0, haut)},
      chin: ${lieu(0, MENTON)},
      cheekL: ${lieu(JOUE, -3.5)},
      cheekR: ${lieu(-JOUE, -3.5)},
    },
    tex: '${Buffer.from(image.tex).toString('base64')}',
    pal: [${image.pal.join(', ')}],
  },
`
}

const modeles = MODELES()
for (const { nom, maille } of modeles)
  console.log(`${nom}: ${maille.p.length} corners, ${maille.tri.length} triangles`)
writeFileSync(
  fileURLToPath(new URL('../../src/characters/data/mask-sculpts.ts', import.meta.url)),
  `// The bark masks of the baptised, with their pictures.
// Made by outils/masques/generer.ts: carve there, not here.
import type { MaskSculpt } from './forms'

export const MASK_SCULPTS: readonly MaskSculpt[] = [
${modeles.map(ligne).join('')}]
`,
)
