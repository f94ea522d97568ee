// The development server, until it is stopped.
import { fileURLToPath } from 'node:url'
import { createServer } from 'vite'

/**
 * Gives an exit code: 1 when listening fails, after closing what was already created, otherwise a
 * promise that stays pending while the server runs and yields 0 once SIGINT or SIGTERM has closed
 * it.
 */
export async function atelier() {
  const serveur = await createServer({
    configFile: fileURLToPath(new URL('../vite.config.ts', import.meta.url)),
  })
  try {
    await serveur.listen()
  } catch (e) {
    console.error(`The development server cannot start: ${e.message}`)
    await serveur.close()
    return 1
  }
  const { port } = serveur.httpServer.address()
  console.log(`\n  Vantorel: http://127.0.0.1:${port}/accueil.html\n`)
  return new Promise(fin => {
    for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => serveur.close().then(() => fin(0)))
  })
}
