// The character sheet: its defaults, its lists of options, and the one way to make any sheet, old or
// damaged, into a complete one. Everybody who reads a sheet passes it through `normalizeSpec`.
import { clamp } from '../shared/maths'
import type { Generator } from '../shared/random'
import type { BodySpec, CharacterSpec, Finish, Sex } from './types'

/**
 * Written into every normalised sheet, whatever version the given one named.
 */
export const SPEC_VERSION = 1

/**
 * From light to dark; the fourth is the skin of `DEFAULT_BODY`. `normalizeSpec` doesn't check
 * colours against this list or the ones below, so a sheet may hold others.
 */
export const SKIN_TONES = [
  '#f7dcc8',
  '#efc6a8',
  '#e2b08c',
  '#d09a74',
  '#b98059',
  '#9c6644',
  '#7d4f33',
  '#613a25',
  '#472a1b',
  '#33200f',
]
export const HAIR_COLORS = [
  '#120d0a',
  '#2a1a10',
  '#44291a',
  '#643f22',
  '#87582d',
  '#a8743c',
  '#caa062',
  '#e2cc92',
  '#8f8f8f',
  '#dcdcd6',
  '#7a2a1c',
  '#b04a22',
  '#2d3a6e',
  '#8a2d6a',
]
export const EYE_COLORS = ['#2e1f14', '#5a3b22', '#6b5a2e', '#48663a', '#3c6a86', '#6f94b8', '#7c7f84']
export const FABRIC_COLORS = [
  '#1b1b1d',
  '#3a3a3e',
  '#6d6f75',
  '#a7a9ad',
  '#e9e7e1',
  '#f4efe2',
  '#2d3b55',
  '#3d5a80',
  '#6c8ebf',
  '#26453a',
  '#4a5d3a',
  '#7b8a4e',
  '#5a3a26',
  '#8a6a4a',
  '#c7a978',
  '#7a1f22',
  '#b33a2e',
  '#d9772b',
  '#e2c14a',
  '#5b2a5e',
  '#b35c8a',
  '#2a6f73',
  '#10202e',
  '#c9c3b5',
]
export const BARK_COLORS = [
  '#ece6d6',
  '#e3dac6',
  '#d8cdb5',
  '#cbc2b2',
  '#e6d6ca',
  '#bdb4a3',
  '#a89c86',
  '#8e8270',
]
/**
 * Shared by `dressHazmat` and `TYPE_LOOKS`, so that a suit put on whole and one chosen piece by
 * piece have the same colour.
 */
export const HAZMAT_YELLOW = '#e8c61a'
/**
 * Also the default colour of gloves: choosing rubber ones on an untouched sheet changes only their
 * finish.
 */
const RUBBER_BLACK = '#1b1b1d'

