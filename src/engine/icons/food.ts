/*
 * Models dishes, drinks and preserves out of cylinders, spheres, rings and lathed profiles, and
 * lists their builders under string keys. A builder hands plainIcon a callback, which adds parts
 * to the group it receives; y points up and the dishes stand at about y = 0. The bowl and the jam
 * jar are shared bodies that take a further callback and run it once their own parts are in place.
 * Parts fit together only through matching numbers, so changing a radius or height usually means
 * changing the parts that rest on it as well.
 */
import { ExtrudeGeometry, type Group, Shape } from 'three';
import { addGroup } from '../core/meshes';
import { gBox, gCone, gCyl, latheGeometry } from '../core/shapes';
import { type mats, smooth } from '../models/palette';
import type { IconRecipe } from './recipe';
import {
  addPart,
  evenAngles,
  horizontalTorus,
  leafGeometry,
  lowPolySphere,
  plainIcon,
  slabGeometry,
  unitSphere,
} from './shaping';

/**
 * Pairs of radius and height, going up the outside, over the rim at 0.38 and down the inside. The
 * inner wall stops at height 0.2 instead of reaching the axis, so a bowl needs a filling above
 * that height to cover the open end.
 */
const BOWL_PROFILE = [
  [0, 0],
  [0.32, 0],
  [0.34, 0.03],
  [0.45, 0.2],
  [0.5, 0.38],
  [0.46, 0.38],
  [0.4, 0.2],
] as const;

/** A full bowl. `addTopping` adds parts on top. */
export const bowlIcon = (
  fillingColor: number,
  addTopping?: (group: Group, palette: ReturnType<typeof mats>) => void,
) =>
  plainIcon((group, palette) => {
    addPart(group, latheGeometry(BOWL_PROFILE, 28), smooth(0xe9e2d2));
    // The filling's top lies at 0.32 + 0.025 = 0.345, just under the rim. Its radius there, 0.455,
    // is slightly more than the inner wall's (about 0.448) and less than the outer wall's (about
    // 0.49), so its edge ends inside the wall and leaves no gap.
    addPart(group, gCyl(0.455, 0.42, 0.05, 28), smooth(fillingColor), [0, 0.32, 0]);
    addTopping?.(group, palette);
  });

const buildCornmeal = () =>
  plainIcon((group) => {
    // Flattening the bowl to 0.85 lowers its rim from 0.38 to about 0.32, which is the height of
    // the ring added next.
    addPart(group, latheGeometry(BOWL_PROFILE, 28), smooth(0xa0663a), [0, 0, 0], [1, 0.85, 1]);
    addPart(group, horizontalTorus(0.06), smooth(0x7a4a26), [0, 0.32, 0], 0.48);
    const meal = smooth(0xf6c93a);
    addPart(group, unitSphere(), meal, [0, 0.28, 0], [0.45, 0.32, 0.45]);
    const grain = smooth(0xffe08a);
    for (const [i, angle] of evenAngles(9).entries()) {
      const radius = i % 2 ? 0.3 : 0.16;
      // Puts the grain on the surface of the mound, whose centre height 0.28 and half-axes 0.45
      // and 0.32 are repeated here and must change with it. A radius of 0.3 gives y = 0.28 + 0.32
      // * 0.745, about 0.52; a radius of 0.16 gives about 0.58. A radius above 0.45 would make the
      // root NaN.
      const y = 0.28 + 0.32 * Math.sqrt(1 - (radius / 0.45) ** 2);
      addPart(
        group,
        lowPolySphere(),
        grain,
        [Math.cos(angle) * radius, y, Math.sin(angle) * radius],
        0.035,
      );
    }
  });

