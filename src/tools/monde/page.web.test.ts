// The whole page, with its own markup, keys and buttons. The project's maps are read; notes stay in memory.
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import html from '../../monde.html?raw'
import { appliquer } from '../../shared/evenements'
import { setRenderMode } from '../../world/models/catalog'
import '../atelier.css'
import { el, parId } from '../elements'
import { demarrer, type Poignee } from './demarrage'
import { NoteBoard } from './notes/tableau'
import { Plateau } from './plateau'
import './page.css'

/**
 * Nothing is loaded through this glob: its keys serve as the list of file names.
 */
const FICHIERS = import.meta.glob<string>('../../../app/jeu/worlds/*.json')
/**
 * A name with another dot in it, such as "int-essai.notes.json", doesn't match and is dropped, so
 * notes are not taken for maps.
 */
const CARTES = Object.keys(FICHIERS).flatMap(nom => /\/([\w-]+)\.json$/.exec(nom)?.[1] ?? [])

/**
 * Taken before serveur replaces the global fetch; otherwise serveur would end up calling itself.
 */
const vrai = fetch.bind(window)
const lireCarte = async (id: string) => (await vrai(`/worlds/${id}.json`)).json()
/**
 * Map id to the JSON text of its notes, as a file would hold it.
 */
let notes = new Map<string, string>()
/**
 * While true, each request to the API fails with a 500.
 */
let panne = false
let monde: Poignee

