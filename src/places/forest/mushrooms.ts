import { Group } from 'three';
import * as v from 'valibot';
import { game } from '../../engine/core/game';
import { add } from '../../engine/core/meshes';
import { type Pos, pointAbove } from '../../engine/core/points';
import { mulberry32 } from '../../engine/core/random';
import { integer, listSkippingInvalid, orDefault } from '../../engine/core/schemas';
import { ball, gCyl, latheGeometry, sharedGeometry } from '../../engine/core/shapes';
import { floatText } from '../../engine/effects/floaters';
import { burst } from '../../engine/effects/particles';
import { blRig } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import { sfx } from '../../engine/sound/sfx';
import { bag, give } from '../../farm/bag';
import { deed, wholeNumberSchema } from '../../farm/deed';
import { ITEMS } from '../../farm/items';
import { distanceToPlayer } from '../../farm/player';
import { AREA, areaToWorld } from '../inner/areas';
import { MISSION_PROGRESS_FIELDS } from '../story/mission';
import { missaoColetou } from '../story/old-door';

ITEMS.cogumelo = {
  name: 'Cogumelo azul',
  sell: 14,
  backpackTab: 'materiais',
  isMarketMaterial: true,
  description: 'Brilha no escuro. Cresce só no bosque escondido; o porto paga mais',
};

declare module '../story/mission' {
  interface MissionProgress {
    /**
     * Blue mushrooms of the hidden forest, which the player can pick again every day. `day`: when they last picked
     * some. `t`: a number for each mushroom, 1 if it was picked on that day. These names are part of saved games.
     */
    bs: { day: number; t: number[] };
  }
}
MISSION_PROGRESS_FIELDS.bs = orDefault(
  v.object({ day: integer(), t: listSkippingInvalid(integer(0, 1)) }),
  {
    day: 0,
    t: [],
  },
);

/** The pond, an ellipse: `radius` is its radius along z in metres. Along x it is `stretch` times as large. */
export const POND = { x: 8.5, z: -13, radius: 3.4, stretch: 1.2 };

/** Returns the distance to the middle of the pond, scaled as if the pond were round. */
export const distanceToPondCentre = (x: number, z: number) =>
  Math.hypot((x - POND.x) / POND.stretch, z - POND.z);

export interface ForestMushroom {
  x: number;
  z: number;
  size: number;
}

/** Minimum distance between mushrooms and the middle of the pond, in metres. */
const MIN_DISTANCE_TO_POND_CENTRE = 4.3;

/** Moves a point that is too close to the pond away from it. */
function moveAshore(x: number, z: number): readonly [x: number, z: number] {
  const scale = MIN_DISTANCE_TO_POND_CENTRE / Math.max(0.01, distanceToPondCentre(x, z));
  return scale > 1 ? [POND.x + (x - POND.x) * scale, POND.z + (z - POND.z) * scale] : [x, z];
}

const random = mulberry32(4242);

/** All mushrooms, in the forest's coordinates. Saved games refer to them by their index. */
export const MUSHROOMS: readonly ForestMushroom[] = [
  ...(
    [
      [-5, 3],
      [5, 2],
      [-11, -4],
      [11, -2],
      [-3, -10],
      [2, -22],
      [-12, -14],
      [12, -20],
    ] as const
  ).map(([x, z]) => ({ x, z, size: 1.5 })),
  ...Array.from({ length: 18 }, () => {
    const [x, z] = moveAshore(26 * random() - 13, 28 * random() - 23);
    return { x, z, size: 0.7 + 0.4 * random() };
  }),
];

/** Positions of the mushrooms in the scene that all places beyond the farm share (the inner world). */
const MUSHROOM_POSITIONS = MUSHROOMS.map(({ x, z }) => areaToWorld(AREA.bosque, x, z));

const capGeometry = () =>
  sharedGeometry('mushroom-cap', () =>
    latheGeometry(
      [
        [0.05, 0.27],
        [0.2, 0.265],
        [0.27, 0.29],
        [0.25, 0.36],
        [0.17, 0.43],
        [0.08, 0.465],
        [0, 0.475],
      ],
      14,
    ),
  );

/** Creates a mushroom, 0.48 m high, with a glowing cap. */
export const buildMushroom = (): Group =>
  blRig('cogumelo', () => {
    const group = new Group();
    const stemMaterial = smooth(0xeee6d0, { emissive: 0x1a3a5a });
    const capMaterial = smooth(0x3a8bff, {
      emissive: 0x1c56b8,
      emissiveIntensity: 1.1,
      roughness: 0.4,
    });
    const dotMaterial = smooth(0xffffff, { emissive: 0xbfe6ff, emissiveIntensity: 0.9 });
    add(group, gCyl(0.07, 0.1, 0.34, 9), stemMaterial, 0, 0.17, 0, false);
    add(group, capGeometry(), capMaterial, 0, 0, 0, false);
    for (const [x, y, z, size] of [
      [0.1, 0.425, 0.09, 1],
      [-0.13, 0.41, 0.05, 0.8],
      [0, 0.42, -0.14, 0.9],
      [0.02, 0.36, 0.215, 0.7],
    ] as const) {
      add(group, ball(0.04, 8, 6), dotMaterial, x, y, z, false).scale.set(size, 0.6 * size, size);
    }
    return group;
  });

/** True if the player has picked the mushroom with this index today. It grows back the next day. */
export const isPicked = (i: number) => {
  const { day, t: picked } = bag.missao.bs;
  return day === game.day && picked[i] === 1;
};

function markPicked(i: number) {
  const picked = MUSHROOMS.map((_, index) => Number(index === i || isPicked(index)));
  bag.missao.bs = { day: game.day, t: picked };
}

const pickMushroom = deed('cogumelo', { i: wholeNumberSchema }, ({ i }) => {
  const mushroom = MUSHROOMS[i];
  if (!mushroom || isPicked(i)) return;
  markPicked(i);
  give('cogumelo', 1);
  const pos = MUSHROOM_POSITIONS[i] as Pos;
  burst(pointAbove(pos, 0.6), 0x5ab0ff, 14, 2.2, 3.2, 0.7);
  sfx.pickup();
  floatText(pointAbove(pos, 1.3), '+1 cogumelo azul', 'gold');
  missaoColetou();
});

/** Distance in metres at which the player picks a mushroom. */
const PICK_DISTANCE = 1.5;

/** Picks the mushrooms that the player walks past. */
export function pickNearbyMushrooms(): void {
  MUSHROOM_POSITIONS.forEach((pos, i) => {
    if (distanceToPlayer(pos) >= PICK_DISTANCE || isPicked(i)) return;
    // On a guest's device, `pickMushroom` only asks the host to pick the mushroom, and returns true. The mushroom is
    // marked as picked at once. Otherwise the guest would ask again in every frame until the host responds.
    if (pickMushroom({ i })) markPicked(i);
  });
}
