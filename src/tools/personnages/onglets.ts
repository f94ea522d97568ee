// Every setting of a character sheet that the editor's panel offers, tab by tab.
import {
  BARK_COLORS,
  EYE_COLORS,
  FABRIC_COLORS,
  HAIR_COLORS,
  HAZMAT_YELLOW,
  LABELS,
  SKIN_TONES,
} from '../../characters/spec'
import type { CharacterSpec } from '../../characters/types'
import { valeurA } from './fiche'

type Condition = (spec: CharacterSpec) => boolean
/**
 * Turns a slider's number into the text shown for it; the value in the sheet keeps its own unit.
 */
type Format = (valeur: number) => string

/**
 * The value is a string even where the label table has numbers for keys, since it comes from
 * Object.entries.
 */
interface PanelOption {
  value: string
  label: string
}

/**
 * A control without `show` is always offered. `path` is the dotted way to a value in the sheet,
 * such as 'outfit.top.color'. An action changes no single value, and declares its path as
 * undefined so that `path` can be read from any control before its type is known.
 */
export type PanelControl = { label: string; show?: Condition } & (
  | { type: 'range'; path: string; min: number; max: number; step: number; fmt: Format; dice?: boolean }
  | { type: 'select' | 'buttons'; path: string; options: PanelOption[] }
  | { type: 'toggle' | 'sex'; path: string }
  | { type: 'text'; path: string; placeholder: string; numeric: boolean; maxLength: number }
  | { type: 'color'; path: string; palette: readonly string[]; fallback?: string }
  | { type: 'action'; path?: undefined; action: string; title?: string; hint?: string }
)

/**
 * The web test finds the outfits it needs by section title, so a renamed title must be renamed
 * there too.
 */
export interface PanelSection {
  title: string
  controls: PanelControl[]
}

export interface PanelTab {
  id: 'body' | 'face' | 'clothes' | 'accessories' | 'library'
  label: string
  sections: PanelSection[]
}

/**
 * Shared by shoes, gloves and the rubber parts of the hazmat helmet.
 */
const GEAR_COLORS = ['#1b1b1d', '#3a3a3e', '#e9e7e1', '#5a3a26', '#8a6a4a', '#7a1f22', '#2d3b55', '#c7a978']
const LEVRES = ['#a8706a', '#b8646a', '#c24a5a', '#8e3a44', '#d07a7a', '#6a3a3a']
const MONTURES = ['#1b1b1d', '#5a3a26', '#a7a9ad', '#c8b070', '#7a1f22']
const CEINTURES = ['#1b1b1d', '#3a2618', '#5a3a26', '#8a6a4a', '#7a1f22']
/**
 * The hazmat yellow is offered for a garment's or hat's main colour; second colours draw on
 * FABRIC_COLORS or GEAR_COLORS without it.
 */
const TISSUS = [...FABRIC_COLORS, HAZMAT_YELLOW]

/**
 * A negative number brings its own minus sign and zero takes none, so a plus is added above zero
 * alone.
 */
const plus = (v: number) => (v > 0 ? '+' : '')
/**
 * A ratio is shown in whole percents: 0.85 gives '85 %'.
 */
const pourcent: Format = v => `${Math.round(v * 100)} %`
/**
 * For values on both sides of a neutral zero: 0.25 gives '+25' and -0.5 gives '-50'.
 */
const signe: Format = v => `${plus(v)}${Math.round(v * 100)}`
const cm: Format = v => `${v} cm`
/**
 * The value is already in centimetres, so it is not scaled: 3 gives '+3 cm'.
 */
const cmSignes: Format = v => `${plus(v)}${v} cm`

type Table = keyof typeof LABELS
/**
 * Options come in the table's own order, except that JavaScript puts integer-like keys first, in
 * ascending order.
 */
const labelOptions = (table: Table): PanelOption[] =>
  Object.entries(LABELS[table]).map(([value, label]) => ({ value, label }))

/**
 * The defaults suit a share from 0 to 1 shown in percent. A range in another unit must pass its
 * step and format too, as the height does with 140, 210, 1 and cm. `as const` keeps the type
 * literal, without which the object would not fit PanelControl.
 */
const plage = (label: string, path: string, min = 0, max = 1, step = 0.01, fmt = pourcent) =>
  ({ type: 'range', label, path, min, max, step, fmt }) as const
const liste = (label: string, path: string, table: Table) =>
  ({ type: 'select', label, path, options: labelOptions(table) }) as const
const boutons = (label: string, path: string, table: Table) =>
  ({ type: 'buttons', label, path, options: labelOptions(table) }) as const
