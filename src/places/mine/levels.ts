import { keyOf } from '../../farm/page';
import { player } from '../../farm/player';
import { AREA, AREAS, type AreaDef, type AreaRoom, exitRoom, rr, stairsRoom } from '../inner/areas';
import { placeCamera } from '../scenery/view';
import { mineOresDe } from './veins';

// The seven levels of the mine. Their models are built from these definitions when they are first needed.

const CAVE_DEFAULTS: Pick<AreaDef, 'loadBuilder' | 'nothingNearbyText' | 'placeCamera'> = {
  // The camera is near and looks ahead, to show the walls, the lanterns and the next tunnel. It stays so high that the
  // exit's frame doesn't cover the player on arrival.
  placeCamera: (cameraPos, lookTarget, zoom) => {
    placeCamera(cameraPos, lookTarget, 0.85 * zoom, 0);
    lookTarget.z -= 3.5 * Math.min(zoom, 1); // if the camera looked further ahead, the toolbar would cover the player
  },
  loadBuilder: async () => (await import('./cave')).buildCave,
  nothingNearbyText: () =>
    player.tool === 'picareta'
      ? 'Chegue mais perto de uma pedra, ou vá até a saída.'
      : `Pegue a picareta${keyOf('picareta')} e chegue perto de uma pedra, ou vá até a saída.`,
};

/**
 * Returns the rooms of a level from south to north: entrance hall, tunnel, great hall, tunnel, last hall. On each side
 * of the great hall there is a cave, which a short tunnel ("branch") connects with it. Both caves have the same z.
 */
const planRooms = (
  [greatHall, branchNorthZ, branchSouthZ]: readonly [
    greatHall: readonly [halfWidth: number, northZ: number, southZ: number],
    branchNorthZ: number,
    branchSouthZ: number,
  ],
  [westCave, eastCave]: readonly [
    westCave: readonly [westX: number, eastX: number, northZ: number, southZ: number],
    eastCave: readonly [westX: number, eastX: number],
  ],
  [lastHallHalfWidth, tunnelNorthZ, lastHallNorthZ]: readonly [
    lastHallHalfWidth: number,
    tunnelNorthZ: number,
    lastHallNorthZ: number,
  ],
): AreaRoom[] => {
  const [greatHalfWidth = 0, greatNorthZ = 0, greatSouthZ = 0] = greatHall;
  const [westX0 = 0, westX1 = 0, caveNorthZ = 0, caveSouthZ = 0] = westCave;
  const [eastX0 = 0, eastX1 = 0] = eastCave;
  return [
    rr(-8, 8, -4, 8),
    rr(-1.8, 1.8, greatSouthZ - 1, -3, 't'),
    rr(-greatHalfWidth, greatHalfWidth, greatNorthZ, greatSouthZ),
    rr(westX1 - 1, 1 - greatHalfWidth, branchNorthZ, branchSouthZ, 'e'),
    rr(westX0, westX1, caveNorthZ, caveSouthZ),
    rr(greatHalfWidth - 1, eastX0 + 1, branchNorthZ, branchSouthZ, 'e'),
    rr(eastX0, eastX1, caveNorthZ, caveSouthZ),
    rr(-1.8, 1.8, tunnelNorthZ, greatNorthZ + 1, 't'),
    rr(-lastHallHalfWidth, lastHallHalfWidth, lastHallNorthZ, tunnelNorthZ + 1),
  ];
};

