// What waits on the road at dawn: the ambulance with its light bar, the stretcher, and Kevin's blanket.
import {
  CylinderGeometry,
  DoubleSide,
  Group,
  type Material,
  type Mesh,
  type MeshStandardMaterial,
  type Texture,
  Vector3,
} from 'three'
import { canvas2d } from '../../shared/canvas'
import { DEGREES } from '../../shared/maths'
import { canvasTexture } from '../../shared/texture'
import type { Triple } from '../../world/types'
import { matiere, pave, piece } from '../rencontres/decor'
import type { MapNpc } from '../types'

/**
 * Signs that mirror an x offset, so that one pass of a loop serves one flank: 1.06 * cote puts a
 * side window at -1.06, then at 1.06.
 */
const COTES = [-1, 1]
/** Metres from the head's joint down to the collar. */
const COU = 0.06
const [BLANC, ROUGE, BLEU] = ['#e6e6e0', '#ff2010', '#2050ff']
/** The two of the cab's bar first. */
const LAMPES: [couleur: string, largeur: number, at: Triple][] = [
  [ROUGE, 0.7, [-0.42, 2.07, 2.3]],
  [BLEU, 0.7, [0.42, 2.07, 2.3]],
  [ROUGE, 0.25, [-0.95, 2.72, -2.7]],
  [BLEU, 0.25, [0.95, 2.72, -2.7]],
]

/**
 * The material is kept beside the mesh because three types `mesh.material` as one material or an
 * array: through `verre` the glow can be reached without telling the two apart.
 */
export interface Lampe {
  couleur: string
  mesh: Mesh
  verre: MeshStandardMaterial
}

/** +z is its front. */
export function buildAmbulance(): { group: Group; lampes: Lampe[] } {
  const blanc = matiere(BLANC, 0.5, { metalness: 0.1 })
  // Pure white, since three multiplies the map by this colour: any tint here would also tint the
  // painted lettering.
  const flanc = matiere('#ffffff', 0.5, { metalness: 0.1, map: flancPeint() })
  const vitre = matiere('#1a2026', 0.1, { metalness: 0.6 })
  const pneu = matiere('#141414', 0.9)
  const pareBrise = pave([1.9, 0.62, 0.05], vitre, [0, 1.65, 2.86])
  // A negative turn about x leans the upper edge back towards the box, by about 20 degrees.
  pareBrise.rotation.x = -0.35
  const lampes = LAMPES.map(([couleur, largeur, at]) => {
    const verre = matiere(couleur, 0.4, { emissive: couleur, emissiveIntensity: 2 })
    return { couleur, verre, mesh: pave([largeur, 0.14, 0.22], verre, at) }
  })
  // The six materials follow three's box faces, +x, -x, +y, -y, +z, -z, so the painted one lands
  // on the two flanks alone. Along z the box ends at 1.0 where the cab begins at 0.95, and the cab
  // ends at 2.85 where the bonnet begins at 2.8: these overlaps of 0.05 leave no gap.
  const group = new Group().add(
    pave([2.3, 2.3, 3.8], [flanc, flanc, blanc, blanc, blanc, blanc], [0, 1.65, -0.9]),
    pave([2.1, 1.5, 1.9], blanc, [0, 1.25, 1.9]),
    pave([2.1, 0.9, 1.1], blanc, [0, 0.95, 3.35]),
    pareBrise,
    pave([1.6, 0.5, 0.05], vitre, [0, 2.15, -2.83]),
    pave([0.02, 1.9, 0.04], matiere('#999', 0.6), [0, 1.6, -2.82]),
    pave([2, 0.12, 0.35], matiere('#2a2a2a', 0.6, { metalness: 0.5 }), [0, 0.45, -2.95]),
    ...lampes.map(({ mesh }) => mesh),
  )
  for (const cote of COTES) {
    group.add(pave([0.05, 0.55, 0.9], vitre, [1.06 * cote, 1.6, 2.1]))
    // The height equals the radius, 0.42, so the tyres touch the ground at y = 0.
    for (const z of [2.9, -1.9]) group.add(roue(0.42, 0.3, 16, pneu, [1.05 * cote, 0.42, z]))
  }
  return { group, lampes }
}

