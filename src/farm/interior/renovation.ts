import { game } from '../../engine/core/game';
import { lerp } from '../../engine/core/maths';
import { pointAbove } from '../../engine/core/points';
import { setFields } from '../../engine/core/set';
import { capitalize, countWithName, falta, fmtTime } from '../../engine/core/texts';
import { burst } from '../../engine/effects/particles';
import { ringFx } from '../../engine/effects/rings';
import { shake } from '../../engine/effects/shake';
import { buildScaffold } from '../../engine/models/scaffold';
import { sfx } from '../../engine/sound/sfx';
import { gates } from '../../engine/world/gates';
import { farmHouse } from '../../engine/world/house-and-well';
import { containsPoint, playerLevel, type Rect, rectOwned } from '../../engine/world/land';
import { HOUSE, START, TILE, WELL } from '../../engine/world/landmarks';
import { rockRadius, rocks } from '../../engine/world/rocks';
import { findSpot, spots } from '../../engine/world/spots';
import { trees } from '../../engine/world/trees';
import { give } from '../bag';
import { tileCentre, tiles } from '../beds';
import { arrange, unpickArrange } from '../building/arrange';
import { animateBuilders, removeBuilders } from '../building/builders';
import { l2w, squareAround } from '../building/geometry';
import { removePath } from '../building/path';
import { addSite, canDeliver, removeSiteVisual, SITE_KINDS } from '../building/sites';
import { buildings, paths, type Site, sites } from '../buildings';
import { BUILDS, costText, footprint, overlap } from '../catalogue';
import { deed, multiplayerRole } from '../deed';
import { XP } from '../experience';
import {
  type HouseLevelDef,
  house,
  houseL,
  houseRect,
  houseWallsAction,
  nextHouseLevel,
  setHouseLevel,
} from '../house';
import { reward, spend } from '../money';
import { showNewsBanner } from '../news';
import { saveGame, toast } from '../page';
import { inside, player } from '../player';
import { RELOAD_GUESTS_WHEN_CHANGED } from '../shared';
import { useSpot, usoNaMarca } from '../use';

declare module '../buildings' {
  interface Site {
    /** seconds of work on the house so far; undefined while materials are missing */
    workedTime?: number | undefined;
  }
}

// These are getters, because the next level changes during play, and its price may change, too.
BUILDS.reforma = {
  get name() {
    return `Reforma: ${(nextHouseLevel() ?? houseL()).name}`;
  },
  get cost() {
    return nextHouseLevel()?.cost ?? {};
  },
  get coins() {
    return nextHouseLevel()?.coins ?? 0;
  },
  get width() {
    return (nextHouseLevel() ?? houseL()).width;
  },
  get depth() {
    return (nextHouseLevel() ?? houseL()).depth;
  },
  hidden: true,
  category: 'casa',
};

/** Returns the site of the house's renovation, if there is one. */
export const reformaSite = () => sites.find((site) => site.type === 'reforma');
RELOAD_GUESTS_WHEN_CHANGED.reforma = () => reformaSite()?.workedTime !== undefined;

/** Returns how long the renovation takes, in seconds. */
const renovationTime = () => nextHouseLevel()?.buildTime ?? 120;

/** Returns how much of the renovation is done, as a share from 0 to 1. */
export const renovationProgress = ({ workedTime = 0 }: Site) =>
  Math.min(1, workedTime / renovationTime());
/** Returns how many seconds the renovation still takes. */
export const renovationTimeLeft = ({ workedTime = 0 }: Site) =>
  Math.max(0, renovationTime() - workedTime);

// --- is there enough space? ---

