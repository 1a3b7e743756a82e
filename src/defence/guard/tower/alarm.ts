import { game } from '../../../engine/core/game';
import { onLeaveFarm } from '../../../engine/core/later';
import { damp, easeOut, lerp } from '../../../engine/core/maths';
import { once } from '../../../engine/core/once';
import { isNear, type Pos } from '../../../engine/core/points';
import { set } from '../../../engine/core/set';
import { scene } from '../../../engine/core/stage';
import { everySeconds, STEPS } from '../../../engine/core/steps';
import { um } from '../../../engine/core/texts';
import { ringFx } from '../../../engine/effects/rings';
import { sfx } from '../../../engine/sound/sfx';
import { isOwned } from '../../../engine/world/land';
import { animalName, animals } from '../../../farm/animals/animals';
import { placement } from '../../../farm/building/placing';
import { type Building, buildings } from '../../../farm/buildings';
import { isNight } from '../../../farm/clock';
import { isAlive, type Slime, slimes } from '../../../farm/haunts/haunt';
import { tutorialOn } from '../../../farm/page';
import { inside, outdoorPos } from '../../../farm/player';
import { textForControls } from '../../../shell/words';
import { torreAnel } from './model';
import { type Alarm, alertaAcende, hideAlarm } from './pill';
import { RING_OPACITY, TORRE, TOWER_TYPE, torreR, towers } from './towers';

/** Seconds until a tower repeats an alarm of the same kind, and minimum interval between any two alarms. */
const REPEAT_INTERVAL = 12;
const ALARM_INTERVAL = 4;
/**
 * Seconds for which an alarm is shown on the screen, and for which it stays relevant: on maps, and while a panel hides
 * it.
 */
const MESSAGE_TIME = 6;
const RELEVANT_TIME = 8;
/** Seconds between two checks, and seconds for which the bell swings. */
const CHECK_INTERVAL = 0.4;
const BELL_TIME = 3;

const createAlarmState = () => ({
  /** `game.time` of the last alarm, and of the end of its message */
  ultimo: -ALARM_INTERVAL,
  fim: 0,
  /** place of the last alarm, and the `game.time` until which maps show it */
  lugar: { x: 0, z: 0 },
  ate: 0,
  /** alarm that rang while a panel was open, and the `game.time` until which it is worth showing */
  espera: null as (Alarm & { ate: number }) | null,
  /** `game.time` of each tower's last alarm, by the tower's id and the kind of alarm */
  cd: new Map<string, number>(),
  /** tower whose ring is highlighted, and until when */
  brilho: { id: 0, ate: 0 },
});
/** State of the alarm, the same for all towers. */
const alerta = createAlarmState();
onLeaveFarm(() => {
  set(alerta, createAlarmState());
  hideAlarm();
});

/** Returns the place of the last alarm while it is relevant, or null. */
export const currentAlarmPlace = (): Pos | null => (game.time < alerta.ate ? alerta.lugar : null);

/** Highlights the ring around a tower for a few seconds. */
export function highlightRing(tower: Building): void {
  alerta.brilho = { id: tower.id, ate: game.time + 4 };
  if (tower.anel) tower.anel.material.opacity = 0.6;
}

/** True if the point is at the border of the farm's land. */
function alertaNaCerca({ x, z }: Pos): boolean {
  const here = isOwned(x, z);
  const step = 1.6;
  return (
    isOwned(x + step, z) !== here ||
    isOwned(x - step, z) !== here ||
    isOwned(x, z + step) !== here ||
    isOwned(x, z - step) !== here
  );
}

/** Returns what a haunt is doing: the kind of alarm and its text. */
function describeHaunt({ pos, K }: Slime): [kind: string, text: string] {
  const prey = animals.find((animal) => isNear(animal.pos, pos.x, pos.z, 2.4));
  if (prey) {
    const name = animalName(prey);
    return ['bicho', `⚠ ${K.name} atacando ${um(name)} ${name.toLowerCase()}`];
  }
  if (K.dmg > 0 && alertaNaCerca(pos)) return ['cerca', `⚠ ${K.name} quebrando a cerca`];
  return ['chegou', `🔔 ${K.name} chegou perto`];
}