/**
 * Sets no fallback; the beard's colour spreads this result and adds its own.
 */
const couleur = (label: string, path: string, palette: readonly string[]) =>
  ({ type: 'color', label, path, palette }) as const
const bascule = (label: string, path: string) => ({ type: 'toggle', label, path }) as const
/**
 * Expects the path of a part that has a finish: 'outfit.top' gives 'outfit.top.finish'.
 */
const finishControl = (prefixe: string) => liste('Fini', `${prefixe}.finish`, 'finish')

/**
 * The sheet is read at each call, so one condition serves whatever sheet is passed in. The
 * comparison by `includes` does not convert types: the number 1 does not match '1'.
 */
const vaut =
  (path: string, ...valeurs: unknown[]): Condition =>
  spec =>
    valeurs.includes(valeurA(spec, path))
/**
 * The reverse of `vaut`: a value passes if it is none of those listed, so a style newly added to a
 * label table is let through unless it is named here.
 */
const sauf =
  (path: string, ...valeurs: unknown[]): Condition =>
  spec =>
    !valeurs.includes(valeurA(spec, path))

/** The controls, shown only while the condition holds as well as their own. */
const si = (show: Condition, ...controls: PanelControl[]): PanelControl[] =>
  controls.map(control => ({ ...control, show: spec => show(spec) && (control.show?.(spec) ?? true) }))

/**
 * The inner `si` adds its condition to the outer one, so the second colour and the scale need both
 * a garment and a pattern. For 'outfit.top', style 'none' shows nothing, a plain top shows three
 * controls and a dotted one five. The part must have color, finish, pattern, color2 and
 * patternScale under its path.
 */
const patternControls = (prefixe: string, show: Condition): PanelControl[] =>
  si(
    show,
    couleur('Couleur', `${prefixe}.color`, TISSUS),
    finishControl(prefixe),
    liste('Motif', `${prefixe}.pattern`, 'pattern'),
    ...si(
      sauf(`${prefixe}.pattern`, 'solid'),
      couleur('Couleur du motif', `${prefixe}.color2`, FABRIC_COLORS),
      plage('Taille du motif', `${prefixe}.patternScale`, 0.4, 2.5, 0.05),
    ),
  )

/**
 * Takes single controls and the arrays returned by `si` and `patternControls` side by side.
 * Flattening goes one level deep, which is why a `si` inside another is spread by hand.
 */
const section = (title: string, ...controls: (PanelControl | PanelControl[])[]): PanelSection => ({
  title,
  controls: controls.flat(),
})

/**
 * Two controls share 'body.sex': the choice of sex and the slider for the shades between, so
 * moving one changes what the other shows. Lengths, widths and most thicknesses are factors around
 * 1, shown in percent; weight runs from -1 to 1 around a neutral 0 and is shown with its sign.
 */
const CORPS = [
  section(
    'Identité',
    { type: 'sex', label: 'Sexe', path: 'body.sex' },
    plage('Morphologie (masc. ↔ fém.)', 'body.sex'),
    plage('Taille', 'body.height', 140, 210, 1, cm),
    couleur('Couleur de peau', 'body.skin', SKIN_TONES),
  ),
  section(
    'Proportions (longueurs)',
    plage('Tête', 'body.headSize', 0.85, 1.2),
    plage('Cou', 'body.neckLength', 0.6, 1.6),
    plage('Torse', 'body.torsoLength', 0.85, 1.15),
    plage('Bras', 'body.armLength', 0.85, 1.15),
    plage('Jambes', 'body.legLength', 0.85, 1.15),
  ),
  section(
    'Carrure (grandeurs)',
    plage('Épaules', 'body.shoulderWidth', 0.8, 1.25),
    plage('Hanches', 'body.hipWidth', 0.85, 1.3),
    plage('Tour de taille', 'body.waist', 0.8, 1.25),
  ),
  section(
    'Silhouette (épaisseurs)',
    plage('Corpulence', 'body.weight', -1, 1, 0.01, signe),
    plage('Muscles', 'body.muscle'),
    plage('Bedaine', 'body.belly'),
    plage('Poitrine', 'body.chest'),
    plage('Fesses', 'body.butt'),
    plage('Épaisseur des bras', 'body.armThickness', 0.75, 1.35),
    plage('Épaisseur des jambes', 'body.legThickness', 0.75, 1.35),
  ),
]

/**
 * Front locks are offered for styles other than bald, buzz and mohawk, and their position and
 * length once at least one side has a lock. The lock values are compared as text, so 0 and '0'
 * both count as none. Makeup appears from a body.sex of 0.5 upwards. The beard's colour serves the
 * moustache too, so either one brings it up; its fallback names the path of the hair colour.
 */
