import './sounds';
import * as v from 'valibot';
import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { pointAbove } from '../engine/core/points';
import { countWithName, plural } from '../engine/core/texts';
import { floatText } from '../engine/effects/floaters';
import { burst } from '../engine/effects/particles';
import { sfx } from '../engine/sound/sfx';
import { CROPS, type CropKey, cropOfSeeds, isCrop } from '../engine/world/crop-kinds';
import { canStartAct, onImpact, startAct } from './actions';
import { bag, give, have, take } from './bag';
import {
  getTile,
  isBedLimitReached,
  isRipe,
  makeTile,
  plant,
  removeCrop,
  removeTile,
  setFert,
  setSoil,
  setWet,
  soilCount,
  type Tile,
  tileKey,
  tiles,
  tillBlock,
} from './beds';
import { actingGuest, deed, gridIndexSchema } from './deed';
import { defineVisitorHelp, reportVisitorHelp } from './help';
import { ITEMS, itemDefOf } from './items';
import { reward } from './money';
import { floatTextOnFarm } from './news';
import { isTutorialOn, keyOf, toast } from './page';
import { player } from './player';
import { inSeason, seasonWhen } from './seasons';
import { toolReady, toolWear } from './tools';
import { isRaining, rainStrength } from './weather';

/**
 * What happens when an item is used on a square of the crop grid. If a ripe crop grows there, any item harvests it.
 */
interface TileWork {
  /** label of the Use button */
  buttonLabel: string;
  /** returns a message that says why the item can't be used there; undefined if it can */
  whyNotUse(i: number, j: number, tile?: Tile): string | undefined;
  /** returns how strongly the Use action prefers this square over others: 0 never chooses it; 1 if absent */
  aimPriority?(tile?: Tile): number;
  /**
   * Returns a message that says why a visitor can't do this for the farm's owner; undefined if they can. It is called
   * before `whyNotUse`. If it is absent, visitors can never do this. Otherwise `run` must call `reportVisitorHelp`,
   * which repeats the visitor's work on the owner's farm.
   */
  whyVisitorCannotUse?(tile?: Tile): string | undefined;
  /**
   * Starts the work by calling `useToolOnBed`. All effects, `toolWear` included, belong in the callback, which runs
   * when the tool hits the ground.
   */
  run(tile: Tile): void;
}

declare module './items' {
  interface ItemDef {
    /** what happens when the item is used on a garden bed */
    tileWork?: TileWork;
  }
}

/** Maximum seconds between the two clicks with the hoe that remove an empty bed. */
const MAX_CLICK_INTERVAL = 3;
/** Minimum seconds between these two clicks: a player who clicks faster can't have read the question. */
const MIN_CLICK_INTERVAL = 0.5;

// --- messages that say why something can't be done; undefined if it can ---

const CROP_IN_THE_WAY = 'Tem uma planta crescendo aqui.';

function whyNotTill(i: number, j: number): string | undefined {
  const tile = getTile(i, j);
  if (tile?.isTilled) return tile.crop ? CROP_IN_THE_WAY : undefined;
  const blockReason = tillBlock(i, j);
  if (blockReason) return `${blockReason}.`;
  if (!isBedLimitReached()) return undefined;
  return `Sem espaço de canteiro (${game.maxBeds}/${game.maxBeds}): compre mais no mercado ou desfaça um vazio.`;
}

function whyNotWater(tile?: Tile): string | undefined {
  if (tile?.wet) {
    return rainStrength() > 0
      ? 'A chuva já está regando a horta hoje.'
      : 'Esse canteiro já está regado hoje.';
  }
  if (bag.water < 1) return 'Regador vazio. Encha no poço.';
  return tile?.isTilled ? undefined : 'Are a terra antes de regar.';
}

/** Visitors can only water beds in which something grows. */
function whyVisitorCannotWater(tile?: Tile): string | undefined {
  if (!tile?.crop) return 'Regue onde tem planta crescendo.';
  if (!tile.wet) return undefined;
  return isRaining() ? 'A chuva já está regando a horta.' : 'Esse canteiro já está regado.';
}

function whyNotPlant(crop: CropKey, tile?: Tile): string | undefined {
  const { name } = CROPS[crop];
  if (!tile?.isTilled) return 'Are a terra com a enxada primeiro.';
  if (tile.crop) return 'Esse canteiro já está plantado.';
  if (!inSeason(crop)) return `${name} só se planta ${seasonWhen(crop)}. Use outra semente.`;
  if (bag.seeds[crop] < 1) {
    return `Acabaram as sementes de ${name.toLowerCase()}. Compre no mercado.`;
  }
  return undefined;
}

