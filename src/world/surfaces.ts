// What a thing sounds and splinters like when it is hit, told by the name of its first material. Whoever names a
// material chooses with it: bullets leave holes and chips of that kind, footsteps and the creatures' eyes ask too.

// biome-ignore format: parts of names
const SOFT = [
  ':chair', 'cocon', 'cave:cœur', 'tentacule', 'viande', 'gibier', 'gras', 'saucisse', 'morceau', 'écorché', 'moelle', 'peau', 'pelage',
  'trophée:poils', 'trophée:gueule', ':poule', 'corbeau', 'sang', 'sève', 'soie', 'velours', 'tissu', 'drap', 'nappe', 'coutil',
  'matelas', 'édredon', 'taie', 'couverture', 'bache', 'bâche', 'labo:toile', 'toile-', 'jute', ':laine', 'robe', 'siège', 'banquette', 'paille',
  'crin', 'carpet', 'mousse', 'torchon', 'serviette', 'dentelle', 'tapis', 'chemin-escalier', 'feutre', 'sac-de-sable', 'pneu', 'caoutchouc', 'citrouille', 'légume',
]
// biome-ignore format: parts of names
const WOODS = [
  'acajou', 'chêne', 'noyer', 'ébène', ':pin', 'marqueterie', 'plancher', 'poutre', 'bûche', 'lattes', 'cadre:', 'toile:', 'moulure', 'table-harmonie',
  'laque-noire', 'livres', 'reliure', 'cuir', 'grimoire', 'radio-', 'caisse:', 'camion:caisse', 'caisse-olive', 'stipe', 'manche', 'racine',
  'haie:', 'brins', 'tige', 'lambris',
]
// biome-ignore format: parts of names
const METALS = [
  'métal', 'acier', 'fer-', ':fer', 'fonte', 'laiton', 'cuivre', 'chrome', 'nickel', 'zinc', 'étain', 'étamage', 'argent', 'dorure', 'rouille',
  'tôle', 'alu', 'fut', 'jante', 'tuyaux', 'virole', 'contrecœur', 'camion:peinture', 'jeep:peinture', 'garniture', 'voiture:brûlé',
  'pickup:rouge', 'pickup:blanc', 'labo:use:', 'labo:mat', 'labo:tube', 'trepied', 'portant', 'heras', 'grillage', 'projecteur',
]

/** The first row that has a part of the name wins; any other name is stone. */
const SURFACES = [
  ['bois', ['bark', 'wood', 'boards', 'logs', 'planks', 'bois', 'siding']],
  ['météore', ['meteor']],
  // eyes see through it, and bullets leave no hole
  ['feuillage', ['card', 'needles', 'leaf', 'leaves', 'grass', 'feuill']],
  ['terre', ['motte', 'bourrelet', 'terre', 'sous-bois', 'dirt']],
  ['métal', ['metal', 'rail', 'carross']],
  // of furniture and vehicles; what is soft bursts like earth, without a spark
  ['terre', SOFT],
  ['bois', WOODS],
  ['métal', METALS],
] as const

export type Surface = (typeof SURFACES)[number][0] | 'pierre'

export function surfaceOf(materialName: string | undefined): Surface {
  if (!materialName) return 'pierre'
  return SURFACES.find(([, parts]) => parts.some(part => materialName.includes(part)))?.[0] ?? 'pierre'
}
