// Builds what a player copies to his disk: `main.mjs`, the host, beside `jeu/`, the game folder it serves.
// Only what has changed since the last time is built again.
import { createHash } from 'node:crypto'
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join, relative, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'
import { CARTE_D_ESSAI, estAuxAuteurs } from '../src/tools/serveur/dossiers.mjs'

const RACINE = fileURLToPath(new URL('..', import.meta.url))
const DONNEES = join(RACINE, 'app/jeu')

const enSlashs = chemin => chemin.split(sep).join('/')
const horsJeu = fichier => /\.(test|bench)\.ts$|(^|\/)(planche\.|accueil\.|banc\.)/.test(fichier)
const auxAuteurs = fichier => estAuxAuteurs(DONNEES, fichier)

/** Changes when a file appears, goes, or is written to. */
function trace(lieux, saufSi = () => false) {
  const somme = createHash('sha256')
  const voir = chemin => {
    const etat = statSync(chemin, { throwIfNoEntry: false })
    if (!etat || saufSi(chemin)) return
    if (etat.isDirectory()) for (const nom of readdirSync(chemin).sort()) voir(join(chemin, nom))
    else somme.update(`${relative(RACINE, chemin)} ${etat.size} ${etat.mtimeMs}\n`)
  }
  for (const lieu of lieux) voir(join(RACINE, lieu))
  return somme.digest('hex')
}

/** The game's data without its pages: each entry of the folder is replaced as a whole. */
function copierDonnees(jeu, avant) {
  const entrees = readdirSync(DONNEES)
  for (const nom of new Set([...avant, ...entrees])) rmSync(join(jeu, nom), { recursive: true, force: true })
  cpSync(DONNEES, jeu, { recursive: true, dereference: true, filter: source => !auxAuteurs(source) })
}

export async function construire(sortie = join(RACINE, 'dist')) {
  const jeu = join(sortie, 'jeu')
  const carnet = join(sortie, '.construit.json')
  const avant = existsSync(carnet) ? JSON.parse(readFileSync(carnet, 'utf8')) : {}
  const communs = ['package-lock.json', 'outils/construire.mjs']
  const apres = {
    pages: trace([...communs, 'src', 'vite.config.ts', 'outils/version.mjs'], f => horsJeu(enSlashs(f))),
    hote: trace([...communs, 'app/main.ts', 'app/hote.ts', 'app/serveur', 'app/fenetre', 'src/shared'], f =>
      horsJeu(enSlashs(f)),
    ),
    donnees: trace(['app/jeu'], auxAuteurs),
    entrees: readdirSync(DONNEES),
  }
  const perime = cle => avant[cle] !== apres[cle]
  const debut = Date.now()
  const fait = []

  if (perime('pages') || !existsSync(join(jeu, 'jeu.html'))) {
    await build({ configFile: join(RACINE, 'vite.config.ts'), logLevel: 'warn', build: { outDir: jeu } })
    fait.push('pages')
  } else if (perime('donnees')) {
    copierDonnees(jeu, avant.entrees)
    fait.push('data')
  }
  if (perime('hote') || !existsSync(join(sortie, 'main.mjs'))) {
    await build({
      configFile: false,
      root: RACINE,
      logLevel: 'warn',
      publicDir: false,
      build: {
        ssr: 'app/main.ts',
        outDir: sortie,
        emptyOutDir: false,
        target: 'node20',
        rollupOptions: { output: { entryFileNames: 'main.mjs', codeSplitting: false } },
      },
    })
    fait.push('host')
  }
  if (fait.length > 0) {
    mkdirSync(sortie, { recursive: true })
    writeFileSync(carnet, JSON.stringify(apres))
    console.log(`Built ${fait.join(', ')} in ${((Date.now() - debut) / 1000).toFixed(1)} s.`)
  }
  return sortie
}

/** The same with the trial maps, which a player's copy never holds. Answers the game folder. */
export async function construirePourEssais(sortie = join(RACINE, '.cache/essais')) {
  const jeu = join(await construire(sortie), 'jeu')
  const cartes = readdirSync(join(DONNEES, 'worlds')).map(nom => `worlds/${nom}`)
  for (const carte of cartes.filter(c => CARTE_D_ESSAI.test(c)))
    cpSync(join(DONNEES, carte), join(jeu, carte))
  return jeu
}