async function serveur(adresse: string, options?: RequestInit): Promise<Response> {
  // "./api/notes/int-essai?x" gives the route "notes" and the id "int-essai". Another address
  // gives no route and goes on to the real fetch, asked from the root of the server.
  const [, route, id] = /^\.\/api\/(\w+)\/?([^?]*)/.exec(adresse) ?? []
  if (!route) return vrai(adresse.replace(/^\.\//, '/'), options)
  if (panne) return new Response('disque plein', { status: 500 })
  // A PUT falls through to the next line, which answers with what was just stored.
  if (route === 'notes' && options?.method === 'PUT') notes.set(id, options.body as string)
  if (route === 'notes') return new Response(notes.get(id) ?? '[]')
  if (!CARTES.includes(id)) return new Response('introuvable', { status: 404 })
  const carte = await lireCarte(id)
  // A map with a base is answered already merged: the base is read too, and appliquer applies this
  // file to it.
  return Response.json(carte.base ? appliquer(await lireCarte(carte.base), carte) : carte)
}

/**
 * Dispatched on the window itself, so the key doesn't pass through the popup, whose own listener
 * would stop it.
 */
const appuyer = (key: string, code = '') => dispatchEvent(new KeyboardEvent('keydown', { key, code }))
/**
 * Takes the first button whose text begins this way, and throws when there is none.
 */
const toucher = (boite: HTMLElement, texte: string) =>
  [...boite.querySelectorAll('button')].find(touche => touche.textContent.startsWith(texte))!.click()
const message = () => parId('flash').textContent
/**
 * While the viewer is busy the polled value is false, so this waits for the load to end as well as
 * for the right map.
 */
const ouverte = (id: string) => expect.poll(() => !monde.S.busy && monde.S.map?.id).toBe(id)
/**
 * Reads what the server holds, not what the page shows.
 */
const textes = () => JSON.parse(notes.get('int-essai') ?? '[]').map(({ text }: { text: string }) => text)

/** Turns the camera towards a point and holds the forward key until he is there. */
function allerA(x: number, z: number): void {
  const { position } = monde.S.walker!.root
  monde.hold(['KeyW'])
  // Gives up after 600 steps without an error; a walker who is stuck shows in the expectations
  // that follow.
  for (let i = 0; i < 600 && Math.hypot(position.x - x, position.z - z) > 0.12; i++) {
    // Worked out anew at each step, as the walker moves. From (13.3, 10.3) to (13.3, 5.5) it is
    // atan2(0, 4.8) = 0: yaw 0 faces towards smaller z.
    monde.S.orbit.yaw = Math.atan2(position.x - x, position.z - z)
    monde.step()
  }
  monde.hold([])
  monde.step(18)
}

function commencerNote(texte: string): void {
  monde.view([11, 6, 9], 0, -1.5)
  monde.step()
  appuyer('n')
  parId('popup').querySelector('textarea')!.value = texte
}

beforeAll(async () => {
  await page.viewport(1366, 768)
  document.body.append(
    ...new DOMParser().parseFromString(html, 'text/html').querySelectorAll('body > :not(script)'),
  )
  // The stubs and the stored settings must be in place before demarrer runs.
  vi.stubGlobal('fetch', serveur)
  vi.stubGlobal('confirm', () => true)
  // The address is the test runner's.
  vi.spyOn(history, 'replaceState').mockImplementation(() => {})
  // "purée" is no known fog and must fall back to "léger", while the valid torch setting beside it
  // must survive.
  localStorage.setItem('vantorel.monde.vue', '{"fog":"purée","torch":true}')
  setRenderMode('esquisse')
  monde = demarrer(new URLSearchParams()).monde
  // Without the loop, time advances through monde.step alone, so a walk doesn't depend on the
  // speed of the machine.
  monde.renderer.setAnimationLoop(null)
  // Nothing is drawn, but the world matrices that a real render would refresh are still needed,
  // for instance by raycasts.
  vi.spyOn(Plateau.prototype, 'render').mockImplementation(() => monde.scene.updateMatrixWorld())
})

beforeEach(async () => {
  // Emptied before the map is opened, so that the board reads no notes from the test before.
  notes = new Map()
  panne = false
  await monde.setMode('fly')
  await monde.openMap('int-essai')
})

afterAll(() => localStorage.removeItem('vantorel.monde.vue'))

test('settings are read with care, and kept', () => {
  expect([monde.S.fog, monde.S.torch]).toEqual(['léger', true])
  appuyer('B')
  // The dense indoor range as it stands: neither walking nor the ambience scales fog indoors.
  expect(monde.scene.fog).toMatchObject({ near: 5, far: 24 })
  expect(JSON.parse(localStorage.getItem('vantorel.monde.vue')!)).toMatchObject({ fog: 'dense', torch: true })
})

test('on foot from the yard to upstairs, and out again', async () => {
  await monde.openMap('ext-essai')
  monde.view([32.8, 30, 47], 0, -1.55)
  monde.step()
  await monde.setMode('walk')
  allerA(32.8, 43)
  expect(parId('hint').textContent).toBe('E : Entrer par « Front Door » (Farmhouse)')
  appuyer('e')
  await ouverte('int-essai')
  const [, etage] = monde.world!.floors
  expect(etage.group.visible).toBe(false)

  allerA(13.3, 10.3)
  // Two legs, because allerA walks in a straight line: first in front of the stairs, then up them
  // along x = 13.3.
  allerA(13.3, 5.5)
  expect(parId('status').textContent).toMatch(
    /^Avec personnage .* alt\. 2\.8 m · Sous le toit · .* · attente$/,
  )
  expect(etage.group.visible).toBe(true)

  appuyer('PageDown', 'PageDown')
  monde.step(3)
  expect(etage.group.visible).toBe(false)
  // Hiding the floor by key lasts while he stands still; a walk of 0.4 m brings it back.
  allerA(13.3, 5.9)
  expect(etage.group.visible).toBe(true)

  // Cloned because the position is a live object, which would otherwise be compared with itself.
  const ici = monde.S.walker!.root.position.clone()
  await monde.go({ to: 'nulle-part', building: null, door: null })
  expect(message()).toBe("Impossible d'ouvrir la carte : carte « nulle-part » introuvable dans worlds/")
  expect(monde.S.walker!.root.position).toEqual(ici)

  allerA(13.3, 10.3)
  allerA(10.8, 10.2)
  appuyer('e')
  await ouverte('ext-essai')
  expect(monde.S.walker!.root.position.x).toBeCloseTo(32.8)
})

test('a click on a house asks before it enters', async () => {
  await monde.openMap('ext-essai')
  monde.view([31, 30, 38], 0, -1.55)
  monde.step()
  monde.click(0, 0)
  expect(parId('ask').textContent).toContain('Entrer dans « Farmhouse » ?')
  toucher(parId('ask'), 'Entrer')
  await ouverte('int-essai')
})

test('two viewers that add a note each leave two notes; deleting the first renumbers the second', async () => {
  // A second board on the same scene, with a popup and a list of its own. It loads before the
  // first note exists, so its own list is out of date when it saves.
  const autre = new NoteBoard(monde.scene, { ...monde.notes.ui, popup: el('div'), panel: el('div') })
  await autre.load('int-essai')
  commencerNote(' <b>une</b> ')
  const { draft } = monde.notes.open!
  // Two saves at once must leave one note: the first marks the open form as being sent before it
  // waits, and the second sees the mark and returns.
  await Promise.all([monde.notes.save(), monde.notes.save()])
  expect(message()).toBe('Note n° 1 enregistrée dans worlds/int-essai.notes.json')
  // The tags must come out as text; read as markup they would be missing here.
  expect(parId('notes').querySelector('li p')!.textContent).toBe('<b>une</b>')

  autre.openNew(draft!, 0, 0)
  autre.ui.popup.querySelector('textarea')!.value = 'deux'
  await autre.save()
  expect(textes()).toEqual(['<b>une</b>', 'deux'])

  toucher(parId('notes'), '✎')
  toucher(parId('popup'), 'Supprimer')
  toucher(parId('popup'), 'Confirmer ?')
  await expect.poll(message).toBe('Note supprimée')
  expect(textes()).toEqual(['deux'])
  // textContent joins the parts without spaces: the number 1, the text "deux", then the status.
  expect(parId('notes').querySelector('li')!.textContent).toMatch(/^1deuxà faire · .* · Rez-de-chaussée/)
})

test('a failure is said, and loses neither the typed note nor the open map', async () => {
  commencerNote('une')
  panne = true
  await monde.notes.save()
  expect(message()).toBe('Note non enregistrée : disque plein')
  expect(parId('popup').querySelector('textarea')!.value).toBe('une')
  appuyer('r')
  await ouverte('int-essai')
  expect(message()).toBe("Impossible d'ouvrir la carte : disque plein")
  // Closes the form, or the typed note would stay open and block commencerNote in a later test.
  toucher(parId('popup'), 'Annuler')
})

test('a world is built again only when its file has changed', async () => {
  const avant = monde.world!
  await monde.openMap('int-essai', null, true)
  expect(monde.world === avant).toBe(true)
  // Makes the kept text differ from the file, which stands for a file that has changed.
  avant.text += ' '
  await monde.openMap('int-essai', null, true)
  expect(monde.world === avant).toBe(false)
  expect(avant.group.parent).toBeNull()
})

test.each(CARTES)('%s opens', async id => {
  expect(await monde.openMap(id)).toBe(true)
  monde.step(6)
  expect(parId('status').textContent).toMatch(/^Vue libre · x -?\d/)
})

test('at 1366 × 768 nothing overlaps, and nothing leaves the window', () => {
  appuyer('l')
  const parties = '.titre > *, #toolbar .rangee > :not([hidden]), #floors, #notes, #flash, #help'
  const boites = [...document.querySelectorAll(parties)].map(e => ({ e, r: e.getBoundingClientRect() }))
  for (const [i, { e, r }] of boites.entries()) {
    expect(r.right <= innerWidth && r.bottom <= innerHeight, e.id).toBe(true)
    // Each pair is compared once, and boxes that merely touch don't count. An element that isn't
    // displayed has a rectangle of zeros and overlaps nothing inside the window.
    const dessous = boites
      .slice(i + 1)
      .filter(({ r: s }) => r.left < s.right && s.left < r.right && r.top < s.bottom && s.top < r.bottom)
    expect(dessous.map(autre => `${e.id} on ${autre.e.id}`)).toEqual([])
  }
})
