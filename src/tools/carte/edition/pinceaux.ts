// The three brushes, which work at every frame while the button is held: relief, ground and trees.
import { clamp, TAU } from '../../../shared/maths'
import { ITEM_TYPES, newItem } from '../../../world/map-model'
import type { Terrain } from '../../../world/types'
import { etat, perime } from '../etat'
import { terrainHeightAt } from '../toile/relief'
import type { Pinceau } from '../types'
import { auCentimetre } from './geometrie'

const [PLUS_BAS, PLUS_HAUT] = [-30, 80]
/** Seconds between two handfuls of trees. */
const CADENCE = 0.06
/**
 * Worked out when the module loads, which fails at once if trees lose their `kind` field or its
 * options.
 */
const ESSENCES = ITEM_TYPES.tree.fields.find(champ => champ.key === 'kind')!.options!.slice(0, 6)
const INVERSES: Partial<Record<Pinceau['mode'], Pinceau['mode']>> = { raise: 'lower', lower: 'raise' }

/** 0 when the tool is no brush. */
export function rayonDuPinceau(): number {
  if (etat.tool === 'scatter') return etat.scatter.radius
  return etat.tool === 'height' || etat.tool === 'ground' ? etat.brush.radius : 0
}

/**
 * Changes the map in place and takes no undo step: the mouse press that starts the stroke has
 * already done so. Without terrain, only the scattering of trees has an effect.
 */
export function passerPinceau(dt: number): void {
  const { terrain } = etat.map
  if (etat.tool === 'scatter') scatterTrees(dt)
  else if (terrain) {
    if (etat.tool === 'height') reliefBrush(terrain, dt)
    else paintGround(terrain)
    perime.terrain = true
  }
}

function reliefBrush(terrain: Terrain, dt: number): void {
  const { cols, step, height } = terrain
  const { brush, mouse } = etat
  // Flatten and smooth have no inverse, so Shift leaves them as they are.
  const mode = (mouse.shift && INVERSES[brush.mode]) || brush.mode
  // The height kept at the press holds for the whole stroke; read under the cursor each time, the
  // target would drift with the ground.
  const cible = etat.flatten ?? terrainHeightAt(terrain, mouse.wx, mouse.wy)
  // Smoothing reads from a copy, otherwise points already smoothed in this pass would leak into
  // the next ones. The other modes need only a point's own height.
  const avant = mode === 'smooth' ? { ...terrain, height: [...height] } : terrain
  sousLePinceau(cols, terrain.rows, step, 0, (i, j, q) => {
    if (q >= 1) return
    // Full at the centre and zero at the rim: half way out, (1 - 0.25)² leaves about 56 %. Flatten
    // and smooth cap their share at 1, so that a long frame cannot overshoot the target.
    const force = brush.strength * (1 - q * q) ** 2 * dt
    let h = height[j * cols + i]
    if (mode === 'raise') h += 3 * force
    else if (mode === 'lower') h -= 3 * force
    else if (mode === 'flatten') h += (cible - h) * Math.min(1, 6 * force)
    else h += (moyenne(avant, i, j) - h) * Math.min(1, 8 * force)
    height[j * cols + i] = clamp(auCentimetre(h), PLUS_BAS, PLUS_HAUT)
  })
}

/** A neighbour outside the grid counts as the point itself. */
function moyenne({ cols, rows, height }: Terrain, i: number, j: number): number {
  const h = (c: number, r: number) => height[clamp(r, 0, rows - 1) * cols + clamp(c, 0, cols - 1)]
  return (h(i, j) + h(i - 1, j) + h(i + 1, j) + h(i, j - 1) + h(i, j + 1)) / 5
}

function paintGround({ cols, rows, step, ground }: Terrain): void {
  // Ground belongs to the cells between the points: one fewer each way, and measured from their
  // middle, hence 0.5.
  sousLePinceau(cols - 1, rows - 1, step, 0.5, (i, j, q) => {
    if (q <= 1) ground[j * (cols - 1) + i] = etat.groundIdx
  })
}

/** Visits the square of a grid around the cursor; `q` is the distance in brush radii, `centre` in steps. */
function sousLePinceau(
  cols: number,
  rows: number,
  step: number,
  centre: number,
  visiter: (i: number, j: number, q: number) => void,
): void {
  const { wx, wy } = etat.mouse
  const { radius } = etat.brush
  // Rounded outwards, then cut to the grid: with a radius of 8, a step of 2 and the cursor at 0,
  // columns 0 to 4. Far off the grid the range is empty.
  const de = (c: number) => Math.max(0, Math.floor((c - radius) / step))
  const a = (c: number, n: number) => Math.min(n - 1, Math.ceil((c + radius) / step))
  for (let j = de(wy); j <= a(wy, rows); j++) {
    for (let i = de(wx); i <= a(wx, cols); i++) {
      visiter(i, j, Math.hypot((i + centre) * step - wx, (j + centre) * step - wy) / radius)
    }
  }
}

function scatterTrees(dt: number): void {
  etat.scatterAcc += dt
  if (etat.scatterAcc <= CADENCE) return
  // Back to zero rather than less one interval: a slow frame gives one handful, with no catching
  // up.
  etat.scatterAcc = 0
  const { map, mouse, scatter, lastKind } = etat
  for (let essai = 0; essai < 3; essai++) {
    const angle = Math.random() * TAU
    // The square root spreads trees evenly over the disc; without it they would crowd the centre.
    const distance = scatter.radius * Math.sqrt(Math.random())
    const x = mouse.wx + distance * Math.cos(angle)
    const y = mouse.wy + distance * Math.sin(angle)
    if (x < 0 || y < 0 || x > map.size[0] || y > map.size[1]) continue
    // Trees pushed earlier in the same handful count too.
    const serre = map.items.some(
      item =>
        (item.type === 'tree' || item.type === 'bush') &&
        Math.hypot(item.x - x, item.y - y) < scatter.spacing,
    )
    if (serre) continue
    // Seven times in ten the kind last chosen, if there is one; otherwise one of the kinds in
    // `ESSENCES` at random.
    const kind =
      (Math.random() < 0.7 && lastKind.tree) || ESSENCES[Math.floor(Math.random() * ESSENCES.length)]
    const scale = auCentimetre(0.8 + Math.random() * 0.5)
    map.items.push(newItem('tree', { x: Math.round(x * 10) / 10, y: Math.round(y * 10) / 10, scale, kind }))
  }
}