const VISAGE = [
  section(
    'Cheveux',
    boutons('Coiffure', 'hair.style', 'hairStyle'),
    couleur('Couleur', 'hair.color', HAIR_COLORS),
    si(
      sauf('hair.style', 'bald', 'buzz', 'mohawk'),
      liste('Mèches avant, gauche', 'hair.locksLeft', 'locks'),
      liste('Mèches avant, droite', 'hair.locksRight', 'locks'),
      ...si(
        ({ hair }) => String(hair.locksLeft) !== '0' || String(hair.locksRight) !== '0',
        plage('Position des mèches (haut ↔ bas)', 'hair.lockPosition'),
        plage('Longueur des mèches', 'hair.lockLength', 5, 50, 1, cm),
      ),
    ),
  ),
  section(
    'Visage',
    plage('Nez', 'face.nose'),
    plage('Âge (rides et ombrage du visage)', 'face.age'),
    plage('Ombrage de la peau (bras, corps)', 'shading.skin'),
    couleur('Yeux', 'face.eyeColor', EYE_COLORS),
    couleur('Lèvres', 'face.lipColor', LEVRES),
    si(({ body }) => body.sex >= 0.5, plage('Maquillage', 'face.makeup')),
  ),
  section(
    'Barbe et moustache',
    boutons('Barbe', 'face.beard', 'beard'),
    boutons('Moustache', 'face.moustache', 'moustache'),
    si(({ face }) => face.beard !== 'none' || face.moustache !== 'none', {
      ...couleur('Couleur (vide = cheveux)', 'face.beardColor', HAIR_COLORS),
      fallback: 'hair.color',
    }),
  ),
]

/**
 * These four conditions are shared by the rows of a garment, so that its controls come and go
 * together.
 */
const haut = sauf('outfit.top.style', 'none')
const veste = sauf('outfit.jacket.type', 'none')
const manteau = sauf('outfit.coat.type', 'none')
/**
 * Also used in the top's section: tucking in needs both a top and something to tuck it into.
 */
const bas = sauf('outfit.bottom.type', 'none')

/**
 * The length of trousers and of skirts is one value, 'outfit.bottom.length', with two label
 * tables. Their conditions exclude each other: trousers get the bottomLength choices, a skirt the
 * skirtLength ones, and 'none' neither, so two rows never compete for the path. The number row is
 * tied to the hazmat top alone, while the pattern rows serve any top.
 */
const VETEMENTS = [
  section('Tenues toutes faites', {
    type: 'action',
    label: '☣ Tenue hazmat',
    action: 'hazmat',
    title: 'Habiller le personnage en tenue hazmat complète',
    hint: 'Combinaison et pantalon jaunes en plastique lustré, gants et bottes de caoutchouc noirs, casque à visière et respirateur (onglet Accessoires).',
  }),
  section('Ombrage', plage('Ombrage des vêtements (plis, volumes)', 'shading.clothes')),
  section(
    'Chandail',
    liste('Type', 'outfit.top.style', 'topStyle'),
    si(
      haut,
      boutons('Manches', 'outfit.top.sleeves', 'sleeves'),
      boutons('Coupe', 'outfit.top.fit', 'fit'),
      ...si(bas, bascule('Rentré dans le pantalon', 'outfit.top.tucked')),
    ),
    si(vaut('outfit.top.style', 'hazmat'), {
      type: 'text',
      label: 'Numéro (vide = auto)',
      path: 'outfit.top.number',
      numeric: true,
      maxLength: 4,
      placeholder: 'auto',
    }),
    patternControls('outfit.top', haut),
  ),
  section(
    'Veste',
    liste('Type', 'outfit.jacket.type', 'jacketType'),
    si(
      veste,
      bascule('Ouverte', 'outfit.jacket.open'),
      liste('Collet', 'outfit.jacket.collar', 'jacketCollar'),
      boutons('Coupe', 'outfit.jacket.fit', 'fit'),
    ),
    patternControls('outfit.jacket', veste),
  ),
  section(
    'Manteau',
    liste('Type', 'outfit.coat.type', 'coatType'),
    si(manteau, bascule('Ouvert', 'outfit.coat.open'), boutons('Coupe', 'outfit.coat.fit', 'fit')),
    patternControls('outfit.coat', manteau),
  ),
  section(
    'Pantalon / jupe',
    liste('Type', 'outfit.bottom.type', 'bottomType'),
    si(
      sauf('outfit.bottom.type', 'none', 'skirt'),
      boutons('Longueur', 'outfit.bottom.length', 'bottomLength'),
    ),
    si(vaut('outfit.bottom.type', 'skirt'), boutons('Longueur', 'outfit.bottom.length', 'skirtLength')),
    si(bas, boutons('Coupe', 'outfit.bottom.fit', 'fit')),
    patternControls('outfit.bottom', bas),
  ),
  section(
    'Chaussures',
    liste('Type', 'outfit.shoes.type', 'shoeType'),
    si(
      sauf('outfit.shoes.type', 'barefoot'),
      couleur('Couleur', 'outfit.shoes.color', GEAR_COLORS),
      couleur('Semelle', 'outfit.shoes.color2', GEAR_COLORS),
      finishControl('outfit.shoes'),
    ),
  ),
]

