import { fence } from '../../defence/fence/fence';
import { fenceToggle, gateAt } from '../../defence/fence/gates';
import { game } from '../../engine/core/game';
import { nearest } from '../../engine/core/maths';
import { cropOfSeeds } from '../../engine/world/crop-kinds';
import { TILE } from '../../engine/world/landmarks';
import { spots } from '../../engine/world/spots';
import { startAct, turnPlayerTo } from '../../farm/actions';
import { animals, canProduce, homeOf } from '../../farm/animals/animals';
import { collectAnimalAt } from '../../farm/animals/collecting';
import { getTile, isRipe, tileKey } from '../../farm/beds';
import { obraChave, obraFalta } from '../../farm/building/speed-up';
import { works } from '../../farm/building/works';
import { itemDefOf } from '../../farm/items';
import { toast } from '../../farm/page';
import { CLICK_REACH, distanceToPlayer, player, REACH } from '../../farm/player';
import { toolReady } from '../../farm/tools';
import { parseSpotId } from '../../farm/use';
import { act, PRESS_ACTIONS } from '../../shell/controls/act';
import {
  canTargetEmptyTile,
  distTo,
  findTarget,
  spotDist,
  type Target,
  USE_DISTANCE,
} from '../../shell/controls/targets';
import {
  findFirstAction,
  findUseAction,
  USE_ACTION_FINDERS,
} from '../../shell/controls/use/action-finders';
import { aimTile, aimValue } from '../../shell/controls/use/field-aim';
import { findAttackAction } from '../../shell/controls/use/fighting';
import { createTurnAndUseAction } from '../../shell/controls/use/nearest';
import { hasNothingToDo } from '../../shell/controls/use/player-position';
import { anelOk } from '../../shell/controls/use/rings';
import type { UseAction } from '../../shell/controls/use/spot-use';
import { runWhenPlayerIsFree } from '../../shell/controls/waiting-actions';
import { selectTool } from '../../shell/hotbar';
import { visita } from '../visit/state';
import { ajSoPode, explainHelp } from './arrival';
import {
  ajSemTem,
  ajSpot,
  ajTile,
  canPlantIn,
  isClosedToVisitors,
  isSpotOfferedToVisitors,
} from './beds-and-spots';
import { AJUDA } from './help';
import { ajConsertoJan, ajTemVideo, offerBuildingWorkHelp } from './offers';
import { ajPodePegar } from './yields';

declare module '../../farm/items' {
  interface ToolDef {
    /** message for a visitor who uses this tool where there is nothing to do */
    hintForVisitors?: string;
  }
}

// --- clicks and taps ---

/** Kinds of targets that visitors can't use. `varv` is a tree in the valley. */
const KINDS_CLOSED_TO_VISITORS: ReadonlySet<Target['kind']> = new Set(['worker', 'varv', 'fire']);

act.wrap((inner) => (target) => {
  // targets with `visitorAccess` work as on the player's own farm, but their yield goes to the owner
  const worksNormally = !visita.on || PRESS_ACTIONS[target.kind]?.visitorAccess;
  if (worksNormally || (target.kind === 'tile' && player.tool === 'vara')) inner(target);
  else if (!KINDS_CLOSED_TO_VISITORS.has(target.kind) && game.state === 'playing' && !player.act)
    ajudaAct(target);
});

// visitors can click an empty bed with any item in hand: they get the seeds for it by watching a video
canTargetEmptyTile.wrap((inner) => (tile) => inner(tile) || (visita.on && !!tile?.isTilled));

// show no hint for what visitors can't use, nor for planting and feeding if this device can't show videos
findTarget.wrap((inner) => (...args) => {
  const target = inner(...args);
  if (!visita.on) return target;
  if (KINDS_CLOSED_TO_VISITORS.has(target.kind))
    return { ...target, detail: target.kind === 'worker' ? target.worker.status : '' };
  if (target.kind === 'deer' || (target.kind === 'spot' && !isSpotOfferedToVisitors(target.id)))
    return { ...target, detail: '' };
  const needsVideo =
    target.kind === 'animal'
      ? !target.animal.ready && canProduce(target.animal) && !homeOf(target.animal)?.fed
      : target.kind === 'tile' && !getTile(target.i, target.j)?.crop;
  return needsVideo && !ajTemVideo() ? { ...target, detail: '' } : target;
});

/** Handles a visitor's click on a target that works differently during a visit. */
function ajudaAct(target: Target) {
  if (distTo(target) > CLICK_REACH) {
    toast('Chegue mais perto.');
    return;
  }
  if (target.kind === 'spot') {
    turnPlayerTo(target.x, target.z);
    ajSpot(target.id);
  } else if (target.kind === 'tile') ajTile(target.i, target.j);
  else if (target.kind === 'fence') fenceToggle(target.piece);
  else ajSoPode();
}

// --- the Use action ---

/**
 * Finds the nearest animal or spot where a visitor can do something now. With `onlySpotsWithNothingToDo`, finds the
 * nearest spot where nothing needs to be done now: if the visitor uses it, a message says so.
 */