function whyNotFertilise(tile?: Tile): string | undefined {
  if (!tile?.isTilled) return 'Are a terra antes de adubar.';
  if (tile.isFertilised) return 'Esse canteiro já está adubado.';
  return have('adubo') > 0 ? undefined : 'Sem adubo. Faça na composteira (Construir).';
}

/** Returns a message that says why an item can't be used on a square; undefined if it can. */
export function whyNotUse(item: string, i: number, j: number): string | undefined {
  const tile = getTile(i, j);
  const crop = cropOfSeeds(item);
  if (isRipe(tile)) return undefined;
  if (crop) return whyNotPlant(crop, tile);
  const tileWork = itemDefOf(item)?.tileWork;
  if (tileWork) return tileWork.whyNotUse(i, j, tile);
  if (item === 'machado') {
    if (tile?.crop) return CROP_IN_THE_WAY;
    // Don't suggest the hoe in the tutorial, which allows only the tool that it names. Guests have no tutorial.
    const toolHint =
      isTutorialOn() && actingGuest() === undefined
        ? ''
        : ` Para a horta, pegue a enxada${keyOf('enxada')}.`;
    return `Use o machado nas árvores.${toolHint}`;
  }
  return undefined;
}

// --- working on garden beds ---

/**
 * What a square looks like. A guest's request says what the guest saw, because another player may change the square
 * before the host gets the request.
 */
const TILE_LOOKS = ['ripe', 'planted', 'empty', 'ground'] as const;
export type TileLook = (typeof TILE_LOOKS)[number];

export const tileLook = (tile?: Tile): TileLook =>
  isRipe(tile) ? 'ripe' : tile?.crop ? 'planted' : tile?.isTilled ? 'empty' : 'ground';

const tileFields = {
  i: gridIndexSchema,
  j: gridIndexSchema,
  s: v.optional(v.picklist(TILE_LOOKS)),
};

/** Uses the item in the player's hand on a square of the crop grid. */
export const useOnTile = deed('tile', tileFields, ({ i, j, s: expectedLook }) => {
  if (!canStartAct()) return;
  const item = player.tool;
  const tile = getTile(i, j);
  // another player has changed the square since the click: the crop is gone, or the hoe would now remove a new bed
  if (expectedLook === 'ripe' && !isRipe(tile)) return;
  if (item === 'enxada' && expectedLook && expectedLook !== 'empty' && tileLook(tile) === 'empty')
    return;
  if (tile && isRipe(tile)) {
    useToolOnBed('semente', tile, () => harvest(tile)); // 'semente' stands for the bare hand
    return;
  }
  const tileWork = itemDefOf(item)?.tileWork;
  if (tileWork && !toolReady(item)) return;
  const refusal = whyNotUse(item, i, j);
  if (refusal) {
    toast(refusal);
    return;
  }

  if (tileWork) tileWork.run(tile ?? makeTile(i, j));
  else {
    const crop = cropOfSeeds(item);
    if (crop && tile) sowBed(tile, crop);
  }
});

/**
 * Starts using a tool on a bed; "semente" is a bare hand. `work` runs when the tool hits, unless the bed has been
 * replaced since, or `whyNotWork` returns a message.
 */
export function useToolOnBed(
  tool: string,
  tile: Tile,
  work: () => void,
  whyNotWork?: () => string | undefined,
) {
  startAct(tool, tile.x, tile.z);
  onImpact(() => {
    const isSameBed = getTile(tile.i, tile.j) === tile;
    const refusal = isSameBed ? whyNotWork?.() : undefined;
    if (refusal) toast(refusal);
    else if (isSameBed) work();
  });
}

const tillBed = (tile: Tile) =>
  useToolOnBed('enxada', tile, () => {
    setSoil(tile, true);
    sfx.till();
    burst(pointAbove(tile, 0.2), 0x7a5536, 8, 2, 3, 0.45);
    toolWear('enxada');
  });

/** Turns an empty bed back into plain ground when the player clicks it for the second time. */
function removeEmptyBed(tile: Tile) {
  const guestId = actingGuest();
  const { firstRemovalClick } = tile;
  const timeSinceClick =
    firstRemovalClick && firstRemovalClick.guestId === guestId
      ? game.time - firstRemovalClick.time
      : Number.POSITIVE_INFINITY;
  if (timeSinceClick < MIN_CLICK_INTERVAL || timeSinceClick >= MAX_CLICK_INTERVAL) {
    tile.firstRemovalClick = { guestId, time: game.time };
    toast('Clique de novo com a enxada para desfazer este canteiro.');
    return;
  }
  useToolOnBed(
    'enxada',
    tile,
    () => {
      removeTile(tile);
      sfx.till();
      burst(pointAbove(tile, 0.2), 0x6a9a3a, 8, 2, 3, 0.45);
      toast(`Canteiro desfeito. Canteiros: ${soilCount()}/${game.maxBeds}.`);
    },
    () => whyNotTill(tile.i, tile.j),
  );
}

