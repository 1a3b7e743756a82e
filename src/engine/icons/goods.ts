/*
 * Models sacks, eggs, wood, wool and other farm goods out of simple shapes, and lists their
 * builders under string keys. A builder passes plainIcon a callback that fills a group; nested
 * groups let a log, a mushroom or a label be built upright and unscaled, then placed, turned or
 * resized as one. The two sacks share one body and differ only in the look they pass in. Eggs come
 * from a helper that returns a group without a parent, so its caller has to add it. Colours and
 * sizes that vary between repeated parts are derived from the loop index, not from chance, so a
 * model is the same on each build.
 */
import { Group } from 'three';
import { addGroup } from '../core/meshes';
import { gBox, gCone, gCyl, latheGeometry } from '../core/shapes';
import { smooth } from '../models/palette';
import type { IconRecipe } from './recipe';
import {
  addPart,
  cordGeometry,
  evenAngles,
  horizontalTorus,
  leafGeometry,
  lowPolySphere,
  plainIcon,
  slabGeometry,
  spherePoints,
  unitSphere,
} from './shaping';

/** The colours of a sack, and the symbol on its label. */
interface SackLook {
  cloth: number;
  /** colour of the weave */
  weave: number;
  /** colour of the band across the label */
  band: number;
  /**
   * colour of the label itself; cream if left out
   */
  label?: number;
  /** colour of what shows at the opening */
  filling?: number;
  /**
   * Draws in a group whose origin lies 0.01 in front of the label's face and a little below its
   * middle, clear of the band.
   */
  addSymbol?: (label: Group) => void;
}

const buildSack = (look: SackLook) =>
  plainIcon((group) => {
    const cloth = smooth(look.cloth, { roughness: 1 });
    const weave = smooth(look.weave, { roughness: 1 });
    // The profile stays open at the top, at radius 0.26. The pleats and the filling are what cover
    // that opening.
    addPart(
      group,
      latheGeometry(
        [
          [0, 0],
          [0.52, 0.02],
          [0.66, 0.24],
          [0.7, 0.5],
          [0.64, 0.76],
          [0.42, 0.96],
          [0.28, 1.08],
          [0.26, 1.18],
        ],
        18,
      ),
      cloth,
    );
    // The radii are slightly larger than the sack's own at these heights, so the rings show on the
    // cloth: at 0.42 the profile gives about 0.688, and the ring has 0.69. They need adjusting
    // whenever the profile changes.
    for (const [y, radius] of [
      [0.2, 0.64],
      [0.42, 0.69],
      [0.64, 0.675],
    ] as const) {
      addPart(group, horizontalTorus(0.025), weave, [0, y, 0], radius);
    }
    // Turning the group by -angle points its x axis away from the sack's middle, so one lean fits
    // the whole circle. The cone is nearly upside down: its tip points down and inwards to the
    // twine, and its wide end flares out above.
    for (const angle of evenAngles(9)) {
      const pleat = addGroup(
        group,
        [Math.cos(angle) * 0.3, 1.26, Math.sin(angle) * 0.3],
        [0, -angle, 0],
      );
      addPart(pleat, gCone(0.13, 0.28, 6), cloth, [0, 0, 0], 1, [0, 0, Math.PI - 0.35]);
    }
    const twine = smooth(0x6b4a2a);
    addPart(group, horizontalTorus(0.14), twine, [0, 1.1, 0], 0.28);
    addPart(group, gCyl(0.03, 0.03, 0.24, 6), twine, [0.16, 1, 0.29], 1, [0.2, 0, 0.5]);
    // Compared with undefined rather than tested for truth, because black is the number 0 and
    // would otherwise count as no filling.
    if (look.filling !== undefined) {
      const grain = smooth(look.filling);
      addPart(group, unitSphere(), grain, [0, 1.3, 0], [0.3, 0.13, 0.3]);
      // A ring of lumps, alternately near the middle and near the edge, makes the smooth heap look
      // grainy. The single lump added afterwards closes the gap at the top.
      evenAngles(8).forEach((angle, i) => {
        const radius = i % 2 ? 0.24 : 0.15;
        addPart(
          group,
          unitSphere(),
          grain,
          [Math.cos(angle) * radius, 1.36, Math.sin(angle) * radius],
          0.1,
        );
      });
      addPart(group, unitSphere(), grain, [0, 1.42, 0], 0.11);
    }
    // The group sits on the sack's axis, so its turn carries the label around the sack. The offset
    // of 0.7 in z matches the sack's widest radius, which is at this same height of 0.5.
    const label = addGroup(group, [0, 0.5, 0], [0, 0.62, 0]);
    addPart(label, gBox(0.62, 0.52, 0.04), smooth(look.label ?? 0xfff4dc), [0, 0, 0.7]);
    addPart(label, gBox(0.62, 0.11, 0.05), smooth(look.band), [0, 0.21, 0.7]);
    look.addSymbol?.(addGroup(label, [0, -0.05, 0.73]));
  });

