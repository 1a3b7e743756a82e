import { addIcons } from '../../../engine/icons/factory';
import { sfx } from '../../../engine/sound/sfx';
import { osc } from '../../../engine/sound/synth';
import { spots } from '../../../engine/world/spots';
import { removeBuilding } from '../../../farm/building/building';
import { l2w, rectL2W } from '../../../farm/building/geometry';
import { type Building, buildings } from '../../../farm/buildings';
import { BUILDS } from '../../../farm/catalogue';
import { torreAnel, torreModelo } from './model';

/** Key of the alarm tower in `BUILDS`. */
export const TOWER_BUILDING_TYPE = 'torre_alerta';

/** Price of an upgrade: materials and coins. */
export interface UpgradePrice {
  cost: Record<string, number>;
  coins: number;
}

/** Ranges and upgrade prices of alarm towers. */
export const TORRE = {
  /** range of a tower in metres, by level */
  ranges: [25, 35, 45],
  /** price of reaching a level */
  upgradePrices: {
    2: { cost: { madeira: 60, ferro: 4 }, coins: 300 },
    3: { cost: { madeira: 90, ferro: 10 }, coins: 800 },
  } as Record<number, UpgradePrice>,
};

declare module '../../../farm/buildings' {
  interface Building {
    /** the bell of an alarm tower */
    bell?: ReturnType<typeof torreModelo>['bell'];
    /** the ring on the ground that shows an alarm tower's range */
    rangeRing?: ReturnType<typeof torreAnel>;
    /** `game.time` until which the tower's bell swings */
    bellEndTime?: number;
  }
}

declare module '../../../engine/sound/sfx' {
  interface Sfx {
    /** three strokes of the alarm bell */
    sino(output?: SoundOutput): void;
  }
}

sfx.sino = (output) => {
  for (let i = 0; i < 3; i++) {
    osc({ frequency: 1320, duration: 0.9, vol: 0.07, delay: 0.42 * i, output });
    osc({ frequency: 1980, duration: 0.5, vol: 0.03, delay: 0.42 * i, output });
  }
};

export const towers = () => buildings.filter((building) => building.type === TOWER_BUILDING_TYPE);

const rangeOfLevel = (lvl: number) => TORRE.ranges[Math.min(lvl, TORRE.ranges.length) - 1] ?? 25;
/** Returns the range of a tower in metres, or the range it would have some levels higher. */
export const torreR = ({ lvl }: Pick<Building, 'lvl'>, levelsHigher = 0) =>
  rangeOfLevel((lvl || 1) + levelsHigher);

/** Returns the hint over a tower: its level, its range and what an upgrade would bring. */
function torreSub(building: Building): string {
  const upgradeText = TORRE.upgradePrices[building.lvl + 1]
    ? `melhorar: raio ${torreR(building, 1)} m`
    : 'nível máximo';
  return `Nível ${building.lvl} · raio de ${torreR(building)} m · ${upgradeText}`;
}

/** Opacity by day of the ring that shows a tower's range. */
export const RING_OPACITY = 0.22;

BUILDS[TOWER_BUILDING_TYPE] = {
  name: 'Torre de alerta',
  cost: { madeira: 50, pedra: 10 },
  coins: 150,
  width: 1.8,
  depth: 1.8,
  requiredLevel: 8,
  category: 'defesa',
  maxPerLand: { onFirstLand: 1, perFurtherLand: 0.5 },
  description: 'Toca o sino quando vem assombração no raio dela e avisa onde está',
  preview: () => torreModelo(1).group,
  setup: (building) => {
    building.lvl = Math.max(1, Math.min(building.lvl, TORRE.ranges.length));
    const { group, bell } = torreModelo(building.lvl);
    building.bell = bell;
    building.rangeRing = torreAnel(torreR(building), RING_OPACITY);
    group.add(building.rangeRing);
    building.obs.push(rectL2W(building, { x0: -0.7, x1: 0.7, z0: -0.7, z1: 0.7 }));
    spots.push({
      id: `torre:${building.id}`,
      ...l2w(building, 0, 1.4),
      radius: 1.3,
      label: 'Torre de alerta',
      hint: () => torreSub(building),
    });
    return group;
  },
};

removeBuilding.after((_, { rangeRing }) => rangeRing?.material.dispose());

addIcons(() => [[`b_${TOWER_BUILDING_TYPE}`, () => torreModelo(1).group, [1.6, 1, 1.4]]]);
