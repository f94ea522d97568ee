// What the parts of the game say to each other: the record of a play-through, the session of one visit to a map,
// and the objects that it drives. Classes carry the names of their interfaces in files of their own.
import type {
  BufferGeometry,
  Mesh,
  MeshBasicMaterial,
  Object3D,
  PointLight,
  Quaternion,
  Sprite,
  Vector3,
  Vector3Like,
} from 'three'
import type { Character } from '../characters/types'
import type { CivilianRecord, MapNpc, NavAgent } from '../creatures/types'
import type { PostEffects } from '../effects/image/install'
import type {
  MonsterRecord,
  MoveAct,
  People,
  PlayerApi,
  PositionXZ,
  SoundKit,
  WorldRuntime,
} from '../engine/types'
import type {
  ColliderSegment,
  HingedLeaf,
  MapDocument,
  MapItem,
  MapWorld,
  Point2,
  WorldDoor,
  WorldGate,
} from '../world/types'
import type { Hole } from '../wounds/types'

export type { MapNpc }

declare module '../creatures/types' {
  interface MapNpc {
    /** Hidden until its moment comes. */
    waiting?: boolean
    /** There whatever its conditions say. */
    forced?: boolean
    escorte?: boolean
    /** Play time before which he doesn't look for Dada again. */
    vuT?: number
    /** An ally's target; seconds to his next look for one, and to his next shot. */
    foeC?: MonsterRecord | Cultist | null
    foeT?: number
    fireT?: number
  }

  interface MonsterRecord {
    /** Play time at which it was placed, in a held group. */
    nee?: number
    /** It plays dead; it is dead, and its ligaments hang. */
    feint?: boolean
    calme?: boolean
    /** Extra lives, and the one that it is taking now. */
    vies?: number
    recon?: Revival | null
    /** A tough one: how often it rises, and has risen; it is on its way up; seconds down; it rises no more. */
    coriace?: number
    rises?: number
    heal?: boolean
    downT?: number
    finished?: boolean
  }
}

/** The engine, once Dada and the map stand. */
export type Moteur = PlayerApi & { readonly dada: Character; readonly world: WorldRuntime }

// ------------------------------------------------------------------------------------------ a play-through

export type WeaponKey = 'pistol' | 'rifle' | 'shotgun'
export type EndingId = 'A' | 'B' | 'C'

/** `<map>:<trigger or person id>`, `<map>:porte:<door id>`, `<map>:parti:<person id>`, `<map>:boss:<id>` … */
export type FactKey = string

/** Where Dada is put on the next map: a place (`carte`, `x`, `z`), or the door through which he came `from`. */
export interface Arrival {
  carte?: string
  x?: number
  z?: number
  yaw?: number
  floor?: string | null
  from?: string
  porte?: string
}

/** Its texts are stored in French and translated when shown. */
export interface InventoryEntry {
  nom: string
  sorte: string
  texte: string
  /** Where it was taken; empty for a starting kit's. */
  carte?: string
}

export interface EscortEntry {
  id: string
  o: Pick<MapItem, 'name' | 'role' | 'tenue' | 'perso' | 'compte'>
}

export interface GameState {
  format: 'vantorel-partie'
  version: 1
  creee: string
  /** Time of the last write to storage. */
  maj?: string
  chapitre: number
  /** The map of the next page load. */
  carte: string
  /** Null: at the map's spawn point. */
  arrivee: Arrival | null
  armes: WeaponKey[]
  munitions: Record<WeaponKey, number>
  soins: number
  objets: InventoryEntry[]
  /** Ids of the items taken, and of the monster groups finished, by map. */
  pris: Record<string, string[]>
  morts: Record<string, string[]>
  faits: Record<FactKey, true>
  /** Seconds played. */
  temps: number
  vie?: number
  /** The chapter card is due at the next arrival. */
  annonce?: true
  /** The record as it was when the chapter's card showed. */
  debutChapitre?: GameState | null
  /** Id of the save that it last went into, or came out of. */
  sauvegarde?: string
  sauves?: string[]
  escorte?: EscortEntry[]
  rebours?: { reste: number; carte: string; at: string; fini?: boolean; sauves?: string[] }
  fin?: { id: EndingId; sauves: string[]; temps: number; date: string }
  /** What is still to be seen of the ending: the dawn on the road, the crater, the end titles. */
  finale?: { id: EndingId; etape: 'route' | 'cratere' | 'generique' }
  /** The record of a shader pre-warm run; never stored. */
  prechauffe?: true
}