AREAS[AREA.nivel1] = {
  ...CAVE_DEFAULTS,
  name: 'Nível 1 · Galeria da entrada',
  tip: 'Pedra e cobre aqui na entrada · siga o trilho e desça pelo fundo',
  oreHardness: 1,
  skyColour: 0x0d0a08,
  floor: 0x3d342c,
  walls: [0x5f5a52, 0x6a645b, 0x57524b, 0x726b60, 0x4f4a44],
  stairsZ: -27,
  rooms: [
    rr(-9, 9, -5, 8),
    rr(8, 14, -3, 3, 'e'),
    rr(-1.8, 1.8, -14, -4, 't'),
    rr(-12, 12, -27, -13),
    stairsRoom(-27),
    exitRoom(),
  ],
  ores: [
    ['pedra', -6.6, 5.4],
    ['pedra', 6.4, 5.6],
    ['pedra', -7.4, -3.2],
    ['cobre', -4.4, -3.8],
    ['cobre', 5, -3.6],
    ['pedra', -4.2, 1.8],
    ['pedra', 4.4, 1.4],
    ['cobre', 12.7, 1.7],
    ['cobre', 12.6, -1.8],
    ['pedra', 10.4, -2.1],
    ['ferro', -9.6, -15.8],
    ['ferro', 9.8, -15.6],
    ['pedra', -4.6, -16.2],
    ['pedra', 4.8, -16.6],
    ['cobre', -10.2, -21],
    ['cobre', 10.3, -20.6],
    ['ferro', -6.4, -24.6],
    ['ferro', 6.6, -24.9],
    ['ferro', -2.6, -25.2],
    ['ferro', 2.8, -25.4],
  ],
};

AREAS[AREA.nivel2] = {
  ...CAVE_DEFAULTS,
  name: 'Nível 2 · Túneis de ferro',
  tip: 'A pedra é mais dura, mas tem ferro de sobra · ramais para os dois lados · desça pelo norte',
  oreHardness: 1.5,
  skyColour: 0x0a0d10,
  floor: 0x343a3d,
  walls: [0x575a5c, 0x5f6366, 0x4e5154, 0x686c6e, 0x45484a],
  stairsZ: -52,
  rooms: [
    rr(-8, 8, -4, 8),
    rr(-1.8, 1.8, -12, -3, 't'),
    rr(-11, 11, -27, -11),
    rr(-22, -10, -21, -17, 'e'),
    rr(-34, -21, -28, -10),
    rr(10, 22, -21, -17, 'e'),
    rr(21, 33, -28, -10),
    rr(-1.8, 1.8, -36, -26, 't'),
    rr(-10, 10, -52, -35),
    stairsRoom(-52),
    exitRoom(),
  ],
  rings: [
    [0, 'ppc', 4.4],
    [2, 'ffcfpf', 4],
    [4, 'ffcfo', 3.8],
    [6, 'ffcfo', 3.8, 1.5],
    [8, 'ffcfoc', 3.8],
  ],
};

/** Returns the rooms of levels 3 and 5. */
const mediumLevelRooms = () => [
  ...planRooms(
    [[12, -30, -13], -29, -25],
    [
      [-44, -25, -42, -17],
      [25, 45],
    ],
    [12, -42, -60],
  ),
  stairsRoom(-60),
  exitRoom(),
];
/** Returns the rooms of levels 4 and 6. */
const largeLevelRooms = () => [
  ...planRooms(
    [[18, -38, -12], -27, -23],
    [
      [-48, -33, -40, -14],
      [33, 48],
    ],
    [14, -52, -68],
  ),
  stairsRoom(-68),
  exitRoom(),
];

AREAS[AREA.nivel3] = {
  ...CAVE_DEFAULTS,
  name: 'Nível 3 · Veio de ouro',
  tip: 'Cavernas grandes e ouro · o minério demora mais para quebrar · desça pelo norte',
  oreHardness: 2,
  skyColour: 0x100c06,
  floor: 0x40362a,
  walls: [0x6a5c48, 0x74644c, 0x5e513f, 0x7c6a50, 0x4d4234],
  stairsZ: -60,
  crystals: 5,
  rooms: mediumLevelRooms(),
  rings: [
    [0, 'pcpc', 4.4],
    [2, 'fcfof', 4],
    [4, 'oofo', 3.6],
    [6, 'oofo', 3.6, 1.5],
    [8, 'oofoc', 3.6],
  ],
};

