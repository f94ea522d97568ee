// Over every model in all its variants: nothing hangs in the air, no two materials fight for one plane, and nobody looks
// through a missing inside.
import type { Group } from 'three'
import { expect, test } from 'vitest'
import type { FinalModels, ModelInfo } from '../world/types'
import { dosVisibles } from './dev/envers'
import { facesDe, morceauxEnLair, plansConfondus } from './dev/solidite'
import { MODEL_TABLES } from './registres'

const VARIANTS = 8
/** What the wind moves hangs by its material. */
const EN_L_AIR = /vent$/
const CONTRE_UN_MUR =
  /^furniture\/(?!.*(table\b|chaise|piano|plante|globe|tapis|lustre|candélabre|caisses|tonneau|statue|ours))/

function fautes(cle: string, faire: FinalModels[string]): string[] {
  const trouvees = new Set<string>()
  let premier = ''
  for (let variant = 0; variant < VARIANTS; variant++) {
    const fait = faire({ variant }) as Group & { group?: Group; info?: ModelInfo }
    const modele = fait.group ?? fait
    const faces = facesDe(modele)
    const empreinte = `${faces.length} ${faces.slice(0, 300).map(({ a }) => a.toArray())}`
    // once round the variants
    if (empreinte === premier) break
    premier ||= empreinte
    for (const { materiaux, centre } of morceauxEnLair(faces, fait.info ?? modele.userData.info))
      if (!materiaux.every(nom => EN_L_AIR.test(nom)))
        trouvees.add(`${variant}: ${materiaux} hangs at ${centre}`)
    for (const { quoi, ou } of plansConfondus(faces, CONTRE_UN_MUR.test(cle)))
      trouvees.add(`${variant}: ${quoi} flicker at ${ou}`)
    for (const { quoi, ou, oeil } of dosVisibles(faces, CONTRE_UN_MUR.test(cle)))
      trouvees.add(`${variant}: ${quoi} has no inside at ${ou}, seen from ${oeil}`)
  }
  return [...trouvees]
}

const modeles = MODEL_TABLES.flatMap(table => Object.entries(table))

test.each(modeles)('%s', (cle, faire) => {
  expect(fautes(cle, faire)).toEqual([])
})
