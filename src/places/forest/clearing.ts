/*
 * Builds the scene of the hidden forest once and returns the callbacks that keep it alive
 * afterwards. The planting functions share one site: they add shapes to its lists of pieces,
 * register colliders and draw from its `random`, until `finish` closes the work. Things that
 * change during play, namely the mushrooms, the chest and the light, stay outside that step,
 * because `animate` updates them. The positions of path, pond, old tree and clearing come from
 * neighbouring modules, and the random plants are tested against them.
 */
import { Color, Float32BufferAttribute, Group, Mesh, RingGeometry } from 'three';
import { game } from '../../engine/core/game';
import { add, stdMat } from '../../engine/core/meshes';
import { gCyl, torusGeometry } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import { audio, tone } from '../../engine/sound/audio';
import { foliageGeometry, rockGeometry } from '../../engine/world/wild-shapes';
import { type AreaContents, areaToWorld, type BuiltArea } from '../inner/areas';
import { ilhaBeam, ilhaMat, ilhaPut, ilhaTint } from '../scenery/pieces';
import { type Site, startSite } from '../scenery/site';
import { addForestChest } from './chest';
import { createForestGround, distanceFromClearing, distanceToForestPath, OLD_TREE } from './ground';
import {
  addBush,
  addFern,
  addFlower,
  addGiantTrunk,
  addGrassTuft,
  addMossyStone,
  bosqueTree,
  CROWN_CLUMPS,
  leafClumpGeometry,
} from './growth';
import { createForestLight } from './light';
import {
  buildMushroom,
  distanceToPondCentre,
  isPicked,
  MUSHROOMS,
  POND,
  pickNearbyMushrooms,
} from './mushrooms';

/** Builds the hidden forest. */
export function buildBosqueScene(areaContents: AreaContents, areaIndex: number): BuiltArea {
  const { group } = areaContents;
  const forestSite = startSite(areaContents, areaIndex, 4243);
  forestSite.addPiece(createForestGround(), 0xffffff, 0, 0, 0);
  plantGiantTrees(forestSite);
  plantUndergrowth(forestSite);
  buildOldTree(forestSite);
  addPond(forestSite);
  plantMeadow(forestSite);
  buildArch(forestSite);
  // Pieces have to be in the site's lists before this call, so a new planting step belongs above
  // it.
  forestSite.finish();

  // The mushrooms are separate objects so that they can be hidden one by one. Their order must
  // stay that of `MUSHROOMS`, because `animate` passes the same index to `isPicked`. Turn and tilt
  // are calculated from the index, without `random`; the tilt stays within 0.08 radians.
  const mushrooms = MUSHROOMS.map(({ x, z, size }, i) => {
    const mushroom = buildMushroom();
    mushroom.position.set(x, 0, z);
    mushroom.scale.setScalar(size);
    mushroom.rotation.set(0, 2.4 * i, 0.08 * Math.sin(5 * i));
    group.add(mushroom);
    return mushroom;
  });
  const updateChestVisibility = addForestChest(areaContents, areaIndex);
  const light = createForestLight(group, areaIndex);
  // Sets the chest's visibility and its spot before the first frame, as a new chest would
  // otherwise be visible until `animate` runs.
  updateChestVisibility();
  return {
    updateLight: light.setTimeOfDay,
    // Picking comes before the visibility check, so that a mushroom that counts as picked at once
    // also disappears in this frame. The check runs again in each call, so a mushroom returns when
    // `isPicked` turns false. The light is told whether the chest is there.
    animate: (dt) => {
      pickNearbyMushrooms();
      mushrooms.forEach((mushroom, i) => {
        mushroom.visible = !isPicked(i);
      });
      light.animate(updateChestVisibility());
      updateTwinkleSound(dt);
    },
  };
}