const buildCake = () =>
  plainIcon((group) => {
    addPart(group, gCyl(0.5, 0.5, 0.4, 28), smooth(0xa0663a), [0, 0.2, 0]);
    addPart(group, horizontalTorus(0.05), smooth(0xfff0d0), [0, 0.2, 0], 0.49);
    const icing = smooth(0xf59a34, { roughness: 0.5 });
    addPart(
      group,
      latheGeometry(
        [
          [0.5, 0],
          [0.54, 0.05],
          [0.52, 0.11],
          [0.44, 0.14],
          [0, 0.14],
        ],
        28,
      ),
      icing,
      [0, 0.36, 0],
    );
    // Drips of icing down the side. The length is also the half-height of the sphere, so a drip
    // reaches from 0.4 + length / 2 down to 0.4 - 1.5 * length: for 0.16 that is 0.48 to 0.16,
    // with the upper end below the icing's top at 0.5. With 11 drips and three lengths, no two
    // neighbours are equally long, even where the circle closes.
    evenAngles(11).forEach((angle, i) => {
      const length = [0.1, 0.16, 0.07][i % 3] ?? 0.1;
      const position = [
        Math.cos(angle) * 0.495,
        0.4 - length * 0.5,
        Math.sin(angle) * 0.495,
      ] as const;
      addPart(group, unitSphere(), icing, position, [0.07, length, 0.07]);
    });
    const cream = smooth(0xfff4dc);
    // The icing's top is flat at 0.36 + 0.14 = 0.5 out to a radius of 0.44, so these dabs at
    // radius 0.34 are sunk a little less than halfway into it.
    for (const angle of evenAngles(6, 0.2)) {
      addPart(
        group,
        unitSphere(),
        cream,
        [Math.cos(angle) * 0.34, 0.52, Math.sin(angle) * 0.34],
        0.07,
      );
    }
    addPart(group, unitSphere(), smooth(0x5fae3c), [0, 0.56, 0], [0.11, 0.1, 0.11]);
  });

/** A wheel of cheese without one wedge, so that it doesn't look like a coin. */
const buildCheese = () =>
  plainIcon((group) => {
    const rind = smooth(0xf6cf5a);
    const hole = smooth(0xc99a2a);
    const startAngle = -0.15;
    const wheel = new Shape();
    wheel.moveTo(0, 0);
    // The arc runs anticlockwise and stops 0.95 radians (about 54 degrees) short of a full circle.
    // Starting the path at the centre and returning there turns that gap into a wedge with two
    // straight cuts.
    wheel.absarc(0, 0, 0.52, startAngle, startAngle + Math.PI * 2 - 0.95, false);
    wheel.lineTo(0, 0);
    // A shape is extruded along z, so the quarter turn about x lays the wheel flat: the depth
    // becomes its height, and the shape's y becomes -z.
    const solid = new ExtrudeGeometry(wheel, {
      depth: 0.3,
      curveSegments: 40,
      bevelSize: 0.02,
      bevelThickness: 0.02,
      bevelSegments: 2,
    }).rotateX(-Math.PI / 2);
    // The bevel adds 0.02 below and above the depth of 0.3. Raising the solid by 0.02 makes it
    // stand on y = 0, with its top at 0.34.
    addPart(group, solid, rind, [0, 0.02, 0]);
    for (const [x, z, radius] of [
      [-0.22, 0.2, 0.1],
      [-0.05, -0.28, 0.08],
      [0.2, 0.3, 0.065],
    ] as const) {
      addPart(group, gCyl(radius, radius, 0.02, 16), hole, [x, 0.345, z]);
    }
    addPart(group, gCyl(0.05, 0.05, 0.02, 14), hole, [0.3, 0.2, -0.02], 1, [Math.PI / 2, 0, 0]);
  });

const buildPie = () =>
  plainIcon((group) => {
    const crust = smooth(0xd99a4e);
    addPart(
      group,
      latheGeometry(
        [
          [0, 0],
          [0.4, 0],
          [0.52, 0.2],
          [0.46, 0.2],
        ],
        28,
      ),
      crust,
    );
    addPart(group, gCyl(0.48, 0.44, 0.05, 28), smooth(0xee7a22), [0, 0.185, 0]);
    const strip = smooth(0xf0bf7c);
    for (const offset of [-0.24, 0, 0.24]) {
      // The length of a chord across a circle of radius 0.47, so that the strips end at the crust.
      // The middle strip gets 0.94, and those at 0.24 from the middle get 2 * 0.404, about 0.81.
      const length = 2 * Math.sqrt(0.47 ** 2 - offset ** 2);
      addPart(group, gBox(0.09, 0.04, 1), strip, [offset, 0.225, 0], [1, 1, length]);
      // The strips of the second direction lie 0.025 higher than the first. As strips are 0.04
      // thick, the two layers overlap where they cross, yet their tops never share a plane.
      addPart(group, gBox(1, 0.04, 0.09), strip, [0, 0.25, offset], [length, 1, 1]);
    }
    const edge = smooth(0xe3a658);
    // The turn by -angle points a bead's x axis away from the centre, so its longer z axis follows
    // the rim. Beads are 0.2 long and about 0.17 apart, which joins them into a wavy edge.
    for (const angle of evenAngles(18)) {
      addPart(
        group,
        unitSphere(),
        edge,
        [Math.cos(angle) * 0.5, 0.22, Math.sin(angle) * 0.5],
        [0.07, 0.06, 0.1],
        [0, -angle, 0],
      );
    }
  });