/**
 * Holds for any one of the types given, as with 'tuque' and 'fedora', which share a row.
 */
const chapeau = (...types: string[]) => vaut('outfit.hat.type', ...types)

/**
 * The hat's color2 has three rows with different labels, for rubber, cap and pompom or ribbon.
 * Their hat types do not overlap, so at most one is shown. The mask's variant is a whole number
 * from 0 to 99, formatted as 'n° 7', and is the one range here marked with `dice`. The badge's
 * offsets are in signed centimetres.
 */
const ACCESSOIRES = [
  section(
    'Chapeau',
    liste('Type', 'outfit.hat.type', 'hat'),
    si(
      sauf('outfit.hat.type', 'none'),
      couleur('Couleur', 'outfit.hat.color', TISSUS),
      finishControl('outfit.hat'),
    ),
    si(chapeau('hazmat'), couleur('Caoutchouc (respirateur, joints)', 'outfit.hat.color2', GEAR_COLORS)),
    si(
      chapeau('cap'),
      boutons('Palette', 'outfit.hat.visor', 'visor'),
      couleur('Dessous de la palette et bouton', 'outfit.hat.color2', FABRIC_COLORS),
    ),
    si(chapeau('tuque', 'fedora'), couleur('Pompon / ruban', 'outfit.hat.color2', FABRIC_COLORS)),
  ),
  section(
    'Lunettes',
    liste('Type (cachées par le casque hazmat)', 'outfit.glasses.type', 'glasses'),
    si(sauf('outfit.glasses.type', 'none'), couleur('Monture', 'outfit.glasses.color', MONTURES)),
  ),
  section(
    'Masque',
    liste('Type (cache les lunettes ; caché par le casque hazmat)', 'outfit.mask.type', 'mask'),
    si(
      sauf('outfit.mask.type', 'none'),
      couleur('Écorce', 'outfit.mask.color', BARK_COLORS),
      couleur('Couleur 2 (bandes de tissu)', 'outfit.mask.color2', FABRIC_COLORS),
      { ...plage('Variante', 'outfit.mask.variant', 0, 99, 1, v => `n° ${v}`), dice: true },
    ),
  ),
  section(
    'Insigne',
    liste('Type (épinglé sur la poitrine)', 'outfit.insigne.type', 'insigne'),
    si(
      sauf('outfit.insigne.type', 'none'),
      boutons('Côté', 'outfit.insigne.side', 'side'),
      plage('Hauteur', 'outfit.insigne.y', -12, 15, 1, cmSignes),
      plage('Vers le centre', 'outfit.insigne.x', -6, 8, 1, cmSignes),
    ),
  ),
  section(
    'Gants',
    liste('Type', 'outfit.gloves.type', 'gloves'),
    si(
      sauf('outfit.gloves.type', 'none'),
      couleur('Couleur', 'outfit.gloves.color', GEAR_COLORS),
      finishControl('outfit.gloves'),
    ),
  ),
  section(
    'Ceinture',
    bascule('Ceinture', 'outfit.belt.enabled'),
    si(
      ({ outfit }) => outfit.belt.enabled,
      couleur('Couleur', 'outfit.belt.color', CEINTURES),
      finishControl('outfit.belt'),
    ),
  ),
]

/**
 * The library tab has no sections because its cards are made from stored entries by
 * renderLibraryPage. Each id must be one that PanelTab lists.
 */
export const PANEL_TABS: readonly PanelTab[] = [
  { id: 'body', label: 'Corps', sections: CORPS },
  { id: 'face', label: 'Visage', sections: VISAGE },
  { id: 'clothes', label: 'Vêtements', sections: VETEMENTS },
  { id: 'accessories', label: 'Accessoires', sections: ACCESSOIRES },
  { id: 'library', label: 'Bibliothèque', sections: [] },
]