/** Plants giant trees behind the clearing and on both sides, and small ones in front, where the camera is. */
function plantGiantTrees({ pieces, random }: Site) {
  // each returns x, z and size of a random tree: behind the clearing, west, east, and in front of it
  const treePositionGenerators = [
    () => [30 * random() - 15, -28 - 4 * random(), 1.3 + 0.7 * random()],
    () => [-17 - 4 * random(), 32 * random() - 26, 1.1 + 0.8 * random()],
    () => [17 + 4 * random(), 32 * random() - 26, 1.1 + 0.8 * random()],
    () => [
      (6 + 12 * random()) * (random() < 0.5 ? 1 : -1),
      11 + 3 * random(),
      0.55 + 0.2 * random(),
    ],
  ] as const;
  const takenPoints: (readonly [x: number, z: number])[] = [];
  // The remainder of `i` by 4 chooses the zone, so the four zones get 12, 12, 11 and 11 trees. In
  // front, `x` lies at least 6 metres from the middle, which leaves a gap for the arch and the
  // view.
  for (let i = 0; i < 46; i++) {
    for (let tries = 0; tries < 12; tries++) {
      const [x = 0, z = 0, size = 1] = treePositionGenerators[i % 4]?.() ?? [];
      // A point closer than 2.4 metres to an earlier tree is drawn again. The twelfth try is
      // accepted even if it is too close, so that a crowded zone cannot lose trees.
      if (
        tries < 11 &&
        takenPoints.some(([takenX, takenZ]) => Math.hypot(takenX - x, takenZ - z) < 2.4)
      )
        continue;
      takenPoints.push([x, z]);
      // some trees around the clearing are much taller than the others
      const isTall = i % 4 < 3 && i % 5 < 2;
      // The last argument is 5, 6 or 7 for tall trees and 0 for the others. Tree 6 is tall, since
      // 6 % 4 = 2 and 6 % 5 = 1: it gets 5 and four fifths of its size. Tree 7 stands in front, so
      // it stays small.
      bosqueTree(pieces, x, z, isTall ? 0.8 * size : size, random, isTall ? 5 + (i % 3) : 0);
      break;
    }
  }
}

function plantUndergrowth({ pieces, doubleSidedPieces, random }: Site) {
  for (let i = 0; i < 230; i++) {
    const x = 52 * random() - 26;
    const z = 50 * random() - 36;
    const distance = distanceFromClearing(x, z);
    // Keeps plants in a belt around the clearing and leaves a strip 8 metres wide free towards the
    // exit. Rejected points are not replaced, so 230 is an upper limit.
    if (distance < 0.9 || distance > 9 || (Math.abs(x) < 4 && z > 0)) continue;
    if (i % 2) addBush(pieces, x, z, 0.5 + 0.6 * random(), random);
    else addFern(doubleSidedPieces, x, z, 1.2 + 0.5 * random(), random);
  }
}

function buildOldTree(forestSite: Site) {
  const { addObjects, addCollider, random, pieces, glowingPieces } = forestSite;
  const { x, z, size: treeSize } = OLD_TREE;
  addGiantTrunk(pieces, x, z, 1.15 * treeSize, random);
  const tree = new Group();
  const leafMaterials = [0x3a8aff, 0x4fa4f4, 0x3f6fe0, 0x56b8ee].map((colour, i) =>
    stdMat(colour, { vertexColors: true, emissive: 0x1f5fc8, emissiveIntensity: 0.2 + 0.05 * i }),
  );
  // Clump `i` takes colour `i`, so `CROWN_CLUMPS` must not have more entries than there are
  // colours. The cast hides a missing material from the type checker.
  CROWN_CLUMPS.forEach(([radius, y, dx, dz], i) => {
    const clump = add(
      tree,
      leafClumpGeometry(),
      leafMaterials[i] as (typeof leafMaterials)[0],
      dx * treeSize,
      y * treeSize,
      dz * treeSize,
    );
    clump.scale.set(radius * treeSize, 0.85 * radius * treeSize, radius * treeSize);
    clump.rotation.y = 6 * random();
  });
  tree.position.set(x, 0, z);
  addObjects(mergeModel(tree));
  // hanging strands with glowing drops
  for (let i = 0; i < 16; i++) {
    // Sixteen steps of 0.393 radians make one full turn. The random part is smaller than a step,
    // so the strands keep their order around the trunk.
    const angle = i * 0.393 + 0.2 * random();
    const distance = treeSize * (1.3 + 0.75 * random());
    const strandX = x + distance * Math.cos(angle);
    const strandZ = z + distance * Math.sin(angle);
    const top = 2.7 * treeSize;
    const bottom = treeSize * (0.8 + 0.9 * random());
    ilhaBeam(
      pieces,
      gCyl(1, 1, 1, 4),
      0x4f86b8,
      strandX,
      top,
      strandZ,
      strandX,
      bottom,
      strandZ,
      0.018,
    );
    // The drop is 0.2 high and its centre lies 0.08 below the strand's end, so it encloses the end
    // and no gap shows.
    ilhaPut(
      glowingPieces,
      gCyl(0.03, 0.07, 0.2, 6),
      0xa8e4ff,
      ilhaMat(strandX, bottom - 0.08, strandZ),
    );
  }
  // Covers the trunk alone. The strands hang at least 1.3 times the tree's size away from its
  // centre and do not block the player.
  addCollider(x, z, 1.1);
}

