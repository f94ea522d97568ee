// The switches of the viewer's look. Each shows on its button, and is kept for the next visit.
import { libeller } from './ecran'
import { saveViewSettings } from './etat'
import type { FogDensity } from './types'
import type { Visionneuse } from './visionneuse'

const ouiNon = (id: string, nom: string, on: boolean) => libeller(id, `${nom} : ${on ? 'oui' : 'non'}`, on)

/**
 * With `store` false the look changes without being written to the saved settings. `resizeView`
 * takes no argument and works from the shared state, so `S.retro` is set first.
 */
export function setRetroLook({ S, plateau }: Visionneuse, on: boolean, store = true): void {
  S.retro = on
  ouiNon('retro', 'Rétro', on)
  plateau.resizeView()
  if (store) saveViewSettings(S)
}

export function setFogDensity({ S, plateau }: Visionneuse, density: FogDensity, store = true): void {
  S.fog = density
  // The button is lit for the dense fog only, as the label already names both densities.
  libeller('fog', `Brouillard : ${density}`, density === 'dense')
  plateau.updateFogRange()
  if (store) saveViewSettings(S)
}

/**
 * Sets the state and the button alone; the plateau isn't told, unlike for the other switches.
 */
export function setTorchOn({ S }: Visionneuse, on: boolean, store = true): void {
  S.torch = on
  ouiNon('torch', 'Lampe', on)
  if (store) saveViewSettings(S)
}

export function setShadowsOn({ S, plateau }: Visionneuse, on: boolean, store = true): void {
  S.shadows = on
  ouiNon('shadows', 'Ombres', on)
  plateau.applyShadows()
  if (store) saveViewSettings(S)
}
