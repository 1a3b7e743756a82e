import { CircleGeometry, Group, Mesh, Vector3 } from 'three';
import { game } from '../../engine/core/game';
import { lerp, smoothstep } from '../../engine/core/maths';
import { add, addGroup, stdMat } from '../../engine/core/meshes';
import { ball, gCyl, gTorus } from '../../engine/core/shapes';
import { burst } from '../../engine/effects/particles';
import { mergeModel } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import { player } from '../../farm/player';
import { AREA, originOf } from '../inner/areas';
import { groundOf } from '../inner/world';
import { ilha } from './island';
import { ilhaNetMat } from './nets';

/** fora: stored away; agua: floating; puxando: being pulled in */
type NetState = 'fora' | 'agua' | 'puxando';

/** The round net that is cast from the pier. `t`: seconds since the player began to pull it in. */
const net = { rede: 'fora' as NetState, t: 0, made: null as ReturnType<typeof build> | null };

/** Radius of the net, in metres. */
const NET_RADIUS = 1.3;
/** Duration of pulling the net in, in seconds. */
const PULL_TIME = 0.8;
/** Height of the player's hands, in metres. */
const HAND_HEIGHT = 0.95;
/** Height at which the net floats, in metres: above the highest wave. */
const FLOAT_HEIGHT = -0.1;
const ROPE_COLOUR = 0xc8b080;

function build(place: Group) {
  const g = new Group();
  const mesh = new Mesh(new CircleGeometry(NET_RADIUS, 18).rotateX(-Math.PI / 2), ilhaNetMat());
  const uv = mesh.geometry.getAttribute('uv');
  for (let i = 0; i < uv.count; i++) uv.setXY(i, 4 * uv.getX(i), 4 * uv.getY(i));
  mesh.renderOrder = 3; // drawn after the water
  const rim = new Group();
  const twine = stdMat(ROPE_COLOUR);
  const orange = smooth(0xf07a2a);
  const white = smooth(0xffffff);
  add(rim, gTorus(NET_RADIUS, 0.035, 30), twine).rotation.x = Math.PI / 2;
  for (let k = 0; k < 5; k++) {
    const a = 0.3 + (k * 2 * Math.PI) / 5;
    const float = addGroup(rim, [NET_RADIUS * Math.cos(a), 0.07, NET_RADIUS * Math.sin(a)]);
    add(float, ball(0.14), orange).scale.y = 0.85;
    add(float, gCyl(0.145, 0.145, 0.05, 14), white);
  }
  g.add(mesh, mergeModel(rim));
  const rope = new Mesh(gCyl(1, 1, 1, 5), twine);
  g.visible = rope.visible = false;
  place.add(g, rope);
  return { g, rope };
}

/** Returns the net, which is created at the first call; null until the island is built. */
function ilhaRedeObj() {
  const { group } = groundOf(AREA.ilha);
  if (!net.made && group.children.length) net.made = build(group);
  return net.made;
}

/** Converts a point of the inner world to the island's coordinates. */
const toIsland = ({ x, z }: { x: number; z: number }) => {
  const o = originOf(AREA.ilha);
  return { x: x - o.x, z: z - o.z };
};

/** Casts the net ("agua"), pulls it in ("puxando"), or stores it away. */
export function ilhaRede(estado: string): void {
  net.rede = estado === 'agua' || estado === 'puxando' ? estado : 'fora';
  net.t = 0;
  const made = ilhaRedeObj();
  if (!made) return;
  const { g, rope } = made;
  g.visible = net.rede !== 'fora';
  rope.visible = net.rede === 'agua';
  if (net.rede !== 'agua') return;
  const { x, z } = toIsland(ilha.redeAgua);
  g.position.set(x, FLOAT_HEIGHT, z);
  g.scale.setScalar(1);
  g.rotation.set(0, 0, 0);
  burst({ ...ilha.redeAgua, y: 0.05 }, 0xe8f8ff, 16, 2.4, 3, 0.5);
}

const UP = new Vector3(0, 1, 0);
const from = new Vector3();
const direction = new Vector3();

/** Animates the net: it bobs on the water, or flies to the player's hands. */
export function ilhaRedeFrame(dt: number): void {
  if (!net.made || net.rede === 'fora') return;
  const { g, rope } = net.made;
  const me = toIsland(player.pos);
  const water = toIsland(ilha.redeAgua);
  if (net.rede === 'agua') {
    const t = game.time;
    g.position.y = FLOAT_HEIGHT + 0.03 * Math.sin(1.7 * t);
    g.rotation.set(0.02 * Math.sin(1.3 * t), 0, 0.02 * Math.sin(1.1 * t + 1));
    direction.set(me.x - water.x, 0, me.z - water.z).normalize();
    from
      .copy(g.position)
      .addScaledVector(direction, NET_RADIUS)
      .setY(g.position.y + 0.03);
    direction.set(me.x, HAND_HEIGHT, me.z).sub(from);
    const length = direction.length();
    rope.position.copy(from).addScaledVector(direction, 0.5);
    rope.quaternion.setFromUnitVectors(UP, direction.normalize());
    rope.scale.set(0.02, length, 0.02);
    return;
  }
  net.t += dt;
  const k = Math.min(1, net.t / PULL_TIME);
  const e = smoothstep(k);
  const height = lerp(FLOAT_HEIGHT, 0.9, e) + 1.1 * Math.sin(Math.PI * k);
  g.position.set(lerp(water.x, me.x, e), height, lerp(water.z, me.z, e));
  g.scale.setScalar(lerp(1, 0.22, e));
  g.rotation.set(1.3 * e, 0, 0);
  if (k === 1) ilhaRede('fora');
}
