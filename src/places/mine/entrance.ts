import { DodecahedronGeometry, Group } from 'three';
import { game } from '../../engine/core/game';
import { add, addGroup } from '../../engine/core/meshes';
import { gBox, gCyl, sharedGeometry } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { FRAME_STEPS } from '../../engine/core/steps';
import { runLater } from '../../engine/core/timers';
import { banner } from '../../engine/effects/banner';
import { addIcons } from '../../engine/icons/factory';
import { mergeModel } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import { noise, tone } from '../../engine/sound/audio';
import { queueWorldBuild } from '../../engine/world/build';
import { clearGround } from '../../engine/world/clear-ground';
import { obstacles } from '../../engine/world/colliders';
import { spots } from '../../engine/world/spots';
import { distanceToPlayer, inside } from '../../farm/player';
import { SPOT_KINDS } from '../../farm/use';
import { mineEntrancePoint } from '../../farm/workers/mining';
import { TAREFAS } from '../../production/tasks/task-list';
import { profile } from '../../shell/profile/profile';
import { countVisit } from '../crossing/visits';
import { AREA } from '../inner/areas';
import { enterArea } from '../inner/walk';
import { preloadArea } from '../inner/world';
import { hasHeardStory, markStoryHeard } from '../story/heard-stories';
import { mineCart, timber } from './timber';

declare module '../../farm/money' {
  interface Counters {
    /** 1 once the player has entered the mine */
    minaDentro: number;
  }
}

/** Position of the mine's entrance, east of the farm. No trees or rocks appear within `r` metres of it. */
export const MINE = { x: 46, z: -30, r: 11 };

/** Where the player stands after leaving the mine. */
const MINE_EXIT = { x: MINE.x, z: MINE.z + 1.9 };
mineEntrancePoint.answer(() => MINE_EXIT);

const boulderGeometry = (radius: number) =>
  sharedGeometry(`boulder${radius}`, () => new DodecahedronGeometry(radius));

/** Builds the entrance: a dark opening in a heap of rocks, with rails, a lamp and a cart in front of it. */
export const mineEntrance = () => {
  const group = new Group();
  const { wood, plank, darkWood, metal, hole } = timber();
  const rockMaterials = [0x7d7a74, 0x6a6762].map((colour) =>
    smooth(colour, { flatShading: true, roughness: 0.95 }),
  );
  for (const [i, [radius, x, y, z]] of (
    [
      [3.2, 0, 1.7, -3.6],
      [2.4, -2.9, 1.1, -2.3],
      [2.5, 2.9, 1.1, -2.5],
      [2.6, -1.3, 2.6, -4.4],
      [2.7, 1.9, 2.2, -4.6],
      [1.1, -2.5, 0.4, 0],
      [0.9, 2.7, 0.3, -0.3],
    ] as const
  ).entries()) {
    const rock = add(group, boulderGeometry(radius), rockMaterials[i % 2] ?? metal, x, y, z);
    rock.scale.y = 0.8;
    rock.rotation.set(0.3 * i, 1.3 * i, 0);
  }
  add(group, gBox(2.2, 2.4, 0.6), hole, 0, 1.2, -0.75, false);
  for (const side of [-1, 1]) add(group, gBox(0.3, 2.6, 0.34), wood, 1.2 * side, 1.3, -0.4);
  add(group, gBox(2.9, 0.34, 0.4), wood, 0, 2.65, -0.4);
  const lamp = addGroup(group, [1.55, 2.35, -0.15]);
  add(lamp, gCyl(0.03, 0.03, 0.3, 6), darkWood, 0, 0.2, 0, false);
  const glowMaterial = smooth(0xffd27a, { emissive: 0xffb84a, emissiveIntensity: 1 });
  add(lamp, gCyl(0.12, 0.14, 0.26, 10), glowMaterial, 0, -0.05, 0, false);
  for (const side of [-1, 1])
    add(group, gBox(0.08, 0.07, 3.2), metal, 0.45 * side, 0.1, 1, false).receiveShadow = true;
  for (let i = 0; i < 4; i++)
    add(group, gBox(1.3, 0.07, 0.22), wood, 0, 0.04, 0.2 + 0.7 * i, false).receiveShadow = true;
  mineCart(group, -2.3, 1.5, 0.5, [0xb5652e, 0xf2c230, 0x3fb59a]);
  const sign = addGroup(group, [2.2, 0, 1.2], [0, -0.25, 0]);
  add(sign, gCyl(0.06, 0.07, 1.2, 8), wood, 0, 0.6, 0);
  add(sign, gBox(0.9, 0.4, 0.07), plank, 0, 1.15, 0.04);
  return { group };
};

queueWorldBuild(() => {
  const { group } = mergeModel(mineEntrance());
  group.position.set(MINE.x, 0, MINE.z);
  scene.add(group);
  obstacles.push({
    rect: true,
    x0: MINE.x - 4.5,
    x1: MINE.x + 4.5,
    z0: MINE.z - 6,
    z1: MINE.z - 0.9,
  });
  spots.push({
    id: 'mina',
    x: MINE.x,
    z: MINE.z + 0.5,
    radius: 1.7,
    label: 'Mina',
    hint: 'Entrar: 7 níveis, quanto mais fundo mais minério (e mais duro); diamante lá no fundo',
  });
  clearGround(
    ({ x, z }, isRock) => Math.hypot(x - MINE.x, z - MINE.z) < MINE.r + (isRock ? 0.5 : 1),
  );
});

const enterMine = () => enterArea(AREA.nivel1, MINE_EXIT, announceArrival);

function announceArrival() {
  noise(0.35, 0.1, 400, 1, 200);
  tone(180, 0.3, 'sine', 0.04, 120);
  if (profile.stats.minaDentro) return;
  countVisit({ k: 'minaDentro' });
  runLater(0.5, () => {
    if (!inside.inMine) return;
    banner(
      'Dentro da mina',
      'Pedra e cobre aqui na entrada · siga o trilho e desça: quanto mais fundo, mais minério (e mais duro)',
    );
  });
}
SPOT_KINDS.mina = { use: enterMine, buttonLabel: 'Entrar', visitorAccess: true };

/** Distance at which the player discovers the mine, in metres beyond `MINE.r`. */
const DISCOVERY_DISTANCE = 4;

/** Builds the first level in advance. If the player has just discovered the mine, shows a banner about it. */
function preloadAndAnnounceMine() {
  void preloadArea(AREA.nivel1);
  if (hasHeardStory('mina')) return;
  markStoryHeard('mina');
  banner(
    'A mina',
    'Entre com a picareta: pedra, cobre, ferro e ouro lá dentro, e diamante bem no fundo. Quanto mais fundo, mais minério',
  );
}

FRAME_STEPS.mina = () => {
  if (game.state !== 'playing' || distanceToPlayer(MINE) > MINE.r + DISCOVERY_DISTANCE) return;
  preloadAndAnnounceMine();
};

addIcons(() => [['mina', () => mineEntrance().group, [0.35, 0.25, 1]]]);

TAREFAS[17] = {
  icon: 'mina',
  title: 'Entre na mina',
  goal: 1,
  xp: 20,
  coins: 25,
  currentAmount: () => profile.stats.minaDentro ?? 0,
  hint: () => 'A leste da fazenda, fora da cerca. Leve a picareta',
};
TAREFAS[19] = {
  icon: 'cobre',
  title: 'Junte 6 cobres',
  counter: 'min_cobre',
  goal: 6,
  xp: 30,
  coins: 40,
  hint: () => 'As pedras com manchas verdes, dentro da mina',
};
