import { CircleGeometry, Group, Mesh, Vector3 } from 'three';
import { game } from '../../engine/core/game';
import { lerp, smoothstep } from '../../engine/core/maths';
import { add, addGroup, stdMat } from '../../engine/core/meshes';
import { ball, gCyl, gTorus } from '../../engine/core/shapes';
import { burst } from '../../engine/effects/particles';
import { merged } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import { player } from '../../farm/player';
import { AREA, originOf } from '../inner/areas';
import { groundOf } from '../inner/world';
import { ilha } from './island';
import { ilhaNetMat } from './nets';

/** fora: stored away; agua: floating; puxando: being pulled in */
type Rede = 'fora' | 'agua' | 'puxando';

/** The round net that is cast from the pier. `t`: seconds since the player began to pull it in. */
const net = { rede: 'fora' as Rede, t: 0, made: null as ReturnType<typeof build> | null };

/** Radius of the net, in metres. */
const R = 1.3;
/** Duration of pulling the net in, in seconds. */
const HAUL = 0.8;
/** Height of the player's hands, in metres. */
const HANDS = 0.95;
/** Height at which the net floats, in metres: above the highest wave. */
const AFLOAT = -0.1;
const ROPE = 0xc8b080;

function build(place: Group) {
  const g = new Group();
  const mesh = new Mesh(new CircleGeometry(R, 18).rotateX(-Math.PI / 2), ilhaNetMat());
  const uv = mesh.geometry.getAttribute('uv');
  for (let i = 0; i < uv.count; i++) uv.setXY(i, 4 * uv.getX(i), 4 * uv.getY(i));
  mesh.renderOrder = 3; // drawn after the water
  const rim = new Group();
  const twine = stdMat(ROPE);
  const orange = smooth(0xf07a2a);
  const white = smooth(0xffffff);
  add(rim, gTorus(R, 0.035, 30), twine).rotation.x = Math.PI / 2;
  for (let k = 0; k < 5; k++) {
    const a = 0.3 + (k * 2 * Math.PI) / 5;
    const float = addGroup(rim, [R * Math.cos(a), 0.07, R * Math.sin(a)]);
    add(float, ball(0.14), orange).scale.y = 0.85;
    add(float, gCyl(0.145, 0.145, 0.05, 14), white);
  }
  g.add(mesh, merged(rim));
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
const onIsland = ({ x, z }: { x: number; z: number }) => {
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
  const { x, z } = onIsland(ilha.redeAgua);
  g.position.set(x, AFLOAT, z);
  g.scale.setScalar(1);
  g.rotation.set(0, 0, 0);
  burst({ ...ilha.redeAgua, y: 0.05 }, 0xe8f8ff, 16, 2.4, 3, 0.5);
}

const UP = new Vector3(0, 1, 0);
const from = new Vector3();
const way = new Vector3();

/** Animates the net: it bobs on the water, or flies to the player's hands. */
export function ilhaRedeFrame(dt: number): void {
  if (!net.made || net.rede === 'fora') return;
  const { g, rope } = net.made;
  const me = onIsland(player.pos);
  const water = onIsland(ilha.redeAgua);
  if (net.rede === 'agua') {
    const t = game.time;
    g.position.y = AFLOAT + 0.03 * Math.sin(1.7 * t);
    g.rotation.set(0.02 * Math.sin(1.3 * t), 0, 0.02 * Math.sin(1.1 * t + 1));
    way.set(me.x - water.x, 0, me.z - water.z).normalize();
    from
      .copy(g.position)
      .addScaledVector(way, R)
      .setY(g.position.y + 0.03);
    way.set(me.x, HANDS, me.z).sub(from);
    const long = way.length();
    rope.position.copy(from).addScaledVector(way, 0.5);
    rope.quaternion.setFromUnitVectors(UP, way.normalize());
    rope.scale.set(0.02, long, 0.02);
    return;
  }
  net.t += dt;
  const k = Math.min(1, net.t / HAUL);
  const e = smoothstep(k);
  const high = lerp(AFLOAT, 0.9, e) + 1.1 * Math.sin(Math.PI * k);
  g.position.set(lerp(water.x, me.x, e), high, lerp(water.z, me.z, e));
  g.scale.setScalar(lerp(1, 0.22, e));
  g.rotation.set(1.3 * e, 0, 0);
  if (k === 1) ilhaRede('fora');
}