/** Returns the geometry of the pond's surface, which is coloured: dark in the middle, pale at the edge. */
function pondGeometry() {
  // The six rings are needed for the colours, which belong to the vertices: with a single ring
  // nothing between centre and edge could be coloured. The turn lays the disc flat with its front
  // upwards.
  const geometry = new RingGeometry(0, 1, 40, 6).rotateX(-Math.PI / 2);
  const points = geometry.getAttribute('position');
  const deepColour = new Color(0x0b3a5e);
  const shallowColour = new Color(0x3a9fb0);
  const colours: number[] = [];
  for (let i = 0; i < points.count; i++) {
    const distance = Math.hypot(points.getX(i), points.getZ(i));
    // The third power keeps most of the pond dark: halfway to the edge the mix is only 0.125 pale.
    // `lerp` changes the colour it is called on, hence the clone.
    colours.push(
      ...deepColour
        .clone()
        .lerp(shallowColour, distance ** 3)
        .toArray(),
    );
  }
  return geometry.setAttribute('color', new Float32BufferAttribute(colours, 3));
}

function addPond(forestSite: Site) {
  const { addObjects, addCollider, pieces, glowingPieces, random } = forestSite;
  const { x, z, stretch } = POND;
  // The base colour is white because it is multiplied by the colours of the vertices.
  const waterMaterial = smooth(0xffffff, {
    vertexColors: true,
    emissive: 0x062c44,
    roughness: 0.12,
    metalness: 0.15,
  });
  const waterSurface = new Mesh(pondGeometry(), waterMaterial);
  waterSurface.position.set(x, 0.035, z);
  waterSurface.scale.set(POND.radius * stretch, 1, POND.radius);
  addObjects(waterSurface);
  // The ring is made upright, so its second scale factor becomes the extent along z only after the
  // quarter turn.
  const rimTransform = ilhaMat(x, 0.02, z, stretch * POND.radius, POND.radius, 1, Math.PI / 2);
  ilhaPut(pieces, torusGeometry(1, 0.05, 40), 0x5f5a40, rimTransform);

  // Gives a point on an ellipse around the pond's centre. `distance` is measured along z; along x
  // it is multiplied by `stretch`, as the water surface is.
  const pointAtBank = (angle: number, distance: number) =>
    [x + distance * stretch * Math.cos(angle), z + distance * Math.sin(angle)] as const;
  for (let i = 0; i < 26; i++) {
    const [stoneX, stoneZ] = pointAtBank(
      i * 0.2417 + 0.1 * random(),
      POND.radius + 0.08 + 0.15 * random(),
    );
    const size = 0.18 + 0.2 * random();
    const grey = ilhaTint(0x8a958a, random, 0.12);
    ilhaPut(
      pieces,
      rockGeometry(),
      grey,
      ilhaMat(stoneX, 0.06, stoneZ, size, 0.7 * size, size, 0, 6 * random()),
    );
  }
  // The angles run from 3.6 to about 6.1 radians, where the sine is negative. So the reeds stand
  // on the far bank as seen from the arch and do not hide the water.
  for (let i = 0; i < 10; i++) {
    const [reedX, reedZ] = pointAtBank(
      3.6 + 0.26 * i + 0.15 * random(),
      POND.radius - 0.12 - 0.25 * random(),
    );
    const height = 1 + 0.6 * random();
    const tip = [reedX + 0.16 * (random() - 0.5), height, reedZ + 0.1] as const;
    ilhaBeam(pieces, gCyl(0.5, 1, 1, 5), 0x6aa85a, reedX, 0, reedZ, ...tip, 0.03);
    ilhaPut(pieces, gCyl(0.055, 0.055, 0.3, 7), 0x7a4a2a, ilhaMat(tip[0], height, tip[2]));
  }
  for (let i = 0; i < 9; i++) {
    const [leafX, leafZ] = pointAtBank(6.28 * random(), 0.9 + 1.9 * random());
    const size = 0.26 + 0.2 * random();
    // Each leaf lies 2 millimetres higher than the one before, so that overlapping leaves do not
    // flicker.
    const transform = ilhaMat(leafX, 0.075 + 0.002 * i, leafZ, size, 1, size, 0, 6 * random());
    ilhaPut(pieces, gCyl(1, 1, 0.02, 9), ilhaTint(0x4f9a58, random, 0.1), transform);
    // Leaves 0, 3 and 6 carry a flower of six petals, 60 degrees apart.
    if (i % 3) continue;
    for (let petalIndex = 0; petalIndex < 6; petalIndex++) {
      const petal = ilhaMat(leafX, 0.13, leafZ, 0.06, 0.17, 0.06, 0.7, 1.047 * petalIndex);
      ilhaPut(pieces, foliageGeometry(), 0xf4b4e4, petal);
    }
    ilhaPut(glowingPieces, gCyl(0.05, 0.05, 0.06, 6), 0xfff0b8, ilhaMat(leafX, 0.2, leafZ));
  }
  // A row of overlapping circles stands in for the long pond. The `x` values are fixed, whereas
  // `z` follows `POND`, so they must be adapted if the pond moves or changes its shape.
  for (const obstacleX of [5.2, 7.4, 9.6, 11.8]) addCollider(obstacleX, z, 1.6);
}

