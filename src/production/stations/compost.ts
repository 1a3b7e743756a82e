import { html } from 'lit-html';
import { Group } from 'three';
import { add, stdMat } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { gIco } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { fmtN, plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import type { buildCompostModel } from '../../engine/models/compost';
import { cropKeys, isCrop } from '../../engine/world/crop-kinds';
import { playerLevel } from '../../engine/world/land';
import { give, have } from '../../farm/bag';
import { setFert } from '../../farm/beds';
import { whyNotStorableNow } from '../../farm/building/stash';
import { itemCountText, itemName } from '../../farm/items';
import { keyOf } from '../../farm/page';
import { STATIONS, type StationOption } from './station';

declare module '../../farm/buildings' {
  interface Building {
    /** the compost bin's moving parts */
    compostModel?: ReturnType<typeof buildCompostModel>;
  }
}

declare module '../../farm/beds' {
  interface Tile {
    /** the grains of fertiliser on it */
    fertiliserGrains?: Group | null;
  }
}

/** Compost points that the bin needs for one unit of fertiliser. */
const COMPOST_PTS = 4;
/** Seconds of work for one unit of fertiliser. */
const COMPOST_SEC = 15;

/** Compost points that one item gives: 2 for straw ("gosma"), 1 for a crop, none for the rest. */
const compostPts = (item: string) => (item === 'gosma' ? 2 : isCrop(item) ? 1 : 0);

const makeStationOption = (item: string): StationOption => {
  const points = compostPts(item);
  const hint = `${plural(points, 'ponto', 'pontos')} cada`;
  return { item, name: itemName(item), icon: item, ownedCount: have(item), hint };
};

STATIONS.composteira = {
  title: 'Composteira',
  icon: 'b_composteira',
  jobTitles: ['Ajudante', 'Ajudante'],
  markHeight: 2.4,
  intro: 'Colheita vale 1 ponto e palha vale 2. A cada 4 pontos sai 1 adubo.',
  workPlace: { x: -1.35, z: 0.8, yaw: Math.PI / 2, tool: 'fork', workKind: 'fork' },
  idleHint: 'Ponha colheita ou palha para virar adubo',
  orderVerb: 'Compostar',
  countedNoun: ['item', 'itens'],
  noItemsText:
    'Sem colheita nem palha na mochila. Colha algo ou espante os espantalhos assombrados à noite (eles deixam palha).',
  maxCountByLevel: () => 4 + playerLevel(),
  stockHtml: () =>
    html`<span title="Adubo na mochila">${ico('adubo', 's')}<b>${fmtN(have('adubo'))}</b></span>`,
  options: () => ['gosma', ...cropKeys()].filter((item) => have(item) > 0).map(makeStationOption),
  maxCountByMaterial: (_building, { ownedCount }) => ownedCount,
  cost: (_building, { item }, count) => ({ [item]: count }),
  producedGoods: (building, { item }, count) => {
    return {
      item: 'adubo',
      count: Math.floor(((building.leftoverPoints ?? 0) + count * compostPts(item)) / COMPOST_PTS),
    };
  },
  workSeconds: (building, { item }, count) =>
    Math.floor(((building.leftoverPoints ?? 0) + count * compostPts(item)) / COMPOST_PTS) *
    COMPOST_SEC,
  onStart: (building, { item }, count) => {
    building.leftoverPoints =
      ((building.leftoverPoints ?? 0) + count * compostPts(item)) % COMPOST_PTS;
  },
  note: ({ leftoverPoints }, { item }, count, goods) => {
    const leftoverText = leftoverPoints
      ? ` (+${leftoverPoints} que ${leftoverPoints === 1 ? 'sobrou' : 'sobraram'})`
      : '';
    const tooFewText = goods.count ? '' : ` · faltam pontos: cada adubo pede ${COMPOST_PTS}`;
    return `${plural(count * compostPts(item), 'ponto', 'pontos')}${leftoverText} → ${itemCountText(goods.count, 'adubo')}${tooFewText}`;
  },
  tooLittleText: () =>
    `Faltam pontos: cada adubo pede ${COMPOST_PTS} (colheita vale 1, palha vale 2).`,
  progressText: ({ item, count }) => `Compostando ${itemCountText(count, item)}`,
  give: (_building, { goods }) => {
    give('adubo', goods.count);
    return `Você pegou ${itemCountText(goods.count, 'adubo')}. Use${keyOf('adubo')} num canteiro arado.`;
  },
  updateModel: ({ compostModel, job, leftoverPoints = 0 }) => {
    if (!compostModel) return;
    const level = Math.min(1, (leftoverPoints + (job ? job.goods.count * COMPOST_PTS : 0)) / 24);
    compostModel.compostHeap.scale.y = 0.08 + 0.78 * level;
    compostModel.sprouts.position.y = 0.04 + compostModel.compostHeap.scale.y;
    compostModel.sprouts.visible = level > 0.05;
    compostModel.sack.visible = job?.done ?? false;
  },
};

whyNotStorableNow.wrap((inner) => (building) => {
  // a bin with leftover compost points may be stored, because the player has no way to take the points out
  const isInUse = building.type === 'composteira' && building.job;
  return isInUse ? 'Esvazie a composteira antes de guardar (pegue o adubo).' : inner(building);
});

/** Positions of the grains on a bed, relative to its centre, in metres. */
const FERTILISER_GRAIN_POSITIONS = [
  [-0.45, -0.4],
  [0.4, -0.3],
  [-0.1, 0.1],
  [0.35, 0.42],
  [-0.4, 0.38],
  [0.05, -0.5],
  [0.5, 0.1],
] as const;

/** Material of all grains of fertiliser. */
const fertiliserGrainMaterial = once(() => stdMat(0x6b8a3a));

setFert.after((_, tile, isFertilised) => {
  if (isFertilised && !tile.fertiliserGrains) {
    const grains = new Group();
    for (const [x, z] of FERTILISER_GRAIN_POSITIONS)
      add(grains, gIco(0.06), fertiliserGrainMaterial(), x, 0.14, z, false);
    grains.position.set(tile.x, 0, tile.z);
    scene.add(grains);
    tile.fertiliserGrains = grains;
  } else if (!isFertilised && tile.fertiliserGrains) {
    tile.fertiliserGrains.removeFromParent();
    tile.fertiliserGrains = null;
  }
});
