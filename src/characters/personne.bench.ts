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

/** Milliseconds for each of a crowd, from the first order to the last answer; and the page's part in that. */
async function atelier(ouvriers: number): Promise<{ chacun: number; page: number }> {
  const atelier = new Atelier({ ouvriers, reserve: 100 })
  const commander = (nom: string, combien: number) =>
    Promise.all(Array.from({ length: combien }, (_, i) => atelier.preparer(randomSpec(`${nom} ${i}`))))
  // Every worker loads the program and fills its tables first.
  await commander('chauffe', 6 * ouvriers)
  const avant = atelier.mesures.page
  const debut = performance.now()
  await commander('foule', 32)
  const duree = performance.now() - debut
  const page = atelier.mesures.page - avant
  atelier.eteindre()
  return { chacun: duree / 32, page: page / 32 }
}

async function mesurerAtelier(surPage: number): Promise<Mesure[]> {
  await import('../ouvriers/embauche')
  const un = await atelier(1)
  const quatre = await atelier(4)
  const assez = navigator.hardwareConcurrency >= 6
  return [
    { nom: 'a build in a worker', valeur: un.chacun, unite: 'ms' },
    { nom: "of that, the page's part", valeur: un.page, unite: 'ms' },
    { nom: "page's part / build on the page", valeur: un.page / surPage, max: 0.35 },
    {
      nom: 'four workers / one, on a quiet machine',
      valeur: un.chacun / quatre.chacun,
      min: assez ? 3 : undefined,
    },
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
