// The looks of the retro filter: consoles, screens, film and tape, colour grades and fixed palettes.

import { GLSL_HASH, GLSL_LUMA } from './screen'

/**
 * Length of the shader's `uPal` array and of the Vector3 list that RetroFilter fills. The longest
 * palette, endesga32, has two rows of 16 colours and fills it exactly: with a 33rd colour, `set`
 * would reach for `uPal.value[32]`, find undefined and throw, so raise this number first. A
 * shorter palette leaves old colours in the later slots. After endesga32, db16 writes slots 0 to
 * 15 and leaves 16 to 31 as they were; `uPalN` is then 16, and the loop in `pal` stops before
 * them.
 */
export const PALETTE_SLOTS = 32

/** sRGB bytes, used as they are. Of two colours equally near, the first is taken. */
export const RETRO_PALETTES = {
  endesga32: [
    'be4a2f d77643 ead4aa e4a672 b86f50 733e39 3e2731 a22633 e43b44 f77622 feae34 fee761 63c74d 3e8948 265c42 193c3e',
    '124e89 0099db 2ce8f5 ffffff c0cbdc 8b9bb4 5a6988 3a4466 262b44 181425 ff0044 68386c b55088 f6757a e8b796 c28569',
  ].flatMap(row => row.split(' ')),
  db16: '140c1c 442434 30346d 4e4a4e 854c30 346524 d04648 757161 597dce d27d2c 8595a1 6daa2c d2aa99 6dc2ca dad45e deeed6'.split(
    ' ',
  ),
  gameboy: '0f380f 306230 8bac0f 9bbc0f'.split(' '),
}

/**
 * `lookShader` pastes the body into `effect`, so it must return a vec3. Its arguments are copies
 * that it may overwrite, and `c` already carries the player's brightness, as do samples from `tex`
 * and `at`. The result may leave 0 to 1: `main` blends it with the plain colour by `uK`, then
 * clamps. Dither goes through `qd`, whose threshold must stay below 1, or white would pass the top
 * level. With 32 levels, a channel of 0.5 becomes 15.5, and `bayer4`, running from 0 to 15/16,
 * sends half of the pixels to level 15 and half to 16.
 */
export interface RetroLook {
  /**
   * Key by which `set` finds the look and under which the choice is stored. `checkedPreset`
   * accepts any string, so an id that has been renamed or removed passes the store and is caught
   * in `set`, which falls back to the first look: a saved 'gone' draws as 'brut'. Keep ids stable,
   * or saved choices lose their look, and keep them distinct, because the search stops at the
   * first match and a second look with the same id could not be chosen.
   */
  id: string
  /**
   * Name for people, in French. The panel shows it behind the look's place in the table, as in '2.
   * PlayStation', so moving an entry changes its number, though saved choices, which hold the id,
   * still find it. To the filter the first place alone has a meaning, as the fallback. It does not
   * read the name, but the panel's test quotes it.
   */
  nom: string
  /**
   * Text for people; the shader does not see it. Several texts repeat numbers that the bodies
   * hold, and the two must change together. The five levels promised by 'encre' come from `qd`
   * with 5.0 and the fixed threshold 0.5, which rounds to the nearest of 0, 0.25, 0.5, 0.75 and 1:
   * a channel of 0.6 gives floor(2.4 + 0.5) = 2, hence 0.5. The three points of 'n64' are the
   * pixel and its next neighbours along x and y, with weights that add up to 1 and so keep the
   * brightness.
   */
  desc: string
  /** The body of `effect`, which is given the place `uv`, the pixel `p`, its colour `c` and its luma `l`. */
  glsl: string
  /**
   * Palette that `set` loads into `uPal`. A body that calls `pal` or reads `uPal` needs one:
   * without it `uPalN` is 0, and `pal` returns its colour unchanged. `pal` searches by distance,
   * so there the order decides nothing but ties, while 'gameboy' picks by index and needs four
   * tones from dark to light. A luma of 0.4 gives 3 × 0.58 = 1.74; with `bayer4` added, 11 pixels
   * of 16 take tone 2 and 5 take tone 1. At an intensity between 0 and 1 the blend with the plain
   * image can leave the palette.
   */
  pal?: keyof typeof RETRO_PALETTES
  /** Class of the layer over the canvas. */
  css?: 'crt' | 'lignes' | 'jumelles'
}

