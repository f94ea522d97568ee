// What comes back from picture to picture: sky, spruce, clapboard, fire, roots, and the star.
import { mixColor } from '../../src/shared/colours'
import { lerp, smoothstep } from '../../src/shared/maths'
import { type Appui, nuee, type Toile } from './toile'

/** A studio's dark wall, lighter behind the sitter's shaded side. */
export function fond(t: Toile, sombre: string, clair: string, x = 135, y = 95): void {
  t.degrade([0, sombre])
  // The edges of `smoothstep` are reversed, so the light is full within 10 pixels of (x, y) and
  // gone at 150. Scaling the height by 0.8 makes the patch taller than it is wide.
  t.lavis(
    clair,
    (px, py) =>
      smoothstep(150, 10, Math.hypot(px - x, (py - y) * 0.8)) * (0.8 + 0.35 * nuee(px / 34, py / 40)),
  )
}

export function tenture(t: Toile, ombre: string, jour: string): void {
  // The curtain's edge swings from x = 78 at the top to 16 at y = 170, passing 47 at y = 70.
  const bord = (y: number) => 78 - 62 * smoothstep(-30, 170, y)
  t.lavis(ombre, (x, y) => bord(y) - x)
  // Dividing by the edge keeps about three folds (19 radians) at each height, so they crowd
  // together as the cloth narrows. The test on x stops the light from running on across the wall.
  t.lavis(jour, (x, y) =>
    x < bord(y) ? Math.sin((x / bord(y)) * 19 + nuee(x / 20, y / 60) * 2) * smoothstep(260, 20, y) : 0,
  )
}

/** Banks of cloud above `bas`, their edges lit from (x, y). */
export function nuages(
  t: Toile,
  ombre: string,
  jour: string,
  x: number,
  y: number,
  bas: number,
  couvert = 0,
): void {
  // Drawn once, so that shadow and light see the same clouds. It also uses up one number from the
  // canvas's generator: adding or moving a draw changes the strokes that follow.
  const graine = t.entre(0, 90)
  // Stretched about three times wider than high, and thinned out over the last 40 pixels above
  // `bas`.
  const masse = (px: number, py: number) =>
    nuee(px / 62 + graine, py / 21 + graine) + couvert - smoothstep(bas - 40, bas, py) * 0.7
  t.lavis(ombre, (px, py) => 0.9 * smoothstep(0, 0.3, masse(px, py)))
  t.lavis(jour, (px, py) => {
    // The + 1 avoids dividing by zero at the light itself.
    const d = Math.hypot(x - px, y - py) + 1
    // Compares the cloud here with the cloud nearly 4 pixels closer to the light. The result is
    // positive where it thins out that way, which is the lit edge.
    const tranche = masse(px, py) - masse(px + (4 * (x - px)) / d, py + (4 * (y - py)) / d)
    return smoothstep(-0.08, 0.1, masse(px, py)) * smoothstep(0, 0.3, tranche) * Math.exp(-d / 95)
  })
}

/** Land from a ridge near `y` down to the canvas's foot. */
export function colline(t: Toile, y: number, houle: number, couleur: string, herbe = couleur): void {
  const graine = t.entre(0, 90)
  // Depth below the ridge, negative in the sky. The noise depends on px alone, so each column has
  // one ridge height: with y = 150, `houle` = 10 and a noise of 0.5, the ridge is at 155.
  const sous = (px: number, py: number) => py - y - houle * nuee(px / 75 + graine, graine)
  t.lavis(couleur, sous)
  // Flat streaks of grass, strongest at the ridge and down to 37% of that 45 pixels below it.
  t.lavis(herbe, (px, py) =>
    sous(px, py) > 0 ? smoothstep(-0.1, 0.7, nuee(px / 18, py / 4)) * Math.exp(-sous(px, py) / 45) : 0,
  )
}

export function brume(t: Toile, y: number, epaisseur: number, couleur: string, force: number): void {
  // Thickest at `y`; one `epaisseur` above or below, 37% is left, and at twice that under 2%.
  t.lavis(
    couleur,
    (px, py) => force * Math.exp(-(((py - y) / epaisseur) ** 2)) * (0.8 + 0.6 * nuee(px / 40, py / 8)),
  )
}

