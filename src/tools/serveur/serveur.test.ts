/*
 * Runs the project server over real HTTP on a temporary folder, and checks both its answers and
 * the files it leaves behind. A new folder, server and port are made before each test and shared
 * through three variables. Requests go through `appel`, which gives back status and text, or
 * through `ok`, which also demands a 200 and parses the answer. `poser`, `sur` and `disque` go
 * straight to the disk, to set up states that the server would refuse to write and to see what it
 * really stored.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, watch } from 'node:fs'
import { mkdir, mkdtemp, readdir, readFile, rm, stat, symlink, writeFile } from 'node:fs/promises'
import { createServer, request, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createProjectServer } from './index'

let racine: string
let serveur: Server
let port: number

beforeEach(async () => {
  racine = await mkdtemp(join(tmpdir(), 'vantorel-projet-'))
  const projet = createProjectServer(racine)
  // The server itself gives no 418, so this status and `suivant` show that a request was passed on
  // to the next handler.
  serveur = createServer((req, res) => projet(req, res, () => res.writeHead(418).end('suivant')))
  // Or, on a busy machine, it hangs up an idle line just as the next call takes it.
  serveur.keepAliveTimeout = 0
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await once(serveur.listen(0, '127.0.0.1'), 'listening')
  port = (serveur.address() as AddressInfo).port
})

afterEach(async () => {
  // Runs after a failed test too, so a frozen clock or a silenced console doesn't leak into the
  // next one.
  vi.restoreAllMocks()
  serveur.closeAllConnections()
  serveur.close()
  await rm(racine, { recursive: true, force: true })
})

// biome-ignore lint/suspicious/noExplicitAny: the tests look at answers field by field
type Json = any

interface Reponse {
  statut: number
  texte: string
}

/** The path goes out as it is written here, dots and all. */
async function appel(
  ligne: string,
  corps?: unknown,
  headers: Record<string, string> = {},
  vers = port,
): Promise<Reponse> {
  // The line is cut at spaces, so a path with a space in it has to be sent encoded.
  const [method, path] = ligne.split(' ')
  const req = request({ host: '127.0.0.1', port: vers, method, path, headers })
  // Texts and buffers go out byte for byte, which lets a test send broken JSON or check exact
  // spacing. Other values are turned into JSON, and undefined sends no body.
  req.end(
    corps === undefined || typeof corps === 'string' || Buffer.isBuffer(corps)
      ? corps
      : JSON.stringify(corps),
  )
  // `once` rejects when the request emits an error, so a connection that breaks before the answer
  // makes `appel` fail instead of hanging.
  const [res] = await once(req, 'response')
  const texte = Buffer.concat(await res.toArray()).toString()
  return { statut: res.statusCode, texte }
}

/**
 * Only for answers in JSON. The status is compared together with the text, so a failing test shows
 * the sentence of the refusal and not just a number.
 */
async function ok(ligne: string, corps?: unknown): Promise<Json> {
  const r = await appel(ligne, corps)
  expect([r.statut, r.statut === 200 ? '' : r.texte]).toEqual([200, ''])
  return JSON.parse(r.texte)
}

/**
 * Writes behind the server's back, as somebody who edits the files by hand would. A text is stored
 * as it stands, damaged or not.
 */
async function poser(fichier: string, contenu: unknown): Promise<void> {
  await mkdir(dirname(join(racine, fichier)), { recursive: true })
  await writeFile(join(racine, fichier), typeof contenu === 'string' ? contenu : JSON.stringify(contenu))
}

const sur = (fichier: string) => readFile(join(racine, fichier), 'utf8')

/** Every file of the project with its text. */
async function disque(): Promise<Record<string, string>> {
  const chemins = await readdir(racine, { recursive: true, withFileTypes: true })
  const fichiers = chemins.filter(f => f.isFile()).map(f => join(f.parentPath, f.name))
  // Keyed by path, so comparing two snapshots shows a file that was added, lost or changed. Empty
  // folders don't appear.
  return Object.fromEntries(await Promise.all(fichiers.map(async f => [f, await readFile(f, 'utf8')])))
}

/** From here on everything happens in one instant, ahead of the disk's own clock. */
const figerHorloge = () => vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3_600_000)

/**
 * The kind follows from the id: `int-a` is an interior, `ext-a` an exterior. `champs` comes last
 * and can replace any of these fields.
 */
const carte = (id: string, champs: object = {}) => ({
  format: 'vantorel-carte',
  version: 1,
  id,
  kind: id.startsWith('int') ? 'interieur' : 'exterieur',
  name: `Carte ${id}`,
  items: [] as object[],
  ...champs,
})

/**
 * An item whose `interior` names the map it leads into; that is how these tests link one map to
 * another.
 */
const maison = (id: string, interior: string) => ({ id, type: 'building', interior })

/**
 * An event in the form it has on disk, with its base as a plain id and `evenement` as its name. A
 * whole map sent for an event carries an object under `evenement` instead.
 */
const evenement = (id: string, base: string, champs: object = {}) => ({
  format: 'vantorel-carte',
  version: 1,
  id,
  kind: 'evenement',
  base,
  name: `Événement ${id}`,
  evenement: 'Nuit',
  ...champs,
})

