/*
 * Draws small vector pictures as lit-html templates for the film of a boat trip. Drawings without
 * parameters are built once, when the module loads, and can be placed in a page as they stand.
 * `silhouette` and `shoreIcon` look up a shore's fragment in a table and wrap it in an `svg`
 * element that sets the coordinate system. The fragments use the `svg` tag and the complete
 * pictures `html`, because lit-html has to create the inner shapes in the SVG namespace. No
 * picture sets its own size in pixels, so the surrounding styles decide that.
 */
import { html, svg } from 'lit-html';

/** A place where a trip can begin or end. */
export type Shore = 'farm' | 'port' | 'island';

// --- silhouettes of the shores on the horizon, 220 by 100 units, with the waterline at the lower edge ---

const litWindow = (x: number, y: number, width = 7, height = 9) =>
  svg`<rect class="vg-win" x=${x} y=${y} width=${width} height=${height} rx="1" />`;

/**
 * The trunk starts at y = 96, near the waterline, and rises to the lower edge of the round crown.
 * With `y` = 66 and `radius` = 11 the first `v` is -19, so the trunk ends at 77, just where the
 * circle begins. The second `v` must be the exact opposite of the first.
 */
const treeSilhouette = (x: number, y: number, radius: number) =>
  svg`<path d="M${x - 2} 96 v${y - 96 + radius} h4 v${96 - y - radius}z" /><circle cx=${x} cy=${y} r=${radius} />`;

/**
 * The shapes have no fill here, so they are black unless styles colour them through the classes.
 * Parts that move share a point: the mill's blades turn around 154 38, the top of its tower, and
 * the light beams start at 35 29, the centre of the lamp. On the island, `side` mirrors a palm:
 * with -1 the trunk runs from x = 61 at the foot to 58 at the top, with 1 from 147 to 150, so the
 * two lean apart.
 */
const SILHOUETTES: Record<Shore, unknown> = {
  farm: svg`
    <path d="M0 100 q30 -28 66 -16 q40 -26 82 -8 q38 -14 72 24z" />
    <path d="M58 84 v-24 l19 -16 19 16 v24z" />${litWindow(73, 64, 8, 10)}
    <path d="M104 82 v-36 a9 9 0 0 1 18 0 v36z" />
    <path d="M146 84 l5 -48 h6 l5 48z" />
    <g class="vg-mill">
      ${[0, 90, 180, 270].map((angle) => svg`<path transform="rotate(${angle} 154 38)" d="M153 38 v-25 h8 l-3 22z" />`)}
    </g>
    ${treeSilhouette(36, 66, 11)}${treeSilhouette(186, 70, 10)}
  `,
  port: svg`
    <path d="M0 100 v-9 q110 -12 220 0 v9z" />
    <path class="vg-beam" d="M35 29 l-70 -14 v26z M35 29 l90 -16 v30z" />
    <path d="M26 92 l4 -56 h10 l4 56z M27 36 h16 v-3 h-3 v-8 l-5 -6 -5 6 v8 h-3z" />
    <rect class="vg-lamp" x="31" y="26" width="8" height="6" />
    <path d="M62 90 v-24 l13 -11 13 11 v24z M90 90 v-32 l14 -12 14 12 v32z M120 90 v-21 l12 -10 12 10 v21z" />
    ${litWindow(72, 70)}${litWindow(100, 62)}${litWindow(100, 76)}${litWindow(129, 73)}
    <path d="M158 92 h28 l-5 7 h-19z M171 90 v-36 l15 32z M169 88 v-28 l-9 28z" />
    <path d="M144 92 h76 v3 h-4 v5 h-3 v-5 h-20 v5 h-3 v-5 h-20 v5 h-3 v-5 h-23z" />
  `,
  island: svg`
    <path d="M8 100 q38 -30 98 -28 q72 0 106 28z" />
    <path d="M84 78 v-16 h34 v16z M78 64 l23 -17 23 17z" />${litWindow(97, 65, 8, 8)}
    ${[
      [58, 40, -1],
      [150, 34, 1],
    ].map(
      ([x = 0, y = 0, side = 1]) => svg`
        <path d="M${x - 3 * side} 84 Q${x - 4 * side} 60 ${x} ${y} l${3 * side} 0 Q${x} 62 ${x + 2 * side} 84z" />
        ${[-160, -125, -80, -40, -5, 25].map(
          (angle) =>
            svg`<path transform="translate(${x + side} ${y}) rotate(${angle})" d="M0 0 q12 -7 25 3 q-13 -1 -25 1z" />`,
        )}`,
    )}
  `,
};