const buildPamonha = () =>
  plainIcon((group) => {
    // The whole parcel is tilted through this group, so the parts below can be placed as if it lay
    // straight along x.
    const parcel = addGroup(group, [0, 0, 0], [0.1, 0.3, 0.5]);
    const husk = smooth(0xb9cf62);
    const vein = smooth(0x93ac45);
    addPart(parcel, gBox(0.84, 0.3, 0.56), husk, [0, 0.2, 0]);
    addPart(parcel, unitSphere(), husk, [0, 0.2, 0], [0.52, 0.24, 0.36]);
    // the husk is open in front of the corn
    addPart(parcel, unitSphere(), smooth(0xf8cf4e), [0, 0.3, 0.02], [0.36, 0.2, 0.2]);
    for (const z of [-0.24, 0.24]) {
      addPart(parcel, unitSphere(), vein, [0, 0.34, z], [0.42, 0.05, 0.03]);
      addPart(parcel, unitSphere(), vein, [0, 0.2, z * 1.25], [0.4, 0.03, 0.06]);
    }
    const cord = smooth(0x8a6a3a);
    // Both ends share this code: `side` mirrors positions and turns. The quarter turn about z
    // makes the cord's ring go around the x axis, and so around the parcel's end.
    for (const side of [-1, 1]) {
      addPart(
        parcel,
        horizontalTorus(0.18),
        cord,
        [side * 0.5, 0.22, 0],
        [0.2, 0.2, 0.22],
        [0, 0, Math.PI / 2],
      );
      // Three husk leaves spread from the tied end. The middle one has a lean of 0, which counts
      // as false below and gives it the vein's colour.
      for (const lean of [-0.6, 0, 0.6]) {
        const fan = addGroup(parcel, [side * 0.46, 0.22, 0], [0, lean * side, 0]);
        addPart(
          fan,
          leafGeometry(),
          lean ? husk : vein,
          [0, 0, 0],
          [0.5, 0.44, 1.2],
          [0, 0, side * -1.35],
        );
      }
    }
  });

const buildCurau = () =>
  bowlIcon(0xf6d25e, (group) => {
    const cinnamon = smooth(0x8a4a1e);
    // The cinnamon is centred at 0.35, just above the filling's top at 0.345, and reaches 0.37, so
    // it stays below the rim at 0.38.
    for (const angle of evenAngles(3, 0.4)) {
      addPart(
        group,
        unitSphere(),
        cinnamon,
        [Math.cos(angle) * 0.17, 0.35, Math.sin(angle) * 0.17],
        [0.07, 0.02, 0.07],
      );
    }
  });

const buildCuscuz = () =>
  plainIcon((group) => {
    addPart(
      group,
      latheGeometry(
        [
          [0, 0],
          [0.35, 0],
          [0.62, 0.09],
          [0.6, 0.11],
          [0.34, 0.04],
          [0, 0.04],
        ],
        30,
      ),
      smooth(0xf1e8d6),
    );
    addPart(group, unitSphere(), smooth(0xf2c94a), [0, 0.06, 0], [0.44, 0.42, 0.44]);
    const crumb = smooth(0xffe08a);
    evenAngles(12).forEach((angle, i) => {
      const y = [0.14, 0.26][i % 2] ?? 0.2;
      // Here y is the height above the centre of the dome, which itself lies at 0.06; that is why
      // 0.06 is added only when placing the crumb. For y = 0.26 the radius is 0.44 * 0.785, about
      // 0.35, and for y = 0.14 about 0.41.
      const radius = 0.44 * Math.sqrt(1 - (y / 0.42) ** 2);
      addPart(
        group,
        lowPolySphere(),
        crumb,
        [Math.cos(angle) * radius, 0.06 + y, Math.sin(angle) * radius],
        0.03,
      );
    });
    // The tomato and the egg lie on either side of the dome's top, and their opposite z turns tilt
    // them outwards, along its slope.
    const tomato = addGroup(group, [-0.12, 0.47, 0.08], [0.3, 0, 0.28]);
    addPart(tomato, gCyl(0.17, 0.17, 0.04, 20), smooth(0xe8432f));
    // Being 0.005 thicker than the slice, the inner disc stands out on both faces instead of
    // sharing a plane with it, which would flicker.
    addPart(tomato, gCyl(0.1, 0.1, 0.045, 16), smooth(0xf58a6a));
    const egg = addGroup(group, [0.15, 0.46, 0.12], [0.4, 0, -0.32]);
    addPart(egg, gCyl(0.16, 0.16, 0.045, 20), smooth(0xffffff));
    addPart(egg, unitSphere(), smooth(0xf6b51e), [0, 0.02, 0], [0.085, 0.045, 0.085]);
  });