const entree = async (id: string) => (await ok('GET /api/cartes')).find((e: Json) => e.id === id)

// `int-b` is listed among the interiors through its `parent` alone, as no item leads to it.
// `int-perdu` has no file and is left out.
test('a map comes back as it was sent, and the list says which files are damaged', async () => {
  // The one-space indent and the two line breaks at the end would not survive parsing and writing
  // again, so an equal text proves that the bytes were kept.
  const texte = `${JSON.stringify(carte('ext-a', { items: [maison('b', 'int-a'), maison('c', 'int-perdu')] }), null, 1)}\n\n`
  await ok('PUT /api/cartes/ext-a', texte)
  await ok('PUT /api/cartes/int-a', carte('int-a', { parent: 'ext-a' }))
  await ok('PUT /api/cartes/int-b', carte('int-b', { parent: 'ext-a' }))
  await ok('PUT /api/notes/ext-a', [{ id: 'n-1', status: 'à faire' }])
  await ok('POST /api/journal', { qui: 'toi', carte: 'ext-a', action: 'créé', resume: 'Carte créée' })
  await poser('worlds/ext-abimee.json', '{"format":')
  await poser('worlds/ext-copie.json', texte)

  expect((await appel('GET /api/cartes/ext-a')).texte).toBe(texte)
  const liste = await ok('GET /api/cartes')
  // The damaged files come after the readable ones. `ext-copie` is sound JSON but holds the id
  // `ext-a`, which no longer fits its file name. The notes and the journal in the same folder are
  // not taken for maps.
  expect(liste.map((e: Json) => [e.id, e.defaut])).toEqual([
    ['ext-a', undefined],
    ['int-a', undefined],
    ['int-b', undefined],
    ['ext-abimee', "worlds/ext-abimee.json n'est pas du JSON lisible"],
    ['ext-copie', 'worlds/ext-copie.json : la carte porte un autre identifiant que « ext-copie »'],
  ])
  expect(liste[0]).toEqual({
    id: 'ext-a',
    kind: 'exterieur',
    name: 'Carte ext-a',
    parent: null,
    interiors: ['int-a', 'int-b'],
    items: 2,
    updated: expect.any(Number),
  })
  expect(await appel('GET /api/cartes/ext-absente')).toMatchObject({ statut: 404, texte: 'introuvable' })
  expect((await appel('GET /api/cartes/ext-abimee')).statut).toBe(409)
  // With `brut=1` the stored text is handed out even when it is damaged, where the plain request
  // gives 409.
  expect((await appel('GET /api/cartes/ext-abimee?brut=1')).texte).toBe('{"format":')
})

test('an event is kept as differences and follows its base', async () => {
  const base = carte('ext-a', { meteo: 'pluie', items: [{ id: 'p', ouverte: 'non' }, { id: 'q' }] })
  await ok('PUT /api/cartes/ext-a', base)
  // Sent as a whole map. Against the base, `p` has changed, `q` is gone and `z` is new, while
  // `meteo` is the same; so the stored form has one entry each in `modifs`, `retraits` and
  // `ajouts`, and empty `reglages`.
  await ok('PUT /api/cartes/ext-a--nuit', {
    ...base,
    id: 'ext-a--nuit',
    name: 'Nuit',
    evenement: { base: 'ext-a', nom: 'La nuit', ordre: 3 },
    items: [{ id: 'p', ouverte: 'oui' }, { id: 'z' }],
  })
  expect(await ok('GET /api/cartes/ext-a--nuit?brut=1')).toEqual({
    ...evenement('ext-a--nuit', 'ext-a', { name: 'Nuit', evenement: 'La nuit', ordre: 3 }),
    reglages: {},
    ajouts: [{ id: 'z' }],
    retraits: ['q'],
    modifs: { p: { ouverte: 'oui' } },
  })
  const avant = await entree('ext-a--nuit')
  // Two items again: the base has 2, one is added and one taken away.
  expect(avant).toMatchObject({
    kind: 'evenement',
    base: 'ext-a',
    evenement: 'La nuit',
    ordre: 3,
    items: 2,
    changes: { ajouts: 1, modifs: 1, retraits: 1 },
  })

  // Only the base is saved here. The event must count as newer all the same and show the new
  // weather, because what it gives out is made from both.
  await ok('PUT /api/cartes/ext-a', { ...base, meteo: 'neige' })
  expect((await entree('ext-a--nuit')).updated).toBeGreaterThan(avant.updated)
  expect(await ok('GET /api/cartes/ext-a--nuit')).toMatchObject({
    id: 'ext-a--nuit',
    kind: 'exterieur',
    meteo: 'neige',
    evenement: { base: 'ext-a', nom: 'La nuit', ordre: 3 },
    items: [{ id: 'p', ouverte: 'oui' }, { id: 'z' }],
  })

  // Without `interieurs=1` the event's file stays behind. It can't be opened without its base, yet
  // it remains in the list.
  await ok('DELETE /api/cartes/ext-a')
  expect(await appel('GET /api/cartes/ext-a--nuit')).toMatchObject({
    statut: 409,
    texte: 'carte de base « ext-a » introuvable',
  })
  expect(await entree('ext-a--nuit')).toMatchObject({ base: 'ext-a' })
})

