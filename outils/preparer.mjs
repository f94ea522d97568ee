// What a fresh clone lacks: the packages, a browser, and for tests a screen.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { trouverNavigateur } from '../app/fenetre/navigateur.mjs'

const RACINE = fileURLToPath(new URL('..', import.meta.url))

export function verifierNode() {
  const [majeur, mineur] = process.versions.node.split('.').map(Number)
  if (majeur > 20 || (majeur === 20 && mineur >= 19)) return
  console.error(`Vantorel needs Node 20.19 or newer; this is ${process.versions.node}.`)
  process.exit(1)
}

/** Whether every package that the lock file asks of this machine is there in its version. */
function paquetsAJour() {
  const lire = fichier => JSON.parse(readFileSync(join(RACINE, fichier), 'utf8')).packages
  try {
    const la = lire('node_modules/.package-lock.json')
    return Object.entries(lire('package-lock.json')).every(
      ([nom, { version, optional, devOptional }]) =>
        nom === '' || (la[nom] ? la[nom].version === version : optional || devOptional),
    )
  } catch {
    return false
  }
}

export function installerPaquets() {
  if (paquetsAJour()) return
  console.log('Installing the packages…')
  const args = [existsSync(join(RACINE, 'node_modules')) ? 'install' : 'ci', '--no-audit', '--no-fund']
  const npm = process.env.npm_execpath
  const { status } = npm?.endsWith('.js')
    ? spawnSync(process.execPath, [npm, ...args], { cwd: RACINE, stdio: 'inherit' })
    : spawnSync('npm', args, { cwd: RACINE, stdio: 'inherit', shell: process.platform === 'win32' })
  if (status === 0) return
  console.error('The packages could not be installed.')
  process.exit(1)
}

const surPath = nom => (process.env.PATH ?? '').split(delimiter).some(d => existsSync(join(d, nom)))

function parApt(paquet) {
  if (process.platform !== 'linux' || process.getuid?.() !== 0 || !surPath('apt-get')) return false
  console.log(`Installing ${paquet} with apt…`)
  const apt = (...args) =>
    spawnSync('apt-get', args, {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    }).status === 0
  return apt('update') && apt('install', '-y', '--no-install-recommends', paquet)
}

/** Makes sure of a browser, or says in one line what to do. */
export function exigerNavigateur() {
  const choisi = process.env.VANTOREL_NAVIGATEUR
  if (trouverNavigateur() || (!choisi && parApt('chromium') && trouverNavigateur())) return true
  if (choisi) console.error(`VANTOREL_NAVIGATEUR names no program that can be run: ${choisi}`)
  else
    console.error(
      'No browser found: install Chromium, Chrome or Edge, or name its program in VANTOREL_NAVIGATEUR.',
    )
  return false
}

/** The tests of the game's window need a screen: this one, or a virtual one. */
export function exigerEcran() {
  if (process.platform !== 'linux' || process.env.DISPLAY || surPath('Xvfb') || parApt('xvfb')) return true
  console.error('No screen found for the window tests: install Xvfb, or run them on a desktop.')
  return false
}
