// What a thing sounds and splinters like when it is hit, told by the name of its first material. Whoever names a
// material chooses with it: bullets leave holes and chips of that kind, footsteps and the creatures' eyes ask too.

// biome-ignore format: parts of names
const SOFT = [
  ':chair', 'cocon', 'cave:cœur', 'tentacule', 'viande', 'gibier', 'gras', 'saucisse', 'morceau', 'écorché', 'moelle', 'peau', 'pelage',
  'trophée:poils', 'trophée:gueule', ':poule', 'corbeau', 'plume', 'crete', 'sang', 'sève', 'soie', 'velours', 'tissu', 'drap', 'nappe', 'coutil',
  'matelas', 'édredon', 'taie', 'couverture', 'bache', 'bâche', 'labo:toile', 'toile-', 'jute', ':laine', 'robe', 'ruban', 'rideau', 'abat-jour',
  'siège', 'banquette', 'paille', 'litière', 'brins', 'bric:botte', 'crin', 'carpet', 'moquette', 'mousse', 'torchon', 'serviette', 'dentelle',
  'tapis', 'chemin-escalier', 'feutre', 'sac-de-sable', 'pneu', 'caoutchouc', 'calorifuge', 'corde', 'cordon', 'cable', 'ficelle',
  'laisse', 'lanieres', 'moustiquaire', 'jambon', 'citrouille', 'pedoncule', 'légume', ':cire', 'cendre', 'sciure', 'fiente',
]
// biome-ignore format: parts of names
const WOODS = [
  'acajou', 'chêne', 'noyer', 'ébène', ':pin', 'marqueterie', 'plancher', 'parquet', 'planches', 'poutre', 'bûche', 'lattes', 'cadre:', 'toile:',
  'moulure', 'table-harmonie', 'laque-noire', 'livres', 'reliure', 'tranche', 'papier', 'journal', 'cuir', 'grimoire', 'radio-', 'caisse:',
  'camion:caisse', 'caisse-olive', 'contreplaque', 'enseigne', 'panneau-secte', 'entaille', 'fente', 'liege', 'stipe', 'manche', 'poignee-scie',
  'racine', 'haie:', 'tige', 'lambris',
]
// biome-ignore format: parts of names
const METALS = [
  'métal', 'acier', 'fer-', ':fer', 'fonte', 'laiton', 'cuivre', 'chrome', 'nickel', 'zinc', 'étain', 'étamage', 'argent', 'dorure', 'rouille',
  'tôle', 'alu', 'fut', 'jante', 'tuyaux', 'virole', 'cave:volant', 'contrecœur', 'camion:peinture', 'jeep:peinture', 'garniture', 'habitacle',
  'voiture:brûlé', 'voiture:fond', 'pickup:rouge', 'pickup:blanc', 'pickup:fond', 'cadenas', 'plaque', 'cartel', 'velo-', 'bric:boite',
  'pochoir', ':bande', 'etoile', 'pompe', 'écumoire', 'clou', 'boucle', 'douille', 'lame-', 'labo:use:', 'caisses:', 'labo:mat', 'labo:tube',
  'labo:ossature', 'labo:plateforme', 'trepied', 'portant', 'heras', 'grillage', 'projecteur',
]

/** The first row that has a part of the name wins; any other name is stone. */
const SURFACES = [
  ['bois', ['bark', 'wood', 'boards', 'logs', 'planks', 'bois', 'siding']],
  ['météore', ['meteor']],
  ['eau', [':eau']],
  // what another row would take for something else
  ['pierre', ['mur:feuillage', 'terre-cuite']],
  ['métal', ['terre-piquet', 'fil-terre', 'drapeau', 'assises:cordes']],
  // eyes see through it, and bullets leave no hole
  // biome-ignore format: parts of names
  ['feuillage', ['card', 'needles', 'leaf', 'leaves', 'grass', 'feuill', 'brins-herbe', 'herbe-seche', 'fleur-fan', 'fougère', 'palme']],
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
