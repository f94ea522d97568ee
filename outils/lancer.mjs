// Runs a TypeScript file in Node, which can't read the language by itself:
//   node outils/lancer.mjs outils/anims/marche.ts [arguments]
// The file sees its own arguments from process.argv[2] on.
import { resolve } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { createServer, createServerModuleRunner } from 'vite'

/** Runs `fichier` with everything that it imports, then `avec` its exports. */
export async function executer(fichier, avec = () => {}) {
  const serveur = await createServer({
    configFile: false,
    root: fileURLToPath(new URL('..', import.meta.url)),
    logLevel: 'error',
    appType: 'custom',
    optimizeDeps: { noDiscovery: true, include: [] },
    server: { middlewareMode: true, hmr: false, ws: false, watch: null },
  })
  const coureur = createServerModuleRunner(serveur.environments.ssr, { hmr: false })
  try {
    return await avec(await coureur.import(resolve(fichier)))
  } finally {
    await coureur.close()
    await serveur.close()
  }
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const [fichier, ...args] = process.argv.slice(2)
  if (!fichier) {
    console.error('node outils/lancer.mjs <file.ts> [arguments]')
    process.exit(2)
  }
  process.argv.splice(1, process.argv.length, resolve(fichier), ...args)
  await executer(fichier)
}