test('every write makes a map newer, deleting and restoring too, and changes no byte', async () => {
  // The two spaces at the end are there to be lost if the map were parsed and written anew; the
  // odd spacing of the notes below serves the same end.
  const texte = `${JSON.stringify(carte('ext-a'))}  `
  const notes = '[ {"id":"n-1","text":"plus sombre"} ]\n'
  // With `Date.now` standing still, a time taken from it would be the same at each save. The
  // comparison below is strict, so eight saves in one instant must still give eight rising values.
  figerHorloge()
  let dernier = 0
  const plusRecente = async () => {
    const { updated } = await entree('ext-a')
    expect(updated).toBeGreaterThan(dernier)
    dernier = updated
  }
  for (let i = 0; i < 8; i++) {
    await ok('PUT /api/cartes/ext-a', texte)
    await plusRecente()
  }
  await ok('PUT /api/notes/ext-a', notes)
  // Three rounds, since the value must go on rising over repeated deletions and not just over the
  // first.
  for (let i = 0; i < 3; i++) {
    expect(await ok('DELETE /api/cartes/ext-a')).toEqual({ deleted: ['ext-a'] })
    // The notes leave with their map, so an absent file reads as an empty list until the map is
    // restored.
    expect(await ok('GET /api/notes/ext-a')).toEqual([])
    const [jetee] = await ok('GET /api/corbeille')
    expect(jetee).toMatchObject({ id: 'ext-a', kind: 'exterieur', name: 'Carte ext-a' })
    // An ISO time with hyphens in place of the colons and the dot, which fits a file name on
    // Windows too, where a colon isn't allowed.
    expect(jetee.deleted).toMatch(/^\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z$/)
    await ok(`POST /api/corbeille/${encodeURIComponent(jetee.file)}`)
    await plusRecente()
    expect((await appel('GET /api/cartes/ext-a')).texte).toBe(texte)
    expect((await appel('GET /api/notes/ext-a')).texte).toBe(notes)
  }
  expect(await ok('GET /api/corbeille')).toEqual([])
})

test('deletions in the same instant keep every map, and a restored map never replaces another', async () => {
  figerHorloge()
  for (const name of ['un', 'deux']) {
    await ok('PUT /api/cartes/ext-a', carte('ext-a', { name }))
    await ok('DELETE /api/cartes/ext-a')
  }
  await ok('PUT /api/cartes/ext-a', carte('ext-a', { name: 'trois' }))
  // `corbeille=1` sends the version that is replaced to the trash, so `trois` joins the two
  // deleted ones.
  await ok('PUT /api/cartes/ext-a?corbeille=1', carte('ext-a', { name: 'quatre' }))
  const jetees = await ok('GET /api/corbeille')
  // Sorted by name, because the order of maps thrown away in the same instant isn't what is tested
  // here.
  expect(jetees.map((e: Json) => e.name).sort()).toEqual(['deux', 'trois', 'un'])

  const refus = await appel(`POST /api/corbeille/${jetees[0].file}`)
  expect(refus).toMatchObject({ statut: 409, texte: 'la carte « ext-a » existe déjà' })
  expect((await ok('GET /api/cartes/ext-a')).name).toBe('quatre')
  // A refused restore leaves the trash just as it was, entry for entry.
  expect(await ok('GET /api/corbeille')).toEqual(jetees)

  // Under a free id the map comes back as a copy: its inner id is rewritten and its name gets
  // `(copie)`. Only the restored entry leaves the trash.
  await ok(`POST /api/corbeille/${jetees[0].file}?id=ext-a-copie`)
  expect(await ok('GET /api/cartes/ext-a-copie')).toEqual(
    carte('ext-a-copie', { name: `${jetees[0].name} (copie)` }),
  )
  expect(await ok('GET /api/corbeille')).toEqual(jetees.slice(1))
})

test('a save replaces only the file that it was made from, and no damaged one for good', async () => {
  // An empty `lu` says that the writer saw no file. It passes because there is none yet, and the
  // answer brings the mark for the next save.
  const { lu } = await ok('PUT /api/cartes/ext-a?lu=', carte('ext-a', { name: 'une' }))
  expect((await ok('GET /api/cartes/ext-a?edition=1')).lu).toBe(lu)
  const autre = await ok(`PUT /api/cartes/ext-a?lu=${lu}`, carte('ext-a', { name: 'autre' }))
  // Both claims were true once: the first mark before `autre` was saved, the empty one before the
  // map existed. Now the file holds something else, so each is refused.
  for (const vieux of [lu, ''])
    expect((await appel(`PUT /api/cartes/ext-a?lu=${vieux}`, carte('ext-a'))).statut).toBe(412)
  expect((await ok('GET /api/cartes/ext-a')).name).toBe('autre')

  const marques = '<<<<<<< HEAD\n{"format":'
  await poser('worlds/ext-a.json', marques)
  // The mark was good until the file was changed by hand above. A stale mark is refused even when
  // what lies on disk is damaged.
  expect((await appel(`PUT /api/cartes/ext-a?lu=${autre.lu}`, carte('ext-a'))).statut).toBe(412)
  // Without `lu` nothing is compared and the save goes through, but the damaged text is first kept
  // in the trash, byte for byte.
  await ok('PUT /api/cartes/ext-a', carte('ext-a'))
  const [{ file }] = await ok('GET /api/corbeille')
  expect(await sur(`worlds/corbeille/${file}`)).toBe(marques)
  expect((await appel(`POST /api/corbeille/${file}?id=ext-b`)).texte).toContain('est abîmé')
})

