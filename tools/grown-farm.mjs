// A saved game with a large farm, for benchmarks: 300 beds, 40 buildings, 60 animals and 12 workers.

const CROPS = ['cenoura', 'milho', 'abobora', 'morango', 'tomate', 'girassol', 'mandioca', 'cafe'];

/** Pens, each with its kind of animal. */
const PENS = [
  ['galinheiro', 'galinha'],
  ['estabulo', 'vaca'],
  ['chiqueiro', 'porco'],
  ['aprisco', 'ovelha'],
  ['codornario', 'codorna'],
  ['lago_patos', 'pato'],
];

/** Other buildings, between the beds and the pens: kind, x, z, and the level if it has one. */
const OTHER_BUILDINGS = [
  ...[-30, -18, -6, 6, 18, 30].map((x) => ['luminaria', x, -4.6]),
  ...[-24, -12, 12, 24].map((x) => ['espantalho', x, -4.6]),
  ...[-32, -26].map((x) => ['composteira', x, 0]),
  ['casa_trab', -31, 6, 6],
  ['cozinha', 31, 0],
  ['celeiro', 31, 6],
  ['colmeia', 28, -5],
];

const WORKER_JOBS = ['agricultura', 'animais', 'madeira', 'agricultura'];

export function grownFarm(baseFarm) {
  const beds = Array.from({ length: 300 }, (_, bedIndex) => {
    const i = (bedIndex % 30) - 15;
    const j = Math.floor(bedIndex / 30) - 2;
    return [i, j, bedIndex % 3 ? 1 : 0, CROPS[bedIndex % 8], (bedIndex * 37) % 300, 0];
  });
  const pens = Array.from({ length: 24 }, (_, penIndex) => {
    const x = -29 + (penIndex % 8) * 8.2;
    const z = -9 - Math.floor(penIndex / 8) * 7;
    return [penIndex + 1, PENS[penIndex % 6][0], x, z, 0, penIndex % 2, 0, 0];
  });
  const otherBuildings = OTHER_BUILDINGS.map(([buildingType, x, z, lvl = 0], index) => [
    index + 25,
    buildingType,
    x,
    z,
    0,
    0,
    lvl,
    0,
  ]);
  const animals = Array.from({ length: 60 }, (_, animalIndex) => {
    const [id, , x, z] = pens[animalIndex % 24];
    return [PENS[animalIndex % 6][1], id, x, z, animalIndex % 3 ? 0 : 1];
  });
  return {
    ...baseFarm,
    owned: ['0,0', '1,0', '-1,0', '0,-1', '1,-1', '-1,-1'],
    house: { x: -8, z: -32, rot: 0 },
    well: { x: 4, z: -31, rot: 0 },
    tiles: beds,
    plots: 300,
    nextId: 100,
    buildings: [...pens, ...otherBuildings],
    animals,
    workers: Array.from({ length: 12 }, (_, workerIndex) => [
      `Ajudante ${workerIndex + 1}`,
      WORKER_JOBS[workerIndex % 4],
      1,
      {},
    ]),
    ppos: { me: [0, -3.4, 0, 0, 0, 0, 0] },
  };
}
