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
const OTHERS = [
  ...[-30, -18, -6, 6, 18, 30].map((x) => ['luminaria', x, -4.6]),
  ...[-24, -12, 12, 24].map((x) => ['espantalho', x, -4.6]),
  ...[-32, -26].map((x) => ['composteira', x, 0]),
  ['casa_trab', -31, 6, 6],
  ['cozinha', 31, 0],
  ['celeiro', 31, 6],
  ['colmeia', 28, -5],
];

const JOBS = ['agricultura', 'animais', 'madeira', 'agricultura'];

export function grownFarm(base) {
  const beds = Array.from({ length: 300 }, (_, n) => {
    const i = (n % 30) - 15;
    const j = Math.floor(n / 30) - 2;
    return [i, j, n % 3 ? 1 : 0, CROPS[n % 8], (n * 37) % 300, 0];
  });
  const pens = Array.from({ length: 24 }, (_, n) => {
    const x = -29 + (n % 8) * 8.2;
    const z = -9 - Math.floor(n / 8) * 7;
    return [n + 1, PENS[n % 6][0], x, z, 0, n % 2, 0, 0];
  });
  const others = OTHERS.map(([kind, x, z, lvl = 0], n) => [n + 25, kind, x, z, 0, 0, lvl, 0]);
  const animals = Array.from({ length: 60 }, (_, n) => {
    const [id, , x, z] = pens[n % 24];
    return [PENS[n % 6][1], id, x, z, n % 3 ? 0 : 1];
  });
  return {
    ...base,
    owned: ['0,0', '1,0', '-1,0', '0,-1', '1,-1', '-1,-1'],
    house: { x: -8, z: -32, rot: 0 },
    well: { x: 4, z: -31, rot: 0 },
    tiles: beds,
    plots: 300,
    nextId: 100,
    buildings: [...pens, ...others],
    animals,
    workers: Array.from({ length: 12 }, (_, n) => [`Ajudante ${n + 1}`, JOBS[n % 4], 1, {}]),
    ppos: { me: [0, -3.4, 0, 0, 0, 0, 0] },
  };
}