test('a map takes its interiors and events along; an event leaves those of its base', async () => {
  await ok('PUT /api/cartes/ext-a', carte('ext-a', { items: [maison('b', 'int-a')] }))
  await ok('PUT /api/cartes/int-a', carte('int-a', { parent: 'ext-a' }))
  await ok('PUT /api/cartes/int-camp', carte('int-camp', { parent: 'ext-a--camp' }))
  // The event leads into two interiors: `int-camp`, which is its own, and `int-a`, which the base
  // leads into as well.
  const ajouts = [maison('t', 'int-camp'), maison('copie', 'int-a')]
  await ok('PUT /api/cartes/ext-a--camp', evenement('ext-a--camp', 'ext-a', { ajouts }))
  await ok('PUT /api/cartes/ext-a--fin', evenement('ext-a--fin', 'ext-a'))

  const camp = await ok('DELETE /api/cartes/ext-a--camp?interieurs=1')
  // `int-a` is not in the list because `ext-a` stays and still leads there.
  expect(camp.deleted).toEqual(['ext-a--camp', 'int-camp'])
  const tout = await ok('DELETE /api/cartes/ext-a?interieurs=1')
  expect(tout.deleted[0]).toBe('ext-a')
  // Only the map that was asked for has a fixed place, at the front; the rest is sorted before it
  // is compared.
  expect(tout.deleted.slice(1).sort()).toEqual(['ext-a--fin', 'int-a'])
  expect(await ok('GET /api/cartes')).toEqual([])
})

test('a map leaves the interiors that another one leads into, and what lies behind them', async () => {
  const dehors = (id: string) => carte(id, { items: [maison('b', 'int-a'), maison('c', 'int-seule')] })
  await ok('PUT /api/cartes/ext-a', dehors('ext-a'))
  await ok('PUT /api/cartes/int-a', carte('int-a', { parent: 'ext-a', items: [maison('c', 'int-cave')] }))
  await ok('PUT /api/cartes/int-cave', carte('int-cave', { parent: 'ext-a' }))
  await ok('PUT /api/cartes/int-seule', carte('int-seule', { parent: 'ext-a' }))
  await ok('PUT /api/cartes/ext-copie', dehors('ext-copie'))
  // Both interiors of the copy are also reached from `ext-a`, so the copy goes alone.
  expect((await ok('DELETE /api/cartes/ext-copie?interieurs=1')).deleted).toEqual(['ext-copie'])
  await ok('PUT /api/cartes/ext-copie', carte('ext-copie', { items: [maison('b', 'int-a')] }))
  // In `suiteDe` the candidates start as `int-a`, `int-cave` and `int-seule`. The copy still leads
  // into `int-a`, so that one stays; in the next round `int-a` keeps `int-cave`. Only `int-seule`
  // is left to go.
  expect((await ok('DELETE /api/cartes/ext-a?interieurs=1')).deleted).toEqual(['ext-a', 'int-seule'])
})

test('a duplicate leaves the interiors of an original that is damaged', async () => {
  const items = [maison('b', 'int-a'), maison('c', 'int-b')]
  await ok('PUT /api/cartes/int-a', carte('int-a', { parent: 'ext-a' }))
  await ok('PUT /api/cartes/int-b', carte('int-b'))
  // Two kinds of damage. The empty file says nothing, so only the `parent` in `int-a` still points
  // to it. The one with conflict marks isn't JSON either, but its text still names both interiors.
  for (const abimee of ['', `<<<<<<< HEAD\n${JSON.stringify(carte('ext-a', { items }), null, 2)}`]) {
    await poser('worlds/ext-a.json', abimee)
    // One door for the empty original, two for the other: `int-b` has no `parent`, so nothing
    // would tie it to an original that is empty.
    await ok('PUT /api/cartes/ext-copie', carte('ext-copie', { items: items.slice(0, abimee ? 2 : 1) }))
    expect((await ok('DELETE /api/cartes/ext-copie?interieurs=1')).deleted).toEqual(['ext-copie'])
  }
})

