// The engine on its trial maps, with the browser's own keys and mouse: Dada walks, climbs, vaults and shoots.
// Unlike the play-through, it stands him where each trial begins. Frames pass only when it steps them.
import { attendrePret } from '../pages.mjs'
import { DELAI } from './salle'

/**
 * Size of the window in pixels. The clicks use it too: their place is the middle, 240 and 135.
 */
const TAILLE = { width: 480, height: 270 }

/** The player's two hands. */
class Joueur {
  /** With `dessin`, every frame is drawn. */
  constructor(page, dessin) {
    this.page = page
    this.dessin = dessin
  }

  /**
   * `f` runs in the page, so it sees nothing of this module: whatever it needs must come through
   * `arg`, and both `arg` and the answer must be plain data.
   */
  lire(f, arg) {
    return this.page.evaluate(f, arg)
  }

  /** Steps until `f` holds, for so many seconds of the game's time. Answers whether it came true. */
  jusqua(f, secondes = 4, arg = null) {
    // The condition travels as its own source text inside an expression, with its argument as
    // JSON: `x => … > x` with 5 becomes `() => (x => … > x)(5)`. So it may use only that argument
    // and the page's globals, never a variable from here.
    return this.lire(`__pilote.jusqua(() => (${f})(${JSON.stringify(arg)}), ${secondes}, ${this.dessin})`)
  }

  /**
   * The condition never holds, so the whole time passes; the false it answers means nothing.
   */
  passer(secondes) {
    return this.jusqua(() => false, secondes)
  }

  async touche(nom) {
    await this.page.keyboard.press(nom)
  }

  /**
   * Presses alone move no frame: the keys count through the frames that `jusqua` steps between
   * down and up. They are let go in reverse order, so in Shift and w, w comes up first.
   */
  async tenir(touches, f, secondes, arg) {
    for (const nom of touches) await this.page.keyboard.down(nom)
    const vu = await this.jusqua(f, secondes, arg)
    for (const nom of touches.toReversed()) await this.page.keyboard.up(nom)
    return vu
  }

  /** Stands him somewhere, as an arrival on the map would. Yaw 0 looks along +z. */
  async poser(x, z, yaw) {
    await this.lire(
      ([x, z, yaw]) => {
        // Whatever act is under way is cancelled first, or it could carry on from the new place.
        // Body, rig and both cameras get the same yaw, and speed, pitch and pointer go to zero, so
        // that he doesn't drift or turn off after landing.
        const { dada, state, world, moves } = __player
        moves.cancel()
        dada.root.position.set(x, world?.ground(x, z) ?? 0, z)
        dada.root.rotation.y = state.rig.yaw = state.camYaw = state.explore.yaw = yaw
        state.vel.set(0, 0, 0)
        state.pitch = 0
        state.mouse?.set(0, 0)
      },
      [x, z, yaw],
    )
    // A few frames, for the game to take up the new place before anything is measured or pressed.
    await this.passer(0.3)
  }

  /**
   * Moves the mouse until it points there on the screen, −1 to 1. A captured mouse reports to the picture alone; the
   * browser's own, which the pilot only pretends to capture, would get caught on whatever panel lies over it.
   */
  pointer(x, y) {
    return this.lire(
      ([x, y]) => {
        // The mouse must have been captured by `prendreSouris` before this; otherwise there is no
        // element to send the event to.
        const toile = document.pointerLockElement
        const { width, height } = toile.getBoundingClientRect()
        const est = __player.state.mouse ?? { x: 0, y: 0 }
        // The picture is 2 wide and 2 high, so half its size in pixels makes one unit. On a
        // picture 480 by 270, going from the middle to 0.5 and 0.4 takes 120 pixels right and 54
        // up, which is −54 since pixels count downwards.
        const [movementX, movementY] = [((x - est.x) * width) / 2, ((est.y - y) * height) / 2].map(Math.round)
        toile.dispatchEvent(new PointerEvent('pointermove', { movementX, movementY }))
      },
      [x, y],
    )
  }

