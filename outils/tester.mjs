// Everything that must hold before a change is shared. Ends with one line of counts.
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { construirePourEssais } from './construire.mjs'
import { executer } from './lancer.mjs'

const RACINE = fileURLToPath(new URL('..', import.meta.url))

const compte = { reussis: 0, echoues: 0 }

function noter(nom, reussi, detail = '') {
  compte[reussi ? 'reussis' : 'echoues']++
  console.log(`${reussi ? 'passed' : 'FAILED'}  ${nom}${detail && `: ${detail}`}`)
}

/** Runs a package's program in Node. Resolves to its exit code and what it printed, unless it prints here. */
function programme(fichier, args, visible = false) {
  return new Promise(fin => {
    const enfant = spawn(process.execPath, [join(RACINE, 'node_modules', fichier), ...args], {
      cwd: RACINE,
      stdio: ['ignore', visible ? 'inherit' : 'pipe', visible ? 'inherit' : 'pipe'],
    })
    // Piped output gathers here. With `visible` the child writes straight to this terminal and
    // both streams are null, hence the `?.`, and `texte` stays empty.
    let texte = ''
    for (const flux of [enfant.stdout, enfant.stderr]) flux?.on('data', morceau => (texte += morceau))
    enfant.on('error', e => fin({ code: 1, texte: String(e) }))
    // `close` comes after the streams have ended, so `texte` is complete. If `error` came first,
    // this second call of `fin` changes nothing. A child killed by a signal gives a null code,
    // which `verifier` counts as a failure.
    enfant.on('close', code => fin({ code, texte }))
  })
}

async function verifier(nom, fichier, args) {
  const { code, texte } = await programme(fichier, args)
  if (code !== 0) console.log(texte)
  noter(nom, code === 0)
}

async function essais(dossier) {
  const rapport = join(dossier, 'essais.json')
  const args = ['run', '--reporter=default', '--reporter=json', `--outputFile.json=${rapport}`]
  const { code } = await programme('vitest/vitest.mjs', args, true)
  // These zeros stand when the report is absent or isn't valid JSON; the exit code then decides
  // alone.
  let resultat = { numPassedTests: 0, numFailedTests: 0, testResults: [] }
  try {
    resultat = JSON.parse(readFileSync(rapport, 'utf8'))
  } catch {
    console.log('The tests left no report.')
  }
  // A file that can't be read has no tests, and still is a failure.
  const illisibles = resultat.testResults.filter(
    f => f.status === 'failed' && f.assertionResults.length === 0,
  )
  const echoues = resultat.numFailedTests + illisibles.length
  compte.reussis += resultat.numPassedTests
  // The larger of the two, not the sum: three failed tests with exit code 1 count as 3, while no
  // failed test with exit code 1 still counts as 1.
  compte.echoues += Math.max(echoues, code === 0 ? 0 : 1)
}

export async function tester() {
  const dossier = mkdtempSync(join(tmpdir(), 'vantorel-'))
  try {
    await Promise.all([
      verifier('linter', '@biomejs/biome/bin/biome', ['check', '.', '--max-diagnostics=60']),
      verifier('types', 'typescript/bin/tsc', ['--noEmit']),
    ])
    await essais(dossier)
    try {
      const jeu = await construirePourEssais(join(dossier, 'dist'))
      noter('build', true)
      // Each trial reports through `noter` into the same counts. If this throws, the build stays
      // counted as passed and the catch adds one failure.
      await executer(join(RACINE, 'outils/partie/epreuves.ts'), ({ eprouver }) => eprouver(jeu, noter))
    } catch (e) {
      noter('build and play', false, e.stack ?? String(e))
    }
  } finally {
    // Must come last, since the test report and the build that is played both lie in this folder.
    rmSync(dossier, { recursive: true, force: true })
  }
  console.log(`${compte.reussis} passed, ${compte.echoues} failed`)
  // A run in which nothing passed is a failure too, even with no failures counted.
  return compte.echoues === 0 && compte.reussis > 0 ? 0 : 1
}
