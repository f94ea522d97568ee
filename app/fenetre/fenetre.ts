// The game's window: an app window of the installed browser, with a profile of its own, driven through a pipe.
import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { demande, regleTouche } from '../serveur/regles'
import { CLES_GARDEES, Coffre } from './coffre'
import { type Appel, doublerStockage, ecranEtChoix, injecter, LIAISON, LIAISON_COFFRE } from './injecte'
import { type Charge, Tube } from './tube'

const TITRE = 'Vantorel'
const TAILLE = { width: 1280, height: 720 }
const TAILLE_MIN = { width: 640, height: 360 }
/** Where the window waits until there is something to see. */
const COULISSES = -12_000
/** A page that has painted nothing by then is shown as it is. */
const PREMIERE_IMAGE_MAX = 5000
/** After Escape the browser refuses the mouse lock for a good second. */
const SOURIS = { pendant: 1500, pas: 150 }

const COMMUTATEURS = [
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-session-crashed-bubble',
  '--disable-extensions',
  '--disable-sync',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-pinch',
  '--overscroll-history-navigation=0',
  '--password-store=basic',
  '--use-mock-keychain',
  // On Windows the browser would start itself again without its administrator's rights or its compatibility settings,
  // and the pipe to it would be lost.
  '--do-not-de-elevate',
  '--edge-skip-compat-layer-relaunch',
  // Without a usable graphics driver the game is slow, but it runs.
  '--enable-unsafe-swiftshader',
  // A slow driver takes so long over a map's shaders that the browser would end it, and after three times refuse WebGL.
  '--disable-gpu-watchdog',
  '--disable-gpu-process-crash-limit',
  '--disable-domain-blocking-for-3d-apis',
  // The game goes on at full rate when its window is hidden or has lost the focus.
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--disable-features=Translate,CalculateNativeWinOcclusion,HardwareMediaKeyHandling,PressAndHoldEscToExitBrowserFullscreen',
]

/** A new profile offers neither to translate the game nor to keep passwords. */
const PREFERENCES = {
  translate: { enabled: false },
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
}

function preparerProfil(profil: string): void {
  const fichier = join(profil, 'Default/Preferences')
  if (existsSync(fichier)) return
  mkdirSync(join(profil, 'Default'), { recursive: true })
  writeFileSync(fichier, JSON.stringify(PREFERENCES))
}

export interface OptionsFenetre {
  navigateur: string
  /** Folder of the browser's profile. */
  profil: string
  /** The game's page; the window never leaves its origin. */
  adresse: string
  commutateurs: string[]
  pleinEcran: boolean
}

const attendre = (ms: number) => new Promise(fin => setTimeout(fin, ms))

export class Fenetre {
  /** Settles when the browser has ended. */
  readonly fermee: Promise<void>
  readonly tube: Tube
  private readonly processus: ChildProcess
  private cible = ''
  private session = ''
  /** The window is closing, or closed. */
  private adieu = false

