/*
 * Runs Vite's real build and development server on a throwaway project, to check which files the
 * plugins of `projet` copy, serve and watch. Before each test a new temporary folder gets a page
 * under `src` and one map under `jeu`, and `config` is pointed at them. The tests add files
 * through `poser`, then build or serve. The Windows cases call `estAuxAuteurs` directly with
 * `win32` paths, so they run on any system.
 */
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join, win32 } from 'node:path'
import { build, createServer, type InlineConfig } from 'vite'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { estAuxAuteurs } from './dossiers.mjs'
import { projet } from './vite.mjs'

let dossier: string
let config: InlineConfig

/**
 * `fichier` is relative to `dossier`, so this works only once `beforeEach` has made the folder.
 */
const poser = async (fichier: string, texte = '{}') => {
  await mkdir(dirname(join(dossier, fichier)), { recursive: true })
  await writeFile(join(dossier, fichier), texte)
}

beforeEach(async () => {
  dossier = await mkdtemp(join(tmpdir(), 'vantorel-vite-'))
  await poser('src/index.html', '<p>Vantorel</p>')
  await poser('jeu/worlds/ext-a.json')
  // `publicDir` and the argument of `projet` must name the same folder: the build copies from the
  // argument.
  config = {
    configFile: false,
    logLevel: 'error',
    root: join(dossier, 'src'),
    publicDir: join(dossier, 'jeu'),
    cacheDir: join(dossier, 'cache'),
    plugins: [projet(join(dossier, 'jeu'))],
    build: { outDir: join(dossier, 'dist'), emptyOutDir: true },
  }
})

afterEach(() => rm(dossier, { recursive: true, force: true }))

test("a player's copy holds the game's data and nothing of its authors", async () => {
  const duJeu = [
    'worlds/ext-a.json',
    'worlds/ext-journal.json',
    'monde/bibliotheque/index.json',
    'reglages.json',
  ]
  const desAuteurs = [
    'worlds/corbeille/ext-b.2026-01-01T00-00-00-000Z.json',
    'worlds/officiel/ext-a/v1/ext-a.json',
    'worlds/journal.json',
    'worlds/demandes.json',
    'worlds/ext-a.notes.json',
    'worlds/.ext-a.json.1-abcd.tmp',
  ]
  for (const f of [...duJeu, ...desAuteurs]) await poser(`jeu/${f}`)
  await build(config)
  const copie = await readdir(join(dossier, 'dist'), { recursive: true, withFileTypes: true })
  const fichiers = copie.filter(f => f.isFile()).map(f => join(f.parentPath, f.name))
  // Equality of the whole lists catches a leaked file as well as a missing one. Both are sorted
  // because the order of `readdir` is not fixed.
  expect(fichiers.sort()).toEqual(['index.html', ...duJeu].map(f => join(dossier, 'dist', f)).sort())
})

test.each([
  ['worlds', false],
  ['worlds\\ext-a.json', false],
  ['worlds\\ext-essai.json', true],
  ['worlds\\corbeille', true],
])('the authors keep %s on Windows too: %s', (chemin, aux) => {
  // A drive path with a final separator, and a network share without one; their namespaced forms
  // start with `\\?\C:\` and `\\?\UNC\`.
  for (const racine of ['C:\\Mes jeux\\app\\jeu\\', '\\\\serveur\\partage\\jeu']) {
    const fichier = win32.join(racine, chemin)
    expect(estAuxAuteurs(racine, fichier, win32)).toBe(aux)
    // Node's copy hands its filter such paths.
    expect(estAuxAuteurs(racine, win32.toNamespacedPath(fichier), win32)).toBe(aux)
  }
})

test('the development server serves maps made after its start, and does not watch them', async () => {
  const serveur = await createServer({ ...config, server: { port: 0, host: '127.0.0.1', ws: false } })
  try {
    await serveur.listen()
    const [adresse] = serveur.resolvedUrls!.local
    const vus: string[] = []
    serveur.watcher.on('all', (_, fichier) => vus.push(fichier))
    await poser('jeu/worlds/ext-neuve.json', '{"id":"ext-neuve"}')
    // Written after the map and outside `worlds`: without its event to wait for, an empty list
    // could just mean that the watcher had not reported yet.
    await poser('jeu/temoin.json')
    await expect.poll(() => vus.some(f => f.endsWith('temoin.json'))).toBe(true)
    expect(vus.filter(f => f.includes('worlds'))).toEqual([])
    expect(await (await fetch(`${adresse}worlds/ext-neuve.json`)).text()).toBe('{"id":"ext-neuve"}')
    // No requests file was written, and the answer is still an empty list.
    expect(await (await fetch(`${adresse}api/demandes`)).json()).toEqual([])
  } finally {
    await serveur.close()
  }
})
