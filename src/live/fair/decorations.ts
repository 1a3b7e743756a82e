import { Group } from 'three';
import { addIcons } from '../../engine/icons/factory';
import { mergeModel } from '../../engine/models/merge';
import { rectL2W } from '../../farm/building/space';
import { BUILDS, type BuildDef } from '../../farm/catalogue';
import { isFesta, JUNINA } from './fairs';
import { addPole, animateBonfire, type Bonfire, bonfire, flagString } from './models';

// Decorations that can be built only on the day of a fair. They stay afterwards.

declare module '../../farm/buildings' {
  interface Building {
    /** flame of a bonfire, and its light on the ground */
    festa?: Pick<Bonfire, 'flame' | 'shine'>;
  }
}

/** Distance in metres from the centre of the bunting to its posts. */
const POST_DISTANCE = 1.5;

const createBunting = () => {
  const group = new Group();
  for (const x of [-POST_DISTANCE, POST_DISTANCE]) addPole(group, x, 0, 2.4, 0.07);
  const flags = flagString(2 * POST_DISTANCE, JUNINA, 0.35);
  flags.position.y = 2.2;
  group.add(flags);
  return mergeModel(group);
};

/** Offers a building only on the day of a fair. Building jobs that have begun can be finished later. */
const onFairDaysOnly = (row: BuildDef): BuildDef => ({ ...row, today: () => isFesta() });

BUILDS.bandeirinha = onFairDaysOnly({
  name: 'Bandeirinhas',
  cost: { madeira: 2 },
  coins: 30,
  w: 3.2,
  d: 0.8,
  cat: 'decor',
  stash: 7,
  work: 6,
  desc: 'Enfeite da festa: fica na fazenda',
  ready: ['Bandeirinhas prontas', 'A fazenda ficou em clima de festa'],
  preview: createBunting,
  setup: (b) => {
    for (const side of [-POST_DISTANCE, POST_DISTANCE]) {
      b.obs.push(rectL2W(b, { x0: side - 0.15, x1: side + 0.15, z0: -0.15, z1: 0.15 }));
    }
    return createBunting();
  },
});

const createUnlitBonfire = () => {
  const fire = bonfire();
  animateBonfire(fire, false, 0);
  return fire.group;
};

BUILDS.fogueira = onFairDaysOnly({
  name: 'Fogueira',
  cost: { madeira: 5 },
  coins: 20,
  w: 1.5,
  d: 1.5,
  cat: 'decor',
  stash: 6,
  work: 6,
  desc: 'Enfeite da festa: acende à noite',
  ready: ['Fogueira pronta', 'Acende sozinha quando escurecer'],
  preview: createUnlitBonfire,
  setup: (b) => {
    const { group, flame, shine } = bonfire();
    b.festa = { flame, shine };
    b.obs.push(rectL2W(b, { x0: -0.6, x1: 0.6, z0: -0.6, z1: 0.6 }));
    return group;
  },
});

/** Creates a bonfire without its light on the ground, which would be far too large for an icon. */
const createIconBonfire = () => {
  const { group, shine } = bonfire();
  shine.removeFromParent();
  return group;
};

addIcons(() => [
  ['b_bandeirinha', createBunting, [0.2, 0.25, 1]],
  ['b_fogueira', createIconBonfire, [1, 0.7, 1.2]],
]);
