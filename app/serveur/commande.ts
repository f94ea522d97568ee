// What the player may say on the command line, and what the browser engine is told before it starts.

export const MOTEUR: Record<string, string> = { linux: 'vulkan', win32: 'd3d11', darwin: 'metal' }
/** Many a Linux has a driver for OpenGL alone: over Vulkan the game would run there without its graphics card. */
const SECOURS: Record<string, string> = { linux: 'gl' }

export interface Commande {
  /** The development server's page, with no server of our own. */
  dev: boolean
  /** Not in full screen at first. */
  fenetre: boolean
  /** Graphics backend. */
  angle: string
  /** The one to try when the first draws in software; none for a player who has chosen. */
  secours?: string
}

export function lireCommande(args: string[], plateforme: string = process.platform): Commande {
  const choisi = args.find(a => a.startsWith('--angle='))?.slice('--angle='.length)
  return {
    dev: args.includes('--dev'),
    fenetre: args.includes('--fenetre'),
    angle: choisi ?? MOTEUR[plateforme] ?? 'default',
    secours: choisi === undefined ? SECOURS[plateforme] : undefined,
  }
}

export function commutateurs({ angle }: Pick<Commande, 'angle'>): string[] {
  return [
    '--ignore-gpu-blocklist',
    '--enable-gpu-rasterization',
    // Vulkan keeps its shaders on disk; OpenGL compiles them again for every map.
    `--use-angle=${angle}`,
    // The title's music starts before the first click.
    '--autoplay-policy=no-user-gesture-required',
    // The engine's own cache holds one map's programs; the whole game needs about 35 MB.
    `--gpu-disk-cache-size-kb=${128 * 1024}`,
  ]
}
