import { CircleGeometry, Group, Mesh, Vector3 } from 'three';
import { game } from '../../engine/core/game';
import { lerp, smoothstep } from '../../engine/core/maths';
import { add, addGroup, stdMat } from '../../engine/core/meshes';
import { ball, gCyl, torusGeometry } from '../../engine/core/shapes';
import { burst } from '../../engine/effects/particles';
import { mergeModel } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import { player } from '../../farm/player';
import { AREA, originOf } from '../inner/areas';
import { contentsOfArea } from '../inner/world';
import { ilha } from './island';
import { ilhaNetMat } from './nets';

/** State of the fishing net. fora: stored away; agua: floating on the water; puxando: being pulled in */
type NetState = 'fora' | 'agua' | 'puxando';

/** The round net that is cast from the pier. `pullTime`: seconds since the player began to pull the net in. */
const net = {
  state: 'fora' as NetState,
  pullTime: 0,
  models: null as ReturnType<typeof buildNetModels> | null,
};

/** Radius of the net, in metres. */
const NET_RADIUS = 1.3;
/** Duration of pulling the net in, in seconds. */
const PULL_DURATION = 0.8;
/** Height of the player's hands, in metres. */
const HAND_HEIGHT = 0.95;
/** Height at which the net floats, in metres; the beach is at 0. It is just above the highest waves. */
const FLOAT_HEIGHT = -0.1;
const ROPE_COLOUR = 0xc8b080;

function buildNetModels(islandGroup: Group) {
  const netGroup = new Group();
  const netMesh = new Mesh(new CircleGeometry(NET_RADIUS, 18).rotateX(-Math.PI / 2), ilhaNetMat());
  const textureCoords = netMesh.geometry.getAttribute('uv');
  for (let i = 0; i < textureCoords.count; i++)
    textureCoords.setXY(i, 4 * textureCoords.getX(i), 4 * textureCoords.getY(i));
  netMesh.renderOrder = 3; // drawn after the water, which would otherwise cover it
  const rim = new Group();
  const twineMaterial = stdMat(ROPE_COLOUR);
  const orangeMaterial = smooth(0xf07a2a);
  const whiteMaterial = smooth(0xffffff);
  add(rim, torusGeometry(NET_RADIUS, 0.035, 30), twineMaterial).rotation.x = Math.PI / 2;
  for (let i = 0; i < 5; i++) {
    const angle = 0.3 + (i * 2 * Math.PI) / 5;
    const floatGroup = addGroup(rim, [
      NET_RADIUS * Math.cos(angle),
      0.07,
      NET_RADIUS * Math.sin(angle),
    ]);
    add(floatGroup, ball(0.14), orangeMaterial).scale.y = 0.85;
    add(floatGroup, gCyl(0.145, 0.145, 0.05, 14), whiteMaterial);
  }
  netGroup.add(netMesh, mergeModel(rim));
  const rope = new Mesh(gCyl(1, 1, 1, 5), twineMaterial);
  netGroup.visible = rope.visible = false;
  islandGroup.add(netGroup, rope);
  return { netGroup, rope };
}

/** Returns the net, which is created at the first call; null until the island is built. */
function ilhaRedeObj() {
  const { group } = contentsOfArea(AREA.ilha);
  if (!net.models && group.children.length) net.models = buildNetModels(group);
  return net.models;
}

/** Converts a point of the inner world to the island's coordinates. */
const innerWorldToIsland = ({ x, z }: { x: number; z: number }) => {
  const origin = originOf(AREA.ilha);
  return { x: x - origin.x, z: z - origin.z };
};

/** Casts the net ("agua"), pulls it in ("puxando"), or stores it away ("fora"). */
export function ilhaRede(state: string): void {
  net.state = state === 'agua' || state === 'puxando' ? state : 'fora';
  net.pullTime = 0;
  const models = ilhaRedeObj();
  if (!models) return;
  const { netGroup, rope } = models;
  netGroup.visible = net.state !== 'fora';
  rope.visible = net.state === 'agua';
  if (net.state !== 'agua') return;
  const { x, z } = innerWorldToIsland(ilha.netWaterPos);
  netGroup.position.set(x, FLOAT_HEIGHT, z);
  netGroup.scale.setScalar(1);
  netGroup.rotation.set(0, 0, 0);
  burst({ ...ilha.netWaterPos, y: 0.05 }, 0xe8f8ff, 16, 2.4, 3, 0.5);
}

const UP_DIRECTION = new Vector3(0, 1, 0);
const ropeStart = new Vector3();
const ropeDirection = new Vector3();

/** Animates the net: it bobs on the water, or flies to the player's hands. */
export function ilhaRedeFrame(dt: number): void {
  if (!net.models || net.state === 'fora') return;
  const { netGroup, rope } = net.models;
  const playerPoint = innerWorldToIsland(player.pos);
  const waterPoint = innerWorldToIsland(ilha.netWaterPos);
  if (net.state === 'agua') {
    const time = game.time;
    netGroup.position.y = FLOAT_HEIGHT + 0.03 * Math.sin(1.7 * time);
    netGroup.rotation.set(0.02 * Math.sin(1.3 * time), 0, 0.02 * Math.sin(1.1 * time + 1));
    ropeDirection.set(playerPoint.x - waterPoint.x, 0, playerPoint.z - waterPoint.z).normalize();
    ropeStart
      .copy(netGroup.position)
      .addScaledVector(ropeDirection, NET_RADIUS)
      .setY(netGroup.position.y + 0.03);
    ropeDirection.set(playerPoint.x, HAND_HEIGHT, playerPoint.z).sub(ropeStart);
    const length = ropeDirection.length();
    rope.position.copy(ropeStart).addScaledVector(ropeDirection, 0.5);
    rope.quaternion.setFromUnitVectors(UP_DIRECTION, ropeDirection.normalize());
    rope.scale.set(0.02, length, 0.02);
    return;
  }
  net.pullTime += dt;
  const progress = Math.min(1, net.pullTime / PULL_DURATION);
  const smoothProgress = smoothstep(progress);
  const height = lerp(FLOAT_HEIGHT, 0.9, smoothProgress) + 1.1 * Math.sin(Math.PI * progress);
  netGroup.position.set(
    lerp(waterPoint.x, playerPoint.x, smoothProgress),
    height,
    lerp(waterPoint.z, playerPoint.z, smoothProgress),
  );
  netGroup.scale.setScalar(lerp(1, 0.22, smoothProgress));
  netGroup.rotation.set(1.3 * smoothProgress, 0, 0);
  if (progress === 1) ilhaRede('fora');
}
