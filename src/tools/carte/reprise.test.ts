// Work that is left unsaved and taken up again, while others go on with the same maps: real mice, the real server,
// and at the end the files hold what each of them has made.
import { readdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { newItem, newMap } from '../../world/map-model'
import type { MapDocument } from '../../world/types'
import { type AtelierEssai, type Editeur, ouvrirAtelier } from './dev/atelier-essai'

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
const poser = (fichier: MapDocument | (object & { id: string })) =>
  writeFile(join(atelier.jeu, `worlds/${fichier.id}.json`), JSON.stringify(fichier))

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
  const { format, version } = base
  const nuit = { format, version, id: 'place--nuit', kind: 'evenement', base: 'place', evenement: 'Nuit' }
  await poser(base)
  await poser(nuit)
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