/**
 * The role changes nothing but the class, `vg-from` or `vg-to`. Position and any mirroring must
 * therefore come from the styles.
 */
export const silhouette = (shore: Shore, role: 'from' | 'to') => html`
  <svg class="vg-shore vg-${role}" viewBox="0 0 220 100">${SILHOUETTES[shore]}</svg>
`;

// --- icons of the shores where the trip begins and ends, 48 by 48 units ---

const SHORE_ICONS: Record<Shore, unknown> = {
  farm: svg`
    <path fill="#7fb64a" d="M4 36 q20 -8 40 0 a22 22 0 0 1 -40 0z" />
    <path fill="#d1523a" d="M11 36 v-13 l13 -11 13 11 v13z" />
    <path fill="#9c3526" d="M7 25 l17 -15 17 15 -3 3 -14 -12 -14 12z" />
    <path fill="#fff1d0" d="M20 36 v-9 a4 4 0 0 1 8 0 v9z" />`,
  port: svg`
    <g fill="none" stroke="#24567e" stroke-width="3.6" stroke-linecap="round" stroke-linejoin="round">
      <circle cx="24" cy="12" r="4" /><path d="M24 16 v23 M16 21 h16 M10 28 q2 11 14 11 q12 0 14 -11 M7 31 l3 -4 4 3 M41 31 l-3 -4 -4 3" />
    </g>`,
  island: svg`
    <path fill="#4ab4d8" d="M4 36 h40 a22 22 0 0 1 -40 0z" />
    <path fill="#efd28a" d="M8 38 q16 -11 32 0z" />
    <path fill="#8a5c34" d="M23 34 q-1 -11 3 -20 l3 1 q-4 9 -2 19z" />
    <path fill="#3f9a3a" d="M27 14 q-8 -7 -16 1 q8 -3 15 1 q-8 1 -10 8 q6 -6 11 -6 q5 1 7 8 q2 -7 -5 -10 q7 -1 11 4 q-2 -9 -13 -6z" />`,
};

export const shoreIcon = (shore: Shore) =>
  html`<svg class="vg-icon" viewBox="0 0 48 48">${SHORE_ICONS[shore]}</svg>`;

// --- the film's other pictures, such as clouds, boats and waves ---

export const cloud = svg`<path d="M14 40 a13 13 0 0 1 3 -25 a20 20 0 0 1 37 -4 a16 16 0 0 1 26 9 a10.5 10.5 0 0 1 2 20z" />`;

/**
 * `fill="none"` on the group matters: without it the browser would fill the open curves of the
 * hook as solid areas.
 */
export const anchor = html`
  <svg class="vg-anchor" viewBox="0 0 24 28">
    <g fill="none" stroke="#ffd35a" stroke-width="2.8" stroke-linecap="round">
      <circle cx="12" cy="4.5" r="2.7" /><path d="M12 7 v18 M7 11 h10 M3 17 q1 8 9 8 q8 0 9 -8" />
    </g>
  </svg>
`;