/** An ear of wheat for a sack's label. */
function wheatMark(group: Group, color: number) {
  addPart(group, gCyl(0.014, 0.014, 0.34, 6), smooth(0x8a5a2a), [0, -0.02, 0]);
  const grain = smooth(color);
  // Four pairs of grains at heights from -0.06 to 0.135, with tops leaning outwards. A grain is
  // 0.12 long and the step is 0.065, so the pairs overlap, and the single grain at 0.19 finishes
  // the ear.
  for (let i = 0; i < 4; i++) {
    for (const side of [-1, 1]) {
      const position = [side * 0.055, -0.06 + i * 0.065, 0.01] as const;
      addPart(group, unitSphere(), grain, position, [0.034, 0.06, 0.02], [0, 0, side * -0.6]);
    }
  }
  addPart(group, unitSphere(), grain, [0, 0.19, 0.01], [0.034, 0.06, 0.02]);
}

/** A twig with two leaves for a sack's label. */
export function leafMark(group: Group, color: number) {
  const leafMaterial = smooth(color);
  addPart(group, gCyl(0.016, 0.016, 0.16, 6), leafMaterial, [0, -0.12, 0]);
  addPart(
    group,
    leafGeometry(),
    leafMaterial,
    [0.01, -0.07, 0.01],
    [0.28, 0.28, 0.16],
    [0, 0, -0.7],
  );
  // The same leaf with its x offset and turn negated, which makes the twig symmetrical.
  addPart(
    group,
    leafGeometry(),
    leafMaterial,
    [-0.01, -0.07, 0.01],
    [0.28, 0.28, 0.16],
    [0, 0, 0.7],
  );
}

const buildFeedSack = () =>
  buildSack({
    cloth: 0xcfae70,
    weave: 0xa8884e,
    band: 0x5f9a36,
    filling: 0xf2c94a,
    addSymbol: (group) => wheatMark(group, 0xd9a21a),
  });

const buildFertiliserSack = () =>
  buildSack({
    cloth: 0x6b5236,
    weave: 0x4d3a26,
    band: 0x3f8a3a,
    label: 0xe8f2d0,
    filling: 0x3a2a1c,
    addSymbol: (group) => leafMark(group, 0x3f8a3a),
  });

const buildLogs = () =>
  plainIcon((group) => {
    const bark = smooth(0x8a5a33, { flatShading: true });
    const wood = smooth(0xe3b57e);
    const ring = smooth(0xb5824e);
    // The lower logs are 0.42 apart with a radius of 0.2, so they nearly touch. The upper one lies
    // about 0.41 from both, resting in the hollow between them.
    for (const [x, y, z] of [
      [-0.21, 0.2, 0],
      [0.21, 0.2, 0.04],
      [0, 0.555, -0.03],
    ] as const) {
      // The quarter turn about x makes the log's own y axis point along z. The parts at y = 0.5
      // and above therefore lie on the end that faces +z; the other end stays plain bark.
      const log = addGroup(group, [x, y, z], [Math.PI / 2, 0, 0]);
      addPart(log, gCyl(0.2, 0.2, 1, 8), bark);
      addPart(log, gCyl(0.165, 0.165, 0.02, 16), wood, [0, 0.5, 0]);
      // The ring and the core lie slightly further out than the pale disc, so they aren't
      // swallowed by it.
      addPart(log, horizontalTorus(0.13), ring, [0, 0.505, 0], 0.1);
      addPart(log, gCyl(0.03, 0.03, 0.02, 8), ring, [0, 0.51, 0]);
    }
  });

