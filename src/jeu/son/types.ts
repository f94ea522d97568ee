// What the audio hears of the game. The title screen has no session, and offers only the first half.
import type { Jeu } from '../types'

export type Ecoute = Pick<Jeu, 'P' | 'sound' | 'W' | 'map' | 'carte' | 'levels' | 'ui'> &
  Partial<
    Pick<
      Jeu,
      | 'cine'
      | 'p'
      | 'rebours'
      | 'baptises'
      | 'crane'
      | 'taken'
      | 'passage'
      | 'ouvrir'
      | 'ajouter'
      | 'apresTexte'
      | 'radio'
    >
  >