const buildCheeseBuns = () =>
  plainIcon((group) => {
    const crust = smooth(0xf0b95a, { roughness: 0.6 });
    const baked = smooth(0xd98f34, { roughness: 0.6 });
    // Neighbouring buns are about 0.42 apart but 0.5 wide, so they merge at the sides like buns
    // baked together.
    for (const [x, y, z] of [
      [-0.3, 0.2, 0],
      [0.3, 0.2, 0],
      [0, 0.2, -0.3],
      [0, 0.24, 0.28],
    ] as const) {
      addPart(group, unitSphere(), crust, [x, y, z], [0.25, 0.2, 0.25]);
      for (const [dx, dz] of [
        [0.03, 0.02],
        [-0.09, 0.07],
        [0.08, 0.1],
      ] as const) {
        addPart(
          group,
          lowPolySphere(),
          baked,
          [x + dx, y + 0.175 - dz * 0.25, z + dz],
          [0.035, 0.02, 0.03],
        );
      }
    }
  });

const buildCoffeeCup = () =>
  plainIcon((group) => {
    const china = smooth(0xfffdf6);
    const blue = smooth(0x4aa3d8);
    addPart(
      group,
      latheGeometry(
        [
          [0, 0],
          [0.3, 0],
          [0.58, 0.08],
          [0.56, 0.11],
          [0.25, 0.05],
          [0, 0.05],
        ],
        28,
      ),
      china,
    );
    addPart(group, horizontalTorus(0.035), blue, [0, 0.095, 0], 0.56);
    addPart(
      group,
      latheGeometry(
        [
          [0, 0.04],
          [0.2, 0.04],
          [0.27, 0.12],
          [0.34, 0.3],
          [0.36, 0.5],
          [0.32, 0.5],
          [0.3, 0.3],
        ],
        28,
      ),
      china,
    );
    // The radius is the cup's own at this height: between 0.34 at 0.3 and 0.36 at 0.5, the profile
    // gives 0.352 at 0.42. The ring is therefore half sunk into the wall.
    addPart(group, horizontalTorus(0.05), blue, [0, 0.42, 0], 0.352);
    addPart(group, gCyl(0.325, 0.3, 0.03, 24), smooth(0x5a3016), [0, 0.46, 0]);
    // Centred exactly on the coffee's surface (0.46 + 0.015) and only 0.006 high, so it shows as a
    // flat lighter patch.
    addPart(
      group,
      unitSphere(),
      smooth(0x8a5428),
      [0.05, 0.475, 0.05],
      [0.17, 0.006, 0.09],
      [0, 0.5, 0],
    );
    // The handle is a full ring stood upright. The side nearer the axis passes through the wall
    // and ends up inside the cup, beneath the coffee.
    addPart(group, horizontalTorus(0.26), china, [0.4, 0.29, 0.02], 0.13, [Math.PI / 2, 0, 0]);
  });