/** The options of each field, with their names in the character editor. */
export const LABELS = {
  hairStyle: {
    bald: 'Chauve',
    buzz: 'Rasé',
    short: 'Court',
    styled: 'Coiffé (volume)',
    bob: 'Carré',
    messy: 'Émêché',
    curly: 'Frisé',
    long: 'Long',
    ponytail: 'Queue de cheval',
    bun: 'Chignon',
    mohawk: 'Iroquois',
    afro: 'Afro',
  },
  locks: { '0': 'Aucune', '1': 'Une', '2': 'Deux' },
  beard: {
    none: 'Aucune',
    stubble: 'De 3 jours',
    short: 'Courte',
    full: 'Pleine',
    chinstrap: 'Collier',
    goatee: 'Bouc',
  },
  moustache: {
    none: 'Aucune',
    thin: 'Fine',
    thick: 'Épaisse',
    handlebar: 'Guidon',
    horseshoe: 'Fer à cheval',
  },
  topStyle: {
    none: 'Aucun',
    tshirt: 'Chandail / T-shirt',
    sweater: 'Chandail épais',
    shirt: 'Chemise',
    turtleneck: 'Col roulé',
    hazmat: 'Combinaison hazmat',
  },
  sleeves: { none: 'Sans manches', short: 'Courtes', threeQuarter: '3/4', long: 'Longues' },
  fit: { tight: 'Serré', normal: 'Normal', loose: 'Ample' },
  pattern: {
    solid: 'Uni',
    hstripes: 'Rayures horizontales',
    vstripes: 'Rayures verticales',
    plaid: 'Carreaux (écossais)',
    checker: 'Damier',
    dots: 'Pois',
    camo: 'Camouflage',
    denim: 'Denim',
    leopard: 'Léopard',
  },
  jacketType: {
    none: 'Aucune',
    bomber: 'Blouson',
    blazer: 'Veston',
    vest: 'Veste sans manches',
    hoodie: 'Coton ouaté',
  },
  jacketCollar: {
    auto: 'Selon la veste',
    none: 'Aucun',
    band: 'Droit',
    shirt: 'Chemise',
    lapel: 'Revers',
    coat: 'Large',
  },
  coatType: { none: 'Aucun', short: 'Court', mid: 'Mi-long', long: 'Long (trench)' },
  bottomType: { pants: 'Pantalon', jeans: 'Jeans', skirt: 'Jupe', hazmat: 'Pantalon hazmat', none: 'Aucun' },
  bottomLength: { short: 'Court', bermuda: 'Bermuda', threeQuarter: '3/4', long: 'Long' },
  skirtLength: { short: 'Mini', bermuda: 'Au-dessus du genou', threeQuarter: 'Mi-mollet', long: 'Longue' },
  shoeType: {
    barefoot: 'Pieds nus',
    shoes: 'Souliers',
    sneakers: 'Espadrilles',
    boots: 'Bottes',
    tallBoots: 'Bottes hautes',
    rubber: 'Bottes de caoutchouc',
  },
  gloves: {
    none: 'Aucun',
    full: 'Gants',
    fingerless: 'Gants sans doigts',
    rubber: 'Gants de caoutchouc (longs)',
  },
  hat: {
    none: 'Aucun',
    cap: 'Casquette',
    tuque: 'Tuque',
    fedora: 'Chapeau',
    beret: 'Béret',
    hazmat: 'Casque hazmat (visière, respirateur)',
  },
  visor: { front: 'Devant', back: 'Derrière' },
  glasses: { none: 'Aucunes', glasses: 'Lunettes', sunglasses: 'Lunettes de soleil' },
  mask: { none: 'Aucun', cult: 'Secte (écorce)' },
  insigne: { none: 'Aucun', sherif: 'Étoile de shérif' },
  side: { L: 'Côté gauche (cœur)', R: 'Côté droit' },
  finish: {
    matte: 'Tissu mat',
    satin: 'Satiné',
    plastic: 'Plastique lustré',
    rubber: 'Caoutchouc',
    leather: 'Cuir',
    vinyl: 'Vinyle verni',
    metal: 'Métallisé',
  } satisfies Record<Finish, string>,
}

/**
 * The male figure, on which `createDefaultSpec` lays its own values. The muscle of 0.3 doesn't
 * reach a new sheet: it becomes 0.15 for a man and 0.1 for a woman.
 */
export const DEFAULT_BODY: BodySpec = {
  sex: 0,
  height: 178,
  headSize: 1,
  neckLength: 1,
  torsoLength: 1,
  armLength: 1,
  legLength: 1,
  shoulderWidth: 1,
  hipWidth: 1,
  waist: 1,
  weight: 0,
  muscle: 0.3,
  belly: 0,
  chest: 0,
  butt: 0.25,
  armThickness: 1,
  legThickness: 1,
  skin: '#d09a74',
}

/**
 * The limits to which `normalizeSpec` clamps, and also its list of the fields to treat as numbers.
 * The type demands a row for every field of the body except the skin, so a new measure without a
 * range doesn't compile.
 */
const BODY_RANGES: Record<Exclude<keyof BodySpec, 'skin'>, [min: number, max: number]> = {
  sex: [0, 1],
  height: [120, 220],
  headSize: [0.8, 1.25],
  neckLength: [0.6, 1.6],
  torsoLength: [0.8, 1.2],
  armLength: [0.8, 1.2],
  legLength: [0.8, 1.2],
  shoulderWidth: [0.75, 1.3],
  hipWidth: [0.8, 1.35],
  waist: [0.75, 1.3],
  weight: [-1, 1],
  muscle: [0, 1],
  belly: [0, 1],
  chest: [0, 1],
  butt: [0, 1],
  armThickness: [0.7, 1.4],
  legThickness: [0.7, 1.4],
}

const ID_SYMBOLS = '0123456789ABCDEFGHJKLMNPQRSTUVWXYZ'

