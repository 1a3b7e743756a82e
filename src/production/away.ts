import { game, isPlayingOrInPanel } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { plural } from '../engine/core/texts';
import { runLater } from '../engine/core/timers';
import { CROPS } from '../engine/world/crop-kinds';
import { cropStage, growthRate, isRipe, refreshCrop, tiles } from '../farm/beds';
import { skipWorkTime } from '../farm/building/works';
import { buildings } from '../farm/buildings';
import { multiplayerRole } from '../farm/deed';
import { feedTimeOf, produceAt } from '../farm/feeding';
import { isCooking, stove, stoveDone, stoveTotal } from '../farm/interior/stove';
import { itemCountText } from '../farm/items';
import { saveGame, toast } from '../farm/page';
import { catchUp, pageSuspendedSince } from '../farm/saved';
import { markPlayerIdle } from '../shell/save-file';
import { stationRun } from './stations/station';

/** Shortest absence, in seconds, whose production is added when the player returns. */
const OFFLINE_MIN = 30;
/** Longest time, in seconds, for which production is added after an absence. */
const OFFLINE_MAX = 8 * 3600;

/** What became ready while nobody was playing. */
export interface AbsenceReport {
  /** number of crops that became ripe */
  ripeCropCount: number;
  /** number of products from animals */
  animalProductCount: number;
  /** number of building jobs that were finished */
  finishedJobCount: number;
  /** true if the dish on the stove is ready */
  isDishReady: boolean;
  /** goods finished by stations and hives, by item key */
  madeGoods: Record<string, number>;
}

/** Advances the farm's production by `seconds`, but not the time of day. Returns what became ready. */
export const advanceProduction = hook((seconds: number): AbsenceReport => {
  const countedSeconds = Math.min(seconds, OFFLINE_MAX);
  const report: AbsenceReport = {
    ripeCropCount: growCrops(countedSeconds),
    animalProductCount: 0,
    finishedJobCount: 0,
    isDishReady: false,
    madeGoods: {},
  };
  if (isCooking()) {
    stove.t = Math.min(stoveTotal(), stove.t + countedSeconds);
    report.isDishReady = stove.told = stoveDone();
  }
  const addGoods = (item: string, count: number) => {
    if (count) report.madeGoods[item] = (report.madeGoods[item] ?? 0) + count;
  };
  for (const building of buildings) {
    if (building.fed) {
      building.fedT += countedSeconds;
      const { honey: honeyBefore = 0 } = building;
      if (building.fedT >= feedTimeOf(building)) report.animalProductCount += produceAt(building);
      addGoods('mel', (building.honey ?? 0) - honeyBefore);
    }
    const goods = stationRun(building, countedSeconds);
    if (goods) addGoods(goods.item, goods.count);
  }
  report.finishedJobCount = skipWorkTime(countedSeconds);
  return report;
});

/** Grows the watered crops, without the bonus from bees. Returns how many became ripe. */
function growCrops(seconds: number): number {
  let ripeCount = 0;
  for (const tile of tiles.values()) {
    const { crop } = tile;
    if (!crop || !tile.wet || isRipe(tile)) continue;
    crop.grownTime = Math.min(CROPS[crop.type].grow, crop.grownTime + seconds * growthRate(tile));
    if (cropStage(crop) === crop.stage) continue;
    refreshCrop(tile);
    if (isRipe(tile)) ripeCount++;
  }
  return ripeCount;
}

/** Formats a duration: "1 h 30 min", "12 min". */
function fmtAway(seconds: number): string {
  if (seconds < 3600) return `${Math.max(1, Math.round(seconds / 60))} min`;
  const minutes = Math.floor((seconds % 3600) / 60);
  return `${Math.floor(seconds / 3600)} h${minutes ? ` ${minutes} min` : ''}`;
}

/** Message that tells the returning player what became ready; empty if nothing did. */
export function awayText(seconds: number, report: AbsenceReport): string {
  const { mel = 0, racao = 0, adubo = 0, flecha = 0 } = report.madeGoods;
  const messages = [
    report.ripeCropCount && plural(report.ripeCropCount, 'planta pronta', 'plantas prontas'),
    report.isDishReady && 'comida pronta no fogão',
    report.animalProductCount && plural(report.animalProductCount, 'ovo ou leite', 'ovos e leites'),
    mel && `${itemCountText(mel, 'mel')} na colmeia`,
    report.finishedJobCount && plural(report.finishedJobCount, 'obra pronta', 'obras prontas'),
    racao && `${itemCountText(racao, 'racao')} no celeiro`,
    adubo && `${itemCountText(adubo, 'adubo')} na composteira`,
    flecha && `${itemCountText(flecha, 'flecha')} na carpintaria`,
  ].filter(Boolean);
  if (!messages.length) return '';
  return `Enquanto você esteve fora (${fmtAway(Math.min(seconds, OFFLINE_MAX))}): ${messages.join(' · ')}`;
}

/** True while a multiplayer room loads its farm and adds what was produced while the room was empty. */
export const isRoomCatchingUp = hook((): boolean => false);

/** Adds the production since `startTime`, in ms since the epoch. Returns the message for the player. */
function catchUpSince(startTime: number): string {
  const seconds = (Date.now() - startTime) / 1000;
  return seconds >= OFFLINE_MIN ? awayText(seconds, advanceProduction(seconds)) : '';
}

catchUp.answer((savedAt) => {
  if (simulatedUntil) simulatedUntil = Date.now();
  if (!savedAt || (multiplayerRole() && !isRoomCatchingUp())) return;
  const message = catchUpSince(savedAt);
  if (!message) return;
  runLater(1.8, () => {
    if (game.state !== 'menu') toast(message);
  });
});

/** Time up to which the farm has been simulated, in ms since the epoch; 0 before the first frame. */
let simulatedUntil = 0;

/**
 * Called every frame. No frames run while the page is hidden, the device sleeps or the WebGL context is lost, so the
 * next frame adds the production of the missed time.
 */
export function catchUpAfterPause(): void {
  const lastFrameTime = simulatedUntil;
  simulatedUntil = Date.now();
  if (
    !lastFrameTime ||
    simulatedUntil - lastFrameTime < OFFLINE_MIN * 1000 ||
    !isPlayingOrInPanel() ||
    multiplayerRole()
  )
    return;
  markPlayerIdle();
  playerReturned();
  const message = catchUpSince(lastFrameTime);
  if (message) toast(message);
  saveGame();
}

/**
 * Called when the player returns after a pause. The missed production hasn't been added yet, so the farm is still as
 * the player left it.
 */
export const playerReturned = hook((): void => {});

/** If more ms than this pass between two frames, the game was paused. */
const MAX_FRAME_GAP = 2000;

pageSuspendedSince.answer(() =>
  !multiplayerRole() && simulatedUntil && Date.now() - simulatedUntil > MAX_FRAME_GAP
    ? simulatedUntil
    : null,
);
