import { game, inPlay } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { runLater } from '../engine/core/later';
import { plural } from '../engine/core/texts';
import { CROPS } from '../engine/world/crop-kinds';
import { cropStage, growthRate, isRipe, refreshCrop, tiles } from '../farm/beds';
import { skipWorkTime } from '../farm/building/works';
import { buildings } from '../farm/buildings';
import { netMode } from '../farm/deed';
import { feedTimeOf, produceAt } from '../farm/feeding';
import { isCooking, stove, stoveDone, stoveTotal } from '../farm/interior/stove';
import { itemCountText } from '../farm/items';
import { saveGame, toast } from '../farm/page';
import { catchUp, suspendedSince } from '../farm/saved';
import { markIdle } from '../shell/save-file';
import { stationRun } from './stations/station';

/** Shortest absence, in seconds, after which the farm catches up. */
const OFFLINE_MIN = 30;
/** Longest absence, in seconds, for which the farm catches up. */
const OFFLINE_MAX = 8 * 3600;

/** What became ready while nobody was playing. */
export interface AbsenceReport {
  /** ripe crops */
  crops: number;
  /** animal products */
  animals: number;
  /** finished building works */
  works: number;
  /** true if the dish on the stove is ready */
  stove: boolean;
  /** goods finished by stations and hives, by item key */
  made: Record<string, number>;
}

/** Advances the farm's production by `seconds`, but not the time of day. Returns what became ready. */
export const simulateAbsence = hook((seconds: number): AbsenceReport => {
  const sec = Math.min(seconds, OFFLINE_MAX);
  const report: AbsenceReport = {
    crops: growCrops(sec),
    animals: 0,
    works: 0,
    stove: false,
    made: {},
  };
  if (isCooking()) {
    stove.t = Math.min(stoveTotal(), stove.t + sec);
    report.stove = stove.told = stoveDone();
  }
  const addGoods = (k: string, n: number) => {
    if (n) report.made[k] = (report.made[k] ?? 0) + n;
  };
  for (const building of buildings) {
    if (building.fed) {
      building.fedT += sec;
      const { honey = 0 } = building;
      if (building.fedT >= feedTimeOf(building)) report.animals += produceAt(building);
      addGoods('mel', (building.honey ?? 0) - honey);
    }
    const out = stationRun(building, sec);
    if (out) addGoods(out.k, out.n);
  }
  report.works = skipWorkTime(sec);
  return report;
});

/** Grows the watered crops, without the bonus from bees. Returns how many became ripe. */
function growCrops(sec: number): number {
  let ripe = 0;
  for (const tile of tiles.values()) {
    const { crop } = tile;
    if (!crop || !tile.wet || isRipe(tile)) continue;
    crop.g = Math.min(CROPS[crop.type].grow, crop.g + sec * growthRate(tile));
    if (cropStage(crop) === crop.stage) continue;
    refreshCrop(tile);
    if (isRipe(tile)) ripe++;
  }
  return ripe;
}

/** Formats a duration: "1 h 30 min", "12 min". */
function fmtAway(sec: number): string {
  if (sec < 3600) return `${Math.max(1, Math.round(sec / 60))} min`;
  const minutes = Math.floor((sec % 3600) / 60);
  return `${Math.floor(sec / 3600)} h${minutes ? ` ${minutes} min` : ''}`;
}

/** Message that tells the returning player what became ready; empty if nothing did. */
export function awayText(sec: number, report: AbsenceReport): string {
  const { mel = 0, racao = 0, adubo = 0, flecha = 0 } = report.made;
  const news = [
    report.crops && plural(report.crops, 'planta pronta', 'plantas prontas'),
    report.stove && 'comida pronta no fogão',
    report.animals && plural(report.animals, 'ovo ou leite', 'ovos e leites'),
    mel && `${itemCountText(mel, 'mel')} na colmeia`,
    report.works && plural(report.works, 'obra pronta', 'obras prontas'),
    racao && `${itemCountText(racao, 'racao')} no celeiro`,
    adubo && `${itemCountText(adubo, 'adubo')} na composteira`,
    flecha && `${itemCountText(flecha, 'flecha')} na carpintaria`,
  ].filter(Boolean);
  if (!news.length) return '';
  return `Enquanto você esteve fora (${fmtAway(Math.min(sec, OFFLINE_MAX))}): ${news.join(' · ')}`;
}

/** True while a shared farm is loading on which nobody has been playing: it catches up, too. */
export const ranWhileEmpty = hook((): boolean => false);

/** Catches up on the time since `then`, in ms since the epoch. Returns the message for the player. */
function catchUpSince(then: number): string {
  const sec = (Date.now() - then) / 1000;
  return sec >= OFFLINE_MIN ? awayText(sec, simulateAbsence(sec)) : '';
}

catchUp.answer((savedAt) => {
  if (simulatedUntil) simulatedUntil = Date.now();
  if (!savedAt || (netMode() && !ranWhileEmpty())) return;
  const news = catchUpSince(savedAt);
  if (!news) return;
  runLater(1.8, () => {
    if (game.state !== 'menu') toast(news);
  });
});

/** Time up to which the farm has been simulated, in ms since the epoch; 0 before the first frame. */
let simulatedUntil = 0;

/**
 * Called every frame. No frames run while the page is hidden, the device sleeps or the WebGL context is lost, so the
 * next frame catches up on the time that was missed.
 */
export function catchUpAfterPause(): void {
  const then = simulatedUntil;
  simulatedUntil = Date.now();
  if (!then || simulatedUntil - then < OFFLINE_MIN * 1000 || !inPlay() || netMode()) return;
  markIdle();
  playerReturned();
  const news = catchUpSince(then);
  if (news) toast(news);
  saveGame();
}

/**
 * Called when the player is back after a pause, before the farm catches up: this device still holds the farm as it was
 * when they left.
 */
export const playerReturned = hook((): void => {});

/** Longest time between two frames, in ms, that isn't a pause. */
const MAX_FRAME_GAP = 2000;

suspendedSince.answer(() =>
  !netMode() && simulatedUntil && Date.now() - simulatedUntil > MAX_FRAME_GAP
    ? simulatedUntil
    : null,
);