export interface SaveSlot {
  id: string
  date: string
  chapitre: number
  carte: string
  /** In French. */
  lieu: string
  temps: number
  partie: GameState
}

export interface Chapter {
  n: number
  nom: string
  carte: string
}

export type Language = 'en' | 'fr'

export interface GameOptions {
  musique: number
  ambiance: number
  effets: number
  langue: Language
  pixels: boolean
  tramage: boolean
  photo: boolean
  vibrations: boolean
  luminosite: number
  /** Without it, a stored brightness gives way to the platform's. */
  luminositeChoisie?: true
  pleinEcran: boolean
  v?: number
}

// -------------------------------------------------------------------------------------------- the screens

/** `non`: it can't be done now. */
export interface Prompt {
  texte: string
  /** A second line, in smaller letters. */
  sous?: string
  non?: boolean
  touche?: string
}

/** A real key event, or what a pad or a click makes of itself. */
export interface KeyPress {
  key: string
  repeat?: boolean
  preventDefault?(): void
}

export interface OpenScreen {
  kind: 'texte' | 'menu'
  key(event: KeyPress): void
}

export interface DialogueOptions {
  /** Who speaks on pages that name nobody. */
  qui?: string | null
  onPage?: ((name: string, index: number) => void) | null
}

export type MenuBuilder<T> = (panel: HTMLElement, close: (value?: T | null) => void) => void

/** All that lies over the picture. It translates nothing. */
export interface GameUi {
  hudEl: HTMLElement
  promptEl: HTMLElement
  /** The game's pause switch. */
  open: OpenScreen | null
  surFermeture: (() => void) | null
  fermer(): void
  /** Markup: texts in it must have passed `escapeHtml`. */
  hud(html: string): void
  prompt(prompt: Prompt | null): void
  texte(text: string | string[], options?: DialogueOptions): Promise<void>
  /** Null when a key closed it. */
  menu<T = never>(build: MenuBuilder<T>, options?: { fixe?: boolean }): Promise<T | null>
  chapitre(numero: string, titre: string, sous?: string | Node): Promise<void>
}

// ---------------------------------------------------------------------------------------------- the story

/** A map item of type `item`. */
export type StoryItem = MapItem

/** A locked door, a gate, or a door that opens from one side. */
export interface LockRecord {
  d: Pick<MapItem, 'id' | 'name' | 'floor'>
  key: FactKey
  x: number
  z: number
  keys: string[]
  /** What turns when the world built no `leaves`; its first child is the board. */
  pivot?: Object3D
  leaves?: HingedLeaf[]
  /** A root wall stands in the place of these: out of sight, they stop what is shot and seen until it is blown. */
  remplaces?: HingedLeaf[]
  gate?: WorldGate
  /** Yaw of `pivot` when shut. */
  th0: number
  n: Point2
  /** Points to the side from which it opens. */
  sens?: Point2
  reach?: number
  open: boolean
  /** 0 to 1 while it opens; absent when it was open on arrival. */
  swing?: number
  dir?: number
  obs?: ColliderSegment
  /** The C4 charge that sits on it. */
  charge?: { group: Object3D; diode: Object3D; light: PointLight; t: number }
}

/** What Dada can act on. It has one of the forms; only an `auto` trigger has no prompt. */
export interface InteractionTarget {
  prompt?: Prompt
  detonate?: true
  trigger?: MapItem
  auto?: true
  item?: StoryItem
  npc?: MapNpc
  lock?: LockRecord
  /** The one key to put in place. */
  cle?: string
  door?: WorldDoor
  /** The fact to set before going through. */
  deverrouille?: FactKey
}

/** Seconds of a clip: where a gesture starts, acts and ends. */
export interface ClipWindow {
  from: number
  at: number
  to: number
}

/** Without `to`: no gesture, the thing is taken at once. */
export interface Gesture extends Partial<ClipWindow> {
  name: string
  low?: number
  map?: (t: number) => number
}

/** How high the right hand is on its way down to the floor. */
export interface HandProfile {
  rows: [time: number, height: number][]
  bas: number
  tBas: number
  from: number
}

/** Somebody who runs off along a route, or to one point. */
export interface Fugitive {
  p: MapNpc
  route: PositionXZ[]
}

export interface SwingDoors {
  update(step: number): void
  /** A page of a text shows one shut, or open: so it stays until `lacher`. */
  montrer(page: string): void
  lacher(): void
}

// ------------------------------------------------------------------------------------------ the encounters

/** Seconds of a clip; `p` is how often it is chosen, `turn` the twist of the hips that it needs. */
export interface MacheteSwing {
  clip: string
  from: number
  to: number
  rate: number
  strike: number
  p: number
  turn?: number
}