test('a map comes back beside notes that were left behind, and no note is lost', async () => {
  const notes = (...ids: string[]) => ids.map(id => ({ id, text: `note ${id}` }))
  await ok('PUT /api/cartes/ext-a', carte('ext-a'))
  await ok('PUT /api/notes/ext-a', notes('n-1', 'n-2'))
  await ok('DELETE /api/cartes/ext-a')
  const [{ file }] = await ok('GET /api/corbeille')
  // Unreadable notes in the place where the restored ones belong: the restore is refused, as they
  // could be neither merged nor replaced without loss.
  await poser('worlds/ext-a.notes.json', '[{"id":')
  expect((await appel(`POST /api/corbeille/${file}`)).texte).toContain('est illisible')
  // `n-2` is now on both sides with different texts. The one on disk wins, `n-1` comes back from
  // the trash and `n-3` is kept, so the result has three notes.
  await poser('worlds/ext-a.notes.json', [{ id: 'n-2', text: 'plus sombre' }, ...notes('n-3')])
  await ok(`POST /api/corbeille/${file}`)
  expect(await ok('GET /api/notes/ext-a')).toEqual([
    ...notes('n-1'),
    { id: 'n-2', text: 'plus sombre' },
    ...notes('n-3'),
  ])
  // Read from the disk and not through the API, so a notes file left over in the trash would show
  // as well.
  expect(await readdir(join(racine, 'worlds/corbeille'))).toEqual([])
})

test('writes at the same moment leave one whole file, and lose no journal entry', async () => {
  // Twelve texts of 300,000 characters or more, each filled with its own number, so a file mixed
  // from two of them would equal none.
  const versions = Array.from({ length: 12 }, (_, i) =>
    JSON.stringify(carte('ext-a', { description: String(i).repeat(300_000) })),
  )
  await Promise.all([
    ...versions.map(v => ok('PUT /api/cartes/ext-a', v)),
    ...versions.map((_, i) => ok('POST /api/journal', { action: 'modifié', resume: `${i}` })),
  ])
  // The order in which the requests arrive isn't fixed, so any of the twelve may be the last. It
  // only has to be whole.
  expect(versions).toContain(await sur('worlds/ext-a.json'))
  // Each entry is added by reading and rewriting the whole journal. Twelve different ids show that
  // no two additions started from the same list.
  expect(new Set((await ok('GET /api/journal')).map((e: Json) => e.id)).size).toBe(versions.length)
  // The exact list of names also proves that no provisional `.tmp` file was left behind.
  expect((await readdir(join(racine, 'worlds'))).sort()).toEqual(['ext-a.json', 'journal.json'])
})