  /** Follows a point of the world with the mouse until the gun points at it. */
  async viser(point, ecart = 0.12) {
    // Each try steps 0.12 seconds, so he gives up after about 4.8 seconds of the game's time.
    for (let essai = 0; essai < 40; essai++) {
      const [x, y, loin] = await this.lire(p => {
        const { vp, state, dada } = __player
        const { bore } = state
        const but = dada.root.position.clone().fromArray(p)
        const vers = but.clone().sub(bore.origin)
        // Taking away the part that runs along the barrel leaves the shortest way from the point
        // to the line of fire. Its length, in the world's units, is what `ecart` limits.
        const loin = vers.addScaledVector(bore.dir, -vers.dot(bore.dir)).length()
        // `project` overwrites the point with its place on the screen, so the distance has to be
        // worked out before.
        const vu = but.project(vp.camera)
        return [vu.x, vu.y, loin]
      }, point)
      if (loin < ecart) return true
      // A point outside the picture gives values beyond 1; the pointer then waits near that edge
      // while the view comes round.
      await this.pointer(Math.max(-0.95, Math.min(0.95, x)), Math.max(-0.95, Math.min(0.95, y)))
      // The gun is measured again only after some frames, in which it can follow the pointer.
      await this.passer(0.12)
    }
    return false
  }

  clic(button = 'left') {
    return this.page.mouse.click(TAILLE.width / 2, TAILLE.height / 2, { button })
  }

  /** The first click asks for the mouse; the next ones count. */
  async prendreSouris() {
    await this.clic()
    await this.passer(0.2)
  }

  /** Draws a weapon and waits until it is ready. */
  async degainer(touche, cle) {
    // The key is only the request. The answer is true once this weapon is in hand and fully drawn,
    // within 6 seconds.
    await this.touche(touche)
    return this.jusqua(
      cle => {
        const { weapon, draw } = __player.arms()
        return weapon === cle && draw === 1
      },
      6,
      cle,
    )
  }

  async epauler(mode) {
    // The right button goes back and forth between the modes, so it is clicked only when he isn't
    // already in the one asked for.
    if ((await this.lire(() => __player.state.mode)) !== mode) await this.clic('right')
    await this.passer(0.6)
  }

  /** Fires once; answers how many shots left and what the dot lay on. */
  async tirer() {
    // What the dot lies on is read before the click, as the shot may shift the aim or what stands
    // there.
    const avant = await this.lire(() => [__player.state.shots, __player.dot()?.kind ?? null])
    await this.clic()
    await this.jusqua(n => __player.state.shots > n, 1, avant[0])
    // A difference of counts: from 5 to 6 is one shot. If nothing goes off within a second, it is
    // 0, and the caller's test for exactly 1 fails.
    return { coups: (await this.lire(() => __player.state.shots)) - avant[0], sur: avant[1] }
  }
}

