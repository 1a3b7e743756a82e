import { game } from '../../../engine/core/game';
import { damp, easeOut, lerp } from '../../../engine/core/maths';
import { once } from '../../../engine/core/once';
import { isNear, type Pos } from '../../../engine/core/points';
import { setFields } from '../../../engine/core/set';
import { scene } from '../../../engine/core/stage';
import { everySeconds, FRAME_STEPS } from '../../../engine/core/steps';
import { indefiniteArticleOf } from '../../../engine/core/texts';
import { onLeaveFarm } from '../../../engine/core/timers';
import { ringFx } from '../../../engine/effects/rings';
import { sfx } from '../../../engine/sound/sfx';
import { isOwned } from '../../../engine/world/land';
import { animalName, animals } from '../../../farm/animals/animals';
import { placingMode } from '../../../farm/building/placing';
import { type Building, buildings } from '../../../farm/buildings';
import { isNight } from '../../../farm/clock';
import { isAlive, type Slime, slimes } from '../../../farm/haunts/haunt';
import { isTutorialOn } from '../../../farm/page';
import { inside, playerPosOnFarm } from '../../../farm/player';
import { adaptTextToControls } from '../../../shell/words';
import { type Alarm, alertaAcende, hideAlarm } from './alarm-message';
import { torreAnel } from './model';
import { RING_OPACITY, TORRE, TOWER_BUILDING_TYPE, torreR, towers } from './towers';

/** Minimum seconds between two alarms of the same kind from the same tower. */
const SAME_ALARM_INTERVAL = 12;
/** Minimum seconds between any two alarms. */
const ALARM_INTERVAL = 4;
/** Seconds for which an alarm is shown on the screen. */
const MESSAGE_TIME = 6;
/** Seconds for which an alarm matters: maps show its place, and its message can still appear when a panel closes. */
const ALARM_RELEVANT_TIME = 8;
/** Seconds between two searches for haunts (night creatures) near the towers. */
const HAUNT_SEARCH_INTERVAL = 0.4;
/** Seconds for which a tower's bell swings after an alarm. */
const BELL_SWING_TIME = 3;

const createAlarmState = () => ({
  /** `game.time` of the last alarm */
  lastAlarmTime: -ALARM_INTERVAL,
  /** `game.time` at which the last alarm's message disappears; 0 if none is shown */
  messageEndTime: 0,
  /** place of the last alarm */
  place: { x: 0, z: 0 },
  /** `game.time` until which maps show that place */
  mapMarkEndTime: 0,
  /** alarm that rang while a panel was open, and the `game.time` until which it is worth showing */
  pendingAlarm: null as (Alarm & { endTime: number }) | null,
  /** `game.time` of each tower's last alarm, by the tower's id and the kind of alarm */
  towerAlarmTimes: new Map<string, number>(),
  /** id of the tower whose ring is highlighted, and the `game.time` at which that ends */
  highlightedRing: { id: 0, endTime: 0 },
});
/** State of the alarm, the same for all towers. */
const alerta = createAlarmState();
onLeaveFarm(() => {
  setFields(alerta, createAlarmState());
  hideAlarm();
});

/** Returns the place of the last alarm while maps should show it, or null. */
export const currentAlarmPlace = (): Pos | null =>
  game.time < alerta.mapMarkEndTime ? alerta.place : null;

/** Highlights the ring around a tower for a few seconds. */
export function highlightRing(tower: Building): void {
  alerta.highlightedRing = { id: tower.id, endTime: game.time + 4 };
  if (tower.rangeRing) tower.rangeRing.material.opacity = 0.6;
}

/** True if the point is at the border of the farm's land, where the fence is. */
function alertaNaCerca({ x, z }: Pos): boolean {
  const isOwnedHere = isOwned(x, z);
  const borderDistance = 1.6;
  return (
    isOwned(x + borderDistance, z) !== isOwnedHere ||
    isOwned(x - borderDistance, z) !== isOwnedHere ||
    isOwned(x, z + borderDistance) !== isOwnedHere ||
    isOwned(x, z - borderDistance) !== isOwnedHere
  );
}

/** Returns what a haunt is doing: the kind of alarm and its text. */
function describeHaunt({ pos, def }: Slime): [alarmKind: string, text: string] {
  const attackedAnimal = animals.find((animal) => isNear(animal.pos, pos.x, pos.z, 2.4));
  if (attackedAnimal) {
    const name = animalName(attackedAnimal);
    return ['bicho', `⚠ ${def.name} atacando ${indefiniteArticleOf(name)} ${name.toLowerCase()}`];
  }
  if (def.damage > 0 && alertaNaCerca(pos)) return ['cerca', `⚠ ${def.name} quebrando a cerca`];
  return ['chegou', `🔔 ${def.name} chegou perto`];
}

