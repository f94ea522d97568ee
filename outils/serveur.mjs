// A page server for one picture, test walk or benchmark: free port, nothing watched, nothing cached on disk.
import { createReadStream } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { createServer } from 'vite'
import { projet } from '../src/tools/serveur/vite.mjs'

export const RACINE = fileURLToPath(new URL('..', import.meta.url))

/** Stands in for Vite's client: style sheets, but no socket and no reload in the middle of a picture. */
const CLIENT = `const feuilles = new Map()
export function updateStyle(id, css) {
  if (!feuilles.has(id)) feuilles.set(id, document.head.appendChild(document.createElement('style')))
  feuilles.get(id).textContent = css
}
export const removeStyle = id => feuilles.get(id)?.remove()
const rien = () => {}
export const createHotContext = () => ({ data: {}, accept: rien, dispose: rien, prune: rien, on: rien, send: rien })
export const injectQuery = url => url`

const sansClient = {
  name: 'page-seule',
  configureServer(serveur) {
    serveur.middlewares.use((requete, reponse, suite) => {
      const chemin = (requete.url ?? '').split('?')[0]
      // three's own files go out as they are: reading their 60,000 lines takes Vite a second each time.
      const trois = /\/three\/build\/(three\.\w+\.js)$/.exec(chemin)?.[1]
      if (!trois && chemin !== '/@vite/client') return suite()
      reponse.setHeader('Content-Type', 'text/javascript')
      if (trois)
        createReadStream(`${RACINE}node_modules/three/build/${trois}`).on('error', suite).pipe(reponse)
      else reponse.end(CLIENT)
    })
  },
}

/**
 * Serves `src/` as the development server does. Returns its address and `fermer`.
 * @param {string} [copie] a folder that takes the place of the game's for all that the tools read and write
 */
export async function servirPages(copie) {
  const serveur = await createServer({
    configFile: `${RACINE}vite.config.ts`,
    logLevel: 'error',
    clearScreen: false,
    plugins: [sansClient, copie && { ...projet(copie)[0], enforce: 'pre' }],
    // three is made of modules already. Bundling it first would let servers that run side by side
    // overwrite each other's copy.
    optimizeDeps: { noDiscovery: true, include: [] },
    server: { host: '127.0.0.1', port: 0, strictPort: false, hmr: false, ws: false, watch: null },
  })
  await serveur.listen()
  return {
    adresse: `http://127.0.0.1:${serveur.httpServer.address().port}/`,
    fermer: () => serveur.close(),
  }
}
