// Every npm command of the project starts here, with nothing but Node: what is missing gets installed first.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { exigerEcran, exigerNavigateur, installerPaquets, verifierNode } from './preparer.mjs'

const [nom, ...args] = process.argv.slice(2)

/**
 * What a method resolves to becomes the exit code. Modules are imported inside the methods because
 * construire.mjs loads vite at its top, which installerPaquets may first have to install.
 */
const COMMANDES = {
  async start() {
    if (!exigerNavigateur()) return 1
    const { construire } = await import('./construire.mjs')
    const dossier = await construire()
    const hote = spawn(process.execPath, [join(dossier, 'main.mjs'), ...args], { stdio: 'inherit' })
    // The terminal's Ctrl+C reaches the host as well; it closes its window and ends by itself.
    process.on('SIGINT', () => {})
    process.on('SIGTERM', () => hote.kill('SIGTERM'))
    // A host ended by a signal has a null code, which counts as 1; otherwise its own code is
    // passed on.
    return new Promise(fin => hote.on('exit', code => fin(code ?? 1)))
  },
  async test() {
    if (!exigerNavigateur() || !exigerEcran()) {
      console.log('0 passed, 1 failed')
      return 1
    }
    return (await import('./tester.mjs')).tester()
  },
  async dev() {
    return (await import('./atelier.mjs')).atelier()
  },
  async photo() {
    if (!exigerNavigateur()) return 1
    return (await import('./photo.mjs')).photo(args)
  },
  async bench() {
    if (!exigerNavigateur()) return 1
    return (await import('./bench.mjs')).bench(args)
  },
  async partie() {
    if (!exigerNavigateur()) return 1
    const { construirePourEssais } = await import('./construire.mjs')
    const { executer } = await import('./lancer.mjs')
    return executer('outils/partie/partie.ts', ({ partie }) => partie(args, construirePourEssais))
  },
  async build() {
    await (await import('./construire.mjs')).construire()
    return 0
  },
}

// hasOwn keeps inherited names such as toString from passing as commands. A missing name becomes
// '' and gets the same list and exit code 2.
if (!Object.hasOwn(COMMANDES, nom ?? '')) {
  console.error(`commands: ${Object.keys(COMMANDES).join(', ')}`)
  process.exit(2)
}
// Preparation waits until the name is known, so a mistyped command installs nothing.
verifierNode()
installerPaquets()
process.exit(await COMMANDES[nom]())