/** One masked cultist. Times in seconds. */
export interface Cultist {
  p: MapNpc
  h: CivilianRecord
  s: Spawner
  melee: boolean
  state: 'calme' | 'combat' | 'mort'
  /** Held back: he neither looks nor listens. */
  retenu: boolean
  /** To his next look, and whether the last one found Dada. */
  seeT: number
  los: boolean

  /** Gunman: to the next shot, spent aiming, left of looking for a clear line. */
  fireT: number
  aimT: number
  bouge: number

  /** Machete: time into the swing `cut`; −1 when there is none. */
  swing: number
  cut: MacheteSwing | null
  struck: boolean
  pauseT: number
  /** A broken swing that fades: its clip's time and weight then, and the time since. */
  drop: { cut: MacheteSwing; time: number; w: number; t: number } | null
  drawT: number | null
  sheath: number | null

  /** Strolling. */
  goal: PositionXZ | null
  waitT: number
  walkT: number
  nav: NavAgent
}

/** A monster item of the map that isn't finished yet. */
export interface Spawner {
  o: MapItem
  mons: (MonsterRecord | Cultist)[]
  up: boolean
  dead?: boolean
  /** Where a noise woke it. */
  woke?: Vector3
  /** Placed before it was due: its members hold still. */
  tenu?: boolean
  /** Members still to be placed, and those that were finished when it was put away. */
  left?: number
  tues?: number
  /** The boss fight has taken it over. */
  crane?: boolean
  /** The boss as a man, who stands there before his first words. */
  entree?: Promise<MapNpc>
  /** Put away to make room: it waits until Dada is within the spawn radius. */
  ecarte?: boolean
  /** The bodies that have been ordered, by member. */
  prep?: Map<number, { attente: Promise<unknown>; assemble: boolean }>
  /** A worker has failed: the page builds the rest, at the cost of a halt, or the story would wait for them for ever. */
  surLaPage?: boolean
  /** Play time before which a slot that was in view isn't tried again. */
  vuT?: number
  /** The same for a look whether those who play dead are to be seen. */
  feintT?: number
  /** The direction in which the search for a hiding place starts. */
  cacheK?: number
}

/** A line of the log of placements, which is for inspection. */
export interface SpawnEntry extends Pick<SpawnerStatus, 'du' | 'd'> {
  t: number
  id: string
  i: number
  tenu: boolean
  /** Behind the loading screen; in a hiding place; in plain view. */
  charge: boolean
  cachette: boolean
  force: boolean
}

/** The person of this name is finishing a tough monster, since `t` seconds. */
export interface Finisher {
  name: string
  m: MonsterRecord
  s: Spawner
  t: number
  shot: boolean
}

/** A monster's way back from death. Seconds; `t` counts from the start of the stage. */
export interface Revival {
  etat: 'gisant' | 'reprise' | 'releve'
  t: number
  /** Of lying still. */
  duree: number
  /** Holes at the last look. */
  trous: number
  /** Left until the next jolt; `t` of the next stitching; what new shots have cost it. */
  spasme: number
  prochain: number
  retard: number
  /** The stitches at work, oldest first; `ids` and `amarres` name bridges of its ligaments. */
  points: { at: number; trous: Hole[]; ids: string[]; ferme: boolean }[]
  amarres: string[]
  /** Its bones have cracked on the way up. */
  craque: boolean
}

export interface SpawnerStatus {
  /** Its members should be out now. */
  du: boolean
  /** Not due, but near enough to be made ready. */
  proche: boolean
  /** On Dada's floor. */
  ici: boolean
  d: number
}

export interface CultistSquad {
  list: Cultist[]
  /** Makes the map's people manager where the map has none. */
  people(): Promise<People>
  spawn(spawner: Spawner): Promise<void>
  item(spawner: Spawner, member: number, point?: PositionXZ | null): MapItem
  /** The wait for a member's body; null while no people can be built. */
  preparer(spawner: Spawner, member: number, urgent?: boolean): Promise<unknown> | null
  /** Null when his body isn't ready, unless forced. */
  poser(spawner: Spawner, member: number, point?: PositionXZ | null, forced?: boolean): Cultist | null
  alarm(member: Cultist): void
  noise(position: Vector3): void
  update(step: number): void
}

export interface Escort {
  has(person: MapNpc): boolean
  prendre(person: MapNpc): void
  sauves(): string[]
  update(step: number): void
}

