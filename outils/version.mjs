// The game's `version.json`: `empreinte` changes whenever the built code does, `construit` is when it was built.
import { createHash } from 'node:crypto'

/** @returns {import('vite').Plugin[]} */
export function version() {
  // `apply` keeps one plugin for builds and the other for the development server.
  return [
    {
      name: 'vantorel:version',
      apply: 'build',
      enforce: 'post',
      generateBundle: {
        order: 'post',
        handler(_, lot) {
          const somme = createHash('sha256')
          // Sorted, so that the order in which files entered the bundle can't alter the digest.
          for (const nom of Object.keys(lot).sort()) {
            const piece = lot[nom]
            // The name is hashed as well, so a renamed file changes `empreinte` even with equal
            // content.
            somme.update(nom).update(piece.type === 'chunk' ? piece.code : piece.source)
          }
          const source = JSON.stringify({
            empreinte: somme.digest('hex').slice(0, 16),
            construit: new Date().toISOString(),
          })
          // Emitted after the digest is taken, so the build time never feeds into `empreinte`.
          this.emitFile({ type: 'asset', fileName: 'version.json', source })
        },
      },
    },
    {
      name: 'vantorel:version-de-travail',
      apply: 'serve',
      configureServer(serveur) {
        // Made once, so every request gets the time the server was set up.
        const texte = JSON.stringify({ empreinte: 'atelier', construit: new Date().toISOString() })
        serveur.middlewares.use('/version.json', (_, reponse) => {
          reponse.setHeader('Content-Type', 'application/json')
          reponse.end(texte)
        })
      },
    },
  ]
}
