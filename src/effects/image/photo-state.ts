// How far the camcorder look has come, for whoever listens to the window's `vantorel-photo`.

import type { PhotoState } from '../types'

export const photoState: PhotoState = { etat: 'arret', raison: '', ms: 0 }

export function notifyPhotoState(): void {
  window.dispatchEvent(new CustomEvent('vantorel-photo', { detail: photoState }))
}
