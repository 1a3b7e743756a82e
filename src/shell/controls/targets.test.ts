import { beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { camera, toScreen } from '../../engine/core/stage';
import { type Rock, rocks } from '../../engine/world/rocks';
import { type Spot, spots } from '../../engine/world/spots';
import { type Tree, trees } from '../../engine/world/trees';
import { updateAct } from '../../farm/actions';
import { bag } from '../../farm/bag';
import { clearTiles, makeTile, plant, setSoil, setWet } from '../../farm/beds';
import { buildings, paths } from '../../farm/buildings';
import { coopSend, type GuestRequest, multiplayerRole } from '../../farm/deed';
import { toast } from '../../farm/page';
import { player } from '../../farm/player';
import { SPOT_KINDS } from '../../farm/use';
import { act } from './act';
import { distTo, findTarget, groundPoint, houseTarget, spotDist, TARGET_FINDERS } from './targets';
import { interactNear, nearVerb } from './use/action-finders';
import { aimTile } from './use/field-aim';
import { findReadyAnimal } from './use/nearest';

const messages: string[] = [];
const usedThings: string[] = [];
toast.replace((text) => void messages.push(text));
for (const id of ['poco', 'barraca']) {
  SPOT_KINDS[id] = { ...SPOT_KINDS[id], use: () => void usedThings.push(id) };
}

const createTree = (x: number, z: number, overrides: Partial<Tree> = {}): Tree => ({
  x,
  z,
  y: 0,
  size: 1,
  pine: false,
  yaw: 0,
  stage: 'tree',
  timer: 0,
  hp: 6,
  shake: 0,
  reach: true,
  trunkIndex: 0,
  crownIndex: 0,
  ...overrides,
});
const createRock = (x: number, z: number): Rock => ({
  x,
  z,
  size: 1,
  yaw: 0,
  stage: 'rock',
  hp: 1,
  timer: 0,
  shake: 0,
  isBig: true,
  instanceIndex: 0,
});
const createSpot = (id: string, x: number, z: number, overrides: Partial<Spot> = {}): Spot => ({
  id,
  x,
  z,
  radius: 1.5,
  label: id,
  hint: '',
  ...overrides,
});

beforeEach(() => {
  messages.length = usedThings.length = spots.length = trees.length = rocks.length = 0;
  clearTiles();
  paths.clear();
  game.state = 'playing';
  setFields(player, { tool: 'espada', act: null, yaw: 0, targetYaw: 0 });
  player.pos.set(0, 0, 0);
});

test('findTarget picks the right thing where several overlap', () => {
  spots.push(createSpot('poco', 4, 4), createSpot('barraca', 4.5, 4), createSpot('casa', 9, 0));
  setFields(spots[2] as Spot, { rect: { x0: 8, x1: 10, z0: -1, z1: 1 } });
  trees.push(
    createTree(4, 4),
    createTree(0, 8),
    createTree(-4, 8, { stage: 'gone' }),
    createTree(-6, 8, { hp: 1, pine: true }),
  );
  rocks.push(createRock(0, 8.5), createRock(-4, 8));
  const ripe = makeTile(5, -5);
  setSoil(ripe, true);
  plant(ripe, 'cenoura', 80);
  const growing = makeTile(6, -5);
  setSoil(growing, true);
  setWet(growing, true);
  plant(growing, 'cenoura', 40.5);

  const describeTarget = (x: number, z: number) => {
    const { kind, label = '', detail = '' } = findTarget({ x, z });
    return [kind, label, detail].filter(Boolean).join(' | ');
  };
  for (const [x, z, found] of [
    [4.4, 4, 'spot | poco'], // the first spot in the list, although the stall is nearer
    [9.9, 0.9, 'spot | casa'], // the corner of its rectangle
    [9, 1.2, 'ground'], // within its radius, but not in its rectangle
    [0, 8.4, 'tree | Árvore | Machado: 6 golpes · 4 de madeira'],
    [-4, 8, 'rock | Pedra | Picareta: 1 golpe · 3 de pedra'],
    [-6, 8, 'tree | Pinheiro | Machado: 1 golpe · 3 de madeira'],
    [8, -8, 'tile | Cenoura pronta | Clique para colher'],
    [9.6, -8, 'tile | Cenoura · 50% | Regada hoje, crescendo'],
    [1, 1, 'ground'],
  ] as const) {
    expect(describeTarget(x, z), `${x}, ${z}`).toBe(found);
  }

  expect(houseTarget('porta')).toMatchObject({ kind: 'spot', id: 'casa', ringRadius: 1.4 });

  player.tool = 'enxada';
  expect(describeTarget(1, 1)).toMatch(/^tile \| Terra \| Use a enxada/);
  paths.add('1,1');
  expect(describeTarget(1.6, 1.6)).toBe('tile | Caminho de pedra | Você anda mais rápido aqui');

  setSoil(makeTile(7, -5), true);
  player.tool = 'sem_morango'; // the player has no strawberry seeds
  expect(describeTarget(11.2, -8)).toMatch(
    /^tile \| Canteiro arado \| Acabaram as sementes de morango/,
  );

  // a finder that an upper layer adds is asked in the fixed order, not last
  TARGET_FINDERS.animal = ({ x, z }) => ({ kind: 'ground', x, z, label: 'bicho' });
  expect(describeTarget(4.4, 4)).toBe('ground | bicho');
  delete TARGET_FINDERS.animal;
});

test('with the axe, a tree’s crown is a target; with other tools, the ground behind it is', () => {
  trees.push(createTree(0, -2));
  camera.position.set(0, 12, 9.5);
  camera.lookAt(0, 1, 0);
  camera.updateMatrixWorld();
  const { x, y } = toScreen(0.9, 2.6, -2);
  const kinds = ['machado', 'enxada'].map((tool) => {
    player.tool = tool;
    return findTarget(groundPoint(x, y) ?? player.pos, x, y).kind;
  });
  expect(kinds).toEqual(['tree', 'tile']);
});

test('distances count from a thing’s edge, and a spot with a use point is in reach only on its mark', () => {
  const trunk = findTarget({ x: 0, z: 0 });
  expect(distTo({ ...trunk, x: 3, z: 4, extraReach: 0.75 })).toBeCloseTo(4.25);
  expect(distTo({ ...trunk, x: 9, rect: { x0: -1, x1: 1, z0: 3, z1: 5 } })).toBe(3);

  expect(spotDist(createSpot('poco', 2.79, 0))).toBeLessThan(2.3);
  expect(spotDist(createSpot('poco', 2.81, 0))).toBeGreaterThan(2.3);
  const mark = { id: 'casa', uso: true, x: 1.09, z: 0, radius: 0.8, faceX: 0, faceZ: 0 } as const;
  expect(spotDist(createSpot('casa', 50, 0, { usePoint: mark }))).toBeLessThan(2.3);
  expect(spotDist(createSpot('casa', 0, 0, { usePoint: { ...mark, x: 1.11 } }))).toBeGreaterThan(
    2.3,
  );
  expect(spotDist(createSpot('casa', 0, 0, { usePoint: mark, semPerto: true }))).toBe(99);
});

test('a click needs the right tool and a short distance, and says which is missing', () => {
  const farTree = createTree(0, 3.9);
  trees.push(farTree);
  act(findTarget(farTree));
  expect(messages.pop()).toBe('Chegue mais perto.');
  player.pos.z = 0.2; // 3.7 m away, less the trunk's radius of 0.44 m
  act(findTarget(farTree));
  expect(messages.pop()).toBe('Pegue o machado (3) para cortar.');
  expect(player.act).toBeNull();

  player.tool = 'machado';
  act(findTarget(farTree));
  expect(player.act).toMatchObject({ toolKey: 'machado' });
  expect(farTree.hp).toBe(6); // the tree is hit only when the axe lands

  spots.push(createSpot('poco', 1, 0));
  act(findTarget({ x: 1, z: 0 })); // has no effect during a stroke
  expect(usedThings).toEqual([]);
  player.act = null;
  act(findTarget({ x: 1, z: 0 }));
  expect(usedThings).toEqual(['poco']);
  expect(player.targetYaw).toBeCloseTo(Math.PI / 2, 0);
});

test('a guest’s stroke is sent to the host from any distance, if the guest holds the right tool', () => {
  const sent: GuestRequest[] = [];
  const restoreFunctions = [
    multiplayerRole.replace(() => 'guest'),
    coopSend.replace((a) => sent.push(a) > 0),
  ];
  try {
    trees.push(createTree(0, 9), createTree(0, 20));
    act(findTarget({ x: 0, z: 20 }));
    expect([sent, messages.pop()]).toEqual([[], 'Pegue o machado (3) para cortar.']);
    player.tool = 'machado';
    act(findTarget({ x: 0, z: 20 }));
    expect(sent).toEqual([{ a: 'tree', n: 1 }]);
    expect(player.act).toBeNull();
  } finally {
    for (const restore of restoreFunctions) restore();
  }
});

test('the Use action prefers the nearest spot, then what the held tool is for, then the bed ahead', () => {
  const verbs: (string | null)[] = [];
  const actKinds: unknown[] = [];
  const use = () => {
    verbs.push(nearVerb());
    interactNear();
    actKinds.push(player.act?.toolKey);
    updateAct(9);
  };
  spots.push(createSpot('barraca', 0, 2), createSpot('poco', 0, -1.5));
  trees.push(createTree(1, 0));
  player.tool = 'machado';
  bag.water = 0;
  use();
  expect(usedThings).toEqual(['poco']);

  // an animal with something to collect comes before a spot at the same distance
  const restoreReadyAnimal = findReadyAnimal.replace(() => ({
    distance: spotDist(spots[1] as Spot),
    collect: () => usedThings.push('ovo'),
  }));
  use();
  restoreReadyAnimal();
  expect(usedThings).toEqual(['poco', 'ovo']);

  spots.length = 0;
  use();
  expect(actKinds.at(-1)).toBe('machado');

  trees.length = 0;
  player.tool = 'enxada';
  use();
  player.tool = 'regador';
  bag.water = 1;
  use();
  use(); // there is no verb for watering a wet bed
  expect(findTarget(player.pos)).toMatchObject({ detail: expect.stringContaining('Regado') });
  expect(verbs).toEqual(['Encher', 'Pegar', 'Cortar', 'Arar', 'Regar', null]);
});

test('with the pickaxe at a rock on the shore, the Use action breaks the rock instead of fishing', () => {
  SPOT_KINDS.pesca = {
    use: () => void usedThings.push('pesca'),
    buttonLabel: 'Pescar',
    givesWayToTool: true,
  };
  spots.push(createSpot('pesca', 0, 1, { radius: 3 }));
  rocks.push(createRock(1, 0));
  player.tool = 'machado';
  expect(nearVerb()).toBe('Pescar');
  player.tool = 'picareta';
  interactNear();
  expect([nearVerb(), usedThings.length]).toEqual(['Quebrar', 0]);
});

test('with a full watering can, the Use action prefers the trough beside the well', () => {
  SPOT_KINDS.cocho_teste = { use: () => void usedThings.push('cocho'), buttonLabel: 'Ração' };
  // the player stands beside the trough's mark, not on it
  const usePoint = {
    id: 'cocho_teste',
    uso: true,
    x: 1.5,
    z: 0,
    radius: 0.8,
    faceX: 3,
    faceZ: 0,
  } as const;
  spots.push(createSpot('poco', 0, 1), createSpot('cocho_teste', 3, 0, { usePoint }));
  bag.water = 0;
  expect(nearVerb()).toBe('Encher');
  bag.water = game.wateringCanCapacity;
  interactNear();
  expect([nearVerb(), usedThings.at(-1)]).toEqual(['Ração', 'cocho']);
  delete SPOT_KINDS.cocho_teste;
});

test('if nothing is in reach, the Use action names the thing that is one step away', () => {
  const usePoint = {
    id: 'poco',
    uso: true,
    x: 0,
    z: 1.6,
    radius: 0.8,
    faceX: 0,
    faceZ: 3,
  } as const;
  spots.push(createSpot('poco', 0, 3, { label: 'Poço', usePoint }));
  player.tool = 'regador';
  // the player's body covers the edge of the mark, which counts as standing on it
  bag.water = 0;
  expect(nearVerb()).toBe('Encher');
  interactNear();
  expect(usedThings.at(-1)).toBe('poco');

  player.pos.z = -1;
  interactNear();
  player.pos.z = -1.6;
  interactNear();
  expect(messages).toEqual(['Chegue mais perto do poço.', 'Regador vazio. Encha no poço.']);

  buildings.push({
    id: 7,
    type: 'galinheiro',
    x: 0,
    z: 2,
    quarterTurns: 2,
  } as (typeof buildings)[0]);
  spots.push(
    createSpot('cocho:7', 0, 4, {
      label: 'Cocho do galinheiro',
      usePoint: { ...usePoint, z: 5.5 },
    }),
  );
  player.pos.z = -0.5; // at the pen's back fence
  interactNear();
  expect(messages.at(-1)).toBe('Chegue mais perto do cocho do galinheiro.');
  player.tool = 'machado';
  trees.push(createTree(-3, -2.5));
  interactNear();
  expect(messages.at(-1)).toBe('Chegue mais perto da árvore.'); // the held axe is for trees
  buildings.length = 0;

  // a thing that a click could use from here is used
  SPOT_KINDS.porta_velha = { use: () => void usedThings.push('porta_velha') };
  spots.push(createSpot('porta_velha', 30, 3, { label: 'Porta velha' }));
  player.pos.set(30, 0, 0);
  interactNear();
  expect(usedThings.at(-1)).toBe('porta_velha');
});

test('on the field, the Use action finds the bed where the held item is useful', () => {
  const createBed = (i: number, j: number, crop?: number) => {
    const tile = makeTile(i, j);
    setSoil(tile, true);
    if (crop !== undefined) plant(tile, 'cenoura', crop);
  };
  const aimWith = (tool: string, z = 0) => {
    player.tool = tool;
    player.pos.z = z;
    const { i, j } = aimTile();
    return `${i},${j}`;
  };
  bag.water = 5;
  expect(aimWith('regador')).toBe('0,1'); // nothing to do: the square ahead
  createBed(-1, 0);
  createBed(1, 0, 10);
  expect(aimWith('regador')).toBe('1,0'); // a dry plant is preferred to an empty bed
  expect(aimWith('sem_cenoura')).toBe('-1,0');
  createBed(0, 1);
  createBed(0, -1);
  expect(aimWith('sem_cenoura')).toBe('0,1'); // the bed in front is preferred to the one beside the player
  expect(aimWith('sem_cenoura', -1.1)).toBe('0,-1'); // a bed half a metre behind is preferred to one farther in front
  createBed(0, -1, 80);
  expect(aimWith('espada', -0.6)).toBe('0,-1'); // ripe crops can be harvested with any item in hand
  expect(aimWith('espada')).toBe('0,-1'); // a bed behind the player is chosen only if no other is useful
  expect(aimWith('regador')).toBe('0,1');
  bag.seeds.cenoura = 0;
  expect(aimWith('sem_cenoura', -0.6)).toBe('0,-1'); // also with an empty seed pouch

  clearTiles();
  const wetTile = makeTile(0, 1);
  setSoil(wetTile, true);
  setWet(wetTile, true);
  player.pos.x = 0.9; // the square ahead is grass
  expect(aimWith('regador')).toBe('0,1'); // the player is told that the bed is wet, not to till the grass
});
