import { BufferAttribute, BufferGeometry, Line, LineBasicMaterial, Vector3 } from 'three';
import { lerp } from '../../engine/core/maths';
import { once } from '../../engine/core/once';
import type { Point } from '../../engine/core/points';
import { curScene } from '../../engine/core/stage';
import { buildFloat } from '../../engine/models/fish';
import { player } from '../../farm/player';

/** Points of the line from the rod to the float. */
const KNOTS = 14;

/** The line and the float, made for the first cast; they go to whatever place is on show. */
const tackle = once(() => {
  const pos = new BufferAttribute(new Float32Array(KNOTS * 3), 3);
  const line = new Line(
    new BufferGeometry().setAttribute('position', pos),
    new LineBasicMaterial({ color: 0xfdfdf5, transparent: true, opacity: 0.75 }),
  );
  line.frustumCulled = false;
  const float = buildFloat();
  return { pos, line, float };
});

const tip = new Vector3();

/** Where the rod in the farmer's hand ends. The answer is one point, set anew by the next call. */
export function rodTip(): Vector3 {
  const rod = player.rig?.tools.vara;
  if (!rod?.visible) return tip.copy(player.pos).setY(player.pos.y + 1.7);
  return rod.localToWorld(tip.set(0, -1.76, 0));
}

export function hideTackle(): void {
  const { line, float } = tackle();
  line.visible = float.visible = false;
}

/** Shows the float there and the line to it, hanging through by `sag` metres. */
export function showTackle(at: Point, sag: number): void {
  const { pos, line, float } = tackle();
  const from = rodTip();
  const home = curScene();
  if (line.parent !== home) home.add(line, float);
  line.visible = float.visible = true;
  float.position.set(at.x, at.y, at.z);
  for (let i = 0; i < KNOTS; i++) {
    const s = i / (KNOTS - 1);
    const drop = sag * Math.sin(s * Math.PI);
    pos.setXYZ(i, lerp(from.x, at.x, s), lerp(from.y, at.y + 0.2, s) - drop, lerp(from.z, at.z, s));
  }
  pos.needsUpdate = true;
}