/** Looks for haunts near the towers, and raises at most one alarm. */
function alertaCheca(): void {
  if (!slimes.length || game.time - alerta.lastAlarmTime < ALARM_INTERVAL) return;
  for (const tower of towers()) {
    for (const haunt of slimes) {
      if (!isAlive(haunt) || !isNear(tower, haunt.pos.x, haunt.pos.z, torreR(tower))) continue;
      const [alarmKind, text] = describeHaunt(haunt);
      const key = `${tower.id}:${alarmKind}`;
      if (
        game.time - (alerta.towerAlarmTimes.get(key) ?? -SAME_ALARM_INTERVAL) <
        SAME_ALARM_INTERVAL
      )
        continue;
      alerta.towerAlarmTimes.set(key, game.time);
      alerta.lastAlarmTime = game.time;
      alertaMostra(tower, haunt.pos, text);
      return;
    }
  }
}

/** The eight directions as text, clockwise from north. */
const DIRS = [
  'ao norte',
  'ao nordeste',
  'ao leste',
  'ao sudeste',
  'ao sul',
  'ao sudoeste',
  'ao oeste',
  'ao noroeste',
];

/** Returns the direction of a place that is `dx` and `dz` metres away, as text. North is -z, east is +x. */
export const alertaDir = (dx: number, dz: number) =>
  DIRS[(Math.round(Math.atan2(dx, -dz) / (Math.PI / 4)) + 8) % 8];

/** Raises a tower's alarm about a haunt at this position. */
function alertaMostra(tower: Building, { x, z }: Pos, text: string) {
  setFields(alerta, { place: { x, z }, mapMarkEndTime: game.time + ALARM_RELEVANT_TIME });
  const playerPlace = playerPosOnFarm();
  const dx = x - playerPlace.x;
  const dz = z - playerPlace.z;
  const alarm: Alarm = {
    title: `${text} ${alertaDir(dx, dz)}!`,
    detail: adaptTextToControls(
      `A ${Math.round(Math.hypot(dx, dz))} m de você · toque para marcar no mapa`,
    ),
    direction: Math.atan2(dx, -dz),
    place: { x, z },
  };
  if (game.state === 'playing') showAlarm(alarm);
  else alerta.pendingAlarm = { ...alarm, endTime: game.time + ALARM_RELEVANT_TIME };
  sfx.sino();
  tower.bellEndTime = game.time + BELL_SWING_TIME;
  if (!inside.isAwayFromFarm) ringFx({ x, y: 0, z }, 0xe5473a, 0.4, 3.5, 1.4);
}

function showAlarm(alarm: Alarm) {
  alerta.messageEndTime = game.time + MESSAGE_TIME;
  alertaAcende(alarm);
}

const rangePreview = once(() => torreAnel(TORRE.ranges[0] ?? 25, 0.5));

const findHauntsRegularly = everySeconds(HAUNT_SEARCH_INTERVAL, () => {
  if (!isTutorialOn()) alertaCheca();
});

/**
 * Checks for haunts and animates the towers. Every device raises its own alarms, because they tell how far away and in
 * which direction from its player the haunt is.
 */
FRAME_STEPS.torre = (dt) => {
  findHauntsRegularly(dt);
  const isPlaying = game.state === 'playing';
  if (alerta.pendingAlarm && isPlaying) {
    if (game.time < alerta.pendingAlarm.endTime) showAlarm(alerta.pendingAlarm);
    alerta.pendingAlarm = null;
  }
  if (alerta.messageEndTime && (game.time > alerta.messageEndTime || !isPlaying)) {
    alerta.messageEndTime = 0;
    hideAlarm();
  }
  for (const tower of buildings) if (tower.rangeRing) animateTower(tower, dt);
  showRangePreview();
};

/**
 * Animates a tower's bell and the circle on the ground that shows its range. While the bell swings, the circle grows
 * from the tower to its full size once a second.
 */
function animateTower(tower: Building, dt: number) {
  const { rangeRing, bell, bellEndTime = 0 } = tower;
  if (!rangeRing || !bell) return;
  const bellTimeLeft = bellEndTime - game.time;
  const isHighlighted =
    alerta.highlightedRing.id === tower.id && game.time < alerta.highlightedRing.endTime;
  const { material } = rangeRing;
  if (bellTimeLeft > 0) {
    const waveProgress = 1 - (bellTimeLeft % 1);
    rangeRing.scale.setScalar(torreR(tower) * easeOut(waveProgress));
    material.opacity = 0.65 * (1 - waveProgress ** 3);
    material.color.setHex(0xff6a3c);
    bell.rotation.z = 0.45 * Math.sin(16 * game.time);
    return;
  }
  rangeRing.scale.setScalar(torreR(tower));
  material.opacity = lerp(
    material.opacity,
    isHighlighted ? 0.6 : isNight() ? 0.32 : RING_OPACITY,
    damp(4, dt),
  );
  material.color.setHex(0xffb347);
  bell.rotation.z *= 0.9;
}

/** Shows the range of a new tower while the player chooses its place. */
function showRangePreview() {
  const { current } = placingMode;
  const isShown = current?.type === TOWER_BUILDING_TYPE && current.ghost.group.visible;
  if (!isShown && !rangePreview().parent) return;
  const ring = rangePreview();
  if (!isShown) {
    ring.removeFromParent();
    return;
  }
  if (!ring.parent) scene.add(ring);
  ring.position.set(current.x, 0.08, current.z);
}
