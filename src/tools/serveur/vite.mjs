// Hangs the project server into Vite, and keeps what belongs to the authors out of the built game.
import { cp } from 'node:fs/promises'
import { resolve, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { DOSSIERS_VIVANTS, estAuxAuteurs } from './dossiers.mjs'

const SERVEUR = fileURLToPath(new URL('./index.ts', import.meta.url))

/**
 * @param {string} racine the game folder, Vite's public folder
 * @returns {import('vite').Plugin[]}
 */
export function projet(racine) {
  const vivants = DOSSIERS_VIVANTS.map(d => resolve(racine, d) + sep)
  /** @param {string} f */
  const ignored = f => vivants.some(d => `${resolve(f)}${sep}`.startsWith(d))
  let sortie = ''
  return [
    {
      name: 'vantorel:projet',
      apply: 'serve',
      config: ({ server }) => (server?.watch === null ? {} : { server: { watch: { ignored: [ignored] } } }),
      async configureServer(serveur) {
        const { createProjectServer } = await serveur.ssrLoadModule(SERVEUR)
        serveur.middlewares.use(createProjectServer(racine))
      },
    },
    {
      name: 'vantorel:copie-du-joueur',
      apply: 'build',
      config: () => ({ build: { copyPublicDir: false } }),
      configResolved({ root, build }) {
        sortie = resolve(root, build.outDir)
      },
      async writeBundle() {
        await cp(racine, sortie, {
          recursive: true,
          dereference: true,
          filter: source => !estAuxAuteurs(racine, source),
        })
      },
    },
  ]
}