const waterBed = (tile: Tile) =>
  useToolOnBed(
    'regador',
    tile,
    () => {
      bag.water--;
      setWet(tile, true);
      sfx.water();
      burst(pointAbove(tile, 0.6), 0x6fb8e8, 10, 1.2, 2, 0.5);
      reportVisitorHelp(wateringHelp, tileKey(tile.i, tile.j));
    },
    () => whyNotWater(tile),
  );

const sowBed = (tile: Tile, crop: CropKey) =>
  useToolOnBed(
    'semente',
    tile,
    () => {
      bag.seeds[crop]--;
      plant(tile, crop);
      sfx.plant();
    },
    () => whyNotPlant(crop, tile),
  );

const fertiliseBed = (tile: Tile) =>
  useToolOnBed(
    'semente',
    tile,
    () => {
      take('adubo', 1);
      setFert(tile, true);
      sfx.plant();
      burst(pointAbove(tile, 0.3), 0x9bc44a, 10, 1.5, 2.5, 0.45);
      floatText(pointAbove(tile, 1.4), 'Adubado: cresce mais rápido e rende o dobro', 'info', 1.4);
    },
    () => whyNotFertilise(tile),
  );

ITEMS.enxada.tileWork = {
  buttonLabel: 'Arar',
  whyNotUse: whyNotTill,
  aimPriority: (tile) => (tile?.isTilled || isBedLimitReached() ? 0 : 1),
  run: (tile) => (tile.isTilled ? removeEmptyBed(tile) : tillBed(tile)),
};
ITEMS.regador.tileWork = {
  buttonLabel: 'Regar',
  whyNotUse: (_i, _j, tile) => whyNotWater(tile),
  aimPriority: (tile) => (tile?.crop ? 1.5 : 1),
  whyVisitorCannotUse: whyVisitorCannotWater,
  run: waterBed,
};
ITEMS.adubo.tileWork = {
  buttonLabel: 'Adubar',
  whyNotUse: (_i, _j, tile) => whyNotFertilise(tile),
  run: fertiliseBed,
};

/** Removes a ripe crop from its bed. Returns how many items the harvest gives. */
function removeRipeCrop(tile: Tile): number {
  const harvestedCount = tile.isFertilised ? 2 : 1;
  removeCrop(tile);
  setWet(tile, false);
  setFert(tile, false);
  return harvestedCount;
}

/** Harvests the ripe crop of a bed. The player gets no experience if a worker harvests it. */
export const harvest = hook((tile: Tile, isByWorker = false): void => {
  if (!tile.crop || !isRipe(tile)) return;
  const crop = tile.crop.type;
  const { name, color, experience = 3 } = CROPS[crop];
  const harvestedCount = removeRipeCrop(tile);
  give(crop, harvestedCount);
  if (!isByWorker) reward('colheitas', experience);
  burst(pointAbove(tile, 0.5), Number(`0x${color.slice(1)}`), 10, 2, 4, 0.5);
  const isDoubled = harvestedCount > 1;
  floatTextOnFarm(
    tile,
    1.4,
    `+${countWithName(harvestedCount, name)}${isDoubled ? ' (adubo)' : ''}`,
    isDoubled ? 'gold' : 'info',
  );
  sfx.pickup();
  reportVisitorHelp(harvestingHelp, tileKey(tile.i, tile.j), { c: crop, n: harvestedCount });
});

// --- work that visitors do for the farm's owner; `key` is the tile key of the bed ---

const wateringHelp = defineVisitorHelp('regar', {
  apply: (key) => {
    const tile = tiles.get(key);
    if (!tile?.crop || tile.wet) return 0;
    setWet(tile, true);
    return 1;
  },
  ownerMessage: (bedCount) => plural(bedCount, 'canteiro regado', 'canteiros regados'),
});

const harvestingHelp = defineVisitorHelp('colher', {
  apply: (key, giveToOwner, { c: cropKey }) => {
    const tile = tiles.get(key);
    const type = tile?.crop?.type;
    if (!tile || !type || !isRipe(tile) || (cropKey && cropKey !== type)) return 0;
    const harvestedCount = removeRipeCrop(tile);
    giveToOwner(type, harvestedCount);
    return harvestedCount;
  },
  ownerMessage: (cropCount) => plural(cropCount, 'colhido', 'colhidos'),
});

export const plantingHelp = defineVisitorHelp('plantar', {
  apply: (key, _giveToOwner, { c: cropKey }) => {
    const tile = tiles.get(key);
    if (!tile?.isTilled || tile.crop || !isCrop(cropKey)) return 0;
    plant(tile, cropKey);
    return 1;
  },
  ownerMessage: (seedCount) => plural(seedCount, 'semente plantada', 'sementes plantadas'),
});
