// The life of the game on a desktop: one copy, one server, one window, and nothing left when it is closed.
import { existsSync, mkdirSync } from 'node:fs'
import type { Server } from 'node:http'
import { join } from 'node:path'
import { isSoftware } from '../src/shared/graphics-card'
import { dossierDuJeu } from './fenetre/dossier'
import { Fenetre, type OptionsFenetre } from './fenetre/fenetre'
import { verrouiller } from './fenetre/instance'
import { trouverNavigateur } from './fenetre/navigateur.mjs'
import { type Commande, commutateurs } from './serveur/commande'
import { PORT, PORT_ATELIER } from './serveur/ports.mjs'

export interface OptionsHote extends Commande {
  /** The built game. */
  jeu: string
  port?: number
  /** In place of the platform's folder for the game's data. */
  dossier?: string
}

async function servir(jeu: string, port: number): Promise<Server> {
  const { serveur } = await import('./serveur/http')
  const http = serveur(jeu)
  await new Promise<void>((pret, echec) => {
    http.once('error', (e: NodeJS.ErrnoException) =>
      echec(
        e.code === 'EADDRINUSE'
          ? new Error(
              `le port ${port} est déjà pris par un autre programme. Fermez-le, puis relancez le jeu.`,
            )
          : e,
      ),
    )
    http.listen(port, '127.0.0.1', pret)
  })
  return http
}

/** Runs the game until its window is closed. Resolves to the exit code. */
export async function demarrer(options: OptionsHote): Promise<number> {
  const { dev, fenetre, jeu, port = PORT, angle, secours } = options
  const moteurs = secours === undefined ? [angle] : [angle, secours]
  let ouverte: Fenetre | undefined
  let arret = false
  let verrou: Awaited<ReturnType<typeof verrouiller>> = null
  let http: Server | undefined
  try {
    const navigateur = trouverNavigateur()
    if (!navigateur)
      throw new Error(
        'aucun navigateur trouvé. Installez Chromium, Chrome ou Edge, ou nommez-le dans VANTOREL_NAVIGATEUR.',
      )
    const dossier = options.dossier ?? dossierDuJeu(navigateur)
    mkdirSync(dossier, { recursive: true })
    verrou = await verrouiller(dossier, () => void ouverte?.montrer().catch(() => {}))
    if (!verrou) return 0
    if (!dev) {
      if (!existsSync(join(jeu, 'jeu.html')))
        throw new Error("le jeu n'est pas construit. Lancez d'abord « npm run build ».")
      http = await servir(jeu, port)
    }
    const reglages: Omit<OptionsFenetre, 'commutateurs'> = {
      navigateur,
      profil: join(dossier, 'profil'),
      adresse: dev ? `http://127.0.0.1:${PORT_ATELIER}/jeu.html` : `http://127.0.0.1:${port}/`,
      pleinEcran: !fenetre,
    }
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
      process.on(signal, () => {
        arret = true
        void ouverte?.fermer()
      })
    const ouvrir = async (): Promise<void> => {
      if (arret) return
      ouverte = new Fenetre({ ...reglages, commutateurs: commutateurs({ angle: moteurs[0]! }) })
      // Asked before there is anything to see, and before the saves are touched.
      if (moteurs.length === 1 || !isSoftware(await ouverte.carte())) return ouverte.ouvrir()
      moteurs.shift()
      await ouverte.fermer()
      return ouvrir()
    }
    try {
      await ouvrir()
    } catch {
      // The browser of a copy that was just killed may still hold the profile for a moment.
      await ouverte?.fermer()
      await new Promise(fin => setTimeout(fin, 1500))
      await ouvrir()
    }
    await ouverte?.fermee
    return 0
  } catch (e) {
    console.error(`Vantorel : ${e instanceof Error ? e.message : e}`)
    await ouverte?.fermer()
    return 1
  } finally {
    http?.close()
    http?.closeAllConnections()
    verrou?.rendre()
  }
}
