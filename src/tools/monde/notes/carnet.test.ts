/*
 * Runs the notes' client code against the real project server, over HTTP and on a map folder made
 * for each test. `beforeEach` starts the server on that folder and routes `fetch` to it; the tests
 * then change notes through `changerNotes` and look at the file on disk. Some write that file
 * directly, in the place of another author.
 */
import { once } from 'node:events'
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newMap } from '../../../world/map-model'
import { createProjectServer } from '../../serveur'
import type { NoteDraft } from '../types'
import { changerNotes, lireNotes, nouvelleNote } from './carnet'

/**
 * The digits are there to be rounded: places to the centimetre, directions to the thousandth.
 */
const AU_SOL: NoteDraft = {
  pos: [12.3456, 0.5, -4.1],
  normal: [0, 0.99996, 0.00123],
  target: null,
  targetType: '',
  targetName: '',
  floor: null,
  camera: { pos: [1, 2, 3], dir: [0, 0, -1] },
}

let racine: string
let serveur: Server
/**
 * A function, because each test has its own folder.
 */
const fichier = () => join(racine, 'worlds/pre.notes.json')
const ajouter = (texte: string) => changerNotes('pre', notes => notes.push(nouvelleNote(AU_SOL, texte)))

beforeEach(async () => {
  racine = await mkdtemp(join(tmpdir(), 'vantorel-notes-'))
  await mkdir(join(racine, 'worlds'))
  await writeFile(join(racine, 'worlds/pre.json'), JSON.stringify({ ...newMap('interieur'), id: 'pre' }))
  const projet = createProjectServer(racine)
  serveur = createServer((req, res) => projet(req, res, () => res.writeHead(404).end()))
  // Port 0 lets the system choose a free one, known once the server is listening.
  await once(serveur.listen(0, '127.0.0.1'), 'listening')
  const page = `http://127.0.0.1:${(serveur.address() as AddressInfo).port}/`
  // Kept before the stub replaces it, or the stub would call itself. It makes the page's relative
  // routes absolute, as Node's `fetch` requires.
  const vrai = fetch
  vi.stubGlobal('fetch', (route: string, options: RequestInit) => vrai(new URL(route, page), options))
})

afterEach(async () => {
  vi.unstubAllGlobals()
  // Connections that `fetch` keeps alive would otherwise hold the server open.
  serveur.closeAllConnections()
  serveur.close()
  await rm(racine, { recursive: true, force: true })
})

test('a note on the ground is written with its points on one line, and its text untouched', async () => {
  // The text looks like lists of numbers over several lines, but JSON writes its line break as an
  // escape, so the pattern that joins lists passes it by.
  const [note] = await ajouter('entre [\n 1, 2 ] et [ 3, 4 ]')
  const ecrit = await readFile(fichier(), 'utf8')
  expect(ecrit).toContain('\n    "pos": [12.35,0.5,-4.1],\n    "normal": [0,1,0.001],\n')
  expect(JSON.parse(ecrit)[0].text).toBe('entre [\n 1, 2 ] et [ 3, 4 ]')
  // The empty `targetType` and the null floor leave no key behind.
  expect(Object.keys(note)).toEqual(['id', 'pos', 'normal', 'text', 'status', 'created', 'target', 'camera'])
  expect(note.id).toMatch(/^n-[0-9a-z]{6}$/)
})

test("a change keeps the assistant's answer, written since the last one", async () => {
  const [premiere] = await ajouter('une')
  // Written behind the back of `changerNotes`, which must read the file anew and not rely on its
  // last answer.
  await writeFile(fichier(), JSON.stringify([{ ...premiere, reponse: 'fait' }]))
  await ajouter('deux')
  expect(await lireNotes('pre')).toMatchObject([{ text: 'une', reponse: 'fait' }, { text: 'deux' }])
})

test('a file that cannot be read is not written over', async () => {
  await writeFile(fichier(), '[{"id": "n-1"')
  // Reading or parsing fails before the change is made, so no PUT is sent.
  await expect(ajouter('une')).rejects.toThrow('illisible')
  expect(await readFile(fichier(), 'utf8')).toBe('[{"id": "n-1"')
})