/** In the page: `f(from, to)` for free ways of so many metres in eight directions round a point. */
const INSTALLER = () => {
  // Cloning Dada's position gives a vector of the game's own class, with no need to import it in
  // the page.
  const point = (x, y, z) => __player.dada.root.position.clone().set(x, y, z)
  // Global, so that functions sent to the page later can call it by name. `carte` installs it
  // before its first use.
  globalThis.essai = {
    point,
    // Free means that the collision leaves a body where it was put, to within a millimetre.
    libre(x, z) {
      const p = __player.world.collide(point(x, __player.world.ground(x, z), z), 0.35)
      return Math.hypot(p.x - x, p.z - z) < 0.001
    },
    /** A place from which a ray at a man's height meets `quoi` between two distances, the way there free. */
    devant(x, z, [pres, loin], quoi) {
      const { world } = __player
      // Sixteen directions, 22.5 degrees apart.
      for (let tour = 0; tour < 16; tour++) {
        const yaw = (tour * Math.PI) / 8
        for (let d = pres; d < loin; d += 0.5) {
          // He stands `d` back along the yaw, so that looking that way he faces the given point.
          const [px, pz] = [x - Math.sin(yaw) * d, z - Math.cos(yaw) * d]
          const oeil = point(px, world.ground(px, pz) + 1.4, pz)
          const vu = world.cast({ origin: oeil, direction: point(Math.sin(yaw), 0, Math.cos(yaw)) }, 12)
          if (!vu || !quoi(vu, d)) continue
          // The way is tested every 0.4 m and ends 0.6 m short of what the ray met, or that thing
          // itself would count as in the way. For a hit at 3.1 m, that is from 0 to 2.4 m.
          const pas = Array.from({ length: Math.floor(vu.distance / 0.4) }, (_, i) => i * 0.4)
          const chemin = pas.filter(t => t < vu.distance - 0.6)
          if (chemin.every(t => essai.libre(px + Math.sin(yaw) * t, pz + Math.cos(yaw) * t)))
            return { x: px, z: pz, yaw, loin: vu.distance, point: vu.point.toArray() }
        }
      }
      return null
    },
  }
}

// ------------------------------------------------------------------------------------------------- the places

