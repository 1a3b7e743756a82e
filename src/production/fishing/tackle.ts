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
import type { Point } from '../../engine/core/points';
import { curScene } from '../../engine/core/stage';
import { buildFloat } from '../../engine/models/fish';
import { player } from '../../farm/player';

/** Number of points that the fishing line is drawn with. */
const LINE_POINTS = 14;

/** A fishing line with its float. */
export interface Tackle {
  /** the points of the line */
  pos: BufferAttribute;
  line: Line<BufferGeometry, LineBasicMaterial>;
  float: Object3D;
}

export function makeTackle(): Tackle {
  const pos = new BufferAttribute(new Float32Array(LINE_POINTS * 3), 3);
  const line = new Line(
    new BufferGeometry().setAttribute('position', pos),
    new LineBasicMaterial({ color: 0xfdfdf5, transparent: true, opacity: 0.75 }),
  );
  line.frustumCulled = false;
  return { pos, line, float: buildFloat() };
}

/** This player's tackle, created with the first cast. */
const ownTackle = once(makeTackle);

const tipPosition = new Vector3();

/** World position of the rod's tip. The result is one shared vector that the next call overwrites. */
export function rodTip(rig = player.rig, at: Vector3 = player.pos): Vector3 {
  const rod = rig?.tools.vara;
  if (!rod?.visible) return tipPosition.copy(at).setY(at.y + 1.7);
  return rod.localToWorld(tipPosition.set(0, -1.76, 0));
}

export function hideTackle({ line, float }: Tackle = ownTackle()): void {
  line.visible = float.visible = false;
}

/** Shows the float at a position, with the line from the rod to it sagging by `sag` metres. */
export function showTackle(
  at: Point,
  sag: number,
  { pos, line, float }: Tackle = ownTackle(),
  from = rodTip(),
): void {
  const currentScene = curScene();
  if (line.parent !== currentScene) currentScene.add(line, float);
  line.visible = float.visible = true;
  float.position.set(at.x, at.y, at.z);
  for (let i = 0; i < LINE_POINTS; i++) {
    const share = i / (LINE_POINTS - 1);
    const sagHere = sag * Math.sin(share * Math.PI);
    pos.setXYZ(
      i,
      lerp(from.x, at.x, share),
      lerp(from.y, at.y + 0.2, share) - sagHere,
      lerp(from.z, at.z, share),
    );
  }
  pos.needsUpdate = true;
}