/** The first stands in for every unknown id. */
export const POSTFX_PRESETS: readonly RetroLook[] = [
  {
    id: 'brut',
    nom: 'Pixels seuls',
    desc: "Les gros pixels, rien d'autre : la référence.",
    glsl: 'return c;',
  },
  {
    id: 'psx',
    nom: 'PlayStation',
    desc: 'Couleurs 15 bits (32 niveaux par canal) et tramage Bayer 4×4, comme la PS1 : dégradés tramés, ciel un peu granuleux.',
    glsl: 'return qd(contrast(c, 1.05), 32.0, bayer4(p));',
  },
  {
    id: 'vx96',
    nom: 'Daviri 1996',
    desc: "Survival horror d'époque : PS1, couleurs un peu éteintes tirant vers le vert-jaune, noirs écrasés, coins sombres, grain léger.",
    glsl: /* glsl */ `
      c = sat(c, 0.72) * vec3(1.03, 1.0, 0.84);
      c = power((c - 0.035) / 0.965, 1.12) + vec3(0.0, 0.014, 0.0) * (1.0 - l);
      c *= 1.0 - 0.5 * vign(uv, 0.3, 0.85);
      return qd(grain(c, p, 0.035), 32.0, bayer4(p));`,
  },
  {
    id: 'crt',
    nom: 'Écran cathodique',
    desc: 'Téléviseur des années 90 : écran bombé, lignes de balayage, masque RVB, phosphore qui bave un peu, bord arrondi.',
    css: 'crt',
    glsl: /* glsl */ `
      vec2 q = 2.0 * uv - 1.0;
      q *= 1.0 + 0.035 * dot(q, q) * vec2(0.8, 1.0);
      if (max(abs(q.x), abs(q.y)) > 1.0) return vec3(0.0);
      vec2 u = q * 0.5 + 0.5, pp = u * uRes;
      c = 0.6 * at(pp) + 0.22 * at(pp - vec2(1.0, 0.0)) + 0.18 * at(pp + vec2(1.0, 0.0));
      return sat(c, 1.18) * 1.12 * (1.0 - 0.35 * vign(u, 0.45, 0.95));`,
  },
  {
    id: 'vhs',
    nom: 'Cassette VHS',
    desc: 'Enregistré sur une vieille cassette : couleurs qui bavent et décalées, lignes qui tremblent, bande de défilement, neige.',
    css: 'lignes',
    glsl: /* glsl */ `
      float t = uTime, row = floor(p.y);
      bool inBand = abs(uv.y - fract(0.09 * t)) < 0.025;
      float shift = (hash(row, floor(24.0 * t)) - 0.5) * (inBand ? 6.0 : 0.6);
      if (uv.y < 0.03) shift += 3.0 * (hash(row, t) - 0.5) + 4.0;
      vec2 pp = p + vec2(shift, 0.0);
      vec3 smear = vec3(0.0);
      for (int i = 1; i <= 4; i++) smear += at(pp + vec2(i, 0)) / 4.0;
      float I = 0.8 * dot(smear, vec3(0.596, -0.274, -0.322)), Q = 0.8 * dot(smear, vec3(0.211, -0.523, 0.312));
      c = luma(at(pp)) + I * vec3(0.956, -0.272, -1.106) + Q * vec3(0.621, -0.647, 1.703);
      c = c * 0.92 + 0.045;
      if (inBand) c += (hash(p + t) - 0.5) * 0.35;
      return grain(c, p, 0.07);`,
  },
  {
    id: 'film',
    nom: 'Pellicule 16 mm',
    desc: "Film d'horreur tourné en pellicule : grain qui vit, image qui flotte un peu, papillonnement, rayures et poussières, coins sombres.",
    glsl: /* glsl */ `
      float f = floor(24.0 * uTime);
      c = tex(uv + vec2(0.0009 * sin(1.7 * f), 0.0014 * cos(1.3 * f)));
      l = luma(c);
      c = contrast(c, 1.12) * vec3(1.03, 0.99, 0.92) * (1.0 + (hash(f, 1.0) - 0.5) * 0.07);
      c += (hash(p + 13.1 * f) - 0.5) * 0.11 * (0.4 + l);
      if (hash(f, 3.0) > 0.55 && abs(uv.x - hash(f, 7.0)) < 0.6 / uRes.x) c += 0.18;
      if (hash(floor(p / 2.0) + 0.37 * f) > 0.9985) c *= 0.25;
      return c * (1.0 - 0.6 * vign(uv, 0.25, 0.9));`,
  },
  {
    id: 'brume',
    nom: 'Ville brumeuse',
    desc: "Une ville perdue dans le brouillard : presque sans couleur, un voile gris qui mange les noirs, gros grain, l'œil attiré vers le centre.",
    glsl: /* glsl */ `
      c = mix(sat(c, 0.3), vec3(0.58, 0.58, 0.56), 0.22 * (1.0 - l));
      return grain(contrast(c, 1.1), p, 0.11) * (1.0 - 0.45 * vign(uv, 0.35, 0.9));`,
  },
  {
    id: 'nuit',
    nom: 'Nuit du Maine',
    desc: 'Cinéma de nuit : ombres bleu profond, lumières chaudes (lampes, phares), halo rougeâtre autour du très clair, grain fin, tramage discret contre les bandes.',
    glsl: /* glsl */ `
      c = sat(c, 0.85) + vec3(-0.01, 0.005, 0.045) * (1.0 - l) * (1.0 - l);
      c = mix(c, c * vec3(1.07, 0.97, 0.82), smoothstep(0.45, 0.9, l));
      float halo = 0.0;
      for (int i = 0; i < 8; i++) {
        float a = 0.785 * float(i);
        halo += max(luma(at(p + 2.0 * vec2(cos(a), sin(a)))) - 0.72, 0.0);
      }
      c = grain(contrast(c + vec3(1.0, 0.38, 0.16) * 0.22 * halo, 1.06), p, 0.03);
      return qd(c * (1.0 - 0.4 * vign(uv, 0.4, 0.95)), 48.0, bayer4(p));`,
  },
  {
    id: 'teal',
    nom: 'Sarcelle et orange',
    desc: 'Étalonnage de film à gros budget : ombres sarcelle, peaux et lumières orangées, contraste en S.',
    glsl: /* glsl */ `
      c = sat(c * mix(vec3(0.82, 1.0, 1.08), vec3(1.1, 0.98, 0.82), smoothstep(0.2, 0.75, l)), 1.12);
      return grain(0.35 * c * c * (3.0 - 2.0 * c) + 0.65 * c, p, 0.025);`,
  },
  {
    id: 'chroma',
    nom: 'Horreur moderne',
    desc: 'Aberration chromatique sur les bords, couleurs froides et éteintes, noirs profonds, grain, coins très sombres.',
    glsl: /* glsl */ `
      vec2 d = (uv - 0.5) * 0.008;
      c = sat(vec3(tex(uv + d).r, c.g, tex(uv - d).b), 0.7) * vec3(0.95, 1.0, 1.04);
      return grain(power(c, 1.15), p, 0.05) * (1.0 - 0.7 * vign(uv, 0.25, 0.85));`,
  },
  {
    id: 'n64',
    nom: 'Nintendo 64',
    desc: 'Tout un peu adouci (filtrage à 3 points), couleurs vives, tramage léger : le flou caractéristique de la N64.',
    glsl: /* glsl */ `
      c = 0.5 * c + 0.25 * at(p + vec2(1.0, 0.0)) + 0.25 * at(p + vec2(0.0, 1.0));
      return qd(power(sat(c, 1.18), 0.92), 32.0, 0.75 * bayer2(p) + 0.125);`,
  },
  {
    id: 'encre',
    nom: "Contours d'encre",
    desc: 'Bande dessinée : contours noirs autour des formes, couleurs en aplats (5 niveaux).',
    glsl: /* glsl */ `
      vec2 sobel = vec2(0.0);
      for (int i = 0; i < 9; i++) {
        vec2 d = vec2(i % 3, i / 3) - 1.0;
        if (i != 4) sobel += luma(at(p + d)) * d * (2.0 - abs(d.yx));
      }
      return qd(sat(c, 1.15) * 1.05, 5.0, 0.5) * (1.0 - 0.88 * smoothstep(0.12, 0.32, length(sobel)));`,
  },
  {
    id: 'rouge',
    nom: 'Noir, blanc et rouge',
    desc: 'Tout en gris très contrasté, sauf le rouge : le sang, les feux, la braise de la météorite.',
    glsl: /* glsl */ `
      float red = smoothstep(0.06, 0.22, c.r - max(c.g, c.b));
      return grain(mix(vec3(smoothstep(0.05, 0.85, l)), c * vec3(1.25, 0.55, 0.5), red), p, 0.04);`,
  },
  {
    id: 'endesga',
    nom: 'Palette 32 couleurs',
    desc: 'Seulement 32 couleurs (palette Endesga 32 des pixel-artistes), tramage ordonné entre elles : une image de jeu pixel-art.',
    pal: 'endesga32',
    glsl: 'return pal(c + (bayer4(p) - 0.5) * 0.11);',
  },
  {
    id: 'db16',
    nom: 'Palette 16 couleurs',
    desc: "16 couleurs (DawnBringer 16), tramage 8×8 : comme un jeu d'ordinateur des années 80 à 90.",
    pal: 'db16',
    glsl: 'return pal(contrast(c, 1.1) + (bayer8(p) - 0.5) * 0.14);',
  },
  {
    id: 'gameboy',
    nom: 'Game Boy',
    desc: '4 tons de vert et tramage : pour rire, ou pour un souvenir.',
    pal: 'gameboy',
    glsl: 'return uPal[min(int(3.0 * clamp(1.35 * l + 0.04, 0.0, 1.0) + bayer4(p)), 3)];',
  },
  {
    id: 'vision',
    nom: 'Vision nocturne',
    desc: "Jumelles de vision nocturne de l'armée : vert phosphore, lumière poussée, neige, champ de vision rond.",
    css: 'jumelles',
    glsl: /* glsl */ `
      l = 1.5 * pow(l, 0.6) + (hash(p + fract(11.0 * uTime) * 50.0) - 0.5) * 0.22;
      return vec3(0.22, 1.0, 0.36) * l;`,
  },
  {
    id: 'sepia',
    nom: 'Vieux tirage',
    desc: 'Photo des années 1890 (Zidozaz Uvere) : sépia, coins brûlés, poussière, lumière qui tremble.',
    glsl: /* glsl */ `
      float s = floor(12.0 * uTime);
      l = smoothstep(0.02, 0.95, l * (1.0 + (hash(s, 2.0) - 0.5) * 0.08));
      c = l * vec3(1.08, 0.9, 0.68) + vec3(0.04, 0.025, 0.0);
      if (hash(floor(p / 2.0) + 0.21 * s) > 0.998) c *= 0.4;
      return grain(c, p, 0.06) * (1.0 - 0.75 * vign(uv, 0.2, 0.8));`,
  },
]