async function carte(j, dire) {
  await j.lire(INSTALLER)
  await j.prendreSouris()
  const ou = () => j.lire(() => __player.dada.root.position.toArray())
  // Over the ground alone: the height, at index 1, is left out.
  const distance = (a, b) => Math.hypot(a[0] - b[0], a[2] - b[2])

  let depart = await ou()
  const marche = await j.tenir(['w'], () => __player.state.gait === 'walk', 2)
  // The gait could change without his getting anywhere, so he walks on for 1.5 seconds and must
  // have covered more than 1.2 m since the start.
  await j.tenir(['w'], () => false, 1.5)
  dire('il marche', marche && distance(depart, await ou()) > 1.2)
  const court = await j.tenir(['Shift', 'w'], () => __player.state.gait === 'run', 2)
  dire('il court', court)
  await j.touche('c')
  const bas = await j.jusqua(() => __player.moves.crouch && __player.moves.camK > 0.9, 2)
  dire("il s'accroupit", bas)
  // Held by hand and not through `tenir`, because Space has to be pressed while he is moving:
  // crouched and walking, it should give a roll and not a jump.
  await j.page.keyboard.down('w')
  await j.passer(0.4)
  await j.touche('Space')
  const roule = await j.jusqua(() => __player.moves.act?.kind === 'roll', 1)
  await j.page.keyboard.up('w')
  dire('il fait une roulade', roule)
  // The next key waits until the roll is over.
  await j.jusqua(() => !__player.moves.act, 3)
  // The key toggles, so it is pressed only if the roll has left him crouched.
  if (await j.lire(() => __player.moves.crouch)) await j.touche('c')
  await j.touche('Space')
  dire('il saute', await j.jusqua(() => __player.moves.y > 0.25, 2))
  await j.jusqua(() => !__player.moves.act, 3)

  // Somewhere the ground rises as much as a step does, and nothing stands on it.
  const marcheDuSol = await j.lire(() => {
    const { world } = __player
    const [w, d] = world.map.size
    let mieux = null
    for (let x = 4; x < w - 4; x += 0.5) {
      for (let z = 4; z < d - 4; z += 0.5) {
        // The rise over one metre towards +x. Of the places between 0.25 and 0.6 the steepest is
        // kept, and the costlier test for free ground runs only on one that would beat the best so
        // far.
        const monte = world.ground(x + 1, z) - world.ground(x, z)
        if (monte > 0.25 && monte < 0.6 && (!mieux || monte > mieux.monte)) {
          if ([-0.5, 0, 0.5, 1, 1.5].every(t => essai.libre(x + t, z))) mieux = { x, z, monte }
        }
      }
    }
    return mieux
  })
  if (marcheDuSol) {
    const { x, z, monte } = marcheDuSol
    // A yaw of a quarter turn looks along +x, the way in which the rise was measured.
    await j.poser(x - 0.3, z, Math.PI / 2)
    depart = await ou()
    await j.tenir(['w'], x => __player.dada.root.position.x > x, 3, x + 1.1)
    // Four fifths of the rise are enough: for 0.5 m he must end more than 0.4 m higher.
    dire('il monte sur le talus', (await ou())[1] - depart[1] > 0.8 * monte)
  } else dire('il monte sur le talus', false)

  const cloture = await j.lire(() => {
    const { ax, az, bx, bz } = __player.world.W.jumps.find(
      s => Math.hypot(s.bx - s.ax, s.bz - s.az) > 3 && s.top < 1.2,
    )
    // The middle of the fence and a unit vector square to it. For a fence from (0, 0) to (4, 0)
    // that vector is (0, −1), so he starts at z = 4 and runs towards −z.
    const l = Math.hypot(bx - ax, bz - az)
    return { x: (ax + bx) / 2, z: (az + bz) / 2, nx: (bz - az) / l, nz: (ax - bx) / l }
  })
  const { nx, nz } = cloture
  await j.poser(cloture.x - 4 * nx, cloture.z - 4 * nz, Math.atan2(nx, nz))
  // The keys stay down from the run-up through the vault; the `tenir` below takes them over and
  // lets them go once he is across.
  for (const nom of ['Shift', 'w']) await j.page.keyboard.down(nom)
  const saute = await j.jusqua(() => __player.moves.vaultTag !== null, 4)
  const passe = await j.tenir(
    ['Shift', 'w'],
    ({ x, z, nx, nz }) => {
      const { position } = __player.dada.root
      // How far he is past the fence along that vector; below zero he is still before it. Together
      // with the vault seen earlier, this tells a leap from a way round.
      return (position.x - x) * nx + (position.z - z) * nz > 0.8
    },
    6,
    cloture,
  )
  dire('il franchit la clôture', saute && passe)

  const mur = await j.lire(() => {
    const { items } = __player.world.map
    // An item's `y` on the plan is the world's z. He is to stand 2 to 4 m beyond half the
    // building's depth, with the wall 1.5 to 4 m ahead, so there is room to walk first.
    for (const { x, y, d } of items.filter(o => o.type === 'building')) {
      const place = essai.devant(x, y, [d / 2 + 2, d / 2 + 4], vu => vu.distance < 4 && vu.distance > 1.5)
      if (place) return place
    }
    return null
  })
  await j.poser(mur.x, mur.z, mur.yaw)
  depart = await ou()
  await j.tenir(['w'], () => false, 3.5)
  const avance = distance(depart, await ou())
  // More than half a metre shows that he did walk; less than the distance to the wall, with 0.2 m
  // to spare, shows that it held him.
  dire("un mur l'arrête", avance > 0.5 && avance < mur.loin - 0.2, `${avance} / ${mur.loin}`)

  const { spawn } = await j.lire(() => ({ spawn: __player.world.spawn }))
  await j.poser(spawn.x, spawn.z, spawn.yaw)
  // The pistol comes last because the shots that follow are fired with whatever is in his hand.
  const armes = [
    ['4', 'shotgun'],
    ['3', 'rifle'],
    ['1', 'pistol'],
  ]
  for (const [touche, cle] of armes) dire(`il dégaine : ${cle}`, await j.degainer(touche, cle))

  await j.epauler('aim')
  // The ground four metres ahead of the spawn: sine and cosine of the yaw give the way he looks.
  const sol = await j.lire(({ x, z, yaw }) => {
    const [px, pz] = [x + 4 * Math.sin(yaw), z + 4 * Math.cos(yaw)]
    return [px, __player.world.ground(px, pz), pz]
  }, spawn)
  const vise = await j.viser(sol)
  const auSol = await j.tirer()
  dire('il tire dans le sol', vise && auSol.coups === 1 && auSol.sur === 'décor')

  const arbre = await j.lire(() => {
    for (const { x, y } of __player.world.map.items.filter(o => o.type === 'tree')) {
      // The ray must end within 0.6 m of the tree's middle, at distance `d`; a shorter hit means
      // that something stands before the trunk.
      const tronc = (vu, d) => Math.abs(vu.distance - d) < 0.6
      const place = essai.devant(x, y, [3, 5], tronc)
      if (place) return place
    }
    return null
  })
  // The gun is lowered for the move and raised again at the new place.
  await j.epauler('ready')
  await j.poser(arbre.x, arbre.z, arbre.yaw)
  await j.epauler('aim')
  const dansTronc = await j.viser(arbre.point, 0.35)
  const surArbre = await j.tirer()
  dire('il tire dans un arbre', dansTronc && surArbre.coups === 1 && surArbre.sur === 'décor')
}

