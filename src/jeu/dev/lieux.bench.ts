// The three heaviest places of the game, with the default look: the script's time in a frame, the garbage it leaves,
// what culling spares, and the worst frame of a minute's fight.
import { calme } from '../../engine/dev/image.bench'
import type { Banc, Mesure } from '../../shared/banc'
import {
  ARMES,
  epauler,
  eveillerLeCoeur,
  faireVenir,
  type Premieres,
  premieresFois,
  viser,
} from './combat-banc'
import { charge, PAS, patienter, Visite } from './visite-banc'

/**
 * `monstres` is how many should be alive for the fight, not how many to add: `faireVenir` brings
 * only those that are lacking. `traces` is the number of draws handed to `charge`.
 */
const LIEUX = [
  { nom: 'camp', adresse: 'chapitre=5&carte=ext-v3ts4y--camp-overrun&x=66&z=66', monstres: 8, traces: 1388 },
  {
    nom: 'baptism',
    adresse: 'chapitre=6&carte=ext-elk-hollow--the-baptism&x=104&z=160',
    monstres: 0,
    traces: 1332,
  },
  {
    nom: 'Heart',
    adresse: 'chapitre=6&carte=int-ashford-manor&x=34.5&z=15.5&etage=b1',
    monstres: 3,
    traces: 369,
  },
]
/** Seconds of the fight, and between two shots. */
const COMBAT = { duree: 60, cadence: 1.5 }

export function imageEtRenduNu(visite: Visite): Mesure[] {
  const { renderer, scene, camera } = visite.P.vp
  const jeu: number[] = []
  const nu: number[] = []
  // The two kinds of frame alternate, so that a machine that slows down or warms up weighs on both
  // alike and their ratio stays meaningful.
  for (let i = 0; i < 80; i++) {
    jeu.push(visite.chrono(visite.image))
    nu.push(visite.chrono(() => renderer.render(scene, camera)))
  }
  return [
    { nom: 'frame', valeur: calme(jeu), unite: 'ms' },
    { nom: 'bare render', valeur: calme(nu), unite: 'ms' },
    { nom: 'frame beside bare render', valeur: calme(jeu) / calme(nu), max: 2 },
  ]
}

/** The median: a frame in which the collector ran seems to free memory. */
export function dechets(visite: Visite): Mesure[] {
  // An odd number of samples, so that index 30 of the sorted list is the exact middle. Differences
  // made negative by a collection gather at the front and hardly move it.
  const octets = Array.from({ length: 61 }, () => {
    const avant = visite.tas()
    visite.image()
    return visite.tas() - avant
  })
  return [{ nom: 'garbage a frame', valeur: octets.sort((a, b) => a - b)[30] / 1000, unite: 'kB', max: 16 }]
}

/** Looking to the four sides from where the camera is. */
export function tri({ P }: Visite): Mesure[] {
  const { renderer, scene, camera } = P.vp
  const { etages, vues } = P.world.W
  if (!vues) return []
  // Adds up the four views, each counted for a quarter, which gives the average for one view. The
  // shadow maps are not refreshed meanwhile, so the renders are spent on the view alone.
  const compter = (actif: boolean) => {
    for (const trieur of [etages, vues]) if (trieur) trieur.actif = actif
    const somme = { calls: 0, triangles: 0 }
    renderer.shadowMap.autoUpdate = false
    for (let cote = 0; cote < 4; cote++) {
      // Four quarter turns make a full one: the camera ends as it began, and the second count
      // looks at the same four sides as the first.
      camera.rotateOnWorldAxis(camera.up, Math.PI / 2)
      renderer.render(scene, camera)
      somme.calls += renderer.info.render.calls / 4
      somme.triangles += renderer.info.render.triangles / 4
    }
    renderer.shadowMap.autoUpdate = true
    return somme
  }
  // The order matters: the count with culling comes last and leaves it switched on for the
  // measures that follow.
  const [tout, trie] = [compter(false), compter(true)]
  return [
    { nom: 'draws with culling', valeur: trie.calls },
    { nom: 'draws beside without culling', valeur: trie.calls / tout.calls, max: 0.5 },
    { nom: 'triangles with culling', valeur: trie.triangles },
    { nom: 'triangles beside without culling', valeur: trie.triangles / tout.triangles, max: 0.5 },
  ]
}

/** Each gun in turn, for a third of the time. */
export async function combat(
  visite: Visite,
  premieres: Partial<Premieres> = {},
  duree = COMBAT.duree,
): Promise<Mesure[]> {
  const temps: number[] = []
  const tires = visite.P.state.shots
  for (const arme of ARMES) {
    // Sixty seconds over three guns give 20 each; rounds start at 0, 1.5 and so on up to 19.5,
    // which makes 14 rounds for a gun.
    for (let t = 0; t < duree / ARMES.length; t += COMBAT.cadence) {
      await visite.passerLesTextes()
      epauler(visite, arme)
      // `reste` is lowered before the body reads it, so it ends on 0: the shot falls in the last
      // frame of the round, after all the others have gone into aiming.
      for (let reste = Math.round(COMBAT.cadence / PAS); reste--; ) {
        viser(visite)
        const image = () => {
          if (!reste) visite.P.fire()
          visite.image()
        }
        temps.push(visite.chrono(image))
        // Gives the page a turn every ten frames, outside the stopwatch, so the pause is in none
        // of the times.
        if (reste % 10 === 0) await patienter()
      }
    }
  }
  temps.sort((a, b) => a - b)
  const [median, pire] = [temps[temps.length >> 1], temps.at(-1)!]
  // The figures of the first times are divided by this fight's longest frame. Kinds without any
  // frame are dropped, because the maximum of an empty list would be -Infinity.
  return [
    { nom: 'shots in the fight', valeur: visite.P.state.shots - tires, min: 1 },
    { nom: 'its median frame', valeur: median, unite: 'ms' },
    { nom: 'its longest beside the median', valeur: pire / median, max: 4 },
    ...Object.entries(premieres)
      .filter(([, images]) => images.length)
      .map(([quoi, images]) => ({
        nom: `longest when somebody ${quoi}, beside the fight's`,
        valeur: Math.max(...images) / pire,
        max: 1,
      })),
  ]
}

async function mesurerLieu({ nom, adresse, monstres, traces }: (typeof LIEUX)[number]): Promise<Mesure[]> {
  const visite = await Visite.ouvrir(adresse)
  await visite.seCalmer()
  const mesures = [...charge(visite, traces), ...dechets(visite), ...tri(visite)]
  // Must precede the fight, which would otherwise have used up the first shot and the first bite.
  const premieres = await premieresFois(visite)
  if (nom === 'Heart') await eveillerLeCoeur(visite)
  await faireVenir(visite, monstres)
  await visite.seCalmer()
  mesures.push(...imageEtRenduNu(visite), ...(await combat(visite, premieres)))
  // Counted at the very end, so that programs that the first times or the fight brought in are
  // included.
  const tardifs = visite.programmes.length - visite.chauffes
  mesures.push({ nom: 'shaders compiled after the loading screen', valeur: tardifs, max: 0 })
  visite.fermer()
  return mesures.map(mesure => ({ ...mesure, nom: `${nom}: ${mesure.nom}` }))
}

export default {
  ou: 'page',
  async mesurer() {
    const mesures: Mesure[] = []
    // One place after the other, each closed before the next opens; side by side they would spoil
    // each other's timings.
    for (const lieu of LIEUX) mesures.push(...(await mesurerLieu(lieu)))
    return mesures
  },
} satisfies Banc