/** Returns why the house can't grow to a level, as a text for the player; null if it can. */
export function houseBlock(level: HouseLevelDef): string | null {
  const ground = houseRect(level);
  const isTouchingHouse = ({
    type,
    x,
    z,
    quarterTurns,
  }: {
    type: string;
    x: number;
    z: number;
    quarterTurns: number;
  }) => overlap(ground, footprint(type, x, z, quarterTurns), 0.1);
  const hasBeds = [...tiles.values()].some(
    ({ isTilled, i, j }) => isTilled && overlap(ground, squareAround(i * TILE, j * TILE, 0.75)),
  );
  if (!rectOwned(ground.x0, ground.x1, ground.z0, ground.z1)) {
    return 'A casa nova não cabe no seu terreno aqui: mude a casa de lugar em Reorganizar.';
  }
  if (buildings.some(isTouchingHouse)) {
    return 'Tem construção encostada na casa: afaste com Reorganizar antes da reforma.';
  }
  if (sites.some((site) => site.type !== 'reforma' && isTouchingHouse(site)))
    return 'Tem uma obra encostada na casa.';
  if (hasBeds) {
    return 'Tem canteiro em volta da casa: desfaça com a enxada (clique duas vezes) antes da reforma.';
  }
  if (gates.some((gate) => overlap(ground, squareAround(gate.x, gate.z, 1.6)))) {
    return 'A casa nova taparia a porteira: mude a casa de lugar em Reorganizar.';
  }
  if (overlap(ground, squareAround(WELL.x, WELL.z, 1.1))) {
    return 'O poço está encostado na casa: afaste com Reorganizar.';
  }
  if (
    trees.some(
      (tree) => tree.stage !== 'gone' && overlap(ground, squareAround(tree.x, tree.z, 0), 0.6),
    )
  ) {
    return 'Tem árvore ou toco encostado na casa: use o machado.';
  }
  if (
    rocks.some(
      (rock) =>
        rock.stage !== 'gone' && overlap(ground, squareAround(rock.x, rock.z, rockRadius(rock))),
    )
  ) {
    return 'Tem pedra encostada na casa: use a picareta.';
  }
  return null;
}

/** Starts the renovation of the house. The coins are paid now, and the materials are delivered later. */
export const startReforma = deed('reforma', {}, () => {
  const nextLevel = nextHouseLevel();
  if (!nextLevel || reformaSite()) return;
  const { name, requiredLevel = 1, coins = 0, cost: materials = {} } = nextLevel;
  const level = playerLevel();
  const refusal =
    level < requiredLevel
      ? `Para reformar para ${name} você precisa estar no nível ${requiredLevel} (agora: nível ${level}).`
      : game.coins < coins
        ? `${capitalize(falta(countWithName(coins - game.coins, 'moeda')))} para começar a reforma.`
        : houseBlock(nextLevel);
  if (refusal) {
    toast(refusal);
    return;
  }
  spend(coins, 'obras', 'reforma da casa');
  // a friend may start it while the host is moving the house
  if (arrange.current?.heldThing?.type === 'casa') unpickArrange();
  addSite('reforma', HOUSE.x, HOUSE.z, HOUSE.quarterTurns);
  sfx.till();
  toast(`Reforma começou! Traga ${costText(materials)} e toque na casa para entregar.`);
});

// --- the site ---

/** Returns where the materials lie, relative to the house: left of the door, seen from outside. */
function plankPilePosition() {
  const currentLevel = houseL();
  const nextLevel = nextHouseLevel() ?? houseL();
  return { x: -(currentLevel.width + nextLevel.width) / 4 - 0.5, z: nextLevel.depth / 2 - 0.4 };
}

/** Removes the spot where materials are delivered. */
const removeDeliverySpot = ({ id }: Site) => {
  const index = spots.findIndex((spot) => spot.id === `obra:${id}`);
  if (index >= 0) spots.splice(index, 1);
};

SITE_KINDS.reforma = {
  onAdded: (site) => {
    if (!site.model) return;
    const { group, plankPile, fill } = site.model;
    const pilePoint = plankPilePosition();
    plankPile.position.set(pilePoint.x, 0, pilePoint.z);
    fill.visible = false;
    const { width, depth } = BUILDS.reforma as HouseLevelDef;
    group.add(buildScaffold(width, depth));
    const spot = findSpot(`obra:${site.id}`);
    if (spot) {
      const { x, z } = l2w(site, pilePoint.x, pilePoint.z);
      setFields(spot, {
        x,
        z,
        radius: 1.4,
        rect: squareAround(x, z, 1.1),
        label: 'Reforma da casa',
      });
    }
  },
  onRemoved: removeRenovationBuilders,
  onDelivered: (site) => {
    beginConstruction(site, 0);
    sfx.level();
    toast(
      `Material completo! A reforma leva ${fmtTime(renovationTime())}. Pode continuar jogando.`,
    );
    saveGame();
  },
  whyNoDelivery: (site) =>
    site.workedTime === undefined
      ? null
      : `A casa está em reforma: ${falta(fmtTime(renovationTimeLeft(site)))}.`,
  getTimer: ({ workedTime }) =>
    workedTime === undefined ? null : Math.round(workedTime * 10) / 10,
  restoreTimer: beginConstruction,
};

