// The manor on the looking page: a dressed room with the furniture that one names, by its own lamps and by
// flashlight; all the room styles on one sheet; and the textures of the interiors.
import { DefaultLoadingManager, type Texture, type WebGLRenderer } from 'three'
import { buildBeam, TORCH_LIGHT } from '../../engine/gear/torch-model'
import { canvas2d } from '../../shared/canvas'
import type { Planche } from '../../shared/planche-types'
import { feuille, OEIL, Visite } from '../../world/dev/visite'
import { finalCodeModel, setRenderMode } from '../../world/models/catalog'
import { installGpuPainter } from '../../world/textures/painter'
import type { MapItem, ModelInfo, Point2, Triple } from '../../world/types'
import { ROOM_STYLES } from '../manoir/style'
import * as tex from '../manoir-tex'
import { GRAFFITI_COUNT, graffitiTexture } from '../murs/graffiti'
import { sigilTexture } from '../murs/sceau'
import { salleDEssai } from './salle-essai'

const MEUBLES = 'commode;tableau:0;canapé;fauteuil:1'
/** Styles that no name of the manor has. */
const AUTRES: Record<string, string> = {
  Cellar: 'niveau=-3',
  'Breach Attic': 'meubles=trou rapiécé@4,3.5,0;lit:2;graffiti:1',
}
/** From a wall's centre line to its face, and between two pieces of a row. */
const MUR = 0.09
const ECART = 0.3

type Vue = [de: Triple, vers: Triple]

/**
 * Nothing or an empty text gives undefined, so that callers can fall back with `??`. A short list
 * is fine where the caller's destructuring has defaults.
 */
function nombres(texte: string | null | undefined): number[] | undefined {
  return texte ? texte.split(',').map(Number) : undefined
}

/** `kind`, `kind:variant` or `kind:variant@x,y,degrees`. Without a place they stand in a row along the far wall. */
function meubler(liste: string): { objets: Partial<MapItem>[]; largeur: number } {
  // The left edge of the next piece in the row, in metres from the left wall's centre line.
  let x = 0.6
  const objets = liste.split(';').map((texte): Partial<MapItem> => {
    // For `chevalet@5,3,200` the kind is `chevalet`, there is no variant, and the place is
    // `5,3,200`. Variant 0 survives the test below because it is still the text "0" there.
    const [, kind, numero, lieu] = /^([^:@]*)(?::(\d+))?(?:@(.*))?$/.exec(texte) ?? []
    const variant = numero ? Number(numero) : undefined
    const place = nombres(lieu)
    if (place) return { kind, variant, x: place[0], y: place[1], rot: place[2] ?? 0 }
    // The model is made here only to be measured; without one, the piece counts as a metre square.
    // Pieces with a place of their own have returned already and take no room in the row.
    const modele = finalCodeModel([`furniture/${kind}`], variant)
    const info: ModelInfo = modele?.root.userData.info ?? {}
    const [w, d] = [modele?.size.x ?? 1, modele?.size.z ?? 1]
    // a bed's head is its front
    const rot = kind === 'lit' ? 0 : 180
    // Moves on before the piece is placed, so its centre is counted backwards: a first piece 1.2 m
    // wide takes `x` from 0.6 to 2.1, and its centre is 2.1 − 0.3 − 0.6 = 1.2.
    x += w + ECART
    // What hangs sits right on the wall's face; what stands keeps 5 cm off it. A depth of 0.8 m
    // puts the centre at 0.09 + 0.05 + 0.4 = 0.54.
    return { kind, variant, x: x - ECART - w / 2, y: info.wall ? MUR : MUR + 0.05 + d / 2, rot }
  })
  // `x` already holds one gap after the last piece; a second leaves 0.6 m at the right, as at the
  // left.
  return { objets, largeur: x + ECART }
}