/** "KZV-" and six symbols that nobody mixes up when read aloud. */
export function newId(draw: Generator = Math.random): string {
  let id = 'KZV-'
  // Takes one draw per symbol, six in all, from the generator. Each must be at least 0 and below
  // 1: a draw of exactly 1 would index past the last symbol and put "undefined" into the id.
  for (let i = 0; i < 6; i++) id += ID_SYMBOLS[Math.floor(draw() * ID_SYMBOLS.length)]
  return id
}

/** A plain man or woman. The order of the keys counts: finished builds are found again by it. */
export function createDefaultSpec(sex: Sex = 'male'): CharacterSpec {
  const woman = sex === 'female'
  // Spread first into each garment, so that the garment's own values win. A key that is overridden
  // keeps its place from here, which makes the order of these lines part of the order of the
  // sheet's keys.
  const cloth = {
    fit: 'normal',
    color: '#6d6f75',
    pattern: 'solid',
    color2: '#e9e7e1',
    patternScale: 1,
    finish: 'matte',
  } as const
  // Every call builds new objects, so a caller may change the result freely. The id and creation
  // time are new as well, so two default sheets are never equal as a whole. For a man, `woman &&
  // {…}` is false, and spreading false adds nothing.
  return {
    version: SPEC_VERSION,
    id: newId(),
    name: woman ? 'Nouvelle' : 'Nouveau',
    created: new Date().toISOString(),
    body: {
      ...DEFAULT_BODY,
      muscle: 0.15,
      ...(woman && {
        sex: 1,
        height: 165,
        hipWidth: 1.06,
        waist: 0.94,
        muscle: 0.1,
        chest: 0.45,
        butt: 0.45,
      }),
    },
    face: {
      eyeColor: '#5a3b22',
      age: 0.35,
      nose: 0.5,
      beard: 'none',
      moustache: 'none',
      beardColor: '',
      lipColor: woman ? '#b8646a' : '#a8706a',
      makeup: woman ? 0.3 : 0,
    },
    hair: {
      style: woman ? 'bob' : 'short',
      color: '#44291a',
      locksLeft: '0',
      locksRight: '0',
      lockLength: 22,
      lockPosition: 0.5,
    },
    shading: { skin: 0.7, clothes: 0.7 },
    outfit: {
      top: {
        ...cloth,
        color: woman ? '#b35c8a' : '#6d6f75',
        style: 'tshirt',
        sleeves: 'short',
        tucked: false,
        number: '',
      },
      jacket: { ...cloth, color: '#26453a', type: 'none', open: true, collar: 'auto' },
      coat: { ...cloth, color: '#8a6a4a', type: 'none', open: true },
      bottom: {
        ...cloth,
        color: '#3d5a80',
        pattern: 'denim',
        color2: '#8fa9c8',
        type: 'jeans',
        length: 'long',
      },
      shoes: { type: 'sneakers', color: '#e9e7e1', color2: '#3a3a3e', finish: 'matte' },
      gloves: { type: 'none', color: '#1b1b1d', finish: 'matte' },
      hat: { type: 'none', color: '#3a3a3e', color2: '#e9e7e1', visor: 'front', finish: 'matte' },
      glasses: { type: 'none', color: '#1b1b1d' },
      belt: { enabled: true, color: '#3a2618', finish: 'matte' },
      mask: { type: 'none', color: '#e3dac6', color2: '#7a1f22', variant: 0 },
      insigne: { type: 'none', side: 'L', y: 0, x: 0 },
    },
  }
}

type Dict = Record<string, unknown>
/**
 * Lists pass this test too; where that matters, `mergeSheet` asks `Array.isArray` as well.
 */
const isObject = (value: unknown): value is Dict => typeof value === 'object' && value !== null

/**
 * The defaults with a given sheet laid over them: first the keys of the defaults, in their order, then
 * what else the sheet has. "__proto__", which JSON text can name, is never copied.
 */
