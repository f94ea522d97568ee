// The game's window, in the real browser on a real or virtual screen.
import { spawn } from 'node:child_process'
import { chmodSync, cpSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { PATIENCE } from '../outils/navigateur.mjs'
import { ouvrirEcran } from './fenetre/ecran-essai'
import { Fenetre } from './fenetre/fenetre'
import { trouverNavigateur } from './fenetre/navigateur.mjs'
import { demarrer } from './hote'
import { commutateurs, lireCommande } from './serveur/commande'
import { serveur } from './serveur/http'

/**
 * The served game, the browser's profile and the hosts' own folders all lie below this one fresh
 * folder, so removing it at the end takes them all.
 */
const racine = mkdtempSync(join(tmpdir(), 'vantorel-'))
const jeu = join(racine, 'jeu')
let fermerEcran = () => {}
let http: Server
let fenetre: Fenetre | undefined

/**
 * Retries the assertion every 100 ms until it holds, since the window and the page change some
 * time after they are told to. What must already be true is checked without it.
 */
const bientot = (essai: () => Promise<void>) => vi.waitFor(essai, { timeout: PATIENCE / 2, interval: 100 })

const port = () => (http.address() as AddressInfo).port

beforeAll(async () => {
  fermerEcran = await ouvrirEcran()
  mkdirSync(jeu)
  writeFileSync(join(jeu, 'version.json'), '{}')
  // The title differs from the one expected later, so its replacement can be seen. `touches` lives
  // in the document: a reload starts it empty again, which the test of the keys relies on.
  writeFileSync(
    join(jeu, 'jeu.html'),
    `<!doctype html><html><head><title>Autre</title></head><body>Le jeu
    <script>
      window.touches = []
      addEventListener('keydown', e => touches.push(e.key))
    </script></body></html>`,
  )
  cpSync(join(jeu, 'jeu.html'), join(jeu, 'suite.html'))
  http = serveur(jeu)
  // Port 0 lets the system pick a free one. It then stays the same for the whole run, and with it
  // the origin to which the browser ties localStorage.
  await new Promise<void>(pret => http.listen(0, '127.0.0.1', pret))
})

// Runs after a failed test too, so no browser keeps the shared profile busy. A window that the
// test has closed itself is closed a second time here, which `fermer` has to bear.
afterEach(async () => {
  await fenetre?.fermer()
  fenetre = undefined
})

afterAll(async () => {
  http.closeAllConnections()
  http.close()
  fermerEcran()
  // The browser's helpers outlive it by a moment, and may still write into the profile.
  await rm(racine, { recursive: true, force: true, maxRetries: 20 })
})

/**
 * Each window gets the same profile and address, so what one test stores is still there for the
 * next. Tests therefore use different storage keys.
 */
async function ouvrir(pleinEcran = false) {
  fenetre = new Fenetre({
    navigateur: trouverNavigateur()!,
    profil: join(racine, 'profil'),
    adresse: `http://127.0.0.1:${port()}/`,
    commutateurs: commutateurs({ angle: 'vulkan' }),
    pleinEcran,
  })
  await fenetre.ouvrir()
  return fenetre
}

/**
 * Evaluates in the page, waits for a promise if there is one, and hands back a plain copy of the
 * value. An exception in the page becomes a rejection here. `gestes` makes the call count as a
 * user's gesture, without which a browser may block `window.open` anyway and prove nothing about
 * the host.
 */
async function dans(f: Fenetre, expression: string, gestes = false) {
  const parametres = { expression, returnByValue: true, awaitPromise: true, userGesture: gestes }
  const { result, exceptionDetails } = await f.page('Runtime.evaluate', parametres)
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result.value
}

async function frapper(f: Fenetre, key: string, modifiers = 0, code = key, windowsVirtualKeyCode = 0) {
  const touche = { key, code, modifiers, windowsVirtualKeyCode }
  await f.page('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...touche })
  await f.page('Input.dispatchKeyEvent', { type: 'keyUp', ...touche })
}

/**
 * The port is busy until `liberer` resolves. Afterwards its number serves as one that a host can
 * take.
 */
async function prendrePort() {
  const occupant = createServer()
  await new Promise<void>(pret => occupant.listen(0, '127.0.0.1', pret))
  const liberer = () => new Promise(fin => occupant.close(fin))
  return { pris: (occupant.address() as AddressInfo).port, liberer }
}

const etat = async (f: Fenetre) => (await f.etat()).bounds.windowState

test('the page knows its host, draws in 3D, keeps its storage and its window', async () => {
  const f = await ouvrir()
  expect(await dans(f, 'navigator.userAgent')).toMatch(/Chrome\/.* Vantorel\/1\.0$/)
  expect(await dans(f, '!!document.createElement("canvas").getContext("webgl2")')).toBe(true)
  expect(await dans(f, '[outerWidth, outerHeight]')).toEqual([1280, 720])
  await bientot(async () => expect(await dans(f, 'document.title')).toBe('Vantorel'))
  // Read back at once, without `bientot`: the page's assignment must have no visible effect by the
  // next evaluation.
  await dans(f, 'document.title = "Autre"')
  expect(await dans(f, 'document.title')).toBe('Vantorel')

  // Neither to another origin nor into a second window.
  await dans(f, `location.href = 'http://localhost:${port()}/'; window.open('/suite.html'); 0`, true)
  // A refusal changes nothing that could be waited for, and the old address would also be read
  // while a navigation was still under way. Hence a fixed pause before looking.
  await new Promise(fin => setTimeout(fin, 400))
  expect(await dans(f, 'location.href')).toBe(`http://127.0.0.1:${port()}/`)
  await bientot(async () => {
    const { targetInfos } = await f.tube.envoyer('Target.getTargets')
    expect(targetInfos.filter((t: { type: string }) => t.type === 'page')).toHaveLength(1)
  })

  // After a change of page, which a browser takes as a reason not to close its window.
  await dans(f, 'location.href = "/suite.html"')
  await bientot(async () => expect(await dans(f, 'location.pathname')).toBe('/suite.html'))
  await dans(f, 'localStorage.partie = "chapitre 3"')
  // The page may vanish before it can answer, so a rejection here is expected. That the window
  // really closed is shown by `fermee`.
  await dans(f, 'window.close()').catch(() => {})
  await f.fermee
  const suivante = await ouvrir()
  expect(await dans(suivante, 'localStorage.partie')).toBe('chapitre 3')
})

test('a save outlives a browser that is killed the moment after it was made', async () => {
  // Each round first reads what the round before wrote: nothing in round 1, "partie 1" in round 2.
  // VANTOREL_CHUTES raises the number of rounds for a longer trial.
  for (let tour = 1; tour <= Number(process.env.VANTOREL_CHUTES ?? 3); tour++) {
    const f = await ouvrir()
    const lire = () => dans(f, 'localStorage.getItem("vantorel.sauvegardes")')
    expect(await lire()).toBe(tour === 1 ? null : `partie ${tour - 1}`)
    // Asked before the save, so that nothing but the kill comes after it.
    const { processInfo } = await f.tube.envoyer('SystemInfo.getProcessInfo')
    await dans(f, `localStorage.setItem('vantorel.sauvegardes', 'partie ${tour}')`)
    // The browser itself last: its helpers go when it goes.
    for (const { id } of processInfo.toReversed()) process.kill(id, 'SIGKILL')
    await f.fermee
  }
})

test('it opens in full screen unless the player has turned that off', async () => {
  // The first pass finds no stored option and gets full screen. It then stores the refusal, which
  // the second pass must obey although the host again asks for full screen.
  for (const attendu of ['fullscreen', 'normal']) {
    const f = await ouvrir(true)
    await bientot(async () => expect(await etat(f)).toBe(attendu))
    await dans(f, `localStorage.setItem('vantorel.options', '{"pleinEcran":false}')`)
    await f.fermer()
  }
})

test('keys and messages reach the host, and only the page keeps what is its own', async () => {
  const f = await ouvrir()
  await frapper(f, 'F11', 0, 'F11', 122)
  await bientot(async () => expect(await etat(f)).toBe('fullscreen'))
  // Sent once as a warning and once as a log: the level of the console message makes no
  // difference.
  await dans(f, 'console.warn("vantorel:fenetre")')
  await bientot(async () => expect(await etat(f)).toBe('normal'))
  await dans(f, 'console.log("vantorel:plein-ecran")')
  await bientot(async () => expect(await etat(f)).toBe('fullscreen'))
  // Modifier 2 is Control. The page must see the key while the window stays open, and the list
  // holding "w" alone also shows that F11 never reached the page.
  await frapper(f, 'w', 2, 'KeyW', 87)
  expect(await dans(f, 'touches')).toEqual(['w'])
  // Had the page received this key without a reload, the list would be "w", "r". Empty means a new
  // document.
  await frapper(f, 'r', 2, 'KeyR', 82)
  await bientot(async () => expect(await dans(f, 'touches')).toEqual([]))

  // The session takes the mouse back: refused at first, as after Escape.
  await dans(
    f,
    `window.__jeu = { appels: [], reprendreSouris(hote) {
      this.appels.push(hote)
      if (this.appels.length > 2) document.body.requestPointerLock()
    } }
    console.log('vantorel:reprendre-souris')`,
  )
  await bientot(async () => expect(await dans(f, '!!document.pointerLockElement')).toBe(true))
  expect(await dans(f, '__jeu.appels.every(hote => hote === true)')).toBe(true)
})

test('a second start leaves the game to the first; failures are told and end the host', async () => {
  const { pris, liberer } = await prendrePort()
  const plaintes = vi.spyOn(console, 'error').mockImplementation(() => {})
  const options = { jeu, dossier: join(racine, 'hote'), ...lireCommande(['--fenetre']) }
  expect(await demarrer({ ...options, port: pris })).toBe(1)
  expect(plaintes.mock.lastCall![0]).toContain(`port ${pris} est déjà pris`)
  // The missing jeu.html is noticed before any port is opened, so the port still held above plays
  // no part.
  expect(await demarrer({ ...options, jeu: racine })).toBe(1)
  expect(plaintes.mock.lastCall![0]).toContain("n'est pas construit")
  plaintes.mockRestore()
  await liberer()

  // A host needs a process of its own here, because it is to be killed and its exit code read. The
  // relative import is resolved from the working directory, which must be the project's root.
  // `fin` listens from the start, so an early exit isn't missed, and gives the signal's name if
  // there is no code.
  const lancer = () => {
    const script = `import { executer } from './outils/lancer.mjs'
      process.exit(await executer('app/hote.ts', m => m.demarrer(${JSON.stringify({ ...options, port: pris })})))`
    const hote = spawn(process.execPath, ['--input-type=module', '-e', script], { stdio: 'inherit' })
    return { hote, fin: new Promise(fin => hote.once('exit', (code, signal) => fin(code ?? signal))) }
  }
  const joue = () =>
    fetch(`http://127.0.0.1:${pris}/`).then(
      r => r.ok,
      () => false,
    )
  const premier = lancer()
  await bientot(async () => expect(await joue()).toBe(true))
  // The first copy holds the lock on the folder, so this one returns 0 before it reaches the port.
  expect(await lancer().fin).toBe(0)
  expect(await joue()).toBe(true)

  // Killed outright, it takes its browser along, and the next start finds everything free.
  premier.hote.kill('SIGKILL')
  await premier.fin
  const suivant = lancer()
  await bientot(async () => expect(await joue()).toBe(true))
  suivant.hote.kill('SIGTERM')
  // The signal closes the window and `demarrer` then returns normally: 0, not "SIGTERM".
  expect(await suivant.fin).toBe(0)
  expect(await joue()).toBe(false)
})

const [CARTE, SANS] = [
  'ANGLE (AMD, Radeon RX 580, OpenGL 4.6)',
  'ANGLE (Google, Vulkan 1.3.0 (SwiftShader Device))',
]

// Columns: platform, arguments, the graphics card reported for each backend, and the backends
// expected in order. With software under Vulkan and a card under gl, the host closes the first
// browser and starts a second. With software under both, gl is kept, since the last backend left
// isn't questioned. A chosen backend has no fallback.
test.skipIf(process.platform === 'win32').each([
  ['a driver for Vulkan', 'linux', [], { vulkan: CARTE }, ['vulkan']],
  ['one for OpenGL alone', 'linux', [], { vulkan: SANS, gl: CARTE }, ['vulkan', 'gl']],
  ['no driver at all', 'linux', [], { vulkan: SANS, gl: 'llvmpipe' }, ['vulkan', 'gl']],
  ['a backend of the player’s choice', 'linux', ['--angle=vulkan'], { vulkan: SANS, gl: CARTE }, ['vulkan']],
  ['another system', 'win32', [], { d3d11: 'Microsoft Basic Render Driver' }, ['d3d11']],
])('with %s', async (nom, plateforme, args, cartes, attendus) => {
  const navigateur = join(racine, 'navigateur.mjs')
  cpSync(join(import.meta.dirname, 'fenetre/navigateur-essai.mjs'), navigateur)
  chmodSync(navigateur, 0o755)
  vi.stubEnv('VANTOREL_NAVIGATEUR', navigateur)
  vi.stubEnv('CARTES', JSON.stringify(cartes))
  // A folder for each row, so the list of starts begins empty.
  const dossier = join(racine, nom)
  const { pris, liberer } = await prendrePort()
  await liberer()
  const code = await demarrer({ ...lireCommande(args, plateforme), jeu, dossier, port: pris })
  // Before the assertions, so a failing row doesn't leave its environment to the next.
  vi.unstubAllEnvs()
  expect(code).toBe(0)
  const departs = readFileSync(join(dossier, 'profil/departs'), 'utf8').trim().split('\n')
  const [premier, ...suivants] = departs.map(ligne => JSON.parse(ligne))
  expect(premier).toMatchObject({ page: 200, args: expect.arrayContaining([`--use-angle=${attendus[0]}`]) })
  // The second start differs in nothing else.
  const avec = (angle: string) =>
    premier.args.map((a: string) => a.replace(/^--use-angle=.*/, `--use-angle=${angle}`))
  // One expected backend leaves an empty list here, which means no second start at all.
  expect(suivants).toEqual(attendus.slice(1).map(angle => ({ page: 200, args: avec(angle) })))
})
