import { type Object3D, Vector3 } from 'three';
import { sayWatchmanLine } from '../../defence/guard/watch/watchman';
import { type BreakableTool, isBreakableTool, toolPronto } from '../../defence/tools/wear';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { pick } from '../../engine/core/random';
import { setFields } from '../../engine/core/set';
import { everySeconds, FRAME_STEPS } from '../../engine/core/steps';
import { type Building, buildings } from '../../farm/buildings';
import { actingGuest, multiplayerRole } from '../../farm/deed';
import { distanceToPlayer, inside } from '../../farm/player';
import { workerJobChanged } from '../../farm/workers/hiring';
import { workers } from '../../farm/workers/worker';
import type { Worker } from '../../farm/workers/worker-types';
import { toolJobsOf } from '../../production/stations/attendants';
import { stationDefOf, stationOrderStarted } from '../../production/stations/station';
import { lineText, makeVisibilityCheck, type Speaker } from './lines';
import { falaSay, isAnybodyTalking } from './say';
import './staff.words';

// Lines of farm workers and of the staff at work stations. On a shared farm only the host hears them.

/** What a character remembers about their calls to the player. */
interface CallMemory {
  /** true from when the player comes close until the player leaves */
  isPlayerNear?: boolean;
  /** game time in seconds from which each line may be said again */
  earliestRepeatTimes?: Record<string, number>;
}
const callerMemories = new WeakMap<object, CallMemory & { speaker?: Speaker; root?: Object3D }>();

function findMemory(character: object) {
  const memory = callerMemories.get(character) ?? {};
  callerMemories.set(character, memory);
  return memory;
}

const scratchPosition = new Vector3();

/** Returns the speaker for the attendant of a building, or for a smith. */
export function falaNpcSpk(
  character: object,
  root: Object3D,
  voice: string,
  name: string,
): Speaker {
  const memory = findMemory(character);
  // when a building is upgraded, its staff get a new model: the speaker is created again for it
  if (memory.speaker?.voice !== voice || memory.root !== root) {
    memory.root = root;
    const getPosition = () => root.getWorldPosition(scratchPosition);
    memory.speaker = {
      voice,
      name,
      getPosition,
      bubbleY: 2.45,
      isVisible: makeVisibilityCheck(root),
    };
  }
  return memory.speaker as Speaker;
}

/** Voices of the staff by type of work station, without the suffix for man or woman. */
const STATION_VOZ: Record<string, string> = {
  carpintaria: 'carp',
  celeiro: 'moleiro',
  composteira: 'compost',
};

function falaStationSpk(building: Building): Speaker | null {
  const voiceStem = STATION_VOZ[building.type];
  const def = stationDefOf(building);
  if (!voiceStem || !def || !building.attendant) return null;
  const [man, woman] = def.jobTitles;
  const { isWoman, rig } = building.attendant;
  return falaNpcSpk(
    building,
    rig.root,
    `${voiceStem}_${isWoman ? 'f' : 'm'}`,
    isWoman ? woman : man,
  );
}

/** While a panel is open, lines are spoken without a speech bubble. */
const bubbleOption = () => ({ bubble: game.state !== 'panel' });

/** Makes the staff of a building say a line. */
export function falaStation(building: Building, id: string): void {
  const speaker = multiplayerRole() === 'guest' ? null : falaStationSpk(building);
  if (!speaker || !building.attendant) return;
  building.attendant.rig.root.visible = true;
  falaSay(speaker, id, undefined, undefined, bubbleOption());
}

// when a guest orders something, the staff stay silent, because only the host would hear them
stationOrderStarted.after((_, building) => {
  if (actingGuest() === undefined) falaStation(building, pick(['comeco1', 'comeco2']));
});

/** Returns the speaker for a farm worker. Men and women have three voices each, which are used in turn. */
function falaWorkerSpk(worker: Worker): Speaker {
  const memory = findMemory(worker);
  const sameSexWorkers = workers.filter(({ isWoman }) => isWoman === worker.isWoman);
  const voice = `trab${(sameSexWorkers.indexOf(worker) % 3) + 1}${worker.isWoman ? 'f' : 'm'}`;
  memory.speaker ??= {
    voice,
    name: worker.name,
    bubbleY: 2.35,
    getPosition: () => worker.pos,
    isVisible: () => !worker.isHidden,
  };
  return setFields(memory.speaker, { voice, name: worker.name });
}

