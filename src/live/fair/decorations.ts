import { Group } from 'three';
import { addIcons } from '../../engine/icons/factory';
import { mergeModel } from '../../engine/models/merge';
import { rectL2W } from '../../farm/building/geometry';
import { BUILDS, type BuildDef } from '../../farm/catalogue';
import { isFesta, JUNE_FAIR_COLOURS } from './fairs';
import { addPole, animateBonfire, type Bonfire, bonfire, flagString } from './models';

// Decorations that can be built only on the day of a fair. They stay on the farm afterwards.

declare module '../../farm/buildings' {
  interface Building {
    /** only bonfires: the flame, and its light on the ground */
    festa?: Pick<Bonfire, 'flame' | 'groundLight'>;
  }
}

/** Distance in metres from the centre of the bunting to its poles. */
const POLE_DISTANCE = 1.5;

const createBunting = () => {
  const group = new Group();
  for (const x of [-POLE_DISTANCE, POLE_DISTANCE]) addPole(group, x, 0, 2.4, 0.07);
  const flags = flagString(2 * POLE_DISTANCE, JUNE_FAIR_COLOURS, 0.35);
  flags.position.y = 2.2;
  group.add(flags);
  return mergeModel(group);
};

/**
 * Returns the definition of a building that is available only on the day of a fair. Construction that has begun can end
 * on a later day.
 */
const onFairDaysOnly = (def: BuildDef): BuildDef => ({ ...def, isAvailableToday: () => isFesta() });

BUILDS.bandeirinha = onFairDaysOnly({
  name: 'Bandeirinhas',
  cost: { madeira: 2 },
  coins: 30,
  width: 3.2,
  depth: 0.8,
  category: 'decor',
  storageListPosition: 7,
  buildTime: 6,
  description: 'Enfeite da festa: fica na fazenda',
  ready: ['Bandeirinhas prontas', 'A fazenda ficou em clima de festa'],
  preview: createBunting,
  setup: (building) => {
    for (const poleX of [-POLE_DISTANCE, POLE_DISTANCE]) {
      building.obs.push(
        rectL2W(building, { x0: poleX - 0.15, x1: poleX + 0.15, z0: -0.15, z1: 0.15 }),
      );
    }
    return createBunting();
  },
});

const createUnlitBonfire = () => {
  const unlitBonfire = bonfire();
  animateBonfire(unlitBonfire, false, 0);
  return unlitBonfire.group;
};

BUILDS.fogueira = onFairDaysOnly({
  name: 'Fogueira',
  cost: { madeira: 5 },
  coins: 20,
  width: 1.5,
  depth: 1.5,
  category: 'decor',
  storageListPosition: 6,
  buildTime: 6,
  description: 'Enfeite da festa: acende à noite',
  ready: ['Fogueira pronta', 'Acende sozinha quando escurecer'],
  preview: createUnlitBonfire,
  setup: (building) => {
    const { group, flame, groundLight } = bonfire();
    building.festa = { flame, groundLight };
    building.obs.push(rectL2W(building, { x0: -0.6, x1: 0.6, z0: -0.6, z1: 0.6 }));
    return group;
  },
});

/** Creates a bonfire without its light on the ground, which would be far too large for an icon. */
const createIconBonfire = () => {
  const { group, groundLight } = bonfire();
  groundLight.removeFromParent();
  return group;
};

addIcons(() => [
  ['b_bandeirinha', createBunting, [0.2, 0.25, 1]],
  ['b_fogueira', createIconBonfire, [1, 0.7, 1.2]],
]);
