// What a frame of the game costs beside a bare drawing of the same scene, with eight people in sight whose bodies
// can all be hurt; what culling spares; and how much a frame leaves to the garbage collector.
import type { MapNpc } from '../../creatures/types'
import type { Banc, Mesure } from '../../shared/banc'
import type { PlayerApi, ShootModeClass } from '../types'

const CARTES = ['ext-essai', 'int-essai']
const PERSONNES = 8
const PAS = 1 / 60

type Page = Window & { __player: PlayerApi; gc?: () => void; eval(source: string): unknown }

/** The player page on a map, its loop stopped and the card idle: what is left is the time of the script. */
export async function ouvrir(carte: string): Promise<Page> {
  const cadre = document.createElement('iframe')
  cadre.style.cssText = 'width: 64px; height: 36px; border: 0'
  cadre.src = `./player.html?carte=${carte}`
  document.body.append(cadre)
  const page = cadre.contentWindow as Page
  while (!(cadre.contentDocument?.documentElement?.dataset.pret === '' && page.__player?.vp.onFrame)) {
    const erreur = cadre.contentDocument?.querySelector('#loading.erreur')
    if (erreur) throw new Error(erreur.textContent!)
    await new Promise(suite => setTimeout(suite, 100))
  }
  const { renderer } = page.__player.vp
  renderer.setAnimationLoop(null)
  const gl = renderer.getContext() as unknown as Record<string, () => void>
  for (const dessin of ['drawElements', 'drawArrays']) gl[dessin] = gl[`${dessin}Instanced`] = () => {}
  return page
}

/** In front of Dada, as people of the map. */
async function peupler(page: Page): Promise<void> {
  const { civ, vp, dada, state, shooter } = page.__player
  const lire = (module: string) => page.eval(`import('${new URL(module, page.location.href).href}')`)
  const { buildCharacter } = (await lire('./characters/index.ts')) as typeof import('../../characters')
  const { randomSpec } = (await lire(
    './characters/random-spec.ts',
  )) as typeof import('../../characters/random-spec')
  const { yaw } = state.rig!
  for (let i = 0; i < PERSONNES; i++) {
    const c = buildCharacter(randomSpec(i + 1), { detail: 'normal', textureSize: 256 })
    const cote = (i % 4) * 0.8 - 1.2
    const loin = 2 + Math.floor(i / 4)
    c.root.position.copy(dada!.root.position)
    c.root.position.x += Math.sin(yaw) * loin + Math.cos(yaw) * cote
    c.root.position.z += Math.cos(yaw) * loin - Math.sin(yaw) * cote
    c.root.rotation.y = yaw + Math.PI
    vp.stage.add(c.root)
    const tireur = new (shooter.constructor as ShootModeClass)(vp, () => c)
    tireur.sync()
    Object.assign(civ.adopt({ c, o: { id: `${i}` }, routine: {}, external: true } as MapNpc), {
      shooter: tireur,
    })
  }
}

/** Among the quickest: whatever else runs on the machine only ever adds. */
export const calme = (temps: number[]) => temps.sort((a, b) => a - b)[Math.floor(temps.length / 5)]

async function mesurerCarte(carte: string): Promise<Mesure[]> {
  const page = await ouvrir(carte)
  await peupler(page)
  const { vp, focus, world } = page.__player
  const { renderer, scene, camera } = vp
  const image = () => {
    vp.onFrame!(PAS, 0)
    focus.render()
  }
  const gl = renderer.getContext()
  const pixel = new Uint8Array(4)
  /** A full queue of commands would make the next frame wait. */
  const vider = () => gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel)
  const chrono = (appel: () => void) => {
    vider()
    const debut = performance.now()
    appel()
    return performance.now() - debut
  }
  for (let i = 0; i < 30; i++) image()

  const jeu: number[] = []
  const nu: number[] = []
  for (let i = 0; i < 80; i++) {
    jeu.push(chrono(image))
    nu.push(chrono(() => renderer.render(scene, camera)))
  }
  const [entier, seul] = [calme(jeu), calme(nu)]

  const compter = (actif: boolean) => {
    const { seaux, etages, vues, anims } = world!.W
    for (const tri of [seaux, etages, vues]) if (tri) tri.actif = actif
    for (const anim of anims) anim(0, 0)
    renderer.render(scene, camera)
    const { calls, triangles } = renderer.info.render
    return { calls, triangles }
  }
  const [tout, trie] = [compter(false), compter(true)]

  // Each answer keeps the number of its moment.
  const tas = () =>
    (performance as Performance & { memory?: { usedJSHeapSize: number } }).memory?.usedJSHeapSize ??
    Number.NaN
  page.gc?.()
  const avant = tas()
  for (let i = 0; i < 600; i++) image()
  const octets = (tas() - avant) / 600
  page.frameElement?.remove()

  return [
    { nom: `${carte}: frame`, valeur: entier, unite: 'ms' },
    { nom: `${carte}: bare render`, valeur: seul, unite: 'ms' },
    { nom: `${carte}: frame beside bare render`, valeur: entier / seul, max: 2 },
    { nom: `${carte}: draws without culling`, valeur: tout.calls },
    { nom: `${carte}: draws with culling`, valeur: trie.calls },
    { nom: `${carte}: triangles without culling`, valeur: tout.triangles },
    { nom: `${carte}: triangles with culling`, valeur: trie.triangles },
    { nom: `${carte}: heap growth in a frame`, valeur: octets, unite: 'B' },
  ]
}

export default {
  ou: 'page',
  async mesurer() {
    const mesures: Mesure[] = []
    for (const carte of CARTES) mesures.push(...(await mesurerCarte(carte)))
    return mesures
  },
} satisfies Banc