/** A jar of jam with a checked cloth over its lid. `addFruit` adds the picture on its label. */
const jamJar = (color: number, addFruit: (label: Group) => void) =>
  plainIcon((group) => {
    const jar = latheGeometry(
      [
        [0, 0],
        [0.32, 0],
        [0.36, 0.05],
        [0.36, 0.58],
        [0.3, 0.68],
        [0, 0.7],
      ],
      28,
    );
    addPart(group, jar, smooth(color, { roughness: 0.25 }));
    // With depthWrite off, the glass leaves no trace in the depth buffer, so it can't hide
    // anything drawn after it. It reuses the jam's shape, slightly enlarged, as a shell around it.
    const glass = smooth(0xffffff, { transparent: true, opacity: 0.16, depthWrite: false });
    addPart(group, jar, glass, [0, -0.01, 0], [1.06, 1.03, 1.06]);
    addPart(group, gCyl(0.31, 0.31, 0.1, 24), smooth(0xd9d2c0), [0, 0.74, 0]);
    const red = smooth(0xe8433a);
    const white = smooth(0xfff6e6);
    addPart(group, unitSphere(), red, [0, 0.8, 0], [0.36, 0.12, 0.36]);
    // Flat pieces that alternate red and white around the cloth's edge. Their number must be even,
    // or two of the same colour would meet where the circle closes.
    evenAngles(8, 0.2).forEach((angle, i) => {
      const position = [Math.cos(angle) * 0.355, 0.79, Math.sin(angle) * 0.355] as const;
      addPart(group, gBox(0.03, 0.09, 0.27), i % 2 ? red : white, position, 1, [0, -angle, 0]);
    });
    for (const angle of evenAngles(10, 0.1)) {
      const position = [Math.cos(angle) * 0.37, 0.69, Math.sin(angle) * 0.37] as const;
      // Half a turn about x points the four-sided cones downwards, as the corners of the cloth;
      // their tips reach 0.69 - 0.08 = 0.61.
      addPart(group, gCone(0.1, 0.16, 4), red, position, 1, [Math.PI, -angle, 0]);
    }
    addPart(group, horizontalTorus(0.07), smooth(0x6b4a2a), [0, 0.74, 0], 0.37);
    const label = addGroup(group, [0, 0.33, 0], [0, 0.655, 0]);
    // Narrowing the cylinder to 0.75 in x pulls its sides in to about 0.29, inside the jam's
    // radius of 0.36. Only the front and back still stand out, at 0.385, so the label looks like a
    // patch rather than a band.
    addPart(label, gCyl(0.385, 0.385, 0.34, 24), smooth(0xfff4dc)).scale.set(0.75, 1, 1);
    addFruit(addGroup(label, [0, 0, 0.38]));
  });

const buildBerryJam = () =>
  jamJar(0xc92a42, (group) => {
    const berry = smooth(0xb01c36, { roughness: 0.5 });
    addPart(group, unitSphere(), berry, [-0.07, -0.03, 0], [0.085, 0.09, 0.05]);
    addPart(group, unitSphere(), berry, [0.08, -0.05, 0], [0.085, 0.09, 0.05]);
    addPart(group, leafGeometry(), smooth(0x4f9a36), [0, 0.04, 0.01], 0.16, [0, 0, -0.9]);
  });

const buildPumpkinJam = () =>
  jamJar(0xe8762b, (group) => {
    addPart(group, unitSphere(), smooth(0xf08a24), [0, -0.03, 0], [0.13, 0.11, 0.05]);
    addPart(group, leafGeometry(), smooth(0x4f9a36), [0, 0.06, 0.01], 0.16, [0, 0, -0.9]);
  });