/** Makes a farm worker say a line. With `isNonPositional` it is equally loud everywhere, for lines said in a panel. */
export function falaWorker(worker: Worker, id: string, isNonPositional = false): void {
  if (multiplayerRole() === 'guest') return;
  falaSay(falaWorkerSpk(worker), id, undefined, undefined, { isNonPositional, ...bubbleOption() });
}

workerJobChanged.after((_, worker) => {
  if (actingGuest() === undefined) falaWorker(worker, `job_${worker.job}`, true);
});
sayWatchmanLine.after((_, worker, id) => {
  if (!isAnybodyTalking() && !inside.isAwayFromFarm) falaWorker(worker, id);
});

// --- calls to a player who walks by ---

/** Distance in metres within which staff call out to the player. */
const CALL_DISTANCE = 5.5;
/** Distance in metres at which the player counts as gone, so that staff may call out again. */
const LEAVE_DISTANCE = 9;

/** Lines that announce finished goods, by item. */
const READY_LINE: Record<string, string> = {
  racao: 'racao_pronta',
  flecha: 'flechas_prontas',
  adubo: 'adubo_pronto',
};

/** Returns the id of the line that announces a finished tool: its own, such as "machado_pronto", or a general one. */
function toolReadyLineId(tool: BreakableTool): string {
  const toolLine = `${tool}_${toolPronto(tool)}`;
  return lineText('ferreiro_m', toolLine) ? toolLine : 'ferramenta_pronta';
}

/**
 * Makes a character say a line when the player comes close. The same line can be repeated after `repeatDelay` seconds.
 * Returns true if the character spoke.
 */
export function falaChama(
  character: object,
  speaker: Speaker | null,
  id: string | undefined,
  repeatDelay: number,
): boolean {
  const memory = findMemory(character);
  const distance = speaker ? distanceToPlayer(speaker.getPosition()) : Infinity;
  if (distance > LEAVE_DISTANCE) memory.isPlayerNear = false;
  if (distance > CALL_DISTANCE || memory.isPlayerNear || isAnybodyTalking() || !speaker)
    return false;
  memory.isPlayerNear = true;
  if (!id || (memory.earliestRepeatTimes?.[id] ?? 0) > game.time) return false;
  memory.earliestRepeatTimes = { ...memory.earliestRepeatTimes, [id]: game.time + repeatDelay };
  falaSay(speaker, id);
  return true;
}

/** Returns the line that announces a finished item, or undefined. */
export const itemReadyLineId = (item = '') =>
  isBreakableTool(item)
    ? toolReadyLineId(item)
    : Object.hasOwn(READY_LINE, item)
      ? READY_LINE[item]
      : undefined;

/** Returns the line for goods that are ready to be collected at a building, or undefined. */
const stationReadyLineId = (building: Building) =>
  itemReadyLineId(
    building.job?.done
      ? building.job.goods.item
      : toolJobsOf(building).find(({ done }) => done)?.goods.item,
  );

/** Lets characters of other modules call the player. Returns true if one of them spoke. */
export const letCharactersCallOut = hook((): boolean => false);

function letStationStaffCallOut(): boolean {
  return buildings.some(
    (building) =>
      building.attendant?.rig.root.visible &&
      falaChama(building, falaStationSpk(building), stationReadyLineId(building), 10),
  );
}

function letWorkersCallOut(): boolean {
  return workers.some((worker) => {
    if (!worker.isHidden) return falaChama(worker, falaWorkerSpk(worker), worker.idleLine, 60);
    findMemory(worker).isPlayerNear = false;
    return false;
  });
}

FRAME_STEPS.falas = everySeconds(0.25, () => {
  if (game.state !== 'playing' || inside.isAwayFromFarm || multiplayerRole() === 'guest') return;
  if (!letStationStaffCallOut() && !letCharactersCallOut()) letWorkersCallOut();
});
