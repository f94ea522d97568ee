// The editor as its user meets it: a real mouse in a real browser, against the development server.
import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { validateBytes } from 'gltf-validator'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { newItem, newMap } from '../../world/map-model'
import type { MapDocument } from '../../world/types'
import { type AtelierEssai, type Editeur, FENETRE, ouvrirAtelier } from './dev/atelier-essai'

/**
 * One workshop serves the whole run of tests, while `e` is replaced by the editor that the current
 * test opens. A test has to assign `e` itself, since the hook below works on whatever it holds.
 */
let atelier: AtelierEssai
let e: Editeur

beforeAll(async () => {
  atelier = await ouvrirAtelier()
})
// The page is closed before its errors are checked, so a failed check doesn't leave it open. An
// error collected during a test fails that test even when its own expectations passed.
afterEach(async () => {
  await e.page.close()
  expect(e.erreurs).toEqual([])
})
afterAll(() => atelier.fermer())

const poser = (carte: MapDocument) =>
  writeFile(join(atelier.jeu, `worlds/${carte.id}.json`), JSON.stringify(carte))

/**
 * The tree stands at 10, 10 on a plan of 40 by 40, which is why later drags and clicks begin at
 * that point. Name and id are equal, so a test can tell from the name whose version a file holds.
 */
function bosquet(id: string): MapDocument {
  return {
    ...newMap('exterieur', { id, name: id, size: [40, 40] }),
    items: [newItem('tree', { x: 10, y: 10 })],
  }
}

async function ouvrirBosquet(id: string): Promise<void> {
  await poser(bosquet(id))
  e = await atelier.editeur(id)
}

test('a hamlet from nothing: hill, road, forest, house, interior, event, trash', async () => {
  e = await atelier.editeur()
  await e.touche('+ Extérieur')
  await e.page.fill('.question input >> nth=0', 'Église du Nord')
  await e.page.fill('.question input >> nth=1', '64')
  await e.page.keyboard.press('Enter')
  await e.attendre('__carte.map.size[0] === 64')
  const { id } = (await e.etat()).map
  expect(id).toMatch(/^eglise-du-nord-[0-9a-z]{6}$/)

  await e.outil('height')
  await e.viser([48, 16])
  await e.page.mouse.down()
  // The mouse stays still with its button down, so the brush has to go on raising the ground by
  // itself. Waiting for a height above 1 avoids depending on the speed of the machine.
  await e.attendre('Math.max(...__carte.map.terrain.height) > 1')
  await e.page.mouse.up()
  await e.outil('path')
  await e.cliquer([2, 40], [30, 44], [62, 40])
  // The second press of a double click, at the last point, ends the road. It must not add a fourth
  // point: the map is later expected to hold three.
  await e.page.mouse.down({ clickCount: 2 })
  await e.page.mouse.up()
  await e.outil('forest')
  await e.cliquer([4, 4], [24, 4], [14, 20])
  await e.page.keyboard.press('Enter')
  await e.outil('building')
  await e.glisser([26, 26], [36, 34])
  await e.page.fill('[name=floors]', '2')
  // Five steps can be undone: the hill, the road, the forest, the building and its number of
  // floors. A long press of the brush therefore counts as one.
  expect((await e.etat()).undo).toHaveLength(5)

  await e.touche("Créer l'intérieur")
  await e.attendre("__carte.map.kind === 'interieur' && !__carte.dirty")
  await e.outil('door')
  // The building is 10 by 8, so with margins of 2 its interior measures 14 by 12 and its right
  // wall runs along x = 12. A click at 11.5 lands on that wall: the door is expected at x = 12,
  // turned by 90.
  await e.cliquer([11.5, 6])
  await e.outil('stairs')
  await e.cliquer([4, 5])
  await e.page.selectOption('[name=toFloor]', 'f1')
  await e.enregistrer()
  await e.page.reload()
  await e.pret()
  const dedans = (await e.etat()).map
  expect(await atelier.fichier(`worlds/${dedans.id}.json`)).toEqual(dedans)
  expect(dedans).toMatchObject({ parent: id, size: [14, 12] })
  expect(dedans.items).toMatchObject([
    { type: 'wall', floor: 'f0' },
    { type: 'wall', floor: 'f1' },
    { type: 'door', x: 12, y: 6, rot: 90 },
    { type: 'stairs', x: 4, y: 5, w: 1, d: 3, toFloor: 'f1' },
  ])

  await e.touche('← Extérieur')
  await e.attendre(`__carte.map.id === '${id}'`)
  expect((await e.etat()).map.items).toMatchObject([
    {
      pts: [
        [2, 40],
        [30, 44],
        [62, 40],
      ],
    },
    { type: 'forest' },
    { x: 31, y: 30, w: 10, d: 8, interior: dedans.id },
  ])
  await e.page.selectOption('#moments', '+')
  await e.page.fill('.question input', 'Nuit')
  await e.touche('Créer')
  await e.attendre('__carte.base')
  const [, foret, maison] = (await e.etat()).map.items
  await e.glisser([31, 30], [33, 30])
  await e.cliquer([14, 10])
  await e.page.keyboard.press('Delete')
  await e.enregistrer()
  const evenement = await atelier.fichier(`worlds/${id}--nuit.json`)
  // The event is stored as differences: the forest by its id under retraits, and for the house the
  // x that went from 31 to 33.
  expect(evenement).toMatchObject({
    base: id,
    ajouts: [],
    retraits: [foret.id],
    modifs: { [maison.id]: { x: 33 } },
  })
  expect(evenement.terrain).toBeUndefined()

  await e.touche('Cartes…')
  await e.page.locator('.fiche:not(.enfant)', { hasText: id }).getByText('Supprimer').click()
  await e.page.click('.question .principal')
  await e.message('mise à la corbeille (+ 2 intérieurs)')
  // The separator after the id keeps this from matching the event, whose id begins with the same
  // characters.
  await e.page
    .locator('#gestion-corbeille .fiche', { hasText: `${id} ·` })
    .getByText('Restaurer')
    .click()
  await e.message('restaurée')
  expect((await atelier.fichier(`worlds/${id}.json`)).items).toHaveLength(3)
})