/** Looks for haunts near the towers, and raises at most one alarm. */
function alertaCheca(): void {
  if (!slimes.length || game.time - alerta.ultimo < ALARM_INTERVAL) return;
  for (const tower of towers()) {
    for (const haunt of slimes) {
      if (!isAlive(haunt) || !isNear(tower, haunt.pos.x, haunt.pos.z, torreR(tower))) continue;
      const [kind, text] = describeHaunt(haunt);
      const key = `${tower.id}:${kind}`;
      if (game.time - (alerta.cd.get(key) ?? -REPEAT_INTERVAL) < REPEAT_INTERVAL) continue;
      alerta.cd.set(key, game.time);
      alerta.ultimo = game.time;
      alertaMostra(tower, haunt.pos, text);
      return;
    }
  }
}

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

/** Returns the direction of an offset as text. North is -z, east is +x. */
export const alertaDir = (dx: number, dz: number) =>
  DIRS[(Math.round(Math.atan2(dx, -dz) / (Math.PI / 4)) + 8) % 8];

/** Raises a tower's alarm for something at a point. */
function alertaMostra(tower: Building, { x, z }: Pos, text: string) {
  set(alerta, { lugar: { x, z }, ate: game.time + RELEVANT_TIME });
  const playerPlace = outdoorPos();
  const dx = x - playerPlace.x;
  const dz = z - playerPlace.z;
  const alert: Alarm = {
    title: `${text} ${alertaDir(dx, dz)}!`,
    sub: textForControls(
      `A ${Math.round(Math.hypot(dx, dz))} m de você · toque para marcar no mapa`,
    ),
    turn: Math.atan2(dx, -dz),
    at: { x, z },
  };
  if (game.state === 'playing') showAlarm(alert);
  else alerta.espera = { ...alert, ate: game.time + RELEVANT_TIME };
  sfx.sino();
  tower.tocaAte = game.time + BELL_TIME;
  if (!inside.indoors) ringFx({ x, y: 0, z }, 0xe5473a, 0.4, 3.5, 1.4);
}

function showAlarm(alert: Alarm) {
  alerta.fim = game.time + MESSAGE_TIME;
  alertaAcende(alert);
}

const rangePreview = once(() => torreAnel(TORRE.raios[0] ?? 25, 0.5));

const checkRegularly = everySeconds(CHECK_INTERVAL, () => {
  if (!tutorialOn()) alertaCheca();
});

/** Checks for haunts and animates the towers. Every device does this for itself. */
STEPS.torre = (dt) => {
  checkRegularly(dt);
  const playing = game.state === 'playing';
  if (alerta.espera && playing) {
    if (game.time < alerta.espera.ate) showAlarm(alerta.espera);
    alerta.espera = null;
  }
  if (alerta.fim && (game.time > alerta.fim || !playing)) {
    alerta.fim = 0;
    hideAlarm();
  }
  for (const tower of buildings) if (tower.anel) animateTower(tower, dt);
  showRangePreview();
};
STEPS.torre.waits = true;

/** Animates a tower's ring and bell. While the bell rings, the ring spreads over the ground again and again. */
function animateTower(tower: Building, dt: number) {
  const { anel, sino, tocaAte = 0 } = tower;
  if (!anel || !sino) return;
  const left = tocaAte - game.time;
  const lit = alerta.brilho.id === tower.id && game.time < alerta.brilho.ate;
  const { material } = anel;
  if (left > 0) {
    const wave = 1 - (left % 1);
    anel.scale.setScalar(torreR(tower) * easeOut(wave));
    material.opacity = 0.65 * (1 - wave ** 3);
    material.color.setHex(0xff6a3c);
    sino.rotation.z = 0.45 * Math.sin(16 * game.time);
    return;
  }
  anel.scale.setScalar(torreR(tower));
  material.opacity = lerp(
    material.opacity,
    lit ? 0.6 : isNight() ? 0.32 : RING_OPACITY,
    damp(4, dt),
  );
  material.color.setHex(0xffb347);
  sino.rotation.z *= 0.9;
}

/** Shows the range of a new tower while the player chooses its place. */
function showRangePreview() {
  const { now } = placement;
  const shown = now?.type === TOWER_TYPE && now.ghost.group.visible;
  if (!shown && !rangePreview().parent) return;
  const ring = rangePreview();
  if (!shown) {
    ring.removeFromParent();
    return;
  }
  if (!ring.parent) scene.add(ring);
  ring.position.set(now.x, 0.08, now.z);
}
