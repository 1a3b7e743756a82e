/*
 * Assembles a kitchen from simple meshes inside the callback given to `blRig`, and hands back the
 * group together with two collider rectangles and the parts of the fire. Shelter and counter are
 * placed directly in the kitchen's group, while the fire gets a child group, so its coordinates
 * count from the fire's centre. Nothing moves here: each flame only carries its rest values, for
 * whoever animates it later. Heights are chosen so that pieces rest on or slightly overlap their
 * neighbours, so one changed size usually means adjusting others.
 */
import { AdditiveBlending, Group, type Mesh, MeshBasicMaterial } from 'three';
import { add, addGroup, stdMat } from '../core/meshes';
import { discGeo, gBox, gCone, gCyl, gIco, torusGeometry } from '../core/shapes';
import { glowMaterialSettings } from './lamp';
import { blRig } from './merge';
import { mats } from './palette';
import { addBarrel, addSack } from './props';

/** One flame of the kitchen's fire, with the values from which its flicker is calculated. */
export interface Flame {
  /**
   * The cone's origin is at half its height, so changing its vertical scale also requires moving
   * it if its lower end is to stay at `baseY`.
   */
  mesh: Mesh;
  /** distance in metres from the flame's lower end to its tip */
  height: number;
  /** height in metres of the flame's lower end above the ground */
  baseY: number;
  /** phase of its flicker */
  phase: number;
}

/** Returns the workers' kitchen: a counter under a roof, and in front of it a cauldron over an open fire. */
export const buildKitchen = () =>
  blRig('cozinha', () => {
    const group = new Group();
    const { wood, iron } = mats();
    addShelter(group);
    addCounter(group);
    addBarrel(group, wood, iron, -1.55, 0.55, 0.3, 0.8);
    addBarrel(group, wood, iron, -1.5, 1.2, 0.26, 0.68);
    // The colliders are in the kitchen's own coordinates. The second one is centred on the fire's
    // group at x 1.05, z 0.05 and reaches 0.55 to each side, so it has to follow when `addFire`
    // moves that group.
    return {
      group,
      // collider of the shelter, with the counter in it
      body: { x0: -1.8, x1: 1.8, z0: -1.6, z1: -0.5 },
      // this collider keeps everybody out of the fire
      fireCollider: { x0: 0.5, x1: 1.6, z0: -0.5, z1: 0.6 },
      fire: addFire(group),
    };
  });

function addShelter(group: Group): void {
  const { wood, brown, tile } = mats();
  for (const x of [-1.7, 1.7]) {
    for (const z of [-1.45, -0.3]) add(group, gBox(0.16, 2.3, 0.16), brown, x, 1.15, z);
  }
  const roof = add(group, gBox(4.1, 0.12, 1.6), tile, 0, 2.38, -0.9);
  // A positive turn about x lowers the +z side: the front edge, 0.8 from the centre, ends up about
  // 0.06 below it.
  roof.rotation.x = 0.07;
  const ridgeMaterial = stdMat(0x9e3827);
  // The battens are children of the roof, so they take on its tilt. Their lower side at 0.055 is
  // sunk into the roof, whose surface is at 0.06.
  for (const z of [-0.4, 0, 0.4])
    add(roof, gBox(4.1, 0.03, 0.05), ridgeMaterial, 0, 0.07, z, false);
  add(group, gBox(3.6, 1, 0.08), wood, 0, 0.5, -1.55);
}

/** Adds the counter with its food, jars and pots. */
function addCounter(group: Group): void {
  const { wood, iron, brown, carrot, leaf, corn, stalk, egg } = mats();
  add(group, gBox(2.2, 0.85, 0.8), wood, -0.5, 0.425, -1);
  // This board spans 0.85 to 0.91, so 0.91 is the level on which the chopping board below rests
  // (0.925 minus half of 0.03).
  add(group, gBox(2.3, 0.06, 0.88), stdMat(0xc79a62), -0.5, 0.88, -1, false);

  const rail = add(group, gCyl(0.02, 0.02, 3.3, 6), iron, 0, 1.95, -1.35, false);
  // Cylinders stand along y; the quarter turn lays the rail along x, between the posts.
  rail.rotation.z = Math.PI / 2;
  const copper = stdMat(0xc8743a);
  // Pot height follows from the radius. Even the smallest pot, with its top at 1.7 + 0.0715, still
  // overlaps its hook, which ends at 1.76.
  for (const [i, radius] of [0.14, 0.11, 0.15, 0.12].entries()) {
    const x = i * 0.42 - 0.1;
    add(group, gBox(0.02, 0.2, 0.02), iron, x, 1.86, -1.35, false);
    add(
      group,
      gCyl(radius, radius * 0.8, radius * 1.3, 10),
      i % 2 ? copper : iron,
      x,
      1.7,
      -1.35,
      false,
    );
  }

  add(group, gBox(3.3, 0.05, 0.24), brown, 0, 1.32, -1.45, false);
  // Jars stand on the shelf's upper side at 1.345 and end at 1.545, where the lids begin.
  for (const [i, colour] of [0xd9b860, 0xc8463c, 0x86b84a].entries()) {
    const x = i * 0.3 - 1.3;
    add(group, gCyl(0.09, 0.09, 0.2, 9), stdMat(colour), x, 1.445, -1.45, false);
    add(group, gCyl(0.07, 0.07, 0.05, 9), brown, x, 1.57, -1.45, false);
  }

  addSack(group, stdMat(0xe8d5a8), brown, 1.12, -1.05, 0.28);
  add(group, gBox(0.5, 0.03, 0.32), brown, -0.7, 0.925, -0.85, false);
  // The carrot's tip points to -x and that of its leaves to +x, so their wide ends meet near x
  // -0.57.
  add(group, gCone(0.055, 0.3, 7), carrot, -0.72, 0.99, -0.85, false).rotation.z = 1.4;
  add(group, gCone(0.04, 0.14, 4), leaf, -0.51, 1.01, -0.85, false).rotation.z = -1.4;
  add(group, gCyl(0.04, 0.055, 0.3, 7), corn, -0.1, 0.965, -0.85, false).rotation.z = 1.5;
  add(group, gCone(0.07, 0.2, 5), stalk, 0.02, 0.965, -0.85, false).rotation.z = 1.5;
  add(group, gIco(0.06, 1), egg, 0.3, 0.97, -0.8, false).scale.y = 1.3;
}