  constructor(private readonly options: OptionsFenetre) {
    const { navigateur, profil, adresse, commutateurs } = options
    preparerProfil(profil)
    // Root can't have the browser's sandbox, and the browser would complain in a bar over the game.
    const racine = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []
    this.processus = spawn(
      navigateur,
      [
        ...commutateurs,
        ...COMMUTATEURS,
        ...racine,
        `--user-data-dir=${profil}`,
        `--window-size=${TAILLE.width},${TAILLE.height}`,
        `--window-position=${COULISSES},0`,
        // A small file of the game's own origin: the page itself is opened once the window is prepared.
        `--app=${new URL('version.json', adresse)}`,
      ],
      { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
    )
    this.fermee = new Promise((fin, echec) => {
      this.processus.once('error', echec)
      this.processus.once('exit', () => fin())
    })
    this.tube = new Tube(this.processus)
  }

  /** What the browser draws with: the graphics card by its name, or a program in its place. */
  async carte(): Promise<string> {
    const { gpu } = await this.tube.envoyer('SystemInfo.getInfo')
    return String(gpu.auxAttributes?.glRenderer ?? '')
  }

  /** Prepares the window and shows it with its first picture. Who closes it meanwhile has changed his mind. */
  async ouvrir(): Promise<void> {
    try {
      await this.trouverPage()
      await this.preparer()
      await this.ouvrirCoffre()
      const image = this.premiereImage()
      await this.page('Page.navigate', { url: this.options.adresse })
      await Promise.race([image, attendre(PREMIERE_IMAGE_MAX)])
      await this.page('Page.resetNavigationHistory')
      await this.entrerEnScene()
    } catch (e) {
      if (!this.adieu) throw e
    }
  }

  private async trouverPage(): Promise<void> {
    const { tube } = this
    const trouvee = new Promise<Charge>(reussir => {
      tube.sur('Target.targetCreated', ({ targetInfo }) => {
        if (targetInfo.type !== 'page' || targetInfo.url.startsWith('devtools:')) return
        // The game has one window; what a page opens besides is closed at once.
        if (this.cible && targetInfo.openerId)
          this.tenter('Target.closeTarget', { targetId: targetInfo.targetId })
        else if (!this.cible) {
          this.cible = targetInfo.targetId
          reussir(targetInfo)
        }
      })
    })
    tube.sur('Target.targetDestroyed', ({ targetId }) => {
      if (targetId !== this.cible) return
      this.adieu = true
      this.tenter('Browser.close')
    })
    await tube.envoyer('Target.setDiscoverTargets', { discover: true })
    await Promise.race([
      trouvee,
      this.fermee.then(() => Promise.reject(new Error("le navigateur s'est fermé"))),
    ])
    const { sessionId } = await tube.envoyer('Target.attachToTarget', { targetId: this.cible, flatten: true })
    this.session = sessionId
  }

  /** A call to the page's session of the protocol. */
  page(methode: string, parametres: object = {}): Promise<Charge> {
    return this.tube.envoyer(methode, parametres, this.session)
  }

  /** For what may come too late: a page in the middle of a change, a window that is closing. */
  private tenter(methode: string, parametres: object = {}, session?: string): void {
    this.tube.envoyer(methode, parametres, session).catch(() => {})
  }

  private async preparer(): Promise<void> {
    const { tube } = this
    tube.sur('Runtime.consoleAPICalled', ({ args }) => {
      if (args.length !== 1) return
      const voulu = demande(args[0].value)
      if (voulu === 'souris') void this.rendreSouris().catch(() => {})
      else if (voulu) this.appliquer(voulu)
    })
    tube.sur('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === LIAISON) this.appliquer(payload)
    })
    tube.sur('Fetch.requestPaused', ({ requestId, request }, session) => {
      const dedans = new URL(request.url).origin === new URL(this.options.adresse).origin
      if (dedans) this.tenter('Fetch.continueRequest', { requestId }, session)
      else this.tenter('Fetch.failRequest', { requestId, errorReason: 'Aborted' }, session)
    })
    const { userAgent } = await tube.envoyer('Browser.getVersion')
    await Promise.all([
      this.page('Page.enable'),
      this.page('Page.setLifecycleEventsEnabled', { enabled: true }),
      this.page('Runtime.enable'),
      this.page('Runtime.addBinding', { name: LIAISON }),
      this.page('Page.addScriptToEvaluateOnNewDocument', {
        source: `(${injecter})(${regleTouche}, ${JSON.stringify(LIAISON)})`,
      }),
      // By this the page knows that it runs under its host.
      this.page('Emulation.setUserAgentOverride', { userAgent: `${userAgent} ${TITRE}/1.0` }),
      this.page('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0, a: 1 } }),
      this.page('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] }),
    ])
  }

  /** Puts the host's copy back into the page's storage, and keeps it from now on. */
  private async ouvrirCoffre(): Promise<void> {
    const { profil, adresse } = this.options
    const { origin, port } = new URL(adresse)
    const coffre = new Coffre(join(profil, `coffre-${port}.json`))
    await this.attendreOrigine(origin)
    const storageId = { securityOrigin: origin, isLocalStorage: true }
    const { entries } = await this.page('DOMStorage.getDOMStorageItems', { storageId })
    for (const [key, value] of coffre.rendre(new Map(entries)))
      await this.page('DOMStorage.setDOMStorageItem', { storageId, key, value })
    this.tube.sur('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === LIAISON_COFFRE) coffre.garder(payload)
    })
    await this.page('Runtime.addBinding', { name: LIAISON_COFFRE })
    await this.page('Page.addScriptToEvaluateOnNewDocument', {
      source: `(${doublerStockage})(${JSON.stringify(CLES_GARDEES)}, ${JSON.stringify(LIAISON_COFFRE)})`,
    })
  }

  /** An origin's storage can be reached only while one of its documents is open. */
  private async attendreOrigine(origin: string): Promise<void> {
    for (const fin = Date.now() + PREMIERE_IMAGE_MAX; Date.now() < fin; await attendre(20)) {
      const { frameTree } = await this.page('Page.getFrameTree')
      if (frameTree.frame.securityOrigin === origin) return
    }
  }

  private premiereImage(): Promise<void> {
    return new Promise(fin => {
      let document = ''
      this.tube.sur('Page.lifecycleEvent', ({ name, loaderId }) => {
        if (name === 'init') document = loaderId
        if (name === 'firstPaint' && loaderId === document) fin()
      })
    })
  }

  private async entrerEnScene(): Promise<void> {
    const { result } = await this.page('Runtime.evaluate', {
      expression: `(${ecranEtChoix})()`,
      returnByValue: true,
    })
    const { x, y, largeur, hauteur, pleinEcran } = result.value
    await this.poser({
      left: Math.round(x + Math.max(0, largeur - TAILLE.width) / 2),
      top: Math.round(y + Math.max(0, hauteur - TAILLE.height) / 2),
      ...TAILLE,
    })
    if (this.options.pleinEcran && pleinEcran) await this.pleinEcran(true)
    await this.page('Page.bringToFront')
  }

  async etat(): Promise<{ windowId: number; bounds: Charge }> {
    return this.tube.envoyer('Browser.getWindowForTarget', { targetId: this.cible })
  }

  private async poser(bounds: object): Promise<void> {
    const { windowId } = await this.etat()
    await this.tube.envoyer('Browser.setWindowBounds', { windowId, bounds })
  }

  async pleinEcran(oui: boolean): Promise<void> {
    const { bounds } = await this.etat()
    if ((bounds.windowState === 'fullscreen') === oui) return
    // The browser goes from one special state to another only through the normal one.
    if (bounds.windowState !== 'normal') await this.poser({ windowState: 'normal' })
    if (oui) await this.poser({ windowState: 'fullscreen' })
  }

  private appliquer(appel: Appel): void {
    const faire: Record<Appel, () => Promise<unknown>> = {
      basculer: async () => this.pleinEcran((await this.etat()).bounds.windowState !== 'fullscreen'),
      'plein-ecran': () => this.pleinEcran(true),
      fenetre: () => this.pleinEcran(false),
      outils: () => this.outils(),
      recharger: () => this.page('Page.reload'),
      fermer: () => this.fermer(),
      taille: async () => {
        const { width, height, windowState } = (await this.etat()).bounds
        if (windowState !== 'normal') return
        await this.poser({
          width: Math.max(width, TAILLE_MIN.width),
          height: Math.max(height, TAILLE_MIN.height),
        })
      },
    }
    if (Object.hasOwn(faire, appel)) faire[appel]().catch(() => {})
  }

  /** Opens the developer tools in a window of their own, or closes them. */
  private async outils(): Promise<void> {
    const { targetInfos } = await this.tube.envoyer('Target.getTargets', { filter: [{}] })
    const ouverts = targetInfos.filter((t: Charge) => t.url.startsWith('devtools:'))
    for (const { targetId } of ouverts) await this.tube.envoyer('Target.closeTarget', { targetId })
    if (ouverts.length === 0) await this.tube.envoyer('Target.openDevTools', { targetId: this.cible })
  }

  /** Lets the session take the mouse back, as if the player had just clicked. */
  private async rendreSouris(): Promise<void> {
    const fin = Date.now() + SOURIS.pendant
    do {
      const { result } = await this.page('Runtime.evaluate', {
        expression: `document.pointerLockElement || !globalThis.__jeu?.reprendreSouris
          ? true : (__jeu.reprendreSouris(true), false)`,
        userGesture: true,
        returnByValue: true,
      })
      if (result.value !== false) return
      await attendre(SOURIS.pas)
    } while (Date.now() < fin)
  }

  /** Brings the window before the player, as he has started the game again. */
  async montrer(): Promise<void> {
    if ((await this.etat()).bounds.windowState === 'minimized') await this.poser({ windowState: 'normal' })
    await this.tube.envoyer('Target.activateTarget', { targetId: this.cible })
    await this.page('Page.bringToFront')
  }

  /** Ends the browser; it is given time to write down what the game has stored. */
  async fermer(): Promise<void> {
    this.adieu = true
    this.tenter('Browser.close')
    const dur = setTimeout(() => this.processus.kill('SIGKILL'), 5000)
    await this.fermee.catch(() => {})
    clearTimeout(dur)
  }
}