export function sapin(
  t: Toile,
  x: number,
  pied: number,
  haut: number,
  couleur: string,
  jour = couleur,
): void {
  t.trait(couleur, [
    [x, pied, 1 + haut / 40],
    [x, pied - haut, 0.5],
  ])
  // h is the distance from the top as a share of the height. Rows are at least 1.3 pixels apart: a
  // tree of 100 steps by 2.8 pixels, one of 20 by 1.3 instead of 0.56.
  for (let h = 0.04; h < 0.9; h += Math.max(0.028, 1.3 / haut)) {
    const y = pied - haut * (1 - h)
    for (const s of [-1, 1]) {
      // Boughs lengthen towards the foot: halfway down a tree of 100 they reach 6.6 to 14.1
      // pixels.
      const l = haut * h * t.entre(0.12, 0.27) + 0.6
      const epais = 0.5 + l * 0.3
      t.trait(couleur, [
        [x, y, epais],
        [x + s * l * 0.6, y + l * 0.42, epais],
        [x + s * l, y + l * 0.45, 0.5],
      ])
      // Small trees get no highlights and, as the height is tested first, draw no random number
      // for them.
      if (haut > 50 && t.hasard() < 0.6)
        t.trait(
          jour,
          [
            [x + s * l * 0.3, y, 0.9],
            [x + s * l * 0.85, y + l * 0.33, 0.6],
          ],
          0.6,
        )
    }
  }
}

/** A line of spruce from `x0` to `x1`. */
export function foret(t: Toile, x0: number, x1: number, pied: number, haut: number, couleur: string): void {
  // `haut` must be above zero, since it sets the step; with zero the loop would not advance.
  for (let x = x0; x < x1; x += haut * t.entre(0.08, 0.24))
    sapin(t, x, pied + t.entre(0, 3), haut * t.entre(0.55, 1.1), couleur)
}

/** A branch or a root that forks as it thins; `jour` lights its upper side. */
export function rameau(
  t: Toile,
  [x, y, epais]: Appui,
  cap: number,
  long: number,
  couleur: string,
  jour?: string,
): void {
  const ligne: Appui[] = [[x, y, epais]]
  let sens = cap
  for (let k = 1; k <= 3; k++) {
    // The bends add up, so the branch curves instead of trembling about its first heading.
    sens += t.entre(-0.5, 0.5)
    const [px, py] = ligne[k - 1]
    ligne.push([px + (Math.cos(sens) * long) / 3, py + (Math.sin(sens) * long) / 3, epais * (1 - 0.12 * k)])
  }
  t.trait(couleur, ligne)
  if (jour)
    t.trait(
      jour,
      ligne.map(([px, py, l]) => [px - l * 0.2, py - l * 0.2, l * 0.28]),
      0.6,
    )
  // Tested after the stroke, so the thinnest twigs are still painted. The main shoot keeps 0.64 of
  // the thickness and the side one 0.45, which ends the recursion: 4 gives 2.56, 1.64, then 1.05
  // and stops.
  if (epais < 1.2) return
  rameau(t, ligne[3], sens + t.entre(-0.4, 0.4), long * 0.75, couleur, jour)
  // The side shoot leaves from the third point, not the tip, so the fork opens before the branch
  // ends.
  rameau(
    t,
    [ligne[2][0], ligne[2][1], epais * 0.45],
    sens + (t.hasard() < 0.5 ? 0.8 : -0.8),
    long * 0.6,
    couleur,
    jour,
  )
}

export function astre(t: Toile, x: number, y: number, r: number): void {
  t.lueur(x, y, r * 9, r * 9, '#d83810', 0.8)
  t.lueur(x, y, r * 2.6, r * 2.6, '#ffb050', 1.6)
  for (let k = 0; k < 8; k++) {
    // Eight rays 45° apart; the even ones, upright and level, reach 3.2 r and the diagonals 2 r.
    const [a, l] = [(k * Math.PI) / 4, r * (k % 2 ? 2 : 3.2)]
    t.trait(
      '#ffd9a0',
      [
        [x, y, r * 0.5],
        [x + l * Math.cos(a), y + l * Math.sin(a), 0.2],
      ],
      0.7,
    )
  }
  t.tache(x, y, r * 0.8, r * 0.8, '#fff4d8', 0.4)
}

/** The star on its way down to (x, y). */
export function chute(t: Toile, x0: number, y0: number, x: number, y: number, r: number): void {
  for (let k = 0; k <= 40; k++) {
    // The glow widens from 0.7 r to 1.95 r along the way. Its colour follows u², so it is only a
    // quarter of the way to orange at the halfway point.
    const [u, l] = [k / 40, r * (0.7 + k / 32)]
    t.lueur(lerp(x0, x, u), lerp(y0, y, u), l, l, mixColor('#c02008', '#ff9040', u * u), 0.1 + 0.35 * u)
  }
  for (let k = 0; k < 9; k++) {
    // Each streak starts up to 1.6 r off the path and ends at 0.3 of that offset, so the streaks
    // close in on the star.
    const [u, dx, dy] = [t.entre(0.2, 0.7), t.entre(-r, r) * 1.6, t.entre(-r, r) * 1.6]
    t.trait(
      '#ffb870',
      [
        [lerp(x0, x, u) + dx, lerp(y0, y, u) + dy, 0.2],
        [x + dx * 0.3, y + dy * 0.3, 1.4],
      ],
      0.5,
    )
  }
  astre(t, x, y, r)
}