const buildSteak = () =>
  plainIcon((group) => {
    const cut = addGroup(group, [0, 0.1, 0], [0.35, 0, 0]);
    const outline = [
      [-0.42, 0.12],
      [-0.3, -0.26],
      [0.05, -0.36],
      [0.38, -0.2],
      [0.46, 0.12],
      [0.24, 0.34],
      [-0.1, 0.3],
    ] as const;
    // Shrinks the outline towards the origin. The smaller slabs are stacked on the full one, so a
    // border of each lower layer stays visible: fat around red meat, and that around a darker
    // middle.
    const scaledOutline = (scale: number) =>
      outline.map(([x, z]) => [x * scale, z * scale] as const);
    addPart(cut, slabGeometry(outline, 0.14, 0.04), smooth(0xf6e8cf));
    addPart(
      cut,
      slabGeometry(scaledOutline(0.84), 0.06, 0.03),
      smooth(0xd0443e, { roughness: 0.6 }),
      [0, 0.14, 0],
    );
    addPart(cut, slabGeometry(scaledOutline(0.42), 0.02, 0.02), smooth(0xa22c2e), [0.08, 0.22, 0]);
    const fat = smooth(0xf6e0cc);
    for (const [x, z, turn] of [
      [-0.2, -0.06, 0.7],
      [-0.16, 0.13, 0.2],
      [0.14, -0.16, -0.5],
      [0.2, 0.08, 0.5],
    ] as const) {
      addPart(cut, unitSphere(), fat, [x, 0.25, z], [0.12, 0.02, 0.022], [0, turn, 0]);
    }
    const bone = smooth(0xfaf0dc);
    // The quarter turn lays the bone along x. Its inner end, at about -0.37, is within the meat's
    // outline, and the two knobs cover its outer end at about -0.71.
    addPart(cut, gCyl(0.06, 0.07, 0.34, 10), bone, [-0.54, 0.13, 0.05], 1, [0, 0.15, Math.PI / 2]);
    addPart(cut, unitSphere(), bone, [-0.72, 0.13, -0.03], 0.09);
    addPart(cut, unitSphere(), bone, [-0.72, 0.13, 0.12], 0.09);
  });

const buildMilkBottle = () =>
  plainIcon((group) => {
    const bottle = latheGeometry(
      [
        [0, 0],
        [0.3, 0.02],
        [0.34, 0.1],
        [0.34, 0.62],
        [0.3, 0.8],
        [0.17, 0.98],
        [0.15, 1.1],
        [0.16, 1.14],
        [0, 1.14],
      ],
      28,
    );
    addPart(group, bottle, smooth(0xf7f5ee, { roughness: 0.4 }));
    const glass = smooth(0xcfe6ee, { transparent: true, opacity: 0.22, depthWrite: false });
    addPart(group, bottle, glass, [0, 0, 0], 1.03);
    addPart(group, gCyl(0.19, 0.19, 0.12, 20), smooth(0x4aa3d8), [0, 1.17, 0]);
    addPart(group, gCyl(0.15, 0.19, 0.04, 20), smooth(0x8ac4ec), [0, 1.25, 0]);
    const label = addGroup(group, [0, 0.36, 0], [0, 0.38, 0]);
    // The glass shell has a radius of 0.34 * 1.03, about 0.350, so the label at 0.355 just clears
    // it, and the blue band at 0.36 just clears the label.
    addPart(label, gCyl(0.355, 0.355, 0.34, 28), smooth(0xfff0cc));
    addPart(label, gCyl(0.36, 0.36, 0.06, 28), smooth(0x4aa3d8), [0, 0.2, 0]);
    const spot = smooth(0x3a3633);
    for (const [x, y, width, height] of [
      [-0.12, 0.05, 0.12, 0.09],
      [0.15, -0.05, 0.1, 0.08],
      [-0.07, -0.12, 0.06, 0.035],
    ] as const) {
      // Puts the spot on the label's curved surface: x = -0.12 gives z of about 0.334. The turn of
      // x * 2.6 roughly follows the surface's direction there, -0.31 against an exact -0.34, so
      // the thin spot lies nearly flat on it.
      const z = Math.sqrt(0.355 ** 2 - x ** 2);
      addPart(label, unitSphere(), spot, [x, y, z], [width, height, 0.012], [0, x * 2.6, 0]);
    }
  });

/**
 * The entries hold the builder functions, not finished icons, so loading this module builds no
 * model. The list has to come after the builders, because a `const` can't be read before its
 * definition has run.
 */
export const FOOD_ICONS: readonly IconRecipe[] = [
  ['fuba', buildCornmeal],
  ['bolo', buildCake],
  ['queijo', buildCheese],
  ['torta', buildPie],
  ['pamonha', buildPamonha, [0.3, 0.7, 1]],
  ['curau', buildCurau],
  ['cuscuz', buildCuscuz, [0.3, 0.8, 1]],
  ['paoqueijo', buildCheeseBuns, [0.3, 0.8, 1]],
  ['cafezinho', buildCoffeeCup, [0.4, 0.6, 1]],
  ['geleia', buildBerryJam],
  ['doce', buildPumpkinJam],
  ['carne', buildSteak, [0.5, 0.9, 1]],
  ['leite', buildMilkBottle, [0.4, 0.3, 1]],
];