const buildAnimalHide = () =>
  plainIcon((group) => {
    const skin = addGroup(group, [0, 0, 0], [0.25, 0, 0]);
    // half of the outline, from the head to the tail
    const halfOutline = [
      [0.11, -0.62],
      [0.15, -0.46],
      [0.34, -0.5],
      [0.56, -0.56],
      [0.6, -0.4],
      [0.4, -0.22],
      [0.36, 0.08],
      [0.46, 0.3],
      [0.62, 0.46],
      [0.5, 0.58],
      [0.28, 0.46],
      [0.09, 0.5],
      [0.05, 0.7],
    ] as const;
    // The mirrored half is reversed so that the path goes down one side and back up the other; in
    // the original order it would cross itself. The 13 points become 26, and as none lies on the
    // middle line, mirroring creates no duplicates.
    const outline = [...halfOutline, ...halfOutline.toReversed().map(([x, z]) => [-x, z] as const)];
    addPart(skin, slabGeometry(outline, 0.05, 0.03), smooth(0xa96c3b));
    addPart(skin, unitSphere(), smooth(0x7d4c26), [0, 0.07, -0.02], [0.17, 0.035, 0.42]);
    const belly = smooth(0xe3c493);
    for (const side of [-1, 1]) {
      addPart(skin, unitSphere(), belly, [side * 0.28, 0.07, 0.02], [0.06, 0.025, 0.2]);
    }
    const hair = smooth(0x5a3418);
    // A grid of three by three hairs: i % 3 gives the column and i / 3, rounded down, the row. For
    // i = 5 that is column 1 and row 0, so x = 0.08, z = 0 and a turn of 0.3; the middle column
    // stays straight.
    for (let i = 0; i < 9; i++) {
      const position = [((i % 3) - 1) * 0.08, 0.108, (Math.floor(i / 3) - 1) * 0.2] as const;
      addPart(skin, gBox(0.018, 0.01, 0.1), hair, position, 1, [0, ((i % 3) - 1) * 0.3, 0]);
    }
  });

function buildEgg(
  color: number,
  x: number,
  y: number,
  z: number,
  size: number,
  speckleCount = 0,
): Group {
  const egg = new Group();
  egg.position.set(x, y, z);
  // For size 1 the half-axes are 0.24 * 0.82, about 0.197, and 0.24 * 1.12, about 0.269. The
  // speckles below use these rounded products to sit on the shell, so both places have to change
  // together.
  addPart(
    egg,
    unitSphere(),
    smooth(color, { roughness: 0.45 }),
    [0, 0, 0],
    [0.24 * size * 0.82, 0.24 * size * 1.12, 0.24 * size * 0.82],
  );
  const brown = smooth(0x6b4a2a);
  spherePoints(speckleCount).forEach(([dx, dy, dz], i) => {
    const position = [dx * 0.197 * size, dy * 0.269 * size, dz * 0.197 * size] as const;
    // Every third speckle, starting with the first, is larger. The radius grows with the egg, as
    // the positions do.
    addPart(egg, lowPolySphere(), brown, position, (i % 3 ? 0.026 : 0.038) * size);
  });
  return egg;
}

const buildHenEggs = () =>
  plainIcon((group) => {
    // An egg stands on the ground when y is about 0.269 * size, its half-height: 1.5 gives 0.40
    // and 1.35 gives 0.36. The duck eggs follow the same rule.
    group.add(buildEgg(0xfbf3e2, -0.16, 0.4, -0.05, 1.5));
    group.add(buildEgg(0xe0b98a, 0.22, 0.36, 0.18, 1.35));
  });

const buildDuckEggs = () =>
  plainIcon((group) => {
    group.add(buildEgg(0xd8ece0, -0.18, 0.46, -0.05, 1.7));
    group.add(buildEgg(0xcfe4d8, 0.24, 0.39, 0.2, 1.45));
  });

/** A straw nest. `addContents` adds the eggs. */
const buildStrawNest = (addContents: (group: Group) => void) =>
  plainIcon((group) => {
    const nest = addGroup(group, [0, 0, 0], [0.2, 0, 0]);
    addPart(nest, gCyl(0.46, 0.36, 0.1, 20), smooth(0xb98a4e), [0, 0.06, 0]);
    addPart(nest, horizontalTorus(0.28), smooth(0xc9a64e), [0, 0.12, 0], 0.48);
    addPart(nest, horizontalTorus(0.24), smooth(0xe0c06a), [0, 0.24, 0], 0.48);
    const lightStraw = smooth(0xf0d68a);
    const darkStraw = smooth(0xa8813c);
    // The x turn of 1.5 lays a straw almost flat, and a z turn equal to the angle makes it follow
    // the rim. The rest swings it by -0.2, 0.05 or 0.3, so the straws cross one another. Colour
    // alternates every straw while height and swing repeat every third, so a combination returns
    // only after six.
    evenAngles(16).forEach((angle, i) => {
      const radius = 0.585 - (i % 2) * 0.02;
      const position = [
        Math.cos(angle) * radius,
        0.13 + (i % 3) * 0.06,
        Math.sin(angle) * radius,
      ] as const;
      const turn = [1.5, 0, angle + (i % 3) * 0.25 - 0.2] as const;
      addPart(nest, gCyl(0.016, 0.016, 0.3, 5), i % 2 ? darkStraw : lightStraw, position, 1, turn);
    });
    // The eggs go into the tilted nest rather than the outer group, so they tilt along with it.
    addContents(nest);
  });