test('a server killed in the middle of a write leaves the old map whole or the new one', async () => {
  // Run by a separate process, because a kill would otherwise end the test itself. Vite loads the
  // TypeScript, `JSON.stringify` turns the paths into proper string literals, and the chosen port
  // is printed for the test to read.
  const programme = `
    import { createServer } from 'node:http'
    import { runnerImport } from 'vite'
    const { module } = await runnerImport(${JSON.stringify(fileURLToPath(new URL('./index.ts', import.meta.url)))})
    const projet = module.createProjectServer(${JSON.stringify(racine)})
    const s = createServer((req, res) => projet(req, res, () => res.end()))
    s.listen(0, '127.0.0.1', () => console.log(s.address().port))`
  // 40 million characters make the write last long enough to be hit midway, and still fit under
  // the limit of 67,108,864 bytes.
  const versions = ['a', 'b'].map(l => JSON.stringify(carte('ext-a', { description: l.repeat(40_000_000) })))
  await ok('PUT /api/cartes/ext-a', versions[0])

  // Code passed with `-e` finds its packages from the working folder, so the child starts three
  // folders up from here for the sake of `vite`.
  const enfant = spawn(process.execPath, ['--input-type=module', '-e', programme], {
    cwd: fileURLToPath(new URL('../../..', import.meta.url)),
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  // Listened for before anything can kill the child; an exit that came before the listener would
  // be waited for in vain.
  const fin = once(enfant, 'exit')
  const [annonce] = await once(enfant.stdout, 'data')
  // The first change in `worlds/` is the sign that a write has begun, and the child is killed at
  // once with a signal that it can't catch.
  const guet = watch(join(racine, 'worlds'), () => enfant.kill('SIGKILL'))
  const envoi = appel('PUT /api/cartes/ext-a', versions[1], {}, Number(annonce)).catch(() => null)
  await fin
  guet.close()

  // Null means that the connection broke before an answer came. An answer would mean that the kill
  // was too late and the test had shown nothing.
  expect(await envoi).toBeNull()
  expect(versions.includes(await sur('worlds/ext-a.json'))).toBe(true)
  // Asked of the server in this process, which is still running on the same folder. A provisional
  // file that the killed one left must not show up as a map.
  expect((await ok('GET /api/cartes')).map((e: Json) => e.id)).toEqual(['ext-a'])
})

test('what is refused is told in words and changes nothing', async () => {
  // Saved, deleted and saved again, so that `ext-a` is there and the trash holds one entry for the
  // cases that need its name.
  await ok('PUT /api/cartes/ext-a', carte('ext-a'))
  await ok('DELETE /api/cartes/ext-a')
  await ok('PUT /api/cartes/ext-a', carte('ext-a'))
  await poser('worlds/demandes.json', '[{"id":')
  await poser('monde/catalog.json', { format: 'vantorel-catalogue', models: {} })
  const sens = { id: 'ABC-1', name: 'Jo', body: {} }
  // Taken once the setup is done and before the first refusal; the comparison at the end rests on
  // it.
  const avant = await disque()
  const [{ file }] = await ok('GET /api/corbeille')

  // Status, request line, body and headers. `JETEE` stands for the name of the trashed file, which
  // is known only at run time. The damaged `demandes.json` set up above is what makes the new
  // request a 409.
  const refus: [number, string, unknown?, Record<string, string>?][] = [
    [400, 'PUT /api/cartes/..%2fext-a', carte('../ext-a')],
    [400, 'PUT /api/cartes/../../ext-b', carte('../../ext-b')],
    [400, 'PUT /api/cartes/%252e%252e', carte('%2e%2e')],
    [400, 'PUT /api/cartes/ext%00b', carte('ext\0b')],
    [400, 'PUT /api/cartes/%E0%A4%A', carte('x')],
    [400, 'PUT /api/cartes/Journal', carte('Journal')],
    [400, `PUT /api/cartes/${'a'.repeat(81)}`, carte('a'.repeat(81))],
    [409, 'PUT /api/cartes/EXT-a', carte('EXT-a')],
    [400, 'PUT /api/cartes/ext-b', carte('ext-a')],
    [400, 'POST /api/corbeille/JETEE?id=..%2f..%2fext-b'],
    [400, 'PUT /api/cartes/ext-b', '{"format":"vantorel-carte"'],
    [400, 'PUT /api/cartes/ext-b', Buffer.from([0x22, 0xff, 0x22])],
    [400, 'PUT /api/cartes/ext-b', { ...carte('ext-b'), items: [null] }],
    [400, 'PUT /api/cartes/ext-b', evenement('ext-b', '../../secret')],
    [409, 'PUT /api/cartes/ext-b', carte('ext-b', { evenement: { base: 'ext-absente' } })],
    [413, 'PUT /api/cartes/ext-b', Buffer.alloc((64 << 20) + 1, 32)],
    [403, 'PUT /api/cartes/ext-a', carte('ext-a', { name: 'piégée' }), { Origin: 'http://ailleurs.example' }],
    [403, 'DELETE /api/cartes/ext-a', undefined, { Origin: 'null' }],
    [404, 'DELETE /api/cartes/ext-absente'],
    [404, 'POST /api/corbeille/..%2fext-a.json'],
    [400, 'PUT /api/notes/ext-a', { id: 'n' }],
    [404, 'PUT /api/notes/ext-absente', []],
    [409, 'POST /api/demandes', { action: 'batir', text: '' }],
    [404, 'PUT /api/journal/j-absente', { resume: '' }],
    [404, 'POST /api/officiel/ext-absente', {}],
    [400, 'PUT /api/bibliotheque/modeles/porte.glb', 'pas un modèle'],
    [400, 'PUT /api/bibliotheque/../catalog.json', 'glTF'],
    [400, 'PUT /api/bibliotheque/modeles/..%2f..%2fx.glb', 'glTF'],
    [400, 'PUT /api/bibliotheque/cartes/ext-a/v0.glb', 'glTF'],
    [400, 'POST /api/catalogue', '{"__proto__":{"file":null}}'],
    [400, 'POST /api/catalogue', { 'furniture/banc': { file: 'assets/monde/../../secret.glb' } }],
    [400, 'PUT /api/reglages', { postfx: 'psx' }],
    [400, 'PUT /api/personnages/abc', { ...sens, id: 'abc' }],
    [400, 'PUT /api/personnages/ABC-2', sens],
    [404, 'PATCH /api/cartes/ext-a', {}],
    [404, 'GET /api/inconnu'],
  ]
  for (const [statut, ligne, corps, entetes] of refus) {
    const r = await appel(ligne.replace('JETEE', file), corps, entetes)
    // The line is compared along with the status, so a failure tells which of the cases it was.
    expect([ligne, r.statut]).toEqual([ligne, statut])
    // A sentence begins with a letter or « and has at least six characters, which rules out an
    // empty body or bare JSON.
    expect(r.texte).toMatch(/^[\p{L}«].{5,}/u)
  }
  expect(await disque()).toEqual(avant)
  // After all the refusals an ordinary save still works, and so does one whose origin is the
  // server's own host and port.
  await ok('PUT /api/cartes/ext-a', carte('ext-a'))
  expect(
    (await appel('PUT /api/cartes/ext-a', carte('ext-a'), { Origin: `http://127.0.0.1:${port}` })).statut,
  ).toBe(200)
})

test('a disk that fails is told in French, and the server goes on', async () => {
  // Keeps the expected error out of the test output and counts it at the same time.
  const journal = vi.spyOn(console, 'error').mockImplementation(() => {})
  // A folder where a file should be: the write fails at its last step.
  await mkdir(join(racine, 'reglages.json/plein'), { recursive: true })
  // The system's error code is part of the text, so an author can pass it on.
  expect(await appel('PUT /api/reglages', { postfx: { id: 'psx' } })).toMatchObject({
    statut: 500,
    texte: expect.stringContaining('EISDIR'),
  })
  // Only failures that aren't a `Refus` are logged, and this one just once.
  expect(journal).toHaveBeenCalledOnce()
  expect(await ok('GET /api/cartes')).toEqual([])
})

test('journal and requests: the server signs, and lets little be changed after', async () => {
  // Claims an id, dates and a status that the server has to set itself. The same object is sent to
  // the journal and to the requests, so each must drop the fields that it signs.
  const faux = {
    id: 'x',
    date: 'hier',
    created: 'hier',
    status: 'fait',
    qui: 'toi',
    action: 'batir',
    text: 'église',
  }
  const entrees = [
    await ok('POST /api/journal', { ...faux, carte: 'ext-a', resume: 'un' }),
    await ok('POST /api/journal', { ...faux, carte: 'ext-b', resume: 'deux' }),
  ]
  expect(entrees[0]).toMatchObject({ id: expect.stringMatching(/^j-[0-9a-z]+$/), qui: 'toi', resume: 'un' })
  expect(Date.parse(entrees[0].date)).toBeGreaterThan(Date.now() - 60_000)
  const corrigee = await ok(`PUT /api/journal/${entrees[0].id}`, {
    resume: 'trois',
    details: ['d'],
    qui: 'claude',
  })
  // `qui` was sent with the correction but keeps its first value. Of the server's own fields only
  // `maj` is new.
  expect(corrigee).toEqual({ ...entrees[0], resume: 'trois', details: ['d'], maj: expect.any(String) })
  expect(await ok('GET /api/journal')).toEqual([corrigee, entrees[1]])
  expect(await ok('GET /api/journal?carte=ext-b')).toEqual([entrees[1]])

  const demande = await ok('POST /api/demandes', faux)
  expect(demande).toMatchObject({
    id: expect.stringMatching(/^d-[0-9a-z]{8}$/),
    status: 'en attente',
    action: 'batir',
    text: 'église',
  })
  expect(Date.parse(demande.created)).toBeGreaterThan(Date.now() - 60_000)
  // The assistant edits the file by hand.
  await poser('worlds/demandes.json', [demande, { id: 'd-vieille', created: '2020-01-01T00:00:00.000Z' }])
  // The file lists the new request first and the old one after it; the answer is sorted by
  // `created`, so the order is turned round.
  expect((await ok('GET /api/demandes')).map((d: Json) => d.id)).toEqual(['d-vieille', demande.id])
})

test('an approval keeps the map with all that is inside it', async () => {
  await ok('PUT /api/cartes/ext-a', carte('ext-a', { items: [maison('b', 'int-a')] }))
  await ok('PUT /api/cartes/int-a', carte('int-a', { parent: 'ext-a' }))
  // `int-cave` hangs on `int-a` and not on the approved map, so it is found only by following
  // interiors of interiors.
  await ok('PUT /api/cartes/int-cave', carte('int-cave', { parent: 'int-a' }))
  await ok('PUT /api/cartes/ext-a--nuit', evenement('ext-a--nuit', 'ext-a'))
  await ok('PUT /api/notes/int-a', [
    { id: 'n-1', status: 'à faire' },
    { id: 'n-2', status: 'fait' },
  ])
  const reponse = { id: 'ext-a', maps: ['ext-a', 'int-a', 'int-cave'], notesOuvertes: 1 }
  // A second approval of the same map gets a folder of its own, `v2`, and leaves `v1` alone.
  for (const version of [1, 2]) {
    const dir = `worlds/officiel/ext-a/v${version}`
    expect(await ok('POST /api/officiel/ext-a', { comment: 'bon' })).toEqual({ ...reponse, version, dir })
    // The copy equals the working file as text, so nothing is parsed and rewritten on the way.
    expect(await sur(`${dir}/int-cave.json`)).toBe(await sur('worlds/int-cave.json'))
  }
  // The base is absent from `maps`, as it isn't approved, yet its file lies in the version folder.
  // The version is 1 because numbers are counted for each id.
  expect(await ok('POST /api/officiel/ext-a--nuit', {})).toMatchObject({ maps: ['ext-a--nuit'], version: 1 })
  expect(existsSync(join(racine, 'worlds/officiel/ext-a--nuit/v1/ext-a.json'))).toBe(true)
})

test('approved models reach the library and the catalogue', async () => {
  // In latin1 each of these characters is one byte. The last two are not valid UTF-8, so a server
  // that passed the model through a text would change them.
  const glb = Buffer.from('glTF\x02\x00\xff\xfe', 'latin1')
  await ok('PUT /api/bibliotheque/modeles/furniture__banc.glb', glb)
  // Not through `appel`, which decodes the body as text and would spoil these bytes itself.
  const servi = await fetch(`http://127.0.0.1:${port}/monde/bibliotheque/modeles/furniture__banc.glb`)
  expect(Buffer.from(await servi.arrayBuffer())).toEqual(glb)
  expect(servi.headers.get('cache-control')).toBe('no-store')

  await poser('monde/catalog.json', {
    format: 'vantorel-catalogue',
    description: 'garde',
    models: {
      'furniture/banc': { file: 'assets/monde/vieux.glb', scale: 0.01, rotY: 90, notes: 'trop haut' },
      'tree/pin': { file: null },
    },
  })
  const file = 'assets/monde/bibliotheque/modeles/furniture__banc.glb'
  const approuve = { carte: 'ext-a', version: 1, date: '2026-01-01' }
  await ok('POST /api/catalogue', {
    'furniture/banc': { file, status: 'final', source: 'code', approuve, autre: 1 },
  })
  // The entry takes the new fields and keeps `notes`, but the old `scale` and `rotY` are gone,
  // since they belonged to the former file. The unknown `autre` isn't stored, and `tree/pin` is
  // untouched.
  expect(JSON.parse(await sur('monde/catalog.json'))).toEqual({
    format: 'vantorel-catalogue',
    description: 'garde',
    models: {
      'furniture/banc': { notes: 'trop haut', file, status: 'final', source: 'code', approuve },
      'tree/pin': { file: null },
    },
  })
})

test('settings keep everything but the look', async () => {
  await poser('reglages.json', { autre: 1, postfx: { id: 'crt' } })
  await ok('PUT /api/reglages', { autre: 2, postfx: { id: 'psx', k: 1, px: 3 } })
  // `autre` is still 1: the 2 that was sent along with the look is ignored.
  expect(JSON.parse(await sur('reglages.json'))).toEqual({ autre: 1, postfx: { id: 'psx', k: 1, px: 3 } })
})

test('a sheet is found by its id and stays in its file; what it replaces is kept', async () => {
  const dada = { id: 'KZV-1', name: 'Dada', body: {} }
  await poser('players/Dada_KZV-1.json', dada)
  await poser('personnages/abimee.json', '{')
  const renommee = { ...dada, name: 'Autre nom' }
  // The file keeps the old name although the sheet has a new one, and stays in `players/`. The
  // broken sheet beside it doesn't stop the search.
  expect(await ok('PUT /api/personnages/KZV-1', renommee)).toEqual({ file: 'players/Dada_KZV-1.json' })
  const autre = { ...dada, body: { height: 190 } }
  // The first two change something, so `renommee` and then `autre` go to the trash, after `dada`
  // from the save before. The last two differ from the stored sheet in `updated` at most and leave
  // no copy.
  for (const fiche of [autre, renommee, { ...renommee, updated: '2026-01-01' }, renommee])
    await ok('PUT /api/personnages/KZV-1', fiche)
  // Sorting by file name gives the order in which the copies were made, which the comparison below
  // counts on.
  const gardees = (await readdir(join(racine, 'worlds/corbeille/personnages'))).sort()
  const textes = gardees.map(nom => sur(`worlds/corbeille/personnages/${nom}`))
  expect((await Promise.all(textes)).map(texte => JSON.parse(texte))).toEqual([dada, renommee, autre])
  // Kept sheets lie in a folder of their own below the trash and aren't offered among the deleted
  // maps.
  expect(await ok('GET /api/corbeille')).toEqual([])

  // For the file name the accents are split off and dropped and the space becomes `_`, so `Émile
  // Côté` turns into `Emile_Cote`.
  const neuve = { id: 'NEW-1', name: 'Émile Côté', outfit: {} }
  const file = 'personnages/Emile_Cote_NEW-1.json'
  expect(await ok('PUT /api/personnages/NEW-1', neuve)).toEqual({ file })
  // Sheets from `personnages` come before those from `players`, and the unreadable one is left
  // out.
  expect(await ok('GET /api/personnages')).toEqual([
    { spec: neuve, file, dossier: 'personnages' },
    { spec: renommee, file: 'players/Dada_KZV-1.json', dossier: 'players' },
  ])
})

test('the living folders are served from disk, and nothing beside them', async () => {
  await poser('worlds/ext-a.json', '{}')
  await poser('secret.json', 'secret')
  // This folder's name begins like that of a living one. It tells a comparison of bare prefixes
  // from one that includes the separator.
  await poser('monde-bis/secret.json', 'secret')
  await mkdir(join(racine, 'monde'))
  // The link's own path lies in `monde/`, but its target doesn't. Only following it, as `estDans`
  // does, tells the difference.
  await symlink(join(racine, 'secret.json'), join(racine, 'monde/lien.json'))
  expect(await appel('GET /worlds/ext-a.json?t=1')).toMatchObject({ statut: 200, texte: '{}' })
  // A bare folder, a missing file, ways out with plain and encoded dots, a link and a null
  // character. `appel` sends the paths untouched, where `fetch` would tidy the dots away before
  // sending.
  for (const chemin of [
    '/worlds/',
    '/worlds/absente.json',
    '/worlds/../secret.json',
    '/worlds/%2e%2e/secret.json',
    '/worlds/..%2f..%2fetc%2fpasswd',
    '/monde/../monde-bis/secret.json',
    '/monde/lien.json',
    '/monde/x%00.json',
  ]) {
    // The same word for all of them, so the answer doesn't tell whether something exists outside
    // the folder.
    expect([chemin, (await appel(`GET ${chemin}`)).texte]).toEqual([chemin, 'introuvable'])
  }
  // Not refused but passed on: the path begins with none of the living folders, so it is left to
  // the next handler.
  expect((await appel('GET /secret.json')).texte).toBe('suivant')
  expect((await stat(join(racine, 'worlds'))).isDirectory()).toBe(true)
})