/**
 * Starts the builders' work. After loading, `seconds` says how long they have already worked. From now on, the player
 * can't deliver materials.
 */
function beginConstruction(site: Site, seconds: number) {
  site.workedTime = seconds;
  removeDeliverySpot(site);
}

// during the renovation, the player uses the house's walls to bring materials, or to see the progress
houseWallsAction.wrap((usualAction) => () => {
  const site = reformaSite();
  if (!site) return usualAction();
  const isMissingMaterials = site.workedTime === undefined;
  const hasMaterials = isMissingMaterials && canDeliver(site);
  // without materials to deliver, a player in front of the door goes in
  const use = () =>
    !hasMaterials && usoNaMarca('casa') ? usualAction().use() : useSpot(`obra:${site.id}`);
  return isMissingMaterials
    ? {
        subtitle: 'Clique para entregar o material da reforma',
        buttonLabel: 'Entregar',
        use,
        hasMaterials,
      }
    : {
        subtitle: `Em reforma: ${Math.floor(100 * renovationProgress(site))}%`,
        buttonLabel: 'Obra',
        use,
        hasMaterials,
      };
});

// --- building the new house ---

/** The renovation's builders, and where they work, for `animateBuilders`; null while nobody works. */
let builderAnimation: Parameters<typeof animateBuilders>[0] | null = null;

function removeRenovationBuilders(_site?: Site) {
  if (builderAnimation) removeBuilders(builderAnimation);
  builderAnimation = null;
}

/** Continues the renovation: the builders move, and the pile of materials shrinks. */
export function updateReforma(dt: number): void {
  const site = reformaSite();
  if (site?.workedTime === undefined) return;
  site.workedTime += dt;
  const { x, z, quarterTurns } = site;
  const { width, depth } = BUILDS.reforma as HouseLevelDef;
  builderAnimation ??= {
    x,
    z,
    quarterTurns,
    width,
    depth,
    site,
    plankPilePosition: plankPilePosition(),
    hasScaffold: true,
  };
  animateBuilders(builderAnimation, dt);
  site.model?.plankPile.scale.setScalar(lerp(1, 0.25, renovationProgress(site)));
  // the host tells its guests when the house is finished
  if (site.workedTime >= renovationTime() && multiplayerRole() !== 'guest') doneReforma(site);
}

/** Finishes the renovation: the new house replaces the old one. */
export function doneReforma(site: Site): void {
  const nextLevel = nextHouseLevel();
  removeSiteVisual(site);
  if (!nextLevel) return;
  const returnedStoneCount = removePathsUnder(houseRect(nextLevel));
  setHouseLevel(house.lvl + 1);
  movePlayerOut();
  burst(pointAbove(HOUSE, 1.5), 0xc9a46a, 34, 5, 6, 0.9, 1.4);
  ringFx(pointAbove(HOUSE, 0.1), 0xfbf3df, 1, Math.max(nextLevel.width, nextLevel.depth), 0.8);
  sfx.level();
  shake(0.25);
  reward('obras', 2 * XP.obra);
  const bonusText = returnedStoneCount
    ? ` · +${countWithName(returnedStoneCount, 'pedra')} do caminho`
    : '';
  showNewsBanner(
    `Casa nível ${house.lvl}`,
    `${nextLevel.name} · fogão com ${nextLevel.cook} porções${bonusText}`,
  );
  saveGame();
}

/** Removes stone paths under the new house. Returns how many stones the player gets back. */
function removePathsUnder(ground: Rect): number {
  const coveredPaths = [...paths].filter((key) => {
    const { x, z } = tileCentre(key);
    return overlap(ground, squareAround(x, z, 0), 0.5);
  });
  for (const key of coveredPaths) removePath(key);
  if (coveredPaths.length) give('pedra', coveredPaths.length);
  return coveredPaths.length;
}

/** Moves the player out if the new house was built around them. */
function movePlayerOut() {
  if (containsPoint(farmHouse.obs, player.pos) && !inside.isAwayFromFarm)
    player.pos.set(START.x, 0, START.z);
}