async function maison(j, dire) {
  await j.prendreSouris()
  const escalier = await j
    .lire(() => {
      // Runs in the page and throws there if no staircase fits or a floor has no match; the catch
      // turns that into a plain answer.
      const { stairs, floors } = __player.world.W
      const s = stairs.find(s => s.e1 > 1)
      const r = (s.rot * Math.PI) / 180
      // From the low end, at +d/2 of its own depth, to the high one.
      const vers = [Math.sin(r), -Math.cos(r)]
      const { x, y, d, e0, e1 } = s
      // Floors are matched by height, within 10 cm, since a staircase gives only the elevations of
      // its ends.
      const haut = floors.find(f => Math.abs(f.elevation - Math.max(e0, e1)) < 0.1)
      const bas = floors.find(f => Math.abs(f.elevation - Math.min(e0, e1)) < 0.1)
      return { x, z: y, d, vers, haut, bas: bas.id, ids: [bas.id, haut.id], y: haut.elevation }
    })
    .catch(e => ({ erreur: String(e) }))
  // A failed search counts as a failed deed and is reported with its error.
  if (escalier.erreur) return dire("il monte l'escalier", false, escalier.erreur)
  const { x, z, d, vers, ids } = escalier
  // Half a metre before the lowest step: 2.5 m from the middle of a staircase 4 m deep.
  const pied = d / 2 + 0.5
  // `poser` asks for the ground by x and z alone, so the world must know beforehand on which floor
  // he stands.
  await j.lire(id => {
    __player.world.floor = id
  }, ids[0])
  await j.poser(x - vers[0] * pied, z - vers[1] * pied, Math.atan2(vers[0], vers[1]))
  const depart = await j.lire(() => __player.world.floor)
  const monte = await j.tenir(['w'], y => __player.dada.root.position.y > y - 0.02, 8, escalier.y)
  const arrivee = await j.lire(() => __player.world.floor)
  // Height alone isn't enough: the world must also have changed the floor by itself, from the
  // lower id to the upper.
  dire("il monte l'escalier", monte && depart === ids[0] && arrivee === ids[1], `${depart} → ${arrivee}`)
}

async function stand(j, dire) {
  await j.prendreSouris()
  await j.epauler('aim')
  // Read again before each aim, as the target moves once it is hit. The cloned vector only
  // receives the bone's place in the world.
  const poitrine = () =>
    j.lire(() => {
      const p = __player.dada.root.position.clone()
      return __player.target.bones.spine.getWorldPosition(p).toArray()
    })
  const vise = await j.viser(await poitrine(), 0.08)
  const { coups, sur } = await j.tirer()
  dire('il touche la cible', vise && coups === 1 && sur === 'cible')
  dire('elle saigne', await j.jusqua(() => __player.shooter.blood?.sources?.length > 0, 3))
  // Either will do, since a target may be dead without being marked as down. Until there is a
  // reactor this is undefined, which counts as no.
  const tombe = () => __player.shooter.reactor?.down || __player.shooter.reactor?.dead
  // Up to eight more shots, with half a second after each for the hit to take effect; none if the
  // first was enough.
  for (let coup = 0; coup < 8 && !(await j.lire(tombe)); coup++) {
    await j.viser(await poitrine(), 0.1)
    await j.tirer()
    await j.passer(0.5)
  }
  // Falling and dying may come long after the last shot, so each gets up to 90 seconds of the
  // game's time.
  dire('elle tombe', await j.jusqua(tombe, 90))
  dire('elle en meurt', await j.jusqua(() => __player.shooter.reactor?.dead, 90))
}