export function mergeSheet(defaults: unknown, given: unknown): unknown {
  // Null counts as missing, so a file can't blank a field with it. The clone keeps the result from
  // sharing records with the defaults.
  if (given === null || given === undefined) return structuredClone(defaults)
  // Text fields stay text. For a shirt number 7 becomes "7", but for a colour, whose default
  // starts with "#", 7 gives way to the default, as a record or list does for any text field.
  if (typeof defaults === 'string' && typeof given !== 'string')
    return isColour(defaults) || typeof given === 'object' ? defaults : String(given)
  // Numbers and switches are handed on with whatever type they came in: a height of "180" is still
  // text here, and `normalizeSpec` converts it afterwards.
  if (!isObject(defaults) || Array.isArray(defaults)) return given
  // Text, a number or a list where a record should be: nothing of it can be read by name.
  const source = isObject(given) && !Array.isArray(given) ? given : {}
  const result: Dict = {}
  for (const key of Object.keys(defaults)) {
    // Asking for own keys only keeps inherited members of the given object from being read as
    // fields. A missing key is passed on as undefined and gets the whole default below it.
    result[key] = mergeSheet(defaults[key], Object.hasOwn(source, key) ? source[key] : undefined)
  }
  for (const key of Object.keys(source)) {
    // Assigning to "__proto__" would set the prototype of the result instead of adding a key.
    // Unknown values aren't cloned, so a record among them is shared with the given sheet.
    if (key !== '__proto__' && !Object.hasOwn(defaults, key)) result[key] = source[key]
  }
  return result
}

function isColour(value: unknown): boolean {
  // `mergeSheet` asks this about the default, not about the given value: it tells whether the
  // field is one for colours.
  return typeof value === 'string' && value.startsWith('#')
}

/** Before moustaches had a field of their own, some beards implied one. */
function migrateBeard(sheet: Dict): Dict {
  const face = sheet.face
  // Any moustache, "none" included, shows that the sheet already has the field, and it is left
  // alone. Null counts as not having it.
  if (!isObject(face) || (face.moustache ?? null) !== null) return sheet
  // A beard of "moustache" was a moustache alone, so the beard itself goes. The other two keep
  // their beard and gain a moustache.
  const implied: Record<string, Dict> = {
    moustache: { beard: 'none', moustache: 'thick' },
    full: { moustache: 'thick' },
    goatee: { moustache: 'thin' },
  }
  const beard = toText(face.beard)
  // Copies the sheet and its face rather than writing into them, since the caller's sheet must
  // stay unchanged. `Object.hasOwn` keeps a beard named "constructor" from matching an inherited
  // member.
  return Object.hasOwn(implied, beard) ? { ...sheet, face: { ...face, ...implied[beard] } } : sheet
}

/** A number, or text that reads as one; anything else is none. */
function toNumber(value: unknown): number {
  // `Number(null)` is 0 and `Number([5])` is 5, so objects are turned away first; null has the
  // type "object" too. Symbols are excluded because `Number` throws on them.
  return typeof value === 'object' || typeof value === 'symbol' ? Number.NaN : Number(value)
}

function toText(value: unknown): string {
  // Records, lists and null become empty text instead of something like "[object Object]".
  return typeof value === 'object' ? '' : String(value ?? '')
}

/** A complete sheet from any value: null, a part of a sheet, an old one. The given one stays as it is. */
export function normalizeSpec(sheet?: unknown): CharacterSpec {
  // The beard is migrated before the merge: afterwards every face has a moustache from the
  // defaults, and a sheet that lacked one could no longer be told apart.
  const given = isObject(sheet) ? migrateBeard(sheet) : {}
  // The sex is read ahead of everything else because it decides which defaults fill the gaps. Text
  // such as "0.7" works; something unreadable gives NaN, which fails the comparison with 0.5 and
  // selects the man.
  const sex = isObject(given.body) ? toNumber(given.body.sex) : 0
  const defaults = createDefaultSpec(sex >= 0.5 ? 'female' : 'male')
  const spec = mergeSheet(defaults, given) as CharacterSpec

  for (const field of Object.keys(BODY_RANGES) as (keyof typeof BODY_RANGES)[]) {
    // For the height, 300 is clamped to 220, "180" becomes 180, and "tall" becomes NaN and gives
    // way to the default 178 or 165. Infinity also takes the default, not the upper limit.
    const value = toNumber(spec.body[field])
    const [min, max] = BODY_RANGES[field]
    spec.body[field] = Number.isFinite(value) ? clamp(value, min, max) : defaults.body[field]
  }
  // Has to follow the loop, which has made `sex` a number within its range. A man given a chest of
  // 0.6 ends with 0.
  if (spec.body.sex < 0.5) spec.body.chest = 0

  const { top, jacket, coat, bottom, shoes, gloves, hat, belt } = spec.outfit
  // These are the pieces that have a finish; glasses, mask and insigne have none.
  for (const item of [top, jacket, coat, bottom, shoes, gloves, hat, belt]) {
    // An own-key test, so that a finish of "constructor" isn't accepted as a known one. Other
    // options aren't checked here: a hair style of "wig" stays in the sheet.
    if (!Object.hasOwn(LABELS.finish, toText(item.finish))) item.finish = 'matte'
  }
  // Removes everything but digits before cutting to four: "12a345" becomes "12345" and then
  // "1234". Cutting first would leave only "12".
  top.number = toText(top.number)
    .replace(/[^0-9]/g, '')
    .slice(0, 4)

  spec.version = SPEC_VERSION
  // A sheet without an id has already received one from the defaults; this replaces an id that is
  // present but empty.
  spec.id = toText(spec.id) || newId()
  return spec
}

