// Makes the inventory's icons: node outils/icones/generer.mjs
// A few items carry text in the system's serif font: with other fonts installed, their icons differ by some pixels.
import { ecrireDepuisLeNavigateur } from '../objets/ecrire.mjs'

await ecrireDepuisLeNavigateur('outils/icones/icones.ts', 'objets')
