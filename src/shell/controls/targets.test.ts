import { beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { set } from '../../engine/core/set';
import { camera, toScreen } from '../../engine/core/stage';
import { type Rock, rocks } from '../../engine/world/rocks';
import { type Spot, spots } from '../../engine/world/spots';
import { type Tree, trees } from '../../engine/world/trees';
import { updateAct } from '../../farm/actions';
import { bag } from '../../farm/bag';
import { clearTiles, makeTile, plant, setSoil, setWet } from '../../farm/beds';
import { buildings, paths } from '../../farm/buildings';
import { coopSend, type GuestAction, netMode } from '../../farm/deed';
import { toast } from '../../farm/page';
import { player } from '../../farm/player';
import { SPOT_KINDS } from '../../farm/use';
import { act } from './act';
import { distTo, FINDERS, findTarget, groundPoint, houseTarget, spotDist } from './targets';
import { aimTile } from './use/field-aim';
import { readyAnimal } from './use/nearest';
import { interactNear, nearVerb } from './use/uses';

const said: string[] = [];
const used: string[] = [];
toast.replace((text) => void said.push(text));
for (const id of ['poco', 'barraca']) {
  SPOT_KINDS[id] = { ...SPOT_KINDS[id], use: () => void used.push(id) };
}

const tree = (x: number, z: number, more: Partial<Tree> = {}): Tree => ({
  x,
  z,
  y: 0,
  s: 1,
  pine: false,
  rot: 0,
  stage: 'tree',
  timer: 0,
  hp: 6,
  shake: 0,
  reach: true,
  ti: 0,
  pi: 0,
  ...more,
});
const rock = (x: number, z: number): Rock => ({
  x,
  z,
  s: 1,
  rot: 0,
  stage: 'rock',
  hp: 1,
  timer: 0,
  shake: 0,
  big: true,
  ri: 0,
});
const spot = (id: string, x: number, z: number, more: Partial<Spot> = {}): Spot => ({
  id,
  x,
  z,
  r: 1.5,
  label: id,
  sub: '',
  ...more,
});

beforeEach(() => {
  said.length = used.length = spots.length = trees.length = rocks.length = 0;
  clearTiles();
  paths.clear();
  game.state = 'playing';
  set(player, { tool: 'espada', act: null, yaw: 0, targetYaw: 0 });
  player.pos.set(0, 0, 0);
});

test('what lies at a point, where things lie over one another', () => {
  spots.push(spot('poco', 4, 4), spot('barraca', 4.5, 4), spot('casa', 9, 0));
  set(spots[2] as Spot, { rect: { x0: 8, x1: 10, z0: -1, z1: 1 } });
  trees.push(
    tree(4, 4),
    tree(0, 8),
    tree(-4, 8, { stage: 'gone' }),
    tree(-6, 8, { hp: 1, pine: true }),
  );
  rocks.push(rock(0, 8.5), rock(-4, 8));
  const ripe = makeTile(5, -5);
  setSoil(ripe, true);
  plant(ripe, 'cenoura', 80);
  const growing = makeTile(6, -5);
  setSoil(growing, true);
  setWet(growing, true);
  plant(growing, 'cenoura', 40.5);

  const at = (x: number, z: number) => {
    const { kind, label = '', sub = '' } = findTarget({ x, z });
    return [kind, label, sub].filter(Boolean).join(' | ');
  };
  for (const [x, z, found] of [
    [4.4, 4, 'spot | poco'], // the first in the list, though the stall is nearer
    [9.9, 0.9, 'spot | casa'], // the corner of its rectangle
    [9, 1.2, 'ground'], // within its radius, but not in its rectangle
    [0, 8.4, 'tree | Árvore | Machado: 6 golpes · 4 de madeira'],
    [-4, 8, 'rock | Pedra | Picareta: 1 golpe · 3 de pedra'],
    [-6, 8, 'tree | Pinheiro | Machado: 1 golpe · 3 de madeira'],
    [8, -8, 'tile | Cenoura pronta | Clique para colher'],
    [9.6, -8, 'tile | Cenoura · 50% | Regada hoje, crescendo'],
    [1, 1, 'ground'],
  ] as const) {
    expect(at(x, z), `${x}, ${z}`).toBe(found);
  }

  expect(houseTarget('porta')).toMatchObject({ kind: 'spot', id: 'casa', r: 1.4 });

  player.tool = 'enxada';
  expect(at(1, 1)).toMatch(/^tile \| Terra \| Use a enxada/);
  paths.add('1,1');
  expect(at(1.6, 1.6)).toBe('tile | Caminho de pedra | Você anda mais rápido aqui');

  setSoil(makeTile(7, -5), true);
  player.tool = 'sem_morango'; // of which he has none
  expect(at(11.2, -8)).toMatch(/^tile \| Canteiro arado \| Acabaram as sementes de morango/);

  // a room further up takes its place in the order, not the end
  FINDERS.animal = ({ x, z }) => ({ kind: 'ground', x, z, label: 'bicho' });
  expect(at(4.4, 4)).toBe('ground | bicho');
  delete FINDERS.animal;
});

test('the axe takes a tree by its leaves; other things reach past them', () => {
  trees.push(tree(0, -2));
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

test('reach counts the body of a thing, and a use point only from its mark', () => {
  const trunk = findTarget({ x: 0, z: 0 });
  expect(distTo({ ...trunk, x: 3, z: 4, pad: 0.75 })).toBeCloseTo(4.25);
  expect(distTo({ ...trunk, x: 9, rect: { x0: -1, x1: 1, z0: 3, z1: 5 } })).toBe(3);

  expect(spotDist(spot('poco', 2.79, 0))).toBeLessThan(2.3);
  expect(spotDist(spot('poco', 2.81, 0))).toBeGreaterThan(2.3);
  const mark = { id: 'casa', uso: true, x: 1.09, z: 0, r: 0.8, fx: 0, fz: 0 } as const;
  expect(spotDist(spot('casa', 50, 0, { u: mark }))).toBeLessThan(2.3);
  expect(spotDist(spot('casa', 0, 0, { u: { ...mark, x: 1.11 } }))).toBeGreaterThan(2.3);
  expect(spotDist(spot('casa', 0, 0, { u: mark, semPerto: true }))).toBe(99);
});

test('a click needs the tool and the reach, and says which is missing', () => {
  const far = tree(0, 3.9);
  trees.push(far);
  act(findTarget(far));
  expect(said.pop()).toBe('Chegue mais perto.');
  player.pos.z = 0.2; // 3.7 away, of which the trunk takes 0.44
  act(findTarget(far));
  expect(said.pop()).toBe('Pegue o machado (3) para cortar.');
  expect(player.act).toBeNull();

  player.tool = 'machado';
  act(findTarget(far));
  expect(player.act).toMatchObject({ kind: 'machado' });
  expect(far.hp).toBe(6); // not before the axe lands

  spots.push(spot('poco', 1, 0));
  act(findTarget({ x: 1, z: 0 })); // in the middle of a stroke
  expect(used).toEqual([]);
  player.act = null;
  act(findTarget({ x: 1, z: 0 }));
  expect(used).toEqual(['poco']);
  expect(player.targetYaw).toBeCloseTo(Math.PI / 2, 0);
});

test('a guest asks the host from any distance, with the right tool in hand', () => {
  const sent: GuestAction[] = [];
  const alone = [netMode.replace(() => 'guest'), coopSend.replace((a) => sent.push(a) > 0)];
  try {
    trees.push(tree(0, 9), tree(0, 20));
    act(findTarget({ x: 0, z: 20 }));
    expect([sent, said.pop()]).toEqual([[], 'Pegue o machado (3) para cortar.']);
    player.tool = 'machado';
    act(findTarget({ x: 0, z: 20 }));
    expect(sent).toEqual([{ a: 'tree', n: 1 }]);
    expect(player.act).toBeNull();
  } finally {
    for (const back of alone) back();
  }
});

test('the Use action takes the nearest spot, then what the tool is for, then the bed ahead', () => {
  const verbs: (string | null)[] = [];
  const acts: unknown[] = [];
  const use = () => {
    verbs.push(nearVerb());
    interactNear();
    acts.push(player.act?.kind);
    updateAct(9);
  };
  spots.push(spot('barraca', 0, 2), spot('poco', 0, -1.5));
  trees.push(tree(1, 0));
  player.tool = 'machado';
  bag.water = 0;
  use();
  expect(used).toEqual(['poco']);

  // an animal at the same distance goes first
  const takes = readyAnimal.replace(() => ({
    d: spotDist(spots[1] as Spot),
    take: () => used.push('ovo'),
  }));
  use();
  takes();
  expect(used).toEqual(['poco', 'ovo']);

  spots.length = 0;
  use();
  expect(acts.at(-1)).toBe('machado');

  trees.length = 0;
  player.tool = 'enxada';
  use();
  player.tool = 'regador';
  bag.water = 1;
  use();
  use(); // the verb knows that it is wet
  expect(findTarget(player.pos)).toMatchObject({ sub: expect.stringContaining('Regado') });
  expect(verbs).toEqual(['Encher', 'Pegar', 'Cortar', 'Arar', 'Regar', null]);
});

test('who brings the pickaxe to a rock on the shore doesn’t want to fish', () => {
  SPOT_KINDS.pesca = { use: () => void used.push('pesca'), verb: 'Pescar', yields: true };
  spots.push(spot('pesca', 0, 1, { r: 3 }));
  rocks.push(rock(1, 0));
  player.tool = 'machado';
  expect(nearVerb()).toBe('Pescar');
  player.tool = 'picareta';
  interactNear();
  expect([nearVerb(), used.length]).toEqual(['Quebrar', 0]);
});

test('a full can leaves the well to the trough beside it', () => {
  SPOT_KINDS.cocho_teste = { use: () => void used.push('cocho'), verb: 'Ração' };
  // he stands beside the trough's mark, not on it
  const u = { id: 'cocho_teste', uso: true, x: 1.5, z: 0, r: 0.8, fx: 3, fz: 0 } as const;
  spots.push(spot('poco', 0, 1), spot('cocho_teste', 3, 0, { u }));
  bag.water = 0;
  expect(nearVerb()).toBe('Encher');
  bag.water = game.waterMax;
  interactNear();
  expect([nearVerb(), used.at(-1)]).toEqual(['Ração', 'cocho']);
  delete SPOT_KINDS.cocho_teste;
});

test('who finds nothing to do is told of the thing one step away', () => {
  const u = { id: 'poco', uso: true, x: 0, z: 1.6, r: 0.8, fx: 0, fz: 3 } as const;
  spots.push(spot('poco', 0, 3, { label: 'Poço', u }));
  player.tool = 'regador';
  // his body covers the mark: he seems to stand on it
  bag.water = 0;
  expect(nearVerb()).toBe('Encher');
  interactNear();
  expect(used.at(-1)).toBe('poco');

  player.pos.z = -1;
  interactNear();
  player.pos.z = -1.6;
  interactNear();
  expect(said).toEqual(['Chegue mais perto do poço.', 'Regador vazio. Encha no poço.']);

  buildings.push({ id: 7, type: 'galinheiro', x: 0, z: 2, rot: 2 } as (typeof buildings)[0]);
  spots.push(spot('cocho:7', 0, 4, { label: 'Cocho do galinheiro', u: { ...u, z: 5.5 } }));
  player.pos.z = -0.5; // at the pen's back fence
  interactNear();
  expect(said.at(-1)).toBe('Chegue mais perto do cocho do galinheiro.');
  player.tool = 'machado';
  trees.push(tree(-3, -2.5));
  interactNear();
  expect(said.at(-1)).toBe('Chegue mais perto da árvore.'); // what he holds is for that
  buildings.length = 0;

  // where a click would do, it is used
  SPOT_KINDS.porta_velha = { use: () => void used.push('porta_velha') };
  spots.push(spot('porta_velha', 30, 3, { label: 'Porta velha' }));
  player.pos.set(30, 0, 0);
  interactNear();
  expect(used.at(-1)).toBe('porta_velha');
});

test('in the field the Use action finds the bed that wants what the farmer holds', () => {
  const bed = (i: number, j: number, crop?: number) => {
    const tile = makeTile(i, j);
    setSoil(tile, true);
    if (crop !== undefined) plant(tile, 'cenoura', crop);
  };
  const aim = (tool: string, z = 0) => {
    player.tool = tool;
    player.pos.z = z;
    const { i, j } = aimTile();
    return `${i},${j}`;
  };
  bag.water = 5;
  expect(aim('regador')).toBe('0,1'); // nothing to do: the square ahead
  bed(-1, 0);
  bed(1, 0, 10);
  expect(aim('regador')).toBe('1,0'); // a thirsty plant before an empty bed
  expect(aim('sem_cenoura')).toBe('-1,0');
  bed(0, 1);
  bed(0, -1);
  expect(aim('sem_cenoura')).toBe('0,1'); // before him, not beside him
  expect(aim('sem_cenoura', -1.1)).toBe('0,-1'); // but half a metre behind is nearer than that
  bed(0, -1, 80);
  expect(aim('espada', -0.6)).toBe('0,-1'); // what is ripe comes off with anything
  expect(aim('espada')).toBe('0,-1'); // behind his back only where nothing else is of use
  expect(aim('regador')).toBe('0,1');
  bag.seeds.cenoura = 0;
  expect(aim('sem_cenoura', -0.6)).toBe('0,-1'); // and with a pouch that is empty

  clearTiles();
  const wet = makeTile(0, 1);
  setSoil(wet, true);
  setWet(wet, true);
  player.pos.x = 0.9; // the square ahead is grass
  expect(aim('regador')).toBe('0,1'); // he is told of the wet bed, not to till the grass
});