/** Two windows on the left, a double door on the right; `escalier=1` adds a flight to the storey above. */
async function visiter(question: URLSearchParams, renderer: WebGLRenderer): Promise<Visite> {
  setRenderMode('final')
  installGpuPainter(renderer)
  // Starts out resolved, so a room that loads no image does not wait for ever. The handlers have
  // to be in place before `meubler`, which already makes models and may set off the first loads.
  let images = Promise.resolve()
  DefaultLoadingManager.onStart = () => {
    images = new Promise(fini => (DefaultLoadingManager.onLoad = fini))
  }
  const { objets, largeur } = meubler(question.get('meubles') ?? MEUBLES)
  // The row widens the room only if `salle` gives no width; a given width is kept even if the
  // furniture needs more.
  const [w = Math.max(8, largeur), d = 7, hauteur = 3.6] = nombres(question.get('salle')) ?? []
  const taille: Point2 = [w, d]
  objets.push(
    ...[0.3, 0.72].map(part => ({ type: 'window', kind: 'fenêtre', width: 1.1, rot: 90, x: 0, y: part * d })),
    { type: 'door', kind: 'double porte', width: 1.8, rot: 90, x: w, y: 0.4 * d },
  )
  if (question.has('escalier')) {
    objets.push({
      type: 'stairs',
      kind: 'escalier',
      toFloor: 'f1',
      w: 1.4,
      d: 5,
      rot: 90,
      x: w / 2,
      y: d / 2,
    })
  }
  const salle = {
    name: question.get('style') ?? 'Dining Hall',
    kind: question.get('sorte') ?? 'salon',
    light: question.get('eclairage') ?? 'pénombre',
  }
  // A missing `niveau` is null, which `Number` turns into 0.
  const visite = new Visite(
    salleDEssai({ salle, taille, hauteur, niveau: Number(question.get('niveau')), objets }),
  )
  // the painter fills its canvases once this turn is over, and the paintings' images arrive
  await images
  return visite
}

/** From the two near corners, unless `vues=x,y,z,x,y,z;…` names eyes and what they look at. Heights are above the floor. */
function vuesDe({ map }: Visite, question: URLSearchParams): Vue[] {
  const [w, d] = map.size
  // A room on another level has its floor at another height, so this is added to both the eye and
  // its target.
  const sol = map.floors![0].elevation
  // In a room of 8 by 7 m the first eye is at 6.8, 5.95 and looks at 2.4 on the far wall, where
  // the row of furniture stands.
  const coins = [
    [0.85 * w, OEIL, 0.85 * d, 0.3 * w, 1.6, 0],
    [0.2 * w, OEIL, 0.6 * d, 0.75 * w, 1.2, 0],
  ]
  const vues =
    question
      .get('vues')
      ?.split(';')
      .map(vue => nombres(vue)!) ?? coins
  return vues.map(([x, y, z, vx, vy, vz]) => [
    [x, sol + y, z],
    [vx, sol + vy, vz],
  ])
}

/** Each view twice: by the room's own lamps, and with Dada's flashlight. */
function photographier(
  visite: Visite,
  vues: Vue[],
  renderer: WebGLRenderer,
  poser: (image: HTMLCanvasElement, lampe: boolean) => void,
): void {
  // Made once for all the views of a visit, then moved and switched.
  const { light: lampe } = buildBeam(visite.scene)
  for (const [de, vers] of vues) {
    visite.viser(de, vers)
    lampe.position.set(de[0], de[1] - 0.3, de[2])
    lampe.target.position.set(...vers)
    // Lamps first, then flashlight: callers count on two pictures a view. At intensity 0 the light
    // stays among the scene's lights, so their number does not change between the two.
    for (const allumee of [false, true]) {
      lampe.intensity = allumee ? TORCH_LIGHT.intensity : 0
      // With automatic updates off, three.js redraws a shadow only if both the renderer and the
      // light ask for it, and it clears these flags after drawing. Hence they are set anew for
      // each picture.
      lampe.shadow.needsUpdate = renderer.shadowMap.needsUpdate = true
      poser(visite.prendre(renderer), allumee)
    }
  }
}

