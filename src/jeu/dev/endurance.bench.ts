// Half an hour of the game's time on one map, with monsters that come, are shot and go: what the page holds at the
// end, beside what it held after five minutes.
import type { Banc, Mesure } from '../../shared/banc'
import { ARMES, epauler, faireVenir, viser } from './combat-banc'
import { patienter, Visite } from './visite-banc'

const ADRESSE = 'chapitre=5&carte=ext-v3ts4y--camp-overrun&x=150&z=118'
/** The longest step that the engine takes. */
const PAS = 0.1
/** Two monsters a minute. A picture with each shot sends what is new to the graphics card. */
const VAGUE = { monstres: 2, tirs: 12, pasParTir: 50 }

export async function minute(visite: Visite, numero: number): Promise<void> {
  const { P } = visite
  const venus = await faireVenir(visite, P.horde.alive() + VAGUE.monstres)
  for (let tir = 0; tir < VAGUE.tirs; tir++) {
    await visite.passerLesTextes()
    epauler(visite, ARMES[numero % ARMES.length])
    for (let i = 0; i < VAGUE.pasParTir; i++) {
      viser(visite)
      visite.avancer(PAS)
    }
    P.fire()
    visite.image()
    await patienter()
  }
  for (const monstre of venus) P.horde.retire(monstre)
}

export async function bilan(visite: Visite): Promise<Record<string, number>> {
  await patienter(100)
  visite.page.gc?.()
  const { geometries, textures } = visite.P.vp.renderer.info.memory
  return { 'heap (MB)': visite.tas() / 1e6, geometries, textures }
}

export default {
  ou: 'page',
  async mesurer() {
    const visite = await Visite.ouvrir(ADRESSE)
    for (let n = 0; n < 5; n++) await minute(visite, n)
    const tot = await bilan(visite)
    for (let n = 5; n < 30; n++) await minute(visite, n)
    const tard = await bilan(visite)
    visite.fermer()
    return Object.keys(tot).flatMap((nom): Mesure[] => [
      { nom: `${nom} after 5 minutes`, valeur: tot[nom] },
      { nom: `${nom} after 30, beside after 5`, valeur: tard[nom] / tot[nom], max: 1.1 },
    ])
  },
} satisfies Banc
