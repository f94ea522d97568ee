/*
 * Configures Vite to serve the pages under `src` and to build the listed ones into `dist/jeu`. The
 * relative `base` lets the built pages load their assets from whatever folder holds them.
 */
import { existsSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vite'
import { PORT_ATELIER } from './app/serveur/ports.mjs'
import { version } from './outils/version.mjs'
import { projet } from './src/tools/serveur/vite.mjs'

const ici = (chemin: string) => fileURLToPath(new URL(chemin, import.meta.url))

/** The front ends that a player's copy holds; pages for developers are served but never built. */
const FRONTS = ['jeu', 'player', 'licences', 'index', 'monster', 'monde', 'carte', 'bibliotheque']

/**
 * A listed name whose HTML file is absent is dropped here, since Rollup would fail on a missing
 * input.
 */
const entrees = Object.fromEntries(
  FRONTS.map(nom => [nom, ici(`./src/${nom}.html`)]).filter(([, fichier]) => existsSync(fichier!)),
)

/**
 * `outDir` lies outside `root`, where Vite empties the folder only if `emptyOutDir` is set
 * explicitly.
 */
export default defineConfig({
  root: ici('./src'),
  publicDir: ici('./app/jeu'),
  cacheDir: ici('./node_modules/.vite'),
  appType: 'mpa',
  base: './',
  worker: { format: 'es' },
  plugins: [projet(ici('./app/jeu')), version()],
  server: { host: '127.0.0.1', port: PORT_ATELIER, strictPort: true },
  build: {
    outDir: ici('./dist/jeu'),
    emptyOutDir: true,
    target: 'es2022',
    chunkSizeWarningLimit: 4000,
    rollupOptions: { input: entrees },
  },
})