AREAS[AREA.nivel4] = {
  ...CAVE_DEFAULTS,
  name: 'Nível 4 · Coração da montanha',
  tip: 'Minério duro e a câmara do tesouro',
  oreHardness: 2.6,
  skyColour: 0x0d0814,
  floor: 0x3a3340,
  walls: [0x58506a, 0x625a76, 0x4c4560, 0x6c6480, 0x413b54],
  stairsZ: -68,
  crystals: 9,
  levelBelow: AREA.nivel5,
  rooms: largeLevelRooms(),
  rings: [
    [0, 'pcc', 4.4],
    [2, 'ofooffc', 4],
    [4, 'oofo', 3.6],
    [6, 'oofo', 3.6, 1.5],
    [8, 'ooofo', 3.2],
  ],
};

AREAS[AREA.nivel5] = {
  ...CAVE_DEFAULTS,
  name: 'Nível 5 · Gruta de cristal',
  tip: 'Abaixo do coração da montanha: ouro por todo lado e os primeiros diamantes (a pedra azul que brilha)',
  oreHardness: 3.1,
  skyColour: 0x06101a,
  floor: 0x2c3a46,
  walls: [0x4a6072, 0x55697c, 0x3f5364, 0x5e7488, 0x364856],
  lightColour: 0x9fd8ff,
  hemi: [0x8aa8c4, 0x18242e, 0.6],
  stairsZ: -60,
  crystals: 12,
  levelAbove: AREA.nivel4,
  levelBelow: AREA.nivel6,
  depth: 4,
  rooms: mediumLevelRooms(),
  rings: [
    [0, 'pco', 4.4],
    [2, 'oofo', 4],
    [4, 'ooofoood', 3.6],
    [6, 'ooofoood', 3.6, 1.5],
    [8, 'oooofood', 3.6],
  ],
};

AREAS[AREA.nivel6] = {
  ...CAVE_DEFAULTS,
  name: 'Nível 6 · Veio de diamante',
  tip: 'A pedra aqui é duríssima, mas tem bem mais diamante · leve picareta de ferro ou de ouro',
  oreHardness: 3.7,
  skyColour: 0x050c18,
  floor: 0x26303f,
  walls: [0x3f5578, 0x4a6186, 0x35496a, 0x546c92, 0x2c3f5c],
  lightColour: 0x8fd0ff,
  hemi: [0x7f9fc8, 0x141e30, 0.6],
  stairsZ: -68,
  crystals: 16,
  levelAbove: AREA.nivel5,
  levelBelow: AREA.nivel7,
  depth: 5,
  rooms: largeLevelRooms(),
  rings: [
    [0, 'poc', 4.4],
    [2, 'oofod', 4],
    [4, 'oodo', 3.6],
    [6, 'oodo', 3.6, 1.5],
    [8, 'odoo', 3.4],
  ],
};

AREAS[AREA.nivel7] = {
  ...CAVE_DEFAULTS,
  name: 'Nível 7 · Abismo de diamante',
  tip: 'O fundo de tudo: a câmara dos diamantes · é o minério mais duro da mina',
  oreHardness: 4.4,
  skyColour: 0x040a14,
  floor: 0x222c3c,
  walls: [0x38527c, 0x435e8c, 0x2e466c, 0x4d6a98, 0x263c5e],
  lightColour: 0x9fe4ff,
  hemi: [0x86b0d8, 0x101a2c, 0.65],
  crystals: 22,
  levelAbove: AREA.nivel6,
  depth: 6,
  rooms: [
    ...planRooms(
      [[20, -40, -12], -28, -24],
      [
        [-50, -35, -42, -14],
        [35, 50],
      ],
      [16, -54, -72],
    ),
    exitRoom(),
  ],
  rings: [
    [0, 'poc', 4.4],
    [2, 'oodfo', 3.8],
    [4, 'odoo', 3.4],
    [6, 'odoo', 3.4, 1.5],
    [8, 'ddod', 3],
  ],
};

/** All levels from top to bottom. Their numbers have gaps, because other places have numbers, too. */
const MINE_LEVELS = [
  AREA.nivel1,
  AREA.nivel2,
  AREA.nivel3,
  AREA.nivel4,
  AREA.nivel5,
  AREA.nivel6,
  AREA.nivel7,
] as const;

for (const areaIndex of MINE_LEVELS) mineOresDe(areaIndex);