/** A look's whole fragment stage. */
export const lookShader = ({ glsl }: RetroLook) => /* glsl */ `
uniform vec2 uRes;
uniform float uTime, uK, uGamma;
uniform vec3 uPal[${PALETTE_SLOTS}];
uniform int uPalN;
${GLSL_LUMA}
${GLSL_HASH}

vec3 power(vec3 c, float k) { return pow(max(c, 0.0), vec3(k)); }
// The player's brightness comes first, so that dither and palettes work on what he will see.
vec3 lum(vec3 c) { return power(c, uGamma); }
vec3 tex(vec2 uv) { return lum(texture2D(tSrc, clamp(uv, 0.0, 1.0)).rgb); }
vec3 at(vec2 p) { return tex((floor(p) + 0.5) / uRes); }

float bayer2(vec2 a) {
  a = mod(floor(a), 2.0);
  return fract(0.5 * a.x + 0.75 * a.y);
}
float bayer4(vec2 a) { return bayer2(a / 2.0) * 0.25 + bayer2(a); }
float bayer8(vec2 a) { return bayer4(a / 2.0) * 0.25 + bayer2(a); }
// n levels to the channel, with the threshold d
vec3 qd(vec3 c, float n, float d) { return floor(clamp(c, 0.0, 1.0) * (n - 1.0) + d) / (n - 1.0); }

vec3 pal(vec3 c) {
  vec3 nearest = c;
  float least = 1e9;
  for (int i = 0; i < uPalN; i++) {
    float away = luma((uPal[i] - c) * (uPal[i] - c));
    if (away < least) { least = away; nearest = uPal[i]; }
  }
  return nearest;
}

vec3 sat(vec3 c, float s) { return mix(vec3(luma(c)), c, s); }
vec3 contrast(vec3 c, float k) { return (c - 0.5) * k + 0.5; }
float vign(vec2 uv, float a, float b) { return smoothstep(a, b, length((uv - 0.5) * vec2(1.0, 0.8))); }
vec3 grain(vec3 c, vec2 p, float k) { return c + (hash(p + fract(uTime * 7.13) * 91.7) - 0.5) * k; }

vec3 effect(vec2 uv, vec2 p, vec3 c, float l) {
  ${glsl}
}

void main() {
  vec3 plain = tex(vUv);
  gl_FragColor = vec4(clamp(mix(plain, effect(vUv, gl_FragCoord.xy, plain, luma(plain)), uK), 0.0, 1.0), 1.0);
}`
