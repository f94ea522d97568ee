// What the village's four maps know of each other: their ids, the doors between them, the keys, and the light.
export const VILLAGE = 'ext-elk-hollow'
export const SALLE = 'int-meeting-hall'
export const PRESBYTERE = 'int-deacons-house'
export const MANOIR = 'int-ashford-manor'

/** A grey day, which the windows of hall and deacon's house show. */
export const LUMIERE = 'matin'

export const SCEAU = 'Star Seal'
export const CLE_DU_DIACRE = "Deacon's House Key"

/** A door has the same name and the same key on both of its sides. */
export const PORTE_DE_LA_SALLE = { name: 'Porte de la salle', kind: 'double porte', width: 2.1 }
export const PORTE_DES_MORTS = { ...PORTE_DE_LA_SALLE, name: 'Porte des morts', key: CLE_DU_DIACRE }
export const PORTE_DU_DIACRE = { name: 'Porte du diacre', key: CLE_DU_DIACRE }

export const CH3 = { chapitre: '3' }
/** The village stays open while he is in the manor. */
export const CH34 = { chapitre: '3, 4' }
