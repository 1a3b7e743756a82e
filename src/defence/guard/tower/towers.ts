import { addIcons } from '../../../engine/icons/factory';
import { sfx } from '../../../engine/sound/sfx';
import { osc } from '../../../engine/sound/synth';
import { spots } from '../../../engine/world/spots';
import { removeBuilding } from '../../../farm/building/building';
import { l2w, rectL2W } from '../../../farm/building/space';
import { type Building, buildings } from '../../../farm/buildings';
import { BUILDS } from '../../../farm/catalogue';
import { torreAnel, torreModelo } from './model';

export const TOWER_TYPE = 'torre_alerta';

export interface Upgrade {
  cost: Record<string, number>;
  coins: number;
}

/** Values of alarm towers. */
export const TORRE = {
  /** range of a tower in metres, by level */
  raios: [25, 35, 45],
  /** price of reaching a level */
  up: {
    2: { cost: { madeira: 60, ferro: 4 }, coins: 300 },
    3: { cost: { madeira: 90, ferro: 10 }, coins: 800 },
  } as Record<number, Upgrade>,
};

declare module '../../../farm/buildings' {
  interface Building {
    /** the tower's bell, the ring that shows its range, and the `game.time` until which the bell swings */
    sino?: ReturnType<typeof torreModelo>['sino'];
    anel?: ReturnType<typeof torreAnel>;
    tocaAte?: number;
  }
}

declare module '../../../engine/sound/sfx' {
  interface Sfx {
    /** three strokes of the alarm bell */
    sino(out?: Out): void;
  }
}

sfx.sino = (out) => {
  for (let k = 0; k < 3; k++) {
    osc({ f: 1320, dur: 0.9, vol: 0.07, delay: 0.42 * k, out });
    osc({ f: 1980, dur: 0.5, vol: 0.03, delay: 0.42 * k, out });
  }
};

export const towers = () => buildings.filter((building) => building.type === TOWER_TYPE);

const radius = (lvl: number) => TORRE.raios[Math.min(lvl, TORRE.raios.length) - 1] ?? 25;
/** Returns the range of a tower in metres, or that of a level `more` above its own. */
export const torreR = ({ lvl }: Pick<Building, 'lvl'>, more = 0) => radius((lvl || 1) + more);

function torreSub(building: Building): string {
  const next = TORRE.up[building.lvl + 1]
    ? `melhorar: raio ${torreR(building, 1)} m`
    : 'nível máximo';
  return `Nível ${building.lvl} · raio de ${torreR(building)} m · ${next}`;
}

/** Opacity of the ring by day. */
export const RING_OPACITY = 0.22;

BUILDS[TOWER_TYPE] = {
  name: 'Torre de alerta',
  cost: { madeira: 50, pedra: 10 },
  coins: 150,
  w: 1.8,
  d: 1.8,
  lvl: 8,
  cat: 'defesa',
  perLand: [1, 0.5],
  desc: 'Toca o sino quando vem assombração no raio dela e avisa onde está',
  preview: () => torreModelo(1).group,
  setup: (building) => {
    building.lvl = Math.max(1, Math.min(building.lvl, TORRE.raios.length));
    const { group, sino } = torreModelo(building.lvl);
    building.sino = sino;
    building.anel = torreAnel(torreR(building), RING_OPACITY);
    group.add(building.anel);
    building.obs.push(rectL2W(building, { x0: -0.7, x1: 0.7, z0: -0.7, z1: 0.7 }));
    spots.push({
      id: `torre:${building.id}`,
      ...l2w(building, 0, 1.4),
      r: 1.3,
      label: 'Torre de alerta',
      sub: () => torreSub(building),
    });
    return group;
  },
};

removeBuilding.after((_, { anel }) => anel?.material.dispose());

addIcons(() => [[`b_${TOWER_TYPE}`, () => torreModelo(1).group, [1.6, 1, 1.4]]]);