test("each of the game's maps, saved untouched, is the same document", async () => {
  e = await atelier.editeur()
  const duJeu = (await readdir(new URL('../../../app/jeu/worlds', import.meta.url))).filter(nom =>
    /^(ext|int)-[\w-]+\.json$/.test(nom),
  )
  for (const nom of duJeu) {
    const avant = await atelier.fichier(`worlds/${nom}`)
    await e.page.selectOption('#cartes', avant.id)
    await e.attendre(`__carte.map.id === '${avant.id}'`)
    await e.enregistrer()
    expect(await atelier.fichier(`worlds/${nom}`), nom).toEqual(avant)
  }
})

test('dirty means that the project lacks what is on the canvas', async () => {
  await ouvrirBosquet('sale')
  await e.glisser([10, 10], [20, 10])
  await e.enregistrer()
  // The project holds x = 20 after the save. Undo puts the tree back to 10, so the canvas differs
  // and the map is dirty again; redo brings 20 back and dirty goes off without another save.
  await e.page.keyboard.press('Control+z')
  expect((await e.etat()).dirty).toBe(true)
  // Clicking selects the tree without entering the history; otherwise the redo that follows would
  // have nothing left to restore.
  await e.cliquer([10, 10])
  await e.page.keyboard.press('Control+y')
  await e.cliquer([20, 10])
  expect(await e.etat()).toMatchObject({ dirty: false, map: { items: [{ x: 20 }] } })

  // The drag happens while the save request is held back, so the request carries x = 20 and the
  // canvas shows 30 when the reply comes. A save that simply cleared dirty on success would fail
  // here.
  await e.page.route('**/api/cartes/sale?*', async route => {
    if (route.request().method() === 'PUT') await e.glisser([20, 10], [30, 10])
    await route.continue()
  })
  await e.enregistrer()
  expect(await e.etat()).toMatchObject({ dirty: true, map: { items: [{ x: 30 }] } })
})

test('unsaved work comes back after a reload, and when its map is opened again', async () => {
  await ouvrirBosquet('copie')
  await e.glisser([10, 10], [20, 10])
  await e.page.reload()
  await e.pret()
  await e.page.selectOption('#cartes', 'int-essai')
  await e.touche('Continuer')
  await e.attendre("__carte.map.id === 'int-essai'")
  await e.page.selectOption('#cartes', 'copie')
  await e.touche('Reprendre')
  await e.attendre('__carte.dirty && __carte.map.items[0].x === 20')
  await e.enregistrer()
  expect(await e.page.evaluate("localStorage.getItem('vantorel.carte.courante.copie')")).toBeNull()
})

