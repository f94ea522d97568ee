// Starts the viewer on the page's markup, and makes the handle by which scripts drive it.
import type { MapItem, Triple } from '../../world/types'
import { brancherChoixPerso } from './choix-perso'
import { brancherCommandes } from './commandes'
import { montrerAttente, renderHelp } from './ecran'
import { setFloor } from './etages'
import { readViewSettings } from './etat'
import { enterTarget } from './portes'
import { setFogDensity, setRetroLook, setShadowsOn, setTorchOn } from './reglages'
import { Visionneuse } from './visionneuse'

/**
 * Wires the controls of one viewer, applies the kept settings and starts the frame loop before the
 * first map is asked for, so the loop doesn't wait for it. The handle shares its state record with
 * the controls and the loop: what a script sets there is what the next frame works with.
 */
const PAS_MAX = 0.1

export type Poignee = ReturnType<typeof poignee>

/** `pret` ends when the address's map is open, or the list of maps shows. */
export function demarrer(adresse: URLSearchParams): { monde: Poignee; pret: Promise<void> } {
  const v = new Visionneuse()
  const { S, plateau } = v
  const { retro, fog, torch, shadows, mode } = readViewSettings()
  // Must come before `brancherChoixPerso`, which fills the list from `S.perso`.
  S.perso = adresse.get('perso') ?? S.perso
  addEventListener('resize', () => plateau.resizeView())
  brancherCommandes(v)
  brancherChoixPerso(S)
  renderHelp(S)
  setRetroLook(v, retro, false)
  setFogDensity(v, fog, false)
  setTorchOn(v, torch, false)
  setShadowsOn(v, shadows, false)

  let avant: number | undefined
  plateau.renderer.setAnimationLoop(maintenant => {
    // The first frame has no forerunner and lasts 0 s. A gap of 5000 ms, as after a hidden tab,
    // counts as 0.1 s and not 5.
    v.frameLoop(Math.min(PAS_MAX, (maintenant - (avant ?? maintenant)) / 1000))
    avant = maintenant
  })
  return { monde: poignee(v), pret: ouvrir(v, adresse.get('carte'), mode === 'walk') }
}

async function ouvrir(v: Visionneuse, carte: string | null, aPied: boolean): Promise<void> {
  if (!carte) {
    montrerAttente(null)
    return v.openMapPicker()
  }
  if (!(await v.openMap(carte))) return
  if (aPied) await v.basculerMode()
  v.updateStatus()
}

function poignee(v: Visionneuse) {
  const { S, plateau, notes, viseur } = v
  const { scene, camera, renderer } = plateau
  return {
    S,
    scene,
    camera,
    renderer,
    notes,
    raycaster: viseur.raycaster,
    // A getter, because `S.world` can be replaced after the handle is made.
    get world() {
      return S.world
    },
    openMap: v.openMap.bind(v),
    setMode: v.setMode.bind(v),
    flyToNote: v.flyToNote.bind(v),
    noteAt: v.noteAt.bind(v),
    click: v.click.bind(v),
    go: v.go.bind(v),
    setFloor: (id: string | null, cut?: boolean) => setFloor(S, id, cut),
    enterTarget: (item?: MapItem | null) => S.world && enterTarget(S.world, item),
    view(pos: Triple, yaw: number, pitch: number): void {
      S.fly.pos.fromArray(pos)
      Object.assign(S.fly, { yaw, pitch })
      S.flight = null
    },
    // Replaces the whole set, so an empty list lets go of all keys.
    hold(codes: string[]): void {
      S.keys = new Set(codes)
    },
    // Runs beside the animation loop and isn't capped by `PAS_MAX`; `step(30)` advances by one
    // second.
    step(n = 1, dt = 1 / 30): void {
      for (let i = 0; i < n; i++) v.frameLoop(dt)
    },
    // Draws just before reading: a WebGL canvas may be blank once its picture has been presented.
    shot(): string {
      plateau.render()
      return renderer.domElement.toDataURL('image/png')
    },
  }
}