const PETAL_COLOURS = [0xff9bd4, 0xffffff, 0x9bc8ff, 0xffe27a];

function plantMeadow(forestSite: Site) {
  const { pieces, doubleSidedPieces, glowingPieces, random, addCollider } = forestSite;
  for (let i = 0; i < 90; i++) {
    const x = 27 * random() - 13.5;
    const z = 31 * random() - 23.5;
    if (Math.hypot(x - POND.x, z - POND.z) < 4.2 || distanceToForestPath(x, z) < 0.7) continue;
    addGrassTuft(pieces, x, z, 1 + 0.7 * random(), random);
    // Flowers grow at odd `i`. Halving comes first because odd numbers modulo 4 give just 1 and 3;
    // this way 1, 3, 5 and 7 give the colours 0 to 3.
    if (i % 2)
      addFlower(
        pieces,
        glowingPieces,
        x + 0.25,
        z + 0.15,
        PETAL_COLOURS[(i >> 1) % 4] as number,
        random,
      );
    if (i % 4 === 0) addFern(doubleSidedPieces, x - 0.5, z, 1.2, random);
  }
  for (let i = 0; i < 9; i++) {
    const x = 25 * random() - 12.5;
    const z = 27 * random() - 21;
    // The distance to the path is larger than for grass because these stones block the player:
    // with a collider of 0.6, at least 0.9 metres remain free beside the path's line.
    if (distanceToPondCentre(x, z) < 4.5 || distanceToForestPath(x, z) < 1.5) continue;
    addMossyStone(pieces, x, z, 0.5 + 0.5 * random(), random);
    addCollider(x, z, 0.6);
  }
  // stepping stones along the path: for each `z`, the inner loop finds the `x` that is closest to the path
  for (let z = 6; z > -19; z -= 1.25) {
    let x = -3;
    // Stops at the first step that brings no gain. This finds the path as long as it runs between
    // -3 and 3 and the distance has no earlier minimum.
    while (x < 3 && distanceToForestPath(x, z) > distanceToForestPath(x + 0.1, z)) x += 0.1;
    const size = 0.42 + 0.16 * random();
    const transform = ilhaMat(
      x + 0.6 * (random() - 0.5),
      -0.015,
      z,
      size,
      0.09,
      0.78 * size,
      0,
      6 * random(),
    );
    ilhaPut(pieces, rockGeometry(), ilhaTint(0x566a60, random, 0.08), transform);
  }
}

