// Where a page hands the workshop its workers: their program knows wounds, which people know nothing of.
// Light, so that pages can import it without the builder of people.

let faire: (() => Worker) | null = null

export function brancherOuvriers(makeWorker: (() => Worker) | null): void {
  faire = makeWorker
}

/** Whether this page has workers to give. */
export const ouvriersBranches = (): boolean => faire !== null

/** A new worker, already loading. */
export function embaucher(): Worker {
  if (!faire) throw new Error('atelier : pas d’ouvrier sur cette page')
  return faire()
}