const buildQuailNest = () =>
  buildStrawNest((group) => {
    // each egg is rotated so that its speckles show
    for (const [x, z, turn, lean] of [
      [-0.18, -0.1, 1.1, 0.3],
      [0.18, -0.12, 1.7, -0.3],
      [-0.13, 0.17, 1.5, 0.2],
      [0.18, 0.15, 1, -0.2],
    ] as const) {
      const egg = buildEgg(0xf0e3c2, x, 0.32, z, 1.15, 9);
      // The position was set separately, so this turns the egg about its own centre without moving
      // it.
      egg.rotation.set(0.15, turn, lean);
      group.add(egg);
    }
  });

const buildTruffle = () =>
  plainIcon((group) => {
    const dark = smooth(0x4a352a);
    const bump = smooth(0x5e4534);
    addPart(group, unitSphere(), dark, [-0.16, 0.38, -0.1], [0.4, 0.37, 0.38]);
    // The bumps are centred just inside the surface, 0.35 against 0.4 in x, and their radius of
    // 0.115 lets them stick out by about 0.065.
    spherePoints(14).forEach(([x, y, z], i) => {
      const position = [-0.16 + x * 0.35, 0.38 + y * 0.33, -0.1 + z * 0.33] as const;
      addPart(group, unitSphere(), i % 2 ? bump : dark, position, 0.115);
    });
    const half = addGroup(group, [0.32, 0.25, 0.26], [-0.35, 0.42, 0]);
    addPart(half, unitSphere(), dark, [0, 0, -0.09], [0.3, 0.29, 0.17]);
    // Turned so that the disc's flat side faces the half's +z. It reaches from 0.04 to 0.10 there,
    // past the dark skin, which ends at 0.08.
    const cut = addGroup(half, [0, 0, 0.07], [Math.PI / 2, 0, 0]);
    addPart(cut, gCyl(0.275, 0.275, 0.06, 24), smooth(0xe0d2ba));
    const vein = smooth(0x8a7056);
    // The veins belong to the half and not to the turned disc, so x and y run across the cut face.
    // Each reaches from 0.04 to 0.24 from the middle, inside the disc's radius of 0.275.
    for (const angle of evenAngles(6, 0.3)) {
      const position = [Math.cos(angle) * 0.14, Math.sin(angle) * 0.14, 0.105] as const;
      addPart(half, gBox(0.2, 0.026, 0.02), vein, position, 1, [0, 0, angle]);
    }
  });

const buildWool = () =>
  plainIcon((group) => {
    const cream = smooth(0xf5efe2);
    const grey = smooth(0xcbb896);
    addPart(group, unitSphere(), cream, [0, 0.54, 0], 0.52);
    // Rings slightly smaller than the ball (0.512 against 0.52), so about half of their thickness
    // shows as a strand. The three turns grow at different rates, which makes the windings cross
    // instead of running parallel.
    for (let i = 0; i < 10; i++) {
      const turn = [0.35 + i * 0.31, i * 0.9, (i % 3) * 0.7] as const;
      addPart(group, horizontalTorus(0.07), i % 2 ? grey : cream, [0, 0.54, 0], 0.512, turn);
    }
    const looseEnd = [
      [0.2, 0.06, 0.34],
      [0.45, 0.03, 0.42],
      [0.64, 0.04, 0.26],
      [0.74, 0.08, 0.4],
      [0.62, 0.12, 0.48],
    ] as const;
    addPart(group, cordGeometry(looseEnd, 0.035), grey);
  });