test("taking another map's id asks first, and keeps that map in the trash", async () => {
  await poser(bosquet('victime'))
  await ouvrirBosquet('intruse')
  await e.page.fill('[name=id]', 'victime')
  await e.touche('Enregistrer')
  await e.touche('Annuler')
  expect((await atelier.fichier('worlds/victime.json')).name).toBe('victime')
  await e.touche('Enregistrer')
  await e.touche('Remplacer')
  await e.message('Enregistré dans worlds/victime.json')
  expect((await readdir(join(atelier.jeu, 'worlds/corbeille'))).join()).toContain('victime.')
})

test('a change from outside right after a save is read; over unsaved work it only warns', async () => {
  await ouvrirBosquet('veille')
  await e.enregistrer()
  await poser({ ...bosquet('veille'), name: 'Ailleurs' })
  await e.message('Carte relue du projet')
  await e.glisser([10, 10], [20, 10])
  await poser({ ...bosquet('veille'), name: 'Encore' })
  await e.message('Attention : cette carte a été modifiée ailleurs')
  // The name from the first outside write and the moved tree are both there, and Encore isn't: the
  // second write raised a warning without being loaded.
  expect((await e.etat()).map).toMatchObject({ name: 'Ailleurs', items: [{ x: 20 }] })
})

test('of two authors who save the same map, the second is asked first, and the first one’s version is kept', async () => {
  await ouvrirBosquet('duo')
  await e.glisser([10, 10], [20, 10])
  await poser({ ...bosquet('duo'), name: 'Collègue' })
  await e.touche('Enregistrer')
  await e.touche('Annuler')
  expect((await atelier.fichier('worlds/duo.json')).name).toBe('Collègue')
  expect((await e.etat()).dirty).toBe(true)
  await e.touche('Enregistrer')
  await e.touche('Remplacer')
  await e.message('Enregistré dans worlds/duo.json')
  expect((await atelier.fichier('worlds/duo.json')).items[0].x).toBe(20)
  const corbeille = join(atelier.jeu, 'worlds/corbeille')
  const [gardee] = (await readdir(corbeille)).filter(nom => /^duo\..*Z\.json$/.test(nom))
  expect(JSON.parse(await readFile(join(corbeille, gardee), 'utf8')).name).toBe('Collègue')
})

test("neither a colleague's save, nor deleting the map, takes what is unsaved", async () => {
  await ouvrirBosquet('reprise')
  await e.outil('forest')
  // Three corners are placed but the outline isn't closed, so the map has no new item yet when the
  // colleague's version is loaded. Enter must then finish the forest on that new version, giving
  // two items.
  await e.cliquer([4, 4], [24, 4], [14, 20])
  await poser({ ...bosquet('reprise'), name: 'Collègue' })
  await e.attendre("__carte.map.name === 'Collègue'")
  await e.page.keyboard.press('Enter')
  expect((await e.etat()).map.items).toHaveLength(2)

  await e.touche('Cartes…')
  const fiche = (liste: string) => e.page.locator(`#gestion-${liste} .fiche`, { hasText: 'reprise ·' })
  await fiche('cartes').getByText('Supprimer').click()
  await e.page.click('.question .principal')
  await fiche('corbeille').getByText('Restaurer').click()
  await fiche('cartes').getByText('Ouvrir').click()
  await e.touche('Reprendre')
  // The colleague's file has one tree. Two items and a dirty map show that the unsaved forest came
  // from the local copy.
  await e.attendre("__carte.dirty && __carte.map.id === 'reprise' && __carte.map.items.length === 2")
})

test('two windows of one browser keep their unsaved versions of a map apart', async () => {
  await poser(bosquet('double'))
  // Pages of one browser context share their localStorage, unlike pages of separate contexts, so
  // both windows could write to the same unsaved copy.
  const navigateur = await atelier.navigateur.newContext({ viewport: FENETRE })
  e = await atelier.editeur('double', await navigateur.newPage())
  const autre = await atelier.editeur('double', await navigateur.newPage())
  await e.glisser([10, 10], [20, 10])
  await autre.glisser([10, 10], [10, 20])
  await e.page.selectOption('#cartes', 'int-essai')
  await e.touche('Continuer')
  await e.attendre("__carte.map.id === 'int-essai'")
  // The other window saves the same map with its tree at y = 20. The first one's copy, at x = 20,
  // has to outlive that.
  await autre.enregistrer()
  await e.page.selectOption('#cartes', 'double')
  await e.touche('Reprendre')
  await e.attendre('__carte.dirty && __carte.map.items[0].x === 20')
  expect((await autre.etat()).map.items).toMatchObject([{ x: 10, y: 20 }])
})