export interface FinalCountdown {
  readonly on: boolean
  start(trigger: MapItem): void
  fin(): Promise<void>
  update(step: number): void
}

export interface MonsterRevival {
  /** Gives it its extra lives. */
  armer(monster: MonsterRecord, seed?: number): void
  update(step: number): void
}

/** A root wall that has just been blown; `sol` is the height of its floor. */
export interface Blast {
  age: number
  light: PointLight
  dust: Mesh<BufferGeometry, MeshBasicMaterial>
  debris: { mesh: Mesh; v: Vector3; spin: number; repos: boolean }[]
  sol: number
}

export interface CraneFight {
  readonly core: Vector3
  readonly done: boolean
  update(step: number): void
}

/** Its clock is the frame's step: whoever steps the frames steps the scene. Seconds. */
export interface Cinematic {
  jeu: Jeu
  /** The black curtain. */
  noir: HTMLElement
  shake: number
  next: (() => void) | null
  dead: boolean
  begin(): void
  shot(from: Vector3, look: Vector3, options?: { to?: Vector3; lookTo?: Vector3; dur?: number }): void
  /** Once a frame, by the session. */
  frame(step: number): void
  /** Calls `action` on every frame, with the seconds since this call, until it answers false. */
  chaque(action: (elapsed: number, step: number) => boolean): Promise<void>
  wait(seconds: number): Promise<void>
  fade(opacity: number, seconds?: number): Promise<void>
  say(text: string, options?: { auto?: number }): Promise<void>
  key(event: KeyPress): void
  press(): Promise<void>
  end(): void
}

// ---------------------------------------------------------------------------------------------- the shell

export interface DoorDescription {
  sorte: 'bois' | 'double' | 'manoir' | 'service' | 'planches' | 'cave' | 'grille' | 'blindee' | 'tente'
  couleur: string
  largeur: number
  mur: 'pierre' | 'papier' | 'planches' | 'toile' | 'clin'
  murC: string
  /** He stands inside and walks out. */
  dedans: boolean
  allumee: boolean
  nom: string
  vers: string | null
  /** In the stored hand-off: when it was stored. */
  t?: number
}

/** A running door animation. */
export interface DoorTransition {
  /** False when it gave up before it started. */
  fin: Promise<boolean>
  demarre: Promise<void>
  /** Its first picture is on the screen: from here on it runs even while the page is blocked. */
  montree: Promise<void>
  visible: Promise<void>
  /** Nothing of the loading screen shows yet. */
  readonly noire: boolean
  liberer(): void
}

export interface GameAudio {
  update(step: number): void
  /** At the place of somebody else who opens it. */
  porte(at?: Vector3Like): void
  soin(): void
  /** A shot of such a force meets a body; the throat is that of whoever was alive. */
  blessure(at: Vector3Like, force: number, gorge: 'monstre' | 'humain' | null): void
  /** Fades out, then calls `quitter`. */
  partir(quitter: () => void): void
  reconstitution(kind: 'chair' | 'os' | 'reveil', position: Vector3): void
}

// -------------------------------------------------------------------------------------------- the session

/**
 * One visit to one map. Its methods hand over to functions that take the session first; what the audio and the
 * controllers wrap (`ouvrir`, `ajouter`, `radio`, `aller`, and the screens of `ui`) is always called on the object.
 */
export interface Jeu {
  /** Replaced when a save is loaded: never keep it. */
  p: GameState
  P: Moteur
  W: MapWorld
  map: MapDocument
  carte: string
  ui: GameUi
  retouche: PostEffects | null
  /** The world has several floors. */
  levels: boolean
  /** False while the map loads, under the chapter's card, and once the page is leaving. */
  pret: boolean
  /** One action at a time. */
  busy: boolean
  /** The death menu or the post-game menu is up: `busy` stays. */
  termine: boolean
  dt: number
  deadT: number
  /** Play time at which a screen was last open; and at which a screen, an action or its gesture last had him. */
  ecranT: number
  occupeT: number
  /** The engine's count when last seen. */
  shots: number
  target: InteractionTarget | null
  /** A trigger that he has passed in a roll, in a jump or while another text was read. */
  passe?: InteractionTarget | null
  cine: Cinematic | null
  passage: DoorDescription | null
  causeMort: string | null
  sourisArmee: boolean

