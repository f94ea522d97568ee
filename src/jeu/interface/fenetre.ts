// The game's window: full screen or not.
import { inDesktopApp, inMobileApp, readOptions } from '../etat/options'

export function setFullscreen(on: boolean): void {
  if (inMobileApp) return
  // The desktop host listens to the console.
  if (inDesktopApp) console.log(on ? 'vantorel:plein-ecran' : 'vantorel:fenetre')
  else if (on && !document.fullscreenElement) document.documentElement.requestFullscreen?.().catch(() => {})
  else if (!on && document.fullscreenElement) document.exitFullscreen().catch(() => {})
}

/** When the game starts. Between two maps the window stays as the player has made it with F11. */
export function restoreWindow(): void {
  const depart = !document.referrer
  if (inDesktopApp && depart && !readOptions().pleinEcran) setFullscreen(false)
}