function nuancier(textures: Texture[], colonnes: number, cote: number): HTMLCanvasElement {
  const { canvas, ctx } = canvas2d(colonnes * cote, Math.ceil(textures.length / colonnes) * cote)
  ctx.fillStyle = '#7a7468'
  ctx.fillRect(0, 0, canvas.width, canvas.height)
  ctx.imageSmoothingEnabled = false
  for (const [i, texture] of textures.entries()) {
    const image = texture.image as HTMLCanvasElement
    // The longer side fills the cell but for 4 pixels, which separate neighbours. In a cell of
    // 196, a picture of 48 by 64 is enlarged three times, to 144 by 192.
    const k = (cote - 4) / Math.max(image.width, image.height)
    ctx.drawImage(
      image,
      (i % colonnes) * cote,
      Math.floor(i / colonnes) * cote,
      k * image.width,
      k * image.height,
    )
  }
  return canvas
}

/**
 * Landscapes lie and all others stand upright; `paintPainting` gets the same size as the canvas.
 */
function esquisse(n: number): Texture {
  const [w, h] = tex.LANDSCAPE_PAINTINGS.includes(n) ? [64, 48] : [48, 64]
  return tex.canvasTexture(`esquisse:${n}`, w, h, ctx => tex.paintPainting(ctx, w, h, n))
}

export default {
  salle: {
    texte: 'a dressed room with furniture, by its own lamps and by flashlight',
    exemple: [
      'style=Library&meubles=commode;tableau:4;lit:0;chevalet@5,3,200',
      'style=Observatory&salle=9,9,3.6&meubles=fauteuil&vues=4.5,1.6,8.3,4.5,5,2',
      'style=Great Hall&escalier=1&eclairage=éclairée',
      'style=Cellar&niveau=-3&meubles=lit:1;graffiti:4',
    ],
    async montrer(question, renderer) {
      const visite = await visiter(question, renderer)
      const vues = vuesDe(visite, question)
      const { canvas, poser } = feuille(2, 2 * vues.length)
      photographier(visite, vues, renderer, (image, lampe) => poser(image, lampe ? 'flashlight' : 'lamps'))
      return { image: canvas }
    },
  },

  styles: {
    texte: 'the room styles, `de` and `a` a range of them, by their own lamps and by flashlight',
    exemple: ['de=0&a=8', 'de=8&a=18'],
    async montrer(question, renderer) {
      const tous = [...Object.keys(ROOM_STYLES), ...Object.keys(AUTRES)]
      // `a` itself is left out, so `de=0&a=8` and `de=8&a=18` share no style. Without `a`, or with
      // 0, the range runs to the end.
      const noms = tous.slice(Number(question.get('de')), Number(question.get('a')) || tous.length)
      const { canvas, poser } = feuille(4, 2 * noms.length)
      for (const nom of noms) {
        // `get` returns the first value of a key, so the order decides: the style's name, then its
        // own extras, then the page's question. `Cellar` therefore stays at level −3 whatever the
        // question says, but takes its furniture from there.
        const sienne = new URLSearchParams(`style=${nom}&${AUTRES[nom] ?? ''}&${question}`)
        const visite = await visiter(sienne, renderer)
        // Only the first view is kept, which makes two pictures a style, the number the sheet was
        // made for.
        photographier(visite, vuesDe(visite, sienne).slice(0, 1), renderer, image => poser(image, nom))
      }
      return { image: canvas }
    },
  },

  'textures-manoir': {
    texte: 'floors, walls, graffiti, sigils, and the pictures that stand in for missing paintings',
    montrer() {
      const textures = [
        ...[...Object.values(tex.FLOOR_TEXTURES), ...Object.values(tex.WALLPAPERS)].map(faire => faire()),
        ...[tex.wainscotTexture(), tex.ashlarTexture(), tex.ashlarBumpMap(), tex.flagstoneBumpMap()],
        ...[
          tex.plasterCeilingTexture(),
          tex.bookSpinesTexture(),
          tex.velvetTexture('#5a1414'),
          tex.cobwebTexture(),
        ],
        ...Array.from({ length: GRAFFITI_COUNT }, (_, n) => graffitiTexture(n)),
        ...Array.from({ length: tex.PAINTING_COUNT }, (_, n) => esquisse(n)),
        ...[sigilTexture(0, 6.4, 2.7), sigilTexture(1, 2.2, 0)],
      ]
      return { image: nuancier(textures, 9, 196) }
    },
  },
} satisfies Planche