/**
 * Three stands a cylinder along y. Turning the geometry lays the axle along x and leaves the
 * mesh's own rotation free.
 */
function roue(rayon: number, largeur: number, pans: number, gomme: Material, at: Triple): Mesh {
  return piece(new CylinderGeometry(rayon, rayon, largeur, pans).rotateZ(Math.PI / 2), gomme, at)
}

function flancPeint(): Texture {
  const { canvas, ctx } = canvas2d(512, 256)
  ctx.fillStyle = BLANC
  ctx.fillRect(0, 0, 512, 256)
  ctx.fillStyle = '#c21d1d'
  ctx.fillRect(0, 150, 512, 34)
  ctx.font = 'bold 54px sans-serif'
  // The width limit of 305 ends the word at 327 at the latest, short of the star, whose corners
  // reach about 48 pixels left of 380.
  ctx.fillText('AMBULANCE', 22, 120, 305)
  ctx.fillStyle = '#333'
  ctx.font = 'bold 26px sans-serif'
  ctx.fillText('KALISPELL REGIONAL', 22, 228)
  ctx.fillStyle = '#1f4fa8'
  // The origin moves to the star's middle so that each turn pivots there. Nothing undoes it, so
  // whatever is painted after this would be shifted and turned too.
  ctx.translate(380, 80)
  // Each bar passes through the middle and makes two opposite arms: three bars at 60, 120 and 180
  // degrees give six.
  for (let branche = 0; branche < 3; branche++) {
    ctx.rotate(60 * DEGREES)
    ctx.fillRect(-14, -46, 28, 92)
  }
  return canvasTexture(canvas)
}

export function buildStretcher(): Group {
  const [metal, gomme] = [matiere('#b8bcc0', 0.35, { metalness: 0.8 }), matiere('#111', 0.9)]
  const group = new Group().add(
    pave([0.62, 0.1, 1.95], matiere('#203a5a', 0.8), [0, 0.5, 0]),
    pave([0.66, 0.08, 1], matiere('#c46a2a', 0.95), [0, 0.68, -0.42]),
    pave([0.58, 0.04, 1.9], metal, [0, 0.42, 0]),
  )
  for (const x of [-0.25, 0.25]) {
    for (const z of [-0.85, 0.85]) {
      // A leg spans 0.06 to 0.42, from inside its wheel, whose top is at 0.10, up into the metal
      // frame, which starts at 0.40.
      const pied = piece(new CylinderGeometry(0.018, 0.018, 0.36, 6), metal, [x, 0.24, z])
      group.add(pied, roue(0.05, 0.04, 10, gomme, [x, 0.05, z]))
    }
  }
  return group
}

/** Over the shoulders, open in front. */
export function addBlanket({ c: { bones } }: MapNpc): void {
  // The wall runs from 0.18π to 1.82π. Three counts this angle from +z, so the 0.36π left out,
  // about 65 degrees, is centred on the front.
  const cape = new CylinderGeometry(0.2, 0.4, 0.72, 14, 1, true, 0.18 * Math.PI, 1.64 * Math.PI)
  const dos = bones.chest ?? bones.spine
  // The head's height is taken in the bone's own space, in the pose of the moment. After that the
  // blanket simply follows the bone.
  const col = dos.worldToLocal(bones.head.getWorldPosition(new Vector3())).y - COU
  // A cylinder is centred on its origin, so it drops by half its height, 0.36, to bring its upper
  // rim to the collar. Both sides are drawn because the opening shows the inside.
  dos.add(
    piece(cape, matiere('#5a5c60', 1, { side: DoubleSide }), [0, col - cape.parameters.height / 2, -0.02]),
  )
}