test('a failing server costs neither the link to an interior nor the work', async () => {
  await poser({ ...bosquet('panne'), items: [newItem('building', { x: 20, y: 20, interior: 'int-essai' })] })
  e = await atelier.editeur('panne')
  // The route is set after the editor has opened the map, so loading works and later requests for
  // maps fail.
  await e.page.route('**/api/cartes/*', route => route.fulfill({ status: 500, body: 'disque plein' }))
  await e.cliquer([20, 20])
  await e.touche("Ouvrir l'intérieur →")
  await e.message('Ouverture impossible : disque plein')
  await e.glisser([20, 20], [24, 20])
  // The wait has to start before the click, or a quick download could be missed. With the server
  // failing, the button hands over the map as a file, opens no second page and leaves it dirty.
  const [telechargement] = await Promise.all([e.page.waitForEvent('download'), e.touche('Vue 3D')])
  expect(JSON.parse(await readFile(await telechargement.path(), 'utf8')).items).toMatchObject([
    { x: 24, interior: 'int-essai' },
  ])
  expect(e.page.context().pages()).toHaveLength(1)
  expect((await e.etat()).dirty).toBe(true)
})

test("an event of an interior can't edit the plan or the floors", async () => {
  e = await atelier.editeur('int-essai')
  await e.touche('+ Nouvel événement (copie de la carte)')
  await e.touche('Créer')
  await e.attendre('__carte.base')
  for (const libelle of ['Largeur du plan (m)', '+ Étage'])
    expect(await e.page.getByText(libelle).isDisabled()).toBe(true)
})

test("the assistant's reply shows as it was typed", async () => {
  await ouvrirBosquet('demande')
  await e.cliquer([10, 10])
  await e.touche('✉ Demander à Claude')
  await e.touche('Envoyer')
  await e.message('Demande envoyée')
  const [demande] = (await atelier.fichier('worlds/demandes.json')).slice(-1)
  expect(demande).toMatchObject({
    action: 'raffiner',
    map: 'demande',
    element: { type: 'tree', kind: 'épinette' },
  })
  // Plays the assistant, which answers in this same file. The open dialog rereads the requests
  // every four seconds, so the reply shows up without a click.
  await writeFile(
    join(atelier.jeu, 'worlds/demandes.json'),
    JSON.stringify([{ ...demande, status: 'fait', reply: '<b>fait</b>' }]),
  )
  // Finding the tags as visible text proves that the reply isn't read as HTML.
  await e.page.getByText('↳ <b>fait</b>').waitFor()
})

test('approval stores valid scenes and models, anew each time, and never on a mere visit', async () => {
  const meuble = (kind: string, x: number, variant = 0) => newItem('furniture', { kind, x, y: 4, variant })
  const piece = newItem('room', {
    pts: [
      [1, 1],
      [9, 1],
      [9, 7],
      [1, 7],
    ],
  })
  const items = [piece, meuble('lustre', 5), meuble('tapis', 3), meuble('tapis', 7, 1), meuble('table', 5)]
  await poser({ ...newMap('interieur', { id: 'salon', size: [10, 8] }), items })
  e = await atelier.editeur('salon')
  for (const version of [1, 2]) {
    await e.touche('✔ Approuver')
    await e.touche('Approuver')
    // a second click while it works makes no second version
    await e.attendre("document.getElementById('approuver').disabled")
    await e.message(`Approuvée : v${version}`)
  }
  // Opening the library page by its address, with a version that was not approved, must not store
  // anything; the index is checked right after and still has two entries.
  await e.page.goto(`${atelier.adresse}bibliotheque.html?carte=salon&version=3`)
  await e.pret()

  const index = await atelier.fichier('monde/bibliotheque/index.json')
  const models = expect.arrayContaining(['furniture/lustre', 'furniture/tapis'])
  expect(index).toMatchObject([
    { scenes: ['cartes/salon/v1.glb'], models, errors: [] },
    { scenes: ['cartes/salon/v2.glb'], models, errors: [] },
  ])
  const bibliotheque = join(atelier.jeu, 'monde/bibliotheque')
  for (const nom of (await readdir(bibliotheque, { recursive: true })).filter(nom => nom.endsWith('.glb'))) {
    // Severity 0 is an error in the validator's report; warnings and hints are let through.
    const { issues } = await validateBytes(new Uint8Array(await readFile(join(bibliotheque, nom))))
    expect(
      issues.messages.filter(({ severity }) => severity === 0),
      nom,
    ).toEqual([])
  }
})
