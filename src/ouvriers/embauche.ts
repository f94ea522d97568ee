// Imported by every page that shows people: gives its workshop the workers.
import { brancherOuvriers } from '../characters/workshop/ouvriers'

brancherOuvriers(
  () => new Worker(new URL('./ouvrier.ts', import.meta.url), { type: 'module', name: 'ouvrier' }),
)
