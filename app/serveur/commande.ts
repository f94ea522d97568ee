// What the player may say on the command line, and what the browser engine is told before it starts.

export const PORT = 41573

export const MOTEUR: Record<string, string> = { linux: 'vulkan', win32: 'd3d11', darwin: 'metal' }

export interface Commande {
  /** The development server's page, with no server of our own. */
  dev: boolean
  /** Not in full screen at first. */
  fenetre: boolean
  /** Graphics backend. */
  angle: string
}

export function lireCommande(args: string[], plateforme: string = process.platform): Commande {
  const angle = args.find(a => a.startsWith('--angle='))
  return {
    dev: args.includes('--dev'),
    fenetre: args.includes('--fenetre'),
    angle: angle?.slice('--angle='.length) ?? MOTEUR[plateforme] ?? 'default',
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
