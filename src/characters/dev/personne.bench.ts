// How long a person takes to build at the game's own level, and where the time goes.
import { type Banc, duree, type Mesure, mediane } from '../../shared/banc'
import { assembleCharacter, computeCharacter, prepareSpec } from '../index'
import { randomSpec } from '../random-spec'
import { Atelier } from '../workshop/atelier'
import { essaiCorps } from './essai-corps'

const TAILLE = 512
const GENS = Array.from({ length: 6 }, (_, i) => prepareSpec(randomSpec(`banc ${i}`)))

/** Milliseconds for one person, over a handful of different ones. */
async function chacun(faire: (i: number) => unknown): Promise<number> {
  const tous = await duree(() => GENS.forEach((_, i) => void faire(i)), { fois: 5, chauffe: 2 })
  return tous / GENS.length
}

function corps(i: number): void {
  essaiCorps(GENS[i], TAILLE).gb.dispose()
}

/** As many as the workshop keeps ready. */
const FOULE = Array.from({ length: 48 }, (_, i) => prepareSpec(randomSpec(`foule ${i}`)))
/** Crowds for each worker before the clock runs. */
const CHAUFFE = 3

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

/** What the machine gives four threads at best: they only count, or only fill as much new memory as builds do. */
const TEMOINS = {
  calcul: 'let x = 1; for (let i = 0; i < 1e8; i++) x = (Math.imul(x, 1664525) + 1013904223) | 0',
  memoire: 'let x = 0; for (; x < 100; x++) new Uint8Array(1 << 20).fill(1)',
}

/** How many times faster four threads get through a program than one: 4 where nothing holds them up. */
async function gainDe(programme: string): Promise<number> {
  const source = `onmessage = () => { ${programme}; postMessage(x) }`
  const adresse = URL.createObjectURL(new Blob([source], { type: 'text/javascript' }))
  const fils = Array.from({ length: 4 }, () => new Worker(adresse))
  const chacunUneFois = (combien: number) => () =>
    Promise.all(
      fils.slice(0, combien).map(fil => {
        fil.postMessage(0)
        return new Promise(fini => (fil.onmessage = fini))
      }),
    )
  const reglage = { fois: 5, chauffe: 1 }
  const gain = (4 * (await duree(chacunUneFois(1), reglage))) / (await duree(chacunUneFois(4), reglage))
  for (const fil of fils) fil.terminate()
  URL.revokeObjectURL(adresse)
  return gain
}

async function mesurerAtelier(surPage: number): Promise<Mesure[]> {
  await import('../../ouvriers/embauche')
  const ateliers: Atelier[] = []
  const froids: number[] = []
  for (const ouvriers of [1, 4]) {
    const atelier = new Atelier({ ouvriers, reserve: FOULE.length })
    ateliers.push(atelier)
    // Each worker compiles the builder for itself, over a hundred builds and more: all get as many.
    froids.push(await commander(atelier))
    for (let i = 1; i < CHAUFFE * ouvriers; i++) await commander(atelier)
  }
  const avant = { ...ateliers[0].mesures }
  // In turn, so that what else the machine does falls on both.
  const temps: [number[], number[]] = [[], []]
  for (let tour = 0; tour < 5; tour++) {
    for (const [i, atelier] of ateliers.entries()) temps[i].push(await commander(atelier))
  }
  const { faites, page } = ateliers[0].mesures
  const partPage = (page - avant.page) / (faites - avant.faites)
  for (const atelier of ateliers) atelier.eteindre()
  const [un, quatre] = temps.map(mediane)
  const gain = await gainDe(TEMOINS.calcul)
  const gainMemoire = await gainDe(TEMOINS.memoire)
  return [
    { nom: 'a build in a worker', valeur: un, unite: 'ms' },
    { nom: "of that, the page's part", valeur: partPage, unite: 'ms' },
    { nom: "page's part / build on the page", valeur: partPage / surPage, max: 0.5 },
    { nom: 'four threads of arithmetic / one', valeur: gain },
    { nom: 'four threads that fill new memory / one', valeur: gainMemoire },
    { nom: 'four workers / one, their start and first crowd', valeur: froids[0] / froids[1] },
    // A build fills new memory, so workers gain no more than the machine's memory does.
    { nom: 'four workers / one', valeur: un / quatre, min: 0.8 * gainMemoire },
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