/**
 * Builds the arch at the exit: two tall stones with a third across. Where a model hides the player, the game leaves a
 * hole in it, but only above the height of the player's head. So the third stone lies above that height, and nothing
 * hangs down in the middle.
 */
function buildArch(forestSite: Site) {
  const { areaContents, areaIndex, pieces, random } = forestSite;
  // Must match `ARCH_Z` in area.ts, which lowers the camera near the arch.
  const z = 8.4;
  for (const side of [-1, 1]) {
    const x = 1.85 * side;
    ilhaPut(pieces, rockGeometry(), 0x98a298, ilhaMat(x, 1.05, z, 0.56, 1.75, 0.52, 0, 0.5 * side));
    addMossyStone(pieces, 2.75 * side, z + 0.3, 0.6, random);
    addMossyStone(pieces, 2.5 * side, z - 0.6, 0.38, random);
  }
  ilhaPut(pieces, rockGeometry(), 0xa2aca0, ilhaMat(0, 2.78, z, 2.45, 0.36, 0.58, 0, 0.05, 0.025));
  for (let i = 0; i < 8; i++) {
    const x = -1.9 + 0.54 * i;
    const size = 0.28 + 0.16 * random();
    const mossColour = ilhaTint(0x5f9a48, random, 0.1);
    ilhaPut(
      pieces,
      foliageGeometry(),
      mossColour,
      ilhaMat(x, 3.05, z + 0.2 * (random() - 0.5), 1.4 * size, 0.4 * size, size),
    );
    // Drawn before the check below, so each tuft uses up this random number even without a strand.
    // The four middle tufts, from -0.82 to 0.8, get no strand.
    const bottom = 2.3 - 0.9 * random();
    if (Math.abs(x) < 0.9) continue;
    ilhaBeam(
      pieces,
      gCyl(1, 0.4, 1, 4),
      mossColour,
      x,
      2.9,
      z - 0.45,
      x + 0.1,
      bottom,
      z - 0.47,
      0.035,
    );
  }
  areaContents.spots.push({
    id: 'saida',
    ...areaToWorld(areaIndex, 0, 8.7),
    radius: 1.4,
    label: 'Sair do bosque',
    hint: 'Voltar para a fazenda',
  });
}

// --- sounds ---

/** Seconds until the next twinkling sound. */
const twinkleTimer = { timeLeft: 3 };

function updateTwinkleSound(dt: number) {
  twinkleTimer.timeLeft -= dt;
  // The time also runs down in the menu, so a sound that fell due there plays in the first update
  // after it. Otherwise the pause is 2 to 6 seconds.
  if (twinkleTimer.timeLeft > 0 || game.state === 'menu') return;
  twinkleTimer.timeLeft = 2 + 4 * Math.random();
  tone(1900 + 900 * Math.random(), 0.2, 'sine', 0.012, 2600, 0, audio.amb);
  tone(2400 + 700 * Math.random(), 0.15, 'sine', 0.01, 3000, 0.12, audio.amb);
}