function findAnimalOrSpotAction(onlySpotsWithNothingToDo: boolean): UseAction | null {
  const animal = nearest(
    animals,
    (candidate) =>
      !onlySpotsWithNothingToDo && candidate.ready && ajPodePegar(candidate)
        ? distanceToPlayer(candidate.pos)
        : Infinity,
    USE_DISTANCE,
  );
  const spot = nearest(
    spots,
    (s) =>
      isSpotOfferedToVisitors(s.id) && hasNothingToDo(s) === onlySpotsWithNothingToDo
        ? spotDist(s)
        : Infinity,
    animal ? distanceToPlayer(animal.pos) : USE_DISTANCE,
  );
  if (spot) {
    const buttonLabel = onlySpotsWithNothingToDo
      ? null
      : (parseSpotId(spot.id).kind?.buttonLabel ?? 'Usar');
    return { ...createTurnAndUseAction(spot, ajSpot), buttonLabel };
  }
  if (!animal) return null;
  const collect = () => {
    if (player.act) return;
    startAct('semente', animal.pos.x, animal.pos.z);
    collectAnimalAt({ n: animals.indexOf(animal) });
  };
  return { buttonLabel: 'Pegar', use: collect };
}

function findGate(): UseAction | null {
  const gate = gateAt(player.pos, 2);
  if (!gate) return null;
  return {
    buttonLabel: fence.open.has(gate.key) ? 'Fechar' : 'Abrir',
    use: () => fenceToggle(gate),
  };
}

/** Finds the action for the bed in front of the player; null if a visitor can't do anything there. */
function findBedAction(): UseAction | null {
  const { i, j } = aimTile();
  if (!aimValue(i, j, player.tool)) return null;
  const tile = getTile(i, j);
  const canPlant = canPlantIn(tile);
  const toolButtonLabel = canPlant
    ? 'Plantar'
    : (itemDefOf(player.tool)?.tileWork?.buttonLabel ?? null);
  const buttonLabel = isRipe(tile) ? 'Colher' : toolButtonLabel;
  const usesHeldItem = canPlant ? !!cropOfSeeds(player.tool) : !isRipe(tile);
  const use = () => runWhenPlayerIsFree(() => ajTile(i, j), { x: i * TILE, z: j * TILE }, true);
  return { buttonLabel, usesHeldItem, aimedTile: { i, j }, use };
}

/** Finds the action for the nearest building job that isn't about to finish. */
function findBuildingWorkAction(): UseAction | null {
  const distanceToWork = (work: (typeof works)[0]) =>
    Math.max(0, distanceToPlayer(work) - Math.max(work.width, work.depth) / 2);
  const nearestWork = nearest(
    works,
    (work) => (obraFalta(work) > 1 ? distanceToWork(work) : Infinity),
    REACH,
  );
  return (
    nearestWork && {
      buttonLabel: ajTemVideo() ? 'Ajudar' : null,
      use: () => offerBuildingWorkHelp(obraChave(nearestWork)),
    }
  );
}

/** Finds the action in the mine. Spots that visitors can't use get no label. */
function findMineAction(): UseAction | null {
  const action = USE_ACTION_FINDERS.inside();
  return action?.spotId && isClosedToVisitors(action.spotId)
    ? { buttonLabel: null, use: explainHelp }
    : action;
}

/** Functions that find the Use action during a visit: the first that returns one is used. */
const VISIT_ACTION_FINDERS: readonly (() => UseAction | null)[] = [
  () => USE_ACTION_FINDERS.vein(),
  findMineAction,
  () => USE_ACTION_FINDERS.hint(),
  () => USE_ACTION_FINDERS.fishing(),
  () => findAnimalOrSpotAction(false),
  findGate,
  () => USE_ACTION_FINDERS.tree(),
  () => USE_ACTION_FINDERS.rock(),
  findBedAction,
  () => (ajTemVideo() ? findBuildingWorkAction() : null),
  () => (ajSemTem() ? null : findAnimalOrSpotAction(true)),
  findBuildingWorkAction, // without videos, only explains that speeding up a building job needs one
  () => ({ buttonLabel: null, aimedTile: aimTile(), use: explainNothingToDo }),
];

/** Tells the visitor why there is nothing to do. */
function explainNothingToDo() {
  if (player.act) return;
  const { i, j } = aimTile();
  const tile = getTile(i, j);
  const { tool, tileWork } = itemDefOf(player.tool) ?? {};
  // at an empty bed, a tool that isn't meant for beds gets its own hint, instead of an offer to plant
  if (!tile?.isTilled || tile.crop || !tool || tileWork) ajTile(i, j, explainHelp);
  else if (tool.hintForVisitors) toast(tool.hintForVisitors);
  else explainHelp();
}

findUseAction.wrap((inner) => () => (visita.on ? findFirstAction(VISIT_ACTION_FINDERS) : inner()));
// no fighting during a visit
findAttackAction.wrap((inner) => () => (visita.on ? null : inner()));

// --- beds and spots that are highlighted ---

aimValue.wrap((inner) => (i, j, item) => {
  if (!visita.on) return inner(i, j, item);
  const tile = getTile(i, j);
  if (isRipe(tile)) return AJUDA.plant.has(tileKey(i, j)) ? 0 : 2;
  if (canPlantIn(tile)) return 1;
  const tileWork = itemDefOf(item)?.tileWork;
  return tileWork?.whyVisitorCannotUse && !tileWork.whyVisitorCannotUse(tile)
    ? (tileWork.aimPriority?.(tile) ?? 1)
    : 0;
});

anelOk.wrap((inner) => (spot) => (visita.on ? isSpotOfferedToVisitors(spot.id) : inner(spot)));

// --- offers to repair a broken tool, for watching a video ---

const offerRepair = (tool: string) => visita.on && game.state === 'playing' && ajConsertoJan(tool);

selectTool.after(() => {
  if (!AJUDA.refusedRepairs.has(player.tool)) offerRepair(player.tool);
});
toolReady.wrap((inner) => (tool, quiet) => (quiet || !offerRepair(tool)) && inner(tool, quiet));
