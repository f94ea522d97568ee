// How long a person takes to build at the game's own level, and where the time goes.
import { type Banc, duree, type Mesure } from '../shared/banc'
import { Atelier } from './atelier'
import { atlasLayout } from './atlas'
import { buildBodySegments } from './body-segments'
import { DETAIL_LEVELS } from './detail'
import { garmentLayers } from './garments'
import { assembleCharacter, computeCharacter, prepareSpec } from './index'
import { MeshBuilder } from './mesh-builder'
import { randomSpec } from './random-spec'
import { computeRig } from './rig'
import { bodyTemplate } from './template'

const TAILLE = 512
const GENS = Array.from({ length: 6 }, (_, i) => prepareSpec(randomSpec(`banc ${i}`)))

/** Milliseconds for one person, over a handful of different ones. */
async function chacun(faire: (i: number) => unknown): Promise<number> {
  const tous = await duree(() => GENS.forEach((_, i) => void faire(i)), { fois: 5, chauffe: 2 })
  return tous / GENS.length
}

function corps(i: number): void {
  const spec = GENS[i]
  const prof = bodyTemplate(spec.body.sex)
  const garments = garmentLayers(spec)
  const rig = computeRig(spec, prof, garments.sole)
  const gb = new MeshBuilder(TAILLE)
  buildBodySegments({
    spec,
    prof,
    rig,
    garments,
    atlas: atlasLayout(TAILLE),
    detail: DETAIL_LEVELS.normal,
    gb,
  })
}

const FOULE = Array.from({ length: 16 }, (_, i) => prepareSpec(randomSpec(`foule ${i}`)))

/** Milliseconds for each of a crowd, from the first order to the last answer. */
async function commander(atelier: Atelier): Promise<number> {
  const debut = performance.now()
  await Promise.all(FOULE.map(spec => atelier.preparer(spec)))
  const temps = performance.now() - debut
  for (const spec of FOULE) {
    const { map, finishMap } = atelier.prendre(spec)!.F
    map.dispose()
    finishMap?.dispose()
  }
  return temps / FOULE.length
}

const CALCUL = `onmessage = () => {
  let x = 1
  for (let i = 0; i < 1e8; i++) x = (Math.imul(x, 1664525) + 1013904223) | 0
  postMessage(x)
}`

/** How many times faster four threads of bare arithmetic are than one: 4, unless others use the machine. */
async function libre(): Promise<() => Promise<number>> {
  const adresse = URL.createObjectURL(new Blob([CALCUL], { type: 'text/javascript' }))
  const fils = Array.from({ length: 4 }, () => new Worker(adresse))
  const calculer = async (combien: number) => {
    const debut = performance.now()
    const reponses = fils.slice(0, combien).map(fil => {
      fil.postMessage(0)
      return new Promise(fini => (fil.onmessage = fini))
    })
    await Promise.all(reponses)
    return performance.now() - debut
  }
  await calculer(4)
  return async () => (4 * (await calculer(1))) / (await calculer(4))
}

async function mesurerAtelier(surPage: number): Promise<Mesure[]> {
  await import('../ouvriers/embauche')
  const ateliers = [1, 4].map(ouvriers => new Atelier({ ouvriers, reserve: 48 }))
  // Every worker loads its program and fills its tables first.
  for (const atelier of ateliers) for (let i = 0; i < 3; i++) await commander(atelier)
  const avant = { ...ateliers[0].mesures }
  // In turn, so that what else the machine does falls on both.
  const temps: [number[], number[]] = [[], []]
  const gains: number[] = []
  const gagner = await libre()
  for (let tour = 0; tour < 5; tour++) {
    for (const [i, atelier] of ateliers.entries()) temps[i].push(await commander(atelier))
    gains.push(await gagner())
  }
  const { faites, page } = ateliers[0].mesures
  const partPage = (page - avant.page) / (faites - avant.faites)
  for (const atelier of ateliers) atelier.eteindre()
  const [un, quatre, gain] = [...temps, gains].map(liste => liste.sort((a, b) => a - b)[2])
  return [
    { nom: 'a build in a worker', valeur: un, unite: 'ms' },
    { nom: "of that, the page's part", valeur: partPage, unite: 'ms' },
    { nom: "page's part / build on the page", valeur: partPage / surPage, max: 0.5 },
    { nom: 'four threads of arithmetic / one', valeur: gain },
    // On a machine that others use, nothing can be three times faster.
    { nom: 'four workers / one', valeur: un / quatre, min: gain > 3.6 ? 3 : undefined },
  ]
}

export default {
  ou: ['node', 'page'],
  async mesurer(): Promise<Mesure[]> {
    const tout = await chacun(i => computeCharacter(GENS[i], { detail: 'normal', textureSize: TAILLE }))
    const nu = await chacun(corps)
    const faits = GENS.map(spec => computeCharacter(spec))
    const ticket = { text: '', release() {} }
    const assemble = await chacun(i => assembleCharacter(faits[i], {}, ticket))
    return [
      { nom: 'a build at normal and 512', valeur: tout, unite: 'ms' },
      { nom: 'of that, the bare body', valeur: nu, unite: 'ms' },
      { nom: 'putting it into a scene', valeur: assemble, unite: 'ms' },
      // The scene is the page's share when workers build: it has to stay small beside the build.
      { nom: 'scene / build', valeur: assemble / tout, max: 0.25 },
      ...(typeof Worker === 'undefined' ? [] : await mesurerAtelier(tout)),
    ]
  },
} satisfies Banc