/** Adds the fire with its cauldron. Returns the flames, their light on the ground, and the flames' materials. */
function addFire(kitchen: Group) {
  const { brown, iron, wood } = mats();
  const group = addGroup(kitchen, [1.05, 0, 0.05]);
  const stone = stdMat(0x8d8a83);
  // Sine for x and cosine for z measure the angle from +z. The extra turn by 1.7 times the angle
  // shows a different side of each stone.
  for (let i = 0; i < 7; i++) {
    const angle = (i / 7) * Math.PI * 2;
    const rock = add(group, gIco(0.14), stone, Math.sin(angle) * 0.5, 0.07, Math.cos(angle) * 0.5);
    rock.rotation.y = angle * 1.7;
    rock.scale.set(1.15, 0.8, 1);
  }
  const embers = stdMat(0x2a1a10, { emissive: 0xff5a1a, emissiveIntensity: 0.8 });
  add(group, gCyl(0.34, 0.38, 0.05, 12), embers, 0, 0.025, 0, false);
  for (const angle of [0.5, 2.1]) {
    add(group, gCyl(0.06, 0.06, 0.7, 7), brown, 0, 0.1, 0).rotation.set(
      0,
      angle,
      Math.PI / 2,
      'YXZ',
    );
  }

  // Two flames share the middle tone, so a change to that material affects both. Without depth
  // writing, overlapping flames add up instead of hiding one another.
  const flameMaterials = [0xff7a1a, 0xffb22a, 0xffe07a].map(
    (color) =>
      new MeshBasicMaterial({
        color,
        transparent: true,
        opacity: 0.9,
        blending: AdditiveBlending,
        depthWrite: false,
      }),
  );
  const baseY = 0.12;
  const flames: Flame[] = [];
  for (const [radius, height, toneIndex, x, z] of [
    [0.2, 0.7, 0, 0, 0],
    [0.14, 0.5, 1, 0.1, 0.06],
    [0.14, 0.55, 1, -0.1, -0.05],
    [0.09, 0.4, 2, 0.02, -0.08],
  ] as const) {
    const flameMaterial = flameMaterials[toneIndex] as MeshBasicMaterial;
    // The centre lies half a height above `baseY`. The tallest flame spans 0.12 to 0.82 and so
    // stays just under the cauldron's bottom at 0.84.
    const mesh = add(
      group,
      gCone(radius, height, 7),
      flameMaterial,
      x,
      baseY + height / 2,
      z,
      false,
    );
    // A random phase from 0 up to 6 keeps the flames from flickering in step.
    flames.push({ mesh, height, baseY, phase: Math.random() * 6 });
  }

  // the tripod from which the cauldron hangs
  for (let i = 0; i < 3; i++) {
    const angle = (i / 3) * Math.PI * 2 + 0.5;
    const x = Math.sin(angle) * 0.26;
    const z = Math.cos(angle) * 0.26;
    const leg = add(group, gCyl(0.025, 0.03, 1.68, 6), wood, x, 0.8, z);
    // The order YXZ leans the leg first and then turns it, so each leans toward the middle; with
    // the default order they would not. Half the length, 0.84 times sin 0.32, is about 0.26, the
    // distance from the axis, so the tops meet at a height of about 1.6.
    leg.rotation.set(-0.32, angle, 0, 'YXZ');
  }
  // Spans 1.27 to 1.57: from just below the legs' meeting point down into the top of the handle,
  // which is at about 1.32.
  add(group, gCyl(0.012, 0.012, 0.3, 5), iron, 0, 1.42, 0, false);
  add(group, gCyl(0.3, 0.24, 0.32, 14), iron, 0, 1);
  add(group, torusGeometry(0.3, 0.025, 16), iron, 0, 1.16, 0, false).rotation.x = Math.PI / 2;
  add(group, torusGeometry(0.28, 0.012, 12, Math.PI), iron, 0, 1.15, 0, false).scale.y = 0.6;
  add(group, gCyl(0.27, 0.27, 0.02, 14), stdMat(0xd8c08a), 0, 1.165, 0, false);

  // Unlike the lamp's disc, this one does not take `GROUND_GLOW_SETTINGS`, so no stencil test
  // limits it to the ground.
  const lightMaterial = new MeshBasicMaterial({
    ...glowMaterialSettings(),
    color: 0xff8a3a,
    fog: false,
    opacity: 0.2,
  });
  const light = add(group, discGeo(), lightMaterial, 0, 0.07, 0, false);
  light.scale.setScalar(4.5);
  return { group, flames, light, mats: flameMaterials };
}
