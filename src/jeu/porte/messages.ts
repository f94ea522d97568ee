// What the page and the door's worker say to each other. Times in milliseconds unless said otherwise.
import type { DoorDescription } from '../types'

export type DoorOrder =
  | {
      type: 'init'
      toile: OffscreenCanvas
      d: DoorDescription
      w: number
      h: number
      effet?: boolean
      /** Seconds at which to capture the picture, for whoever inspects the animation. */
      images: number[] | null
    }
  | { type: 'taille'; w: number; h: number }
  | { type: 'liberer' }

export interface DoorCadence {
  images: number
  /** The longest interval between two pictures; how many were slow, and when each began and how long it was. */
  pire: number
  lentes: number
  lents: [start: number, length: number][]
}

interface DoorCapture {
  /** Seconds: the one asked for, and the one shown. */
  t: number
  vrai: number
  blob: Blob
}

export type DoorWorkerMessage =
  | { type: 'pret' | 'libere' }
  | { type: 'debut'; debut: number; charge: number; profil: [string, number][] }
  | ({ type: 'image' } & DoorCapture)
  | ({ type: 'fin'; origine: number } & DoorCadence)
  | { type: 'erreur'; message: string }

/** The running animation, for inspection. */
interface DoorInspection {
  d: DoorDescription
  debut: number
  cree: number | null
  charge: number | null
  duree: number
  son: string
  fil: 'worker' | 'principal'
  images: DoorCapture[]
  profil?: [string, number][]
  cadence?: DoorCadence
}

declare global {
  var __porte: DoorInspection | undefined
}