  // the map's story
  items: StoryItem[]
  triggers: MapItem[]
  dangers: MapItem[]
  taken: Set<string>
  killed: Set<string>
  markers: Map<string, Object3D[]>
  locked: LockRecord[]
  battants: SwingDoors
  win: { lift: ClipWindow | null; lid: ClipWindow | null; open: ClipWindow }
  profil?: HandProfile
  /** The gesture whose moment an action waits for. */
  gesteEnCours?: { act: MoveAct | null; abandon(): void }
  /** While something is handed over before a text: what is to be seen and heard of it after the last page. */
  apresTexte?: (() => void)[] | null
  /** Dada's last place outside every barrier. */
  free?: PositionXZ
  mistT: number
  /** Play time of the last note about burning mist, and about an ally in the line of fire. */
  mistSaid?: number
  amiSaid?: number

  // what the people do on this visit
  /** The companions, where they stood, and whether they have set off. */
  friends?: MapNpc[]
  friendsFrom?: PositionXZ | null
  following?: boolean
  salues?: Set<MapNpc>
  marks?: Map<MapNpc, Sprite>
  exT?: number
  /** The text that is read shows what it speaks of. */
  montre?: boolean
  /** Dada's head during a dialogue: its turn before, seconds since, and the weight of its nodding. */
  head?: { avant: Quaternion; t: number; parle: boolean; w: number } | null

  // encounters
  spawners: Spawner[]
  /** Play time of the last placement. */
  poseT?: number
  journalApparitions?: SpawnEntry[]
  finisher?: Finisher | null
  /** Monsters that were placed behind the loading screen, and sleep until the game is on. */
  endormis: MonsterRecord[]
  baptises: CultistSquad
  escorte: Escort
  rebours: FinalCountdown
  recon: MonsterRevival
  crane: CraneFight | null
  /** The lock that carries a charge. */
  charged: LockRecord | null
  boom?: Blast | null

  // shell
  sound: SoundKit
  son: GameAudio
  tactile: object | null
  manette: { readonly active: boolean }

  attach(): Promise<void>
  update(step: number): void
  hideAids(): void
  armsOwned(): void
  arrive(): void
  carteDe(map: string): string
  /** False when storage refused the record: the player has been told, and stays. */
  aller(map: string, arrival: Arrival | null): boolean
  finChapitre(n: number, map?: string | null, arrival?: Arrival | null): Promise<void>
  reprendreSouris(fromHost?: boolean): void
  armerSouris(): void

  // menus
  radio(trigger: MapItem): Promise<void>
  save(trigger: MapItem, id: string | null): void
  charger(slot: SaveSlot): boolean
  pause(): Promise<void>
  auTitre(): void
  mort(): Promise<void>
  inventaire(): Promise<void>

  // what is there, and what Dada does with it
  here(item: MapItem): boolean
  siOk(item: Pick<MapItem, 'si'>): boolean
  chapitreOk(item: Pick<MapItem, 'chapitre'>): boolean
  apresOk(item: Pick<MapItem, 'apres'>): boolean
  near(): InteractionTarget | null
  run(target: InteractionTarget): Promise<void>
  key(event: KeyboardEvent): void
  pointer(event: PointerEvent): void
  declencheur(trigger: MapItem): Promise<void>
  ouvrir(lock: LockRecord): Promise<void>
  poserCle(lock: LockRecord, key: string): Promise<void>
  prendre(item: StoryItem): Promise<void>
  ajouter(...items: StoryItem[]): void
  donner(names: string): void

  // people
  people(): MapNpc[]
  who(name: string, max?: number): MapNpc | 'dada' | null
  /** Takes the French text. `surPage` is called as each page shows. */
  dire(
    text: string,
    options?: {
      qui?: string | null
      avec?: MapNpc | null
      montre?: string
      surPage?: (page: number) => void
    },
  ): Promise<void>
  parler(person: MapNpc): Promise<void>
  aDire(person: MapNpc): boolean
  scatter(fugitives: Fugitive[]): void
  muzzle(position: Vector3): void

  // monsters
  etat(spawner: Spawner, radius: number): SpawnerStatus | null
  preparerChargement(): Promise<void>
  rayon(): number
  parOuverture(floor: string, x: number, z: number, reach?: number): boolean
  preparer(spawner: Spawner, all?: boolean, assemble?: boolean): Promise<unknown>[]
  monsters(loading?: boolean): void
  wakeSpawners(position: Vector3): void
}

declare global {
  /** The running session, for the desktop host. */
  var __jeu: Jeu | undefined
  /** When the loading screen began to lift. */
  var __chargement: { pret?: number } | undefined
  /** The phone host's bridge. */
  var VantorelAndroid: { quitter?(): void } | undefined
  interface WindowEventMap {
    'vantorel-options': CustomEvent<GameOptions | null>
  }
}