/** Tonico's boat, 170 units wide and 160 high, with the waterline at y = 142. */
export const boat = html`
  <svg viewBox="0 0 170 160" stroke="#4a2a12" stroke-width="2.5" stroke-linejoin="round">
    <path fill="#8a5a34" d="M82 10 h5 v108 h-5z" />
    <path class="vg-flag" fill="#e3503c" d="M87 11 l26 6 -26 8z" />
    <g class="vg-jib"><path fill="#ffe7b0" d="M90 26 q28 34 50 80 q-26 2 -50 -2z" /></g>
    <g class="vg-sail">
      <path fill="#fff4dc" d="M80 22 q-44 36 -52 82 q28 6 52 0z" />
      <circle cx="61" cy="78" r="10" fill="#e3503c" stroke="none" />
      <path fill="#fff4dc" stroke="none" d="M61 71 l2 5 5 0 -4 3 2 5 -5 -3 -5 3 2 -5 -4 -3 5 0z" />
    </g>
    <path fill="#8a5a34" d="M26 107 h60 v4 h-60z" />
    <g>
      <path fill="#3f8fd0" d="M22 121 q0 -17 11 -17 q11 0 11 17z" />
      <g class="vg-wave"><path fill="none" stroke="#3f8fd0" stroke-width="6" stroke-linecap="round" d="M25 110 l-9 -13" /><circle cx="15" cy="95" r="3.5" fill="#f0c08c" stroke-width="1.5" /></g>
      <circle cx="33" cy="95" r="9" fill="#f0c08c" />
      <path fill="#fff" stroke-width="1.5" d="M25 96 q8 5 16 0 q0 13 -8 13 q-8 0 -8 -13z" />
      <path fill="#e8c168" d="M20 91 q13 -5 26 0 q-4 3 -13 3 q-9 0 -13 -3z M26 89 q0 -9 7 -9 q7 0 7 9 q-7 2 -14 0z" />
      <path fill="none" stroke="#d2493f" d="M26 88 q7 2 14 0" />
    </g>
    <path fill="#b8432f" d="M6 114 q80 14 158 -6 q-10 34 -34 42 h-92 q-24 -8 -32 -36z" />
    <path fill="#ffe9c4" stroke="none" d="M8 118 q78 14 152 -5 l-3 7 q-74 17 -146 5z" />
    ${[52, 82, 112].map((x) => svg`<circle cx=${x} cy="135" r="4.5" fill="#8fd3f0" />`)}
  </svg>
`;

/**
 * The fish looks to the right: the tail ends at x = 2 and the mouth is at x = 56. Whatever moves
 * it to the left has to mirror it.
 */
export const fish = html`
  <svg viewBox="0 0 60 34">
    <path fill="#ffb54a" stroke="#8a4a12" stroke-width="2" stroke-linejoin="round" d="M14 17 q14 -17 34 -4 q6 4 8 5 q-3 3 -8 6 q-20 10 -34 -7 l-12 9 q4 -9 0 -18z" />
    <path fill="#ff9030" d="M28 9 q6 -9 14 -3 l-3 4z" /><circle cx="46" cy="15" r="2.2" fill="#2a1a10" />
  </svg>
`;

/**
 * The path has neither stroke nor fill, so the thin line of the wings depends on the styles.
 * Without them the browser fills both arcs in black.
 */
export const gull = html`<svg viewBox="0 0 40 16"><path d="M2 10 q9 -11 18 1 q9 -12 18 -1" /></svg>`;

export const sailboat = html`
  <svg class="vg-mark" viewBox="0 0 30 30">
    <path fill="#fff8e6" stroke="#4a2a12" stroke-width="1.5" stroke-linejoin="round" d="M15 3 v16 h-10 q3 -11 10 -16z M17 6 q7 6 8 13 h-8z" />
    <path fill="#d2493f" stroke="#4a2a12" stroke-width="1.5" stroke-linejoin="round" d="M3 21 h24 q-3 6 -7 6 h-10 q-5 0 -7 -6z" />
  </svg>
`;

/** Returns the crest of a wave, twice as wide as the screen. It repeats, so it can slide without a visible seam. */
export function vgOnda(waveHeight: number, waveLength: number): unknown {
  // Each curve segment spans half a wave. For a whole picture, 400 must be a multiple of this
  // value, since a fractional count is cut off: a wave length of 60 gives 13 segments, which end
  // at 390. For a seamless slide by half the picture, 200 must be a multiple of `waveLength`.
  const halfWave = waveLength / 2;
  // Only the first segment names a control point. `T` reflects the previous one, so crests and
  // troughs alternate around y = 14. A quadratic curve reaches half the height of its control
  // point: a `waveHeight` of 8 gives crests at 10 and troughs at 18.
  const crests = Array.from({ length: 400 / halfWave }, (_, i) =>
    i ? `T${(i + 1) * halfWave} 14` : `Q${halfWave / 2} ${14 - waveHeight} ${halfWave} 14`,
  );
  return html`<svg class="vg-crest" viewBox="0 0 400 26" preserveAspectRatio="none">
    <path d="M0 26 V14 ${crests.join(' ')} V26z" />
  </svg>`;
}
