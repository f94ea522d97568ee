/*
 * Runs the real server over a small game folder on disk and checks its answers over HTTP, then the
 * command line and the key and message rules as plain functions. The folder is written once,
 * before the first test, and holds damaged and misleading files next to good ones. The tests share
 * that one server, so a request that broke it would show in those that follow. Only the test of
 * fingerprints adds a file later, and no other test reads it.
 */
import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { request, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { commutateurs, lireCommande } from './commande'
import { serveur } from './http'
import { demande, regleTouche } from './regles'

const dossier = mkdtempSync(join(tmpdir(), 'vantorel-'))
const base = {
  id: 'ext-bois',
  name: 'Le bois',
  items: [
    { id: 'a', x: 1 },
    { id: 'b', x: 2 },
  ],
}
/**
 * Shared fields of the event maps below. The variants change the id and the base to bring about
 * one failure each.
 */
const evenement = { id: 'ext-bois--feu', kind: 'evenement', base: 'ext-bois', evenement: 'Le feu', ordre: 2 }
let http: Server

// `jeu-secret` lies beside the served folder and its name begins the same way, so a comparison of
// paths that forgot the separator would let it through. The capitals in `Clé.PNG` check that the
// type doesn't depend on the extension's case, and its accent that the address is decoded.
beforeAll(async () => {
  const fichiers = {
    'jeu/jeu.html': '<!doctype html>page',
    'jeu/fonts/vt323.ttf': 'ttf',
    'jeu/objets/Clé.PNG': 'png',
    'jeu/x.inconnu': '?',
    'jeu/worlds/ext-bois.json': JSON.stringify(base),
    'jeu/worlds/ext-bois--feu.json': JSON.stringify({
      ...evenement,
      modifs: { b: { x: 9 } },
      retraits: ['a'],
    }),
    'jeu/worlds/dehors.json': JSON.stringify({ ...evenement, id: 'dehors', base: '../../jeu-secret/secret' }),
    'jeu/worlds/chaine.json': JSON.stringify({ ...evenement, id: 'chaine', base: 'ext-bois--feu' }),
    'jeu/worlds/casse.json': '{',
    'jeu/personnages/Jo_ABC.json': JSON.stringify({ id: 'ABC' }),
    'jeu/personnages/casse.json': '{',
    'jeu/personnages/sans-id.json': '{}',
    'jeu/players/Dada_KZV.json': JSON.stringify({ id: 'KZV' }),
    'jeu-secret/secret.json': JSON.stringify(base),
  }
  for (const [nom, texte] of Object.entries(fichiers)) {
    mkdirSync(dirname(join(dossier, nom)), { recursive: true })
    writeFileSync(join(dossier, nom), texte)
  }
  http = serveur(join(dossier, 'jeu'))
  await new Promise<void>(pret => http.listen(0, '127.0.0.1', pret))
})

afterAll(() => {
  http.closeAllConnections()
  http.close()
  rmSync(dossier, { recursive: true })
})

/** Sends the path as it is written: `fetch` would resolve its dots first. */
const demander = (path: string, method = 'GET') =>
  new Promise<{ code?: number; type?: string; cache?: string; corps: string }>((fin, echec) => {
    const { port } = http.address() as AddressInfo
    request({ port, host: '127.0.0.1', path, method }, reponse => {
      let corps = ''
      reponse.on('data', morceau => (corps += morceau))
      reponse.on('end', () => {
        const { 'content-type': type, 'cache-control': cache } = reponse.headers
        fin({ code: reponse.statusCode, type, cache, corps })
      })
    })
      .on('error', echec)
      .end()
  })

// A null byte, a path below a file and a directory all end as the same 404 as a missing file.
// `%2e%2e` is decoded before the path is joined, so it must fare like plain dots. POST is refused
// under /api/ only; a file is sent whatever the method. An unknown API address fails the check of
// the map's name and gets an empty list.
test.each([
  ['GET', '/', 200, 'text/html; charset=utf-8', '<!doctype html>page'],
  ['GET', '/?titre', 200, 'text/html; charset=utf-8', '<!doctype html>page'],
  ['GET', '/fonts/vt323.ttf', 200, 'font/ttf', 'ttf'],
  ['POST', '/fonts/vt323.ttf', 200, 'font/ttf', 'ttf'],
  ['GET', '/objets/Cl%C3%A9.PNG', 200, 'image/png', 'png'],
  ['GET', '/x.inconnu', 200, 'application/octet-stream', '?'],
  ['GET', '/%00', 404, 'text/plain', 'introuvable'],
  ['GET', '/jeu.html/x', 404, 'text/plain', 'introuvable'],
  ['GET', '/worlds/', 404, 'text/plain', 'introuvable'],
  ['GET', '/../jeu-secret/secret.json', 404, 'text/plain', 'introuvable'],
  ['GET', '/%2e%2e/jeu-secret/secret.json', 404, 'text/plain', 'introuvable'],
  ['POST', '/api/personnages', 405, 'text/plain', 'lecture seule'],
  ['GET', '/api/cartes/rien', 404, 'text/plain', 'introuvable'],
  ['GET', '/api/cartes/ext.bois', 404, 'application/json', '[]'],
  ['GET', '/api/journal', 404, 'application/json', '[]'],
  ['GET', '/api/cartes/ext-bois', 200, 'application/json', JSON.stringify(base)],
])('%s %s: %i', async (methode, chemin, code, type, corps) => {
  expect(await demander(chemin, methode)).toEqual({ code, type, corps, cache: 'no-cache' })
})

test('a file that the browser has is sent again only when it has changed, whatever its time says', async () => {
  const page = `http://127.0.0.1:${(http.address() as AddressInfo).port}/page.html`
  // Sets the file's time by hand after writing, so that content and time can be varied separately.
  const poser = (texte: string, secondes: number) => {
    writeFileSync(join(dossier, 'jeu/page.html'), texte)
    utimesSync(join(dossier, 'jeu/page.html'), secondes, secondes)
  }
  poser('version 1', 1)
  const etag = (await fetch(page)).headers.get('etag')!
  // Always sends the fingerprint of the first answer, whatever has been served since.
  const encore = async () => (await fetch(page, { headers: { 'If-None-Match': etag } })).status
  expect(await encore()).toBe(304)
  // Same length and same modification time as before: only the change time tells the server to
  // read the content again.
  poser('version 2', 1)
  expect(await encore()).toBe(200)
  // The old content under a new time has the old fingerprint, so nothing is sent.
  poser('version 1', 2)
  expect(await encore()).toBe(304)
})

// The base has items a and b. The event removes a and sets b's x from 2 to 9, so one item is left.
test('an event comes as the full map', async () => {
  const { corps } = await demander('/api/cartes/ext-bois--feu')
  expect(JSON.parse(corps)).toMatchObject({
    id: 'ext-bois--feu',
    items: [{ id: 'b', x: 9 }],
    evenement: { base: 'ext-bois', nom: 'Le feu', ordre: 2 },
  })
})

// The folder decides the order, not the name. Of the four sheets in `personnages` and `players`,
// the one that can't be parsed and the one without an id are skipped without an error.
test('characters come first, players last, damaged sheets not at all', async () => {
  const { corps } = await demander('/api/personnages')
  expect(JSON.parse(corps)).toEqual([
    { spec: { id: 'ABC' }, file: 'personnages/Jo_ABC.json', dossier: 'personnages' },
    { spec: { id: 'KZV' }, file: 'players/Dada_KZV.json', dossier: 'players' },
  ])
})

// Four ways to throw inside a request: an escape cut off in the middle of a character, a map that
// isn't JSON, a base whose name is a path, and a base that is itself an event. Each must become a
// 500 with a text, and the page must still be served afterwards.
test.each(['/%E0%A4%A', '/api/cartes/casse', '/api/cartes/dehors', '/api/cartes/chaine'])(
  'after the failure of %s it goes on serving',
  async chemin => {
    const { code, corps } = await demander(chemin)
    expect(code).toBe(500)
    expect(corps).not.toBe('')
    expect((await demander('/')).code).toBe(200)
  },
)

test('the command line chooses page, window and graphics backend', () => {
  // `toEqual` ignores properties that are undefined, so the absent `secours` needs no mention.
  expect(lireCommande([], 'win32')).toEqual({ dev: false, fenetre: false, angle: 'd3d11' })
  expect(lireCommande(['--dev', '--fenetre', '--angle=gl'], 'linux')).toEqual({
    dev: true,
    fenetre: true,
    angle: 'gl',
  })
  expect(lireCommande(['--angle='], 'linux').angle).toBe('')
  // A platform missing from the table leaves the choice to the engine.
  expect(lireCommande([], 'freebsd').angle).toBe('default')
  expect(commutateurs({ angle: 'gl' })).toContain('--use-angle=gl')
})

test('only exact messages count', () => {
  expect(demande('vantorel:plein-ecran')).toBe('plein-ecran')
  // "constructor" would be found on a plain object through its prototype; the Map knows only its
  // own keys.
  for (const texte of ['vantorel:plein-ecran ', 'constructor', 7, undefined])
    expect(demande(texte)).toBeUndefined()
})

test.each([
  ['F11', 'basculer'],
  ['F12', 'outils'],
  ['ctrl r', 'recharger'],
  ['ctrl R', 'recharger'],
  ['ctrl w', 'retenir'],
  ['ctrl shift t', 'retenir'],
  ['alt ArrowLeft', 'retenir'],
  ['F5', 'retenir'],
  ['r', undefined],
  ['Escape', undefined],
  ['ctrl c', undefined],
  ['ctrl Control', undefined],
  ['ctrl alt @', undefined],
  ['alt F4', undefined],
])('key %s: %s', (texte, suite) => {
  // The last word is the key and those before it are modifiers. Case matters: in "ctrl Control"
  // the second word is the key itself, which is left alone when pressed by itself.
  const mots = texte.split(' ')
  const avec = (mot: string) => mots.includes(mot)
  const touche = {
    key: mots.at(-1)!,
    ctrlKey: avec('ctrl'),
    altKey: avec('alt'),
    shiftKey: avec('shift'),
    metaKey: false,
  }
  expect(regleTouche(touche)).toBe(suite)
})
