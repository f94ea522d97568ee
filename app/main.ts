// The program that a player starts. The game folder `jeu` lies beside it.
import { join } from 'node:path'
import { demarrer } from './hote'
import { lireCommande } from './serveur/commande'

process.exit(
  await demarrer({ ...lireCommande(process.argv.slice(2)), jeu: join(import.meta.dirname, 'jeu') }),
)