export function flammes(t: Toile, x: number, y: number, large: number, haut: number): void {
  t.lueur(x, y - haut * 0.3, large * 2.2, haut * 0.7, '#e04810', 0.7)
  // Heat at a point, with h going from 0 at the foot to 1 at `haut`. The middle drifts right by h²
  // × `large`, so the fire leans. Without noise it is 1 at the foot and 0.5 halfway up; the last
  // term puts it out below the foot.
  const feu = (px: number, py: number) => {
    const h = (y - py) / haut
    return (
      1 -
      h -
      ((px - x - h * h * large) / large) ** 2 +
      0.9 * nuee(px / 4.5, py / 14) * (0.3 + h) -
      smoothstep(0, -0.12, h) * 2
    )
  }
  // Bounds for the washes, wider on the right because of the lean.
  const zone = [x - 2 * large, y - 1.6 * haut, x + 3 * large, y + haut * 0.2]
  // From dark to bright: each colour needs more heat than the last and lies inside it, so the
  // order has to stay.
  for (const [seuil, couleur] of [
    [0, '#c83410'],
    [0.3, '#f88820'],
    [0.65, '#ffe090'],
  ] as const) {
    t.lavis(couleur, (px, py) => smoothstep(seuil, seuil + 0.25, feu(px, py)), zone)
  }
}

export interface Bardage {
  mur: string
  toit: string
  vitre: string
}

export function fenetres(
  t: Toile,
  x: number,
  y: number,
  pas: number,
  nombre: number,
  { vitre, toit }: Bardage,
): void {
  for (let k = 0; k < nombre; k++) {
    // `x` is the middle of the first window and `y` the top of the row. With a step of 20, each
    // window is 8 wide and 14.4 high.
    const [gauche, l, h] = [x + k * pas - pas * 0.2, pas * 0.4, pas * 0.72]
    // About three windows in four are lit; the others take the roof's colour and shed no glow.
    const allumee = t.hasard() < 0.75
    t.pan(allumee ? vitre : toit, gauche, y, l, h)
    t.pan(toit, gauche, y + h / 2, l, 0.6, 0.8)
    if (allumee) t.lueur(gauche + l / 2, y + h / 2, l, h, vitre, 0.3)
  }
}

/** A clapboard house, its gable towards the painter, its long side running off to the right. */
export function maison(t: Toile, x: number, pied: number, l: number, h: number, bardage: Bardage): void {
  const { mur, toit } = bardage
  // Heights count downwards: with `pied` 200, h 50 and l 40, the eaves are at 150, the ridge at
  // 128, and the long side runs 30 to the right.
  const [egout, faite, fuite] = [pied - h, pied - h - l * 0.55, l * 0.75]
  t.forme(mixColor(mur, toit, 0.6), [
    [x + l, pied],
    [x + l, egout],
    [x + l + fuite, egout + h * 0.1],
    [x + l + fuite, pied - h * 0.08],
  ])
  const pignon = [
    [x, pied],
    [x, egout],
    [x + l / 2, faite],
    [x + l, egout],
    [x + l, pied],
  ] as const
  t.forme(mur, pignon)
  // One row in three is darkened for the edges of the boards, with uneven weathering over it.
  t.forme(toit, pignon, (px, y) => (y % 3 < 0.8 ? 0.3 : 0) + 0.3 * nuee(px / 5, y / 22))
  // The chimney comes before the roof, which then covers its foot.
  t.pan(toit, x + l * 0.85, faite - l * 0.14, l * 0.12, l * 0.3)
  t.forme(toit, [
    [x + l / 2, faite - 1],
    [x + l / 2 + fuite, faite + h * 0.14],
    [x + l + fuite + 2, egout + h * 0.14],
    [x + l + 1, egout + 2],
  ])
  t.trait(toit, [
    [x - 2, egout + 2, 1.8],
    [x + l / 2, faite, 1.8],
  ])
  fenetres(t, x + l * 0.27, egout + h * 0.2, l * 0.46, 2, bardage)
  fenetres(t, x + l * 0.5, egout - l * 0.26, l * 0.26, 1, bardage)
}

/** Paint that has run. */
export function coulures(
  t: Toile,
  couleur: string,
  x0: number,
  x1: number,
  y: number,
  long: number,
  nombre: number,
): void {
  for (let k = 0; k < nombre; k++) {
    // One x serves both ends, so a run wavers in the middle but finishes below its start. It thins
    // from 1.8 to 1, then swells to 1.6 as a drop.
    const [x, l] = [t.entre(x0, x1), long * t.entre(0.3, 1)]
    t.trait(
      couleur,
      [
        [x, y, 1.8],
        [x + t.entre(-1, 1), y + l * 0.6, 1],
        [x, y + l, 1.6],
      ],
      0.85,
    )
  }
}
