// Makes the model files of the C4 charges and the detonator: node outils/objets/generer.mjs
// Their icons are made from these files, so run outils/icones/generer.mjs afterwards.
import { ecrireDepuisLeNavigateur } from './ecrire.mjs'

await ecrireDepuisLeNavigateur('outils/objets/fichiers.ts', 'objets3d')
