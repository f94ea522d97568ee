// Loaded first by the game's pages: every 2D canvas is made for frequent read-back, since the painters read
// their pixels all the time and a canvas kept on the graphics card would stall each of them.
type GetContext = HTMLCanvasElement['getContext'] & { __memoire?: boolean }

/** Runs once on its own when this module is loaded. */
export function patchCanvasReadback(): void {
  if (typeof HTMLCanvasElement === 'undefined') return
  const prototype = HTMLCanvasElement.prototype
  const original = prototype.getContext as GetContext
  if (original.__memoire) return
  const getContext = function (this: HTMLCanvasElement, kind: string, options?: object) {
    const voulu = kind === '2d' ? { willReadFrequently: true, ...options } : options
    return original.call(this, kind as '2d', voulu)
  } as GetContext
  getContext.__memoire = true
  prototype.getContext = getContext
}

patchCanvasReadback()