const buildStrawBundle = () =>
  plainIcon((group) => {
    const tones = [smooth(0xe6c45a), smooth(0xd09f3c), smooth(0xf6dd84)];
    // Cycles through the three tones. The fallback only satisfies the type checker, since i is
    // never negative here.
    const straw = (i: number) => tones[i % 3] ?? smooth(0xe6c45a);
    for (let i = 0; i < 26; i++) {
      const angle = i * 2.39996;
      // Growing with the square root keeps the stalks about equally dense from the middle to the
      // edge; the last one, i = 25, is at 0.045 * 5 = 0.225.
      const radius = 0.045 * Math.sqrt(i);
      // The remainder runs through 0, 2, 4, 1, 3, so neighbouring stalks differ in length, between
      // 1.1 and 1.34. Using half of the length as the height keeps the lower ends at the ground.
      const length = 1.1 + ((i * 7) % 5) * 0.06;
      addPart(
        group,
        gCyl(0.032, 0.032, 1, 6),
        straw(i),
        [Math.cos(angle) * radius, length / 2, Math.sin(angle) * radius],
        [1, length, 1],
        [Math.sin(angle) * radius * 0.7, 0, -Math.cos(angle) * radius * 0.7],
      );
    }
    evenAngles(9).forEach((angle, i) => {
      const top = addGroup(
        group,
        [Math.cos(angle) * 0.2, 1.08, Math.sin(angle) * 0.2],
        [0, -angle, 0],
      );
      const lean = [0, 0, -0.5 - (i % 3) * 0.12] as const;
      // A negative z turn leans the ears outwards, by 0.5, 0.62 or 0.74. The foot below has a
      // positive one, which moves its lower end outwards instead, so the bundle is spread at both
      // ends.
      addPart(top, gCyl(0.045, 0.025, 0.4, 5), straw(i), [0.05, 0.06, 0], 1, lean);
      const foot = addGroup(
        group,
        [Math.cos(angle) * 0.2, 0.1, Math.sin(angle) * 0.2],
        [0, -angle, 0],
      );
      addPart(foot, gCyl(0.03, 0.03, 0.34, 5), straw(i + 1), [0.05, 0, 0], 1, [0, 0, 0.4]);
    });
    addPart(group, horizontalTorus(0.2), smooth(0x8a3a2a), [0, 0.74, 0], 0.25);
    addPart(group, horizontalTorus(0.18), smooth(0x6b4a2a), [0, 0.4, 0], 0.24);
  });

const buildMushrooms = () =>
  plainIcon((group) => {
    const stem = smooth(0xeee6d0);
    const cap = smooth(0x3a9bff, { emissive: 0x2a7bd8, emissiveIntensity: 0.35 });
    const under = smooth(0xbfe0ff);
    const dot = smooth(0xe8f6ff);
    for (const [x, z, size, lean] of [
      [-0.06, -0.12, 1, 0.05],
      [0.36, 0.12, 0.65, -0.2],
      [-0.34, 0.24, 0.55, 0.25],
    ] as const) {
      // The size scales the whole group, so the measurements below describe a full-size mushroom:
      // the cap's top at 0.9 ends up at about 0.5 for the smallest.
      const mushroom = addGroup(group, [x, 0, z], [0, 0, lean], size);
      addPart(
        mushroom,
        latheGeometry(
          [
            [0, 0],
            [0.15, 0.02],
            [0.11, 0.25],
            [0.1, 0.6],
          ],
          14,
        ),
        stem,
      );
      addPart(
        mushroom,
        latheGeometry(
          [
            [0.1, 0.46],
            [0.36, 0.48],
            [0.4, 0.54],
            [0.37, 0.68],
            [0.25, 0.82],
            [0.1, 0.89],
            [0, 0.9],
          ],
          24,
        ),
        cap,
      );
      // Closes the underside of the cap, which is open around the stem. The stem itself runs on to
      // 0.6, so its open end is hidden inside the cap.
      addPart(mushroom, gCyl(0.34, 0.1, 0.05, 20), under, [0, 0.455, 0]);
      // The dots are centred just inside the cap's surface and have positive z, so they bulge out
      // on its front only. The first is 0.30 from the axis, where the cap's radius is about 0.34.
      for (const [dx, dy, dz, radius] of [
        [-0.14, 0.72, 0.27, 0.08],
        [0.15, 0.78, 0.18, 0.065],
        [0.08, 0.62, 0.37, 0.05],
      ] as const) {
        addPart(mushroom, lowPolySphere(), dot, [dx, dy, dz], radius);
      }
    }
  });

/** Icons of goods that are gathered, bought in sacks, or come from animals. */
export const GOODS_ICONS: readonly IconRecipe[] = [
  ['madeira', buildLogs, [0.5, 0.5, 1]],
  ['racao', buildFeedSack, [1, 0.75, 1.3]],
  ['adubo', buildFertiliserSack, [1, 0.75, 1.3]],
  ['gosma', buildStrawBundle, [0.3, 0.8, 1]], // straw; `gosma` (slime) is its key in saved games
  ['couro', buildAnimalHide, [0.3, 1, 0.8]],
  ['ovo', buildHenEggs],
  ['ovo_codorna', buildQuailNest, [0.5, 0.8, 1]],
  ['ovo_pato', buildDuckEggs],
  ['trufa', buildTruffle, [0.5, 0.9, 1]],
  ['la', buildWool, [0.5, 0.6, 1]],
  ['cogumelo', buildMushrooms, [0.5, 0.8, 1]],
];