/** Puts the sheet into the whole protective suit, in place. */
export function dressHazmat(spec: CharacterSpec): CharacterSpec {
  // Holds what top and bottom have in common. Second colour and pattern scale aren't named, so
  // they keep their values from before.
  const suit = { fit: 'loose', color: HAZMAT_YELLOW, pattern: 'solid', finish: 'plastic' } as const
  const rubber = { type: 'rubber', color: RUBBER_BLACK, finish: 'plastic' } as const
  const { outfit } = spec
  Object.assign(outfit.top, { style: 'hazmat', sleeves: 'long', tucked: false, ...suit })
  Object.assign(outfit.bottom, { type: 'hazmat', length: 'long', ...suit })
  // Only the type is cleared, here and for the coat: their colours and patterns stay in the sheet.
  outfit.jacket.type = 'none'
  outfit.coat.type = 'none'
  Object.assign(outfit.gloves, rubber)
  Object.assign(outfit.shoes, { ...rubber, color2: RUBBER_BLACK })
  Object.assign(outfit.hat, {
    type: 'hazmat',
    color: HAZMAT_YELLOW,
    color2: RUBBER_BLACK,
    finish: 'plastic',
  })
  outfit.belt.enabled = false
  outfit.glasses.type = 'none'
  outfit.mask.type = 'none'
  // The check lets through a sheet without an insigne, which one from `normalizeSpec` always has.
  if (outfit.insigne) outfit.insigne.type = 'none'
  return spec
}

/** What a garment looks like when its type is chosen, unless somebody has already coloured it. */
const TYPE_LOOKS = new Map<
  string,
  { value: string; item: 'top' | 'bottom' | 'hat' | 'gloves' | 'shoes'; look: Dict }
>([
  ['outfit.top.style', { value: 'hazmat', item: 'top', look: { color: HAZMAT_YELLOW, finish: 'plastic' } }],
  [
    'outfit.bottom.type',
    { value: 'hazmat', item: 'bottom', look: { color: HAZMAT_YELLOW, finish: 'plastic', pattern: 'solid' } },
  ],
  [
    'outfit.hat.type',
    { value: 'hazmat', item: 'hat', look: { color: HAZMAT_YELLOW, color2: RUBBER_BLACK, finish: 'plastic' } },
  ],
  [
    'outfit.gloves.type',
    { value: 'rubber', item: 'gloves', look: { color: RUBBER_BLACK, finish: 'plastic' } },
  ],
  [
    'outfit.shoes.type',
    {
      value: 'rubber',
      item: 'shoes',
      look: { color: RUBBER_BLACK, color2: RUBBER_BLACK, finish: 'plastic' },
    },
  ],
])

/** Called by the editor after it has set the field at a dotted path. */
export function typeDefaults(spec: CharacterSpec, path: string, value: unknown): void {
  // The table has one row per path, and each row answers to one value: "rubber" for gloves passes,
  // while "full" returns without changing anything.
  const row = TYPE_LOOKS.get(path)
  if (!row || row.value !== value) return
  const item = spec.outfit[row.item]
  // The comparison needs defaults of the same sex, because the top differs: "#b35c8a" for a woman,
  // "#6d6f75" for a man. With the wrong ones an untouched top would look as if somebody had
  // coloured it.
  const fresh = createDefaultSpec(spec.body.sex >= 0.5 ? 'female' : 'male').outfit[row.item]
  // Colour and finish must both still be the defaults. A man's untouched grey, matte top turns
  // yellow and plastic when hazmat is chosen, but a red one keeps its colour and finish. Second
  // colour and pattern aren't compared, so the look may overwrite a choice made there.
  if (item.color === fresh.color && item.finish === fresh.finish) Object.assign(item, row.look)
}
