/*
 * Builds a jointed person out of simple shapes and returns the groups that an animation can turn.
 * The look is completed first and gives the materials; then legs, torso, head and arms are hung on
 * `body`, which itself hangs in `root`. Each limb's group has its origin at the joint, so turning
 * the group swings the whole limb. `buildFarmer` merges these pieces and passes the rig to
 * `bonRegistra`.
 */
import { Group } from 'three';
import { add, addGroup } from '../core/meshes';
import { ball, gCyl } from '../core/shapes';
import { addTorso, hasSkirt, TORSO } from './clothes';
import { addHead } from './head';
import { HEAD_NECK, HEAD_Y, LOOK0, type Look } from './look';
import { mergeModel } from './merge';
import { brightMat, darker, smooth } from './palette';
import { bonRegistra } from './rig-list';
import type { FarmerRig } from './rigs';
import { allToolModels } from './tools';

interface FarmerOptions {
  /** false builds a person without tools: for portraits, previews and neighbours */
  tools?: boolean;
}

/** Builds a person. `LOOK0` provides whatever `look` leaves out. The caller adds `root` to a scene. */
export const buildFarmer = (look?: Partial<Look>, options?: FarmerOptions): FarmerRig =>
  bonRegistra(mergeModel(buildFarmerPieces(look, options)));

/** Builds a person in separate pieces, so that callers can add more before merging them. */
export function buildFarmerPieces(
  partialLook?: Partial<Look>,
  options: FarmerOptions = {},
): FarmerRig {
  // A key that is present but undefined still replaces the default, so callers must leave such
  // keys out.
  const look: Look = { ...LOOK0, ...partialLook };
  // Any value other than 'f' counts as 'm', so the lookup in `TORSO` finds an entry.
  const bodyKind = look.body === 'f' ? 'f' : 'm';
  const { shoulderX, limbThickness } = TORSO[bodyKind];
  const skin = brightMat(look.skin, 0.1);
  const shirt = smooth(look.shirt);
  const pants = smooth(look.pants);
  const boots = smooth(look.boots, { roughness: 0.55 });
  const sole = smooth(darker(look.boots, 0.55));

  const root = new Group();
  const body = addGroup(root);

  const addLeg = (side: number) => {
    const hip = addGroup(body, [0.15 * side, 0.74, 0]);
    const hasLongTrousers = look.bottom === 'macacao' || look.bottom === 'calca';
    // The upper leg ends at -0.27 and the lower one starts at -0.25 with the same radius, so no
    // gap shows at the knee.
    add(
      hip,
      gCyl(0.12 * limbThickness, 0.112 * limbThickness, 0.28, 14),
      hasSkirt(look) ? skin : pants,
      0,
      -0.13,
      0,
    );
    add(
      hip,
      gCyl(0.112 * limbThickness, 0.102 * limbThickness, 0.28, 14),
      hasLongTrousers ? pants : skin,
      0,
      -0.39,
      0,
    );
    if (look.bottom === 'short') {
      add(hip, gCyl(0.135 * limbThickness, 0.14 * limbThickness, 0.2, 14), pants, 0, -0.12, 0);
    }
    // Boot and sole share the radius 0.15 and the stretch 1.35, which keeps their outlines
    // aligned.
    add(hip, ball(0.15), boots, 0, -0.62, 0.05).scale.set(1, 0.62, 1.35);
    add(hip, gCyl(0.15, 0.15, 0.035, 18), sole, 0, -0.7, 0.05, false).scale.z = 1.35;
    return hip;
  };
  const legs: FarmerRig['legs'] = [addLeg(1), addLeg(-1)];

  addTorso(body, look, bodyKind);
  add(body, gCyl(0.09, 0.1, 0.14, 14), skin, 0, 1.56, 0);
  // The head turns at the neck, so the height of its centre is passed relative to that point.
  const head = addGroup(body, [0, HEAD_NECK, 0]);
  const face = addHead(head, look, HEAD_Y - HEAD_NECK);

  const addArm = (side: number) => {
    // The tilt has the sign of `side`, so both arms lean away from the body.
    const pivot = addGroup(body, [shoulderX * side, 1.4, 0], [0, 0, 0.08 * side]);
    add(pivot, ball(0.115 * limbThickness, 16, 12), shirt);
    add(pivot, gCyl(0.105 * limbThickness, 0.095 * limbThickness, 0.3, 14), shirt, 0, -0.15, 0);
    add(pivot, gCyl(0.08 * limbThickness, 0.075 * limbThickness, 0.2, 12), skin, 0, -0.37, 0);
    add(pivot, ball(0.1 * limbThickness, 14, 10), skin, 0, -0.5, 0.01);
    const thumb = add(
      pivot,
      ball(0.042 * limbThickness, 10, 8),
      skin,
      -0.035 * side,
      -0.46,
      0.095,
      false,
    );
    thumb.scale.y = 1.4;
    return pivot;
  };
  const armR = addArm(-1);
  const armL = addArm(1);
  const hand = addGroup(armR, [0, -0.52, 0.02]);

  const tools: FarmerRig['tools'] = options.tools === false ? {} : allToolModels();
  // All tools hang in the right hand at once and start hidden; showing one takes only its
  // `visible` flag.
  for (const tool of Object.values(tools)) {
    tool.visible = false;
    hand.add(tool);
  }
  return { root, body, legs, armR, armL, hand, tools, head, ...face };
}
