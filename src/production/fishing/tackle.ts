import {
  BufferAttribute,
  BufferGeometry,
  Line,
  LineBasicMaterial,
  type Object3D,
  Vector3,
} from 'three';
import { lerp } from '../../engine/core/maths';
import { once } from '../../engine/core/once';
import type { Point3D } from '../../engine/core/points';
import { curScene } from '../../engine/core/stage';
import { buildFishingFloat } from '../../engine/models/fish';
import { player } from '../../farm/player';

/** Number of points that the fishing line is drawn with. */
const LINE_POINTS = 14;

/** A fishing line with its float. */
export interface FishingTackle {
  /** positions of the line's points, updated by `showFishingTackle` */
  linePoints: BufferAttribute;
  line: Line<BufferGeometry, LineBasicMaterial>;
  float: Object3D;
}

export function makeFishingTackle(): FishingTackle {
  const linePoints = new BufferAttribute(new Float32Array(LINE_POINTS * 3), 3);
  const line = new Line(
    new BufferGeometry().setAttribute('position', linePoints),
    new LineBasicMaterial({ color: 0xfdfdf5, transparent: true, opacity: 0.75 }),
  );
  line.frustumCulled = false;
  return { linePoints, line, float: buildFishingFloat() };
}

/** This player's tackle, created with the first cast. */
const ownFishingTackle = once(makeFishingTackle);

const tipPosition = new Vector3();

/**
 * Returns the world position of the rod's tip, or a point above `holderPos` if no rod is visible. The next call
 * overwrites the returned vector.
 */
export function rodTip(rig = player.rig, holderPos: Vector3 = player.pos): Vector3 {
  const rod = rig?.tools.vara;
  if (!rod?.visible) return tipPosition.copy(holderPos).setY(holderPos.y + 1.7);
  return rod.localToWorld(tipPosition.set(0, -1.76, 0));
}

export function hideFishingTackle({ line, float }: FishingTackle = ownFishingTackle()): void {
  line.visible = float.visible = false;
}

/** Shows the float at a position, with the line from the rod to it sagging by `sag` metres. */
export function showFishingTackle(
  floatPos: Point3D,
  sag: number,
  { linePoints, line, float }: FishingTackle = ownFishingTackle(),
  tipPos = rodTip(),
): void {
  const currentScene = curScene();
  if (line.parent !== currentScene) currentScene.add(line, float);
  line.visible = float.visible = true;
  float.position.set(floatPos.x, floatPos.y, floatPos.z);
  for (let i = 0; i < LINE_POINTS; i++) {
    const lineShare = i / (LINE_POINTS - 1);
    const pointSag = sag * Math.sin(lineShare * Math.PI);
    linePoints.setXYZ(
      i,
      lerp(tipPos.x, floatPos.x, lineShare),
      lerp(tipPos.y, floatPos.y + 0.2, lineShare) - pointSag,
      lerp(tipPos.z, floatPos.z, lineShare),
    );
  }
  linePoints.needsUpdate = true;
}