/** Once the loading screen has done its work, nothing that he does may halt the game to compile. */
async function chauffe(j, dire) {
  await j.passer(0.2)
  await j.lire(() => __player.focus.prechauffer())
  // The renderer's list of compiled shader programs, each with its id and a name to report.
  const programmes = () => j.lire(() => __player.vp.renderer.info.programs.map(p => [p.id, p.name || p.type]))
  // Taken after the warm-up and before his first deed: whatever is not in this list was compiled
  // during play.
  const avant = await programmes()
  const debut = await j.lire(() => __player.state.frame)
  await j.prendreSouris()
  await j.epauler('aim')
  await j.tirer()
  await j.touche('f')
  await j.degainer('3', 'rifle')
  // The aim was raised with the pistol and is kept through the change, so the rifle should bring
  // up its scope with no further click.
  dire('la lunette', await j.jusqua(() => __player.state.scope > 0.95, 4))
  await j.tirer()
  // At least 120 frames since the start, so that effects which show up a little later are drawn
  // and counted as well.
  await j.jusqua(fin => __player.state.frame > fin, 30, debut + 120)
  // Compared by id: with 1 and 2 before and 1, 2 and 7 after, 7 is new and its name goes into the
  // report.
  const neufs = (await programmes()).filter(([id]) => !avant.some(([connu]) => connu === id))
  dire('rien à compiler en jouant', neufs.length === 0, neufs.map(([, nom]) => nom).join(', '))
}

/**
 * The places in the order in which they are played, each with its page and its deeds.
 */
const LIEUX = {
  carte: { page: 'player.html?carte=ext-essai', jouer: carte },
  maison: { page: 'player.html?carte=int-essai', jouer: maison },
  stand: { page: 'player.html', jouer: stand },
  chauffe: { page: 'player.html?carte=ext-essai', jouer: chauffe, chauffe: true },
}

/** `noter(name, passed, detail)` hears of every deed. */
export async function promener(salle, noter) {
  for (const [lieu, { page: adresse, jouer, chauffe = false }] of Object.entries(LIEUX)) {
    // A page of its own for each place, so that nothing carries over from the one before.
    const { page, suivi, fermer } = await salle.poste(lieu, { chauffe }, TAILLE)
    // Deeds may hand over undefined or an object as their outcome; the listener gets a plain true
    // or false.
    const dire = (quoi, reussi, detail) => noter(`${lieu} : ${quoi}`, Boolean(reussi), detail)
    try {
      await page.goto(adresse)
      await attendrePret(page, suivi, { delai: DELAI })
      const erreur = page.locator('#loading.erreur')
      // The loading screen can end in an error of its own. Its text is thrown, and so becomes the
      // detail of the failure below.
      if (await erreur.count()) throw new Error(await erreur.textContent())
      // Only `chauffe` has every frame drawn: three.js compiles a material's program when it
      // renders it, so undrawn frames would prove nothing there.
      await jouer(new Joueur(page, chauffe), dire)
      dire('sans erreur', suivi.erreurs === 0)
    } catch (e) {
      // A deed that throws ends this place with one failure, and the next place still gets its
      // turn.
      dire("jusqu'au bout", false, e.message)
    }
    await fermer()
  }
}
