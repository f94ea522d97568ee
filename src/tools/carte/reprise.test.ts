// Work that is left unsaved and taken up again, while others go on with the same maps: real mice, the real server,
// and at the end the files hold what each of them has made.
import { readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import type { MapEvent } from '../../shared/evenements'
import { newItem, newMap } from '../../world/map-model'
import type { MapDocument } from '../../world/types'
import { type AtelierEssai, type Editeur, FENETRE, ouvrirAtelier } from './dev/atelier-essai'

let atelier: AtelierEssai
let auteurs: Editeur[]

beforeAll(async () => {
  atelier = await ouvrirAtelier()
})
afterEach(async () => {
  for (const { page, erreurs } of auteurs) {
    await page.close()
    expect(erreurs).toEqual([])
  }
})
afterAll(() => atelier.fermer())

const carte = (id: string) => atelier.fichier(`worlds/${id}.json`)
const poser = (fichier: MapDocument | MapEvent) =>
  writeFile(join(atelier.jeu, `worlds/${fichier.id}.json`), JSON.stringify(fichier))

/** An event that changes nothing yet. */
const NUIT = { format: 'vantorel-carte', version: 1, kind: 'evenement', evenement: 'Nuit' } as const

function bosquet(id: string): MapDocument {
  return {
    ...newMap('exterieur', { id, name: id, size: [40, 40] }),
    items: [newItem('tree', { id: 'arbre', x: 10, y: 10 })],
  }
}

/** Each with a browser of his own, on the same map. */
async function ouvrir(id: string, combien = 1): Promise<Editeur[]> {
  auteurs = []
  for (let n = 0; n < combien; n++) auteurs.push(await atelier.editeur(id))
  return auteurs
}

/** One author with several windows, each on a map. */
async function fenetres(...ids: string[]): Promise<Editeur[]> {
  const navigateur = await atelier.navigateur.newContext({ viewport: FENETRE })
  auteurs = []
  for (const id of ids) auteurs.push(await atelier.editeur(id, await navigateur.newPage()))
  return auteurs
}

const abscisses = async (e: Editeur) => (await e.etat()).map.items.map(({ x }) => x)

/** The editor has read what a colleague did, and taken it in: that comes before an answer to a later question. */
async function laisserRelire(e: Editeur, id: string): Promise<void> {
  const relue = await e.page.waitForResponse(reponse => reponse.url().includes(`/api/cartes/${id}?`))
  await relue.finished()
  await e.page.evaluate(async adresse => (await fetch(adresse)).json(), relue.url())
}

/** Leaves unsaved work behind. */
async function partir(e: Editeur, vers = 'int-essai'): Promise<void> {
  await e.page.selectOption('#cartes', vers)
  await e.touche('Continuer')
  await e.attendre(`__carte.map.id === '${vers}'`)
}

async function reprendre(e: Editeur, id: string): Promise<void> {
  await e.page.selectOption('#cartes', id)
  await e.touche('Reprendre')
  await e.attendre(`__carte.dirty && __carte.map.id === '${id}'`)
}

async function remplacer(e: Editeur): Promise<void> {
  await e.page.evaluate("document.getElementById('flash').textContent = ''")
  await e.touche('Enregistrer')
  await e.touche('Remplacer')
  await e.message('Enregistré dans')
}

const batir = async (e: Editeur) => {
  await e.outil('building')
  await e.glisser([26, 26], [36, 34])
  await e.outil('select')
}

test("taking up one's work again asks before it replaces a colleague's, which comes back beside it", async () => {
  await poser(bosquet('hameau'))
  const [a, b] = await ouvrir('hameau', 2)
  await a.glisser([10, 10], [20, 10])
  await partir(a)
  await batir(b)
  await b.enregistrer()
  const deB = await carte('hameau')
  expect(deB.items).toHaveLength(2)

  await reprendre(a, 'hameau')
  await a.touche('Enregistrer')
  await a.touche('Annuler')
  expect(await carte('hameau')).toEqual(deB)
  await remplacer(a)
  expect((await carte('hameau')).items).toMatchObject([{ id: 'arbre', x: 20 }])

  await a.touche('Cartes…')
  await a.page.locator('#gestion-corbeille .fiche', { hasText: 'hameau ·' }).getByText('Restaurer').click()
  await a.touche('Restaurer comme copie')
  await a.message('« hameau (copie) » restaurée')
  const copie = (await readdir(join(atelier.jeu, 'worlds'))).find(nom => nom.startsWith('hameau-copie-'))!
  const id = copie.slice(0, -'.json'.length)
  expect(await carte(id)).toEqual({ ...deB, id, name: 'hameau (copie)' })
  expect((await carte('hameau')).items).toHaveLength(1)
})

test("whoever looks at the project's version, and edits that too, has both his own versions", async () => {
  await poser(bosquet('verger'))
  const [a] = await ouvrir('verger')
  await a.glisser([10, 10], [20, 10])
  await partir(a)
  await a.page.selectOption('#cartes', 'verger')
  await a.touche('Ouvrir celle du projet')
  await a.attendre("__carte.map.id === 'verger'")
  await a.glisser([10, 10], [10, 20])
  await partir(a)

  // The newest is offered first.
  await a.page.selectOption('#cartes', 'verger')
  await a.touche('Ouvrir celle du projet')
  await a.touche('Reprendre')
  await a.attendre('__carte.dirty && __carte.map.items[0].x === 20')
  await a.enregistrer()
  expect((await carte('verger')).items).toMatchObject([{ x: 20, y: 10 }])
  await a.page.selectOption('#cartes', 'int-essai')
  await a.attendre("__carte.map.id === 'int-essai'")
  await reprendre(a, 'verger')
  await remplacer(a)
  expect((await carte('verger')).items).toMatchObject([{ x: 10, y: 20 }])
})

test('a copy from before copies knew their base is taken up, and asks', async () => {
  await poser(bosquet('ancien'))
  const [a] = await ouvrir('int-essai')
  await a.page.evaluate(
    copie => {
      localStorage['vantorel.carte.courante.ancien'] = copie
    },
    JSON.stringify({ ...bosquet('ancien'), meteo: 'neige' }),
  )
  await reprendre(a, 'ancien')
  await remplacer(a)
  expect((await carte('ancien')).meteo).toBe('neige')
})

test('an event that is taken up again keeps to its own changes, whatever became of its base', async () => {
  const base = bosquet('place')
  await poser(base)
  await poser({ ...NUIT, id: 'place--nuit', base: 'place' })
  const [a, b] = await ouvrir('place--nuit', 2)
  await a.glisser([10, 10], [20, 10])
  await partir(a, 'place')
  await batir(a)
  await a.enregistrer()
  await reprendre(a, 'place--nuit')
  await a.page.reload()
  await a.pret()

  await b.page.selectOption('#cartes', 'place')
  await b.attendre("__carte.map.id === 'place' && __carte.map.items.length === 2")
  await b.outil('forest')
  await b.cliquer([4, 24], [20, 24], [12, 36])
  await b.page.keyboard.press('Enter')
  await b.enregistrer()

  await a.enregistrer()
  expect(await carte('place--nuit')).toMatchObject({
    ajouts: [],
    retraits: [],
    modifs: { arbre: { x: 20 } },
  })
  expect((await carte('place')).items).toMatchObject([{ x: 10 }, { type: 'building' }, { type: 'forest' }])
  expect(await a.etat()).toMatchObject({
    dirty: false,
    map: { items: [{ x: 20 }, { type: 'building' }, { type: 'forest' }] },
  })
})

test('a file that was damaged outside is named, and kept when the open map takes its place', async () => {
  await poser(bosquet('fusion'))
  const [a] = await ouvrir('fusion')
  const marques = '<<<<<<< HEAD\n{ "format": "vantorel-carte"'
  await writeFile(join(atelier.jeu, 'worlds/fusion.json'), marques)
  await a.message("worlds/fusion.json n'est pas du JSON lisible")
  await a.glisser([10, 10], [20, 10])
  await remplacer(a)
  expect((await carte('fusion')).items).toMatchObject([{ x: 20 }])
  const corbeille = await readdir(join(atelier.jeu, 'worlds/corbeille'))
  expect(corbeille.filter(nom => nom.startsWith('fusion.'))).toHaveLength(1)
})

test('with a full storage nobody is promised a copy', async () => {
  await poser(bosquet('plein'))
  const [a] = await ouvrir('plein')
  await a.page.evaluate(() => {
    for (let taille = 1 << 22; taille; taille >>= 1) {
      try {
        for (let n = 0; ; n++) localStorage.setItem(`bourre-${taille}-${n}`, 'x'.repeat(taille))
      } catch {}
    }
  })
  await a.glisser([10, 10], [20, 10])
  await a.page.selectOption('#cartes', 'int-essai')
  await a.page.getByText('Ils seront perdus').waitFor()
  await a.touche('Annuler')
  expect((await a.etat()).map.items).toMatchObject([{ x: 20 }])
})

test('where cookies are blocked, a map opens, and its author is told that only the project keeps it', async () => {
  await poser(bosquet('bloque'))
  const navigateur = await atelier.sansStockage()
  const a = await atelier.editeur('bloque', await navigateur.newPage())
  auteurs = [a]
  await a.glisser([10, 10], [20, 10])
  await a.message('Copie locale impossible')
  await a.enregistrer()
  expect((await carte('bloque')).items).toMatchObject([{ x: 20 }])
  await navigateur.close()
})

test('a map with too many items for the game can be opened, and made smaller', async () => {
  const items = Array.from({ length: 10_001 }, (_, i) => newItem('tree', { x: 10 + (i % 100) / 9, y: 10 }))
  await poser({ ...bosquet('foret'), items })
  const [a] = await ouvrir('foret')
  await a.page.getByText("le jeu n'en ouvre pas plus de 10000").waitFor()
  await a.cliquer([10, 10])
  await a.page.keyboard.press('Delete')
  await a.enregistrer()
  expect((await carte('foret')).items).toHaveLength(10_000)
})

test('a text that Escape has closed is there again', async () => {
  await poser(bosquet('texte'))
  const [a] = await ouvrir('texte')
  await a.touche('✔ Approuver')
  await a.page.fill('.question textarea', 'Plus sombre')
  await a.page.keyboard.press('Escape')
  await a.touche('✔ Approuver')
  expect(await a.page.locator('.question textarea').inputValue()).toBe('Plus sombre')
})

const MARQUES = '<<<<<<< HEAD\n{ "format": "vantorel-carte"'
const casser = (id: string) => writeFile(join(atelier.jeu, `worlds/${id}.json`), MARQUES)
const hutte = newItem('building', { id: 'hutte', x: 30, y: 30 })

test('whoever types on after a save keeps his field, and what he selected', async () => {
  const base = { ...bosquet('ferme'), items: [newItem('building', { id: 'maison', x: 20, y: 20 })] }
  await poser(base)
  await poser({ ...NUIT, id: 'ferme--nuit', base: 'ferme' })
  for (const id of ['ferme', 'ferme--nuit']) {
    const [a] = await ouvrir(id)
    await a.cliquer([20, 20])
    await a.page.click('[name=description]')
    // However long the machine takes over it, he types without a pause.
    await a.page.clock.install()
    await a.page.clock.pauseAt(Date.now() + 1000)
    await a.page.keyboard.type('Murs')
    // The base of an event comes in with the save itself.
    if (id !== 'ferme') await poser({ ...base, items: [...base.items, hutte] })
    await a.enregistrer()
    if (id === 'ferme') {
      await poser({ ...base, name: 'Collègue' })
      await laisserRelire(a, id)
    }
    await a.page.keyboard.type(' gris')
    await a.page.keyboard.press('Backspace')
    expect((await a.etat()).map.items).toMatchObject([{ id: 'maison', description: 'Murs gri' }])
    if (id !== 'ferme') continue
    await remplacer(a)
    // Once nobody types, the map is read again.
    await poser({ ...base, name: 'Encore' })
    await a.attendre("__carte.map.name === 'Encore'")
    await a.page.close()
  }
})

test('a version that is taken up late replaces nothing that was done with it since', async () => {
  await poser(bosquet('tardif'))
  const [a, b] = await fenetres('tardif', 'int-essai')
  await a.glisser([10, 10], [20, 10])
  await partir(a)
  await b.page.selectOption('#cartes', 'tardif')
  await b.page.getByText('La reprendre ?').waitFor()
  await reprendre(a, 'tardif')
  await a.glisser([20, 10], [30, 10])
  await partir(a)
  await b.touche('Reprendre')
  await b.attendre('__carte.dirty')
  await b.glisser([20, 10], [20, 20])
  await partir(b)

  await a.page.selectOption('#cartes', 'tardif')
  await a.touche('Ouvrir celle du projet')
  await a.touche('Reprendre')
  await a.attendre('__carte.dirty')
  expect(await abscisses(a)).toEqual([30])
})

test('an event outlives a base that nobody can read for a while', async () => {
  await poser(bosquet('gue'))
  await poser({ ...NUIT, id: 'gue--nuit', base: 'gue' })
  const [a] = await ouvrir('gue--nuit')
  await casser('gue')
  await a.page.reload()
  await a.pret()
  await a.glisser([10, 10], [20, 10])
  await a.enregistrer()
  await a.glisser([20, 10], [24, 10])
  await poser({ ...bosquet('gue'), items: [...bosquet('gue').items, hutte] })
  await a.enregistrer()
  expect(await carte('gue--nuit')).toMatchObject({ retraits: [], modifs: { arbre: { x: 24 } } })
  expect((await a.etat()).map.items).toMatchObject([{ x: 24 }, { id: 'hutte' }])
})

test("an event's copy from before copies knew their base says so before it is saved", async () => {
  await poser({ ...bosquet('quai'), items: [...bosquet('quai').items, hutte] })
  const [a] = await ouvrir('int-essai')
  const evenement = { base: 'quai', nom: 'Nuit', ordre: 1 }
  await a.page.evaluate(
    copie => {
      localStorage['vantorel.carte.courante.quai--nuit'] = copie
    },
    JSON.stringify({ ...bosquet('quai'), id: 'quai--nuit', evenement }),
  )
  // Its own file is there, and then gone.
  for (const fichier of [true, false]) {
    if (fichier) await poser({ ...NUIT, id: 'quai--nuit', base: 'quai' })
    else await rm(join(atelier.jeu, 'worlds/quai--nuit.json'))
    await a.page.reload()
    await a.pret()
    if (!(await a.etat()).dirty) await reprendre(a, 'quai--nuit')
    await a.touche('Enregistrer')
    await a.page.getByText('ne dit pas de quelle carte de base elle part').waitFor()
    await a.touche('Annuler')
  }
  expect((await a.etat()).dirty).toBe(true)
})

test('an event remembers what it does to an item that its base lacks for a while', async () => {
  const base = { ...bosquet('pont'), items: [...bosquet('pont').items, hutte] }
  const sans = { ...base, items: base.items.slice(0, 1) }
  await poser(sans)
  await poser({ ...NUIT, id: 'pont--nuit', base: 'pont', modifs: { hutte: { name: 'Poste' } } })
  const [a] = await ouvrir('pont--nuit')
  await a.glisser([10, 10], [20, 10])
  await a.enregistrer()
  await poser(base)
  await a.attendre('__carte.map.items.length === 2')
  expect((await a.etat()).map.items).toMatchObject([{ x: 20 }, { name: 'Poste' }])
})

test("a cursor left in a field keeps no colleague's version out, and stays where it is", async () => {
  await poser({ ...bosquet('pause'), items: [newItem('building', { id: 'maison', x: 20, y: 20 })] })
  const [a] = await ouvrir('pause')
  await a.page.clock.install()
  await a.cliquer([20, 20])
  await a.page.click('[name=description]')
  await a.page.keyboard.type('Murs gris')
  await a.page.keyboard.press('ArrowLeft')
  await a.enregistrer()
  await poser({ ...(await carte('pause')), name: 'Collègue' })
  await a.page.clock.fastForward('15')
  await a.attendre("__carte.map.name === 'Collègue'")
  await a.page.keyboard.type('é')
  await a.enregistrer()
  expect(await carte('pause')).toMatchObject({ name: 'Collègue', items: [{ description: 'Murs griés' }] })
})

test('an older file from outside waits until the cursor has left what it changes, or saves it again', async () => {
  const ancienne = { ...bosquet('depot'), items: [newItem('building', { id: 'maison', x: 20, y: 20 })] }
  for (const items of [ancienne.items, []]) {
    await poser(ancienne)
    const [a] = await ouvrir('depot')
    await a.page.clock.install()
    await a.cliquer([20, 20])
    await a.page.click('[name=description]')
    await a.page.keyboard.type('Murs gris')
    await a.enregistrer()
    await poser({ ...ancienne, items })
    await a.message('Attention : cette carte a été modifiée ailleurs')
    await a.page.evaluate("document.getElementById('flash').textContent = ''")
    await a.page.clock.fastForward('15')
    await laisserRelire(a, 'depot')
    expect((await a.etat()).map.items).toMatchObject([{ description: 'Murs gris' }])
    expect(await a.page.locator('#flash').textContent()).toBe('')
    if (items.length) {
      await a.page.keyboard.press('Control+s')
      await a.touche('Remplacer')
      await a.message('Enregistré dans')
      expect((await carte('depot')).items).toMatchObject([{ description: 'Murs gris' }])
    } else {
      await a.cliquer([35, 35])
      await a.message('Carte relue du projet')
      expect((await a.etat()).map.items).toEqual(items)
    }
    await a.page.close()
  }
})

test('after a question, the keys go on where the cursor was', async () => {
  await poser({ ...bosquet('parole'), items: [newItem('building', { id: 'maison', x: 20, y: 20 })] })
  const [a] = await ouvrir('parole')
  await a.cliquer([20, 20])
  for (const [champ, repondre] of [
    ['description', () => a.touche('Annuler')],
    ['w', () => a.touche('Remplacer')],
    ['name', () => a.page.keyboard.press('Escape')],
  ] as const) {
    await a.page.fill(`[name=${champ}]`, '13')
    await a.page.keyboard.press('ArrowLeft')
    await poser({ ...bosquet('parole'), name: champ })
    await a.page.keyboard.press('Control+s')
    await a.page.click('.question p')
    await repondre()
    await a.page.keyboard.type('2')
    expect(await a.page.inputValue(`[name=${champ}]`)).toBe('123')
  }
})

test("what was undone to have a look can be done again after a colleague's save, which then isn't replaced unasked", async () => {
  await poser(bosquet('regard'))
  const [a] = await ouvrir('regard')
  await a.glisser([10, 10], [20, 10])
  await a.glisser([20, 10], [30, 10])
  for (const _ of [0, 1]) await a.page.keyboard.press('Control+z')
  await poser({ ...bosquet('regard'), name: 'Collègue' })
  await a.attendre("__carte.map.name === 'Collègue'")
  for (const _ of [0, 1]) await a.page.keyboard.press('Control+y')
  expect(await abscisses(a)).toEqual([30])
  await a.message('Attention : cette carte a été modifiée ailleurs')
  await a.touche('Enregistrer')
  await a.touche('Annuler')
  // What he does instead is done to the colleague's.
  for (const _ of [0, 1]) await a.page.keyboard.press('Control+z')
  await a.glisser([10, 10], [10, 20])
  await a.enregistrer()
  expect(await carte('regard')).toMatchObject({ name: 'Collègue', items: [{ x: 10, y: 20 }] })
})

test("whoever has replaced a colleague's version can undo that, and isn't asked about his own", async () => {
  await poser(bosquet('regret'))
  const [a] = await ouvrir('regret')
  await a.glisser([10, 10], [20, 10])
  await a.page.keyboard.press('Control+z')
  await poser({ ...bosquet('regret'), name: 'Collègue' })
  await a.attendre("__carte.map.name === 'Collègue'")
  await a.page.keyboard.press('Control+y')
  await remplacer(a)
  await a.page.keyboard.press('Control+z')
  await a.enregistrer()
  expect(await carte('regret')).toMatchObject({ name: 'Collègue', items: [{ x: 10 }] })
})

test('what is done again in an event undoes nothing that its base has received since', async () => {
  await poser(bosquet('lavoir'))
  await poser({ ...NUIT, id: 'lavoir--nuit', base: 'lavoir' })
  const [a] = await ouvrir('lavoir--nuit')
  await a.glisser([10, 10], [20, 10])
  await a.page.keyboard.press('Control+z')
  await poser({ ...bosquet('lavoir'), items: [...bosquet('lavoir').items, hutte] })
  await a.attendre('__carte.map.items.length === 2')
  await a.page.keyboard.press('Control+y')
  await a.enregistrer()
  expect(await carte('lavoir--nuit')).toMatchObject({
    ajouts: [],
    retraits: [],
    modifs: { arbre: { x: 20 } },
  })
  expect((await a.etat()).map.items).toMatchObject([{ x: 20 }, { id: 'hutte' }])
})

test('a map whose file was damaged or taken away outside is not given up without a question', async () => {
  for (const abimer of [casser, (id: string) => rm(join(atelier.jeu, `worlds/${id}.json`))]) {
    await poser(bosquet('seule'))
    const [a] = await ouvrir('seule')
    await a.glisser([10, 10], [20, 10])
    await a.enregistrer()
    await abimer('seule')
    await partir(a)
    await reprendre(a, 'seule')
    expect(await abscisses(a)).toEqual([20])
    await a.page.close()
  }
})

test('a second window leaves the unsaved version to the first', async () => {
  await poser(bosquet('deux'))
  const [a] = await fenetres('deux')
  await a.glisser([10, 10], [20, 10])
  await a.attendre("localStorage['vantorel.carte.courante.deux']")
  const seconde = await atelier.editeur('', await a.page.context().newPage())
  auteurs.push(seconde)
  expect(await seconde.etat()).toMatchObject({ dirty: false, fileId: 'deux', map: { items: [{ x: 10 }] } })

  await a.page.reload()
  await a.pret()
  expect(await a.etat()).toMatchObject({ dirty: true, map: { items: [{ x: 20 }] } })
  await a.glisser([20, 10], [30, 10])
  await a.enregistrer()
  await seconde.page.close()
  await a.page.selectOption('#cartes', 'int-essai')
  await a.attendre("__carte.map.id === 'int-essai'")
  await a.page.selectOption('#cartes', 'deux')
  await a.attendre("__carte.map.id === 'deux'")
  expect(await abscisses(a)).toEqual([30])
})
