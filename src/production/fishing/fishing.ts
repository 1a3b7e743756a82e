import type { Object3D } from 'three';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { lerp } from '../../engine/core/maths';
import { pointAbove } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { setFields } from '../../engine/core/set';
import { curScene } from '../../engine/core/stage';
import { articleOf } from '../../engine/core/texts';
import { onLeaveFarm, runLater } from '../../engine/core/timers';
import { floatText } from '../../engine/effects/floaters';
import { burst } from '../../engine/effects/particles';
import { ringFx } from '../../engine/effects/rings';
import { buildFish } from '../../engine/models/fish';
import { noise } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { POND } from '../../engine/world/pond';
import { startAct, turnPlayerTo } from '../../farm/actions';
import { give } from '../../farm/bag';
import { ECO } from '../../farm/economy';
import { defineVisitorHelp, reportVisitorHelp } from '../../farm/help';
import { reward } from '../../farm/money';
import { toast } from '../../farm/page';
import { player } from '../../farm/player';
import { inputDir } from '../../farm/walking';
import { pickFish } from '../../farm/workers/fishing';
import { heldToolToSave } from '../../shell/hotbar';
import { profile } from '../../shell/profile/profile';
import { FISH, pondFishKeys } from './fish';
import { hasRod, reportCatch } from './rod';
import { hideFishingTackle, rodTip, showFishingTackle } from './tackle';
import { findWater, type Water } from './water';

declare module '../../farm/money' {
  interface Counters {
    peixes: number;
    /** number caught of each kind of fish */
    [k: `peixe_${string}`]: number;
  }
}

/** Seconds that the float flies after a cast. */
const FISH_CAST = 0.6;
/** Seconds in which the player can pull after a bite. */
const FISH_BITE = 1.4;
/** Height of the water's surface, in metres. */
export const WATER_HEIGHT = 0.06;

/** State of this player's fishing. */
export const fish = {
  /** cast: the float is in the air; wait: no bite yet; bite: the player can pull; got: the fish flies to the player */
  state: 'idle' as 'idle' | 'cast' | 'wait' | 'bite' | 'got',
  /** seconds in that state */
  stateTime: 0,
  /** seconds for which `state` stays "wait" before a fish bites */
  biteDelay: 0,
  /** key of the fish that bites */
  fishKind: null as string | null,
  /** the water in which the player is fishing */
  water: POND as Water,
  /** position of the float */
  floatPos: { x: 0, y: WATER_HEIGHT, z: 0 },
  /** the tool that the player gets back after fishing; null if they already held the rod when they began */
  previousTool: null as string | null,
  /** seconds until the next nibble */
  nibbleDelay: 0,
  /** seconds until the next ripple during a bite */
  rippleDelay: 0,
  /** model of the caught fish while it flies to the player */
  flyingFish: null as Object3D | null,
};

const setFishingState = (state: typeof fish.state) => setFields(fish, { state, stateTime: 0 });

/** Starts fishing, or pulls in the fish if one bites. Called by the pier, a click with the rod, and the Use button. */
export function openFishing(): void {
  if (!hasRod()) {
    toast('Você precisa de uma vara de pescar. Tem no mercado, em Ferramentas.');
    return;
  }
  if (fish.state === 'bite') fishPull();
  else if (fish.state === 'wait') toast('Espere o peixe morder.');
  const water = findWater();
  if (fish.state !== 'idle' || game.state !== 'playing' || !water) return;
  fish.water = water;
  if (player.tool !== 'vara') {
    fish.previousTool = player.tool;
    player.tool = 'vara';
  }
  fishCast();
}

/** Throws the float to a random point of the water, on the player's side. */
function fishCast() {
  const { x, z, radius: waterRadius } = fish.water;
  const dx = player.pos.x - x;
  const dz = player.pos.z - z;
  const distance = Math.hypot(dx, dz) || 1;
  const distanceTowardsPlayer = waterRadius * randomBetween(0.35, 0.55);
  const sideDistance = randomBetween(-0.8, 0.8);
  turnPlayerTo(x, z);
  fish.floatPos.x = x + (dx * distanceTowardsPlayer - dz * sideDistance) / distance;
  fish.floatPos.y = WATER_HEIGHT;
  fish.floatPos.z = z + (dz * distanceTowardsPlayer + dx * sideDistance) / distance;
  fish.fishKind = null;
  setFishingState('cast');
  startAct('vara');
  noise(0.25, 0.12, 2400, 0.7, 900);
}

/** Ends fishing and gives the player back the tool they held before. */
export function fishStop(message = ''): void {
  if (fish.state === 'idle') return;
  setFishingState('idle');
  hideFishingTackle();
  removeFlyingFish();
  if (fish.previousTool !== null && player.tool === 'vara') player.tool = fish.previousTool;
  fish.previousTool = null;
  if (message) toast(message);
}
onLeaveFarm(() => fishStop());
heldToolToSave.wrap((inner) => () => fish.previousTool ?? inner());

function removeFlyingFish() {
  fish.flyingFish?.removeFromParent();
  fish.flyingFish = null;
}

/**
 * Gives the farm's owner the fish that a visitor catches in the pond. Each catch is reported under a random key,
 * because two reports with the same key would count as one.
 */
const fishingHelp = defineVisitorHelp('peixe', {
  apply: (_, giveToOwner, { p: fishKind = '' }) => {
    if (!pondFishKeys().includes(fishKind)) return 0;
    giveToOwner(fishKind, 1);
    return 1;
  },
  ownerMessage: 'goods',
});
const randomSuffix = () => Math.random().toString(36).slice(2, 7).padEnd(5, '0');

/** Catches the fish that bites. */
export const fishPull = hook((): void => {
  const { fishKind, floatPos } = fish;
  const def = fishKind && FISH[fishKind];
  if (fish.state !== 'bite' || !fishKind || !def) return;
  const counter = `peixe_${fishKind}` as const;
  const isFirstCatch = !profile.stats[counter];
  profile.stats[counter] = (profile.stats[counter] ?? 0) + 1; // not by `reward`: it counts on visits, too
  give(fishKind, 1);
  reportCatch(fishKind);
  reward('peixes', def.experience);
  startAct('vara');
  sfx.pickup();
  runLater(0.15, () => sfx.coin());
  removeFlyingFish();
  fish.flyingFish = buildFish(def);
  fish.flyingFish.scale.setScalar(0.55);
  fish.flyingFish.position.set(floatPos.x, floatPos.y, floatPos.z);
  curScene().add(fish.flyingFish);
  setFishingState('got');
  burst(pointAbove(floatPos, 0.15), 0xcfefff, 12, 1.8, 3.5, 0.6);
  ringFx(pointAbove(floatPos, WATER_HEIGHT), 0xffffff, 0.15, 1.2, 0.7, 0.6);
  floatText(
    pointAbove(player.pos, 2.7),
    `+1 ${def.name}${isFirstCatch ? ` · Nov${articleOf(def.name)}!` : ''}`,
    'gold',
    1.6,
  );
  reportVisitorHelp(fishingHelp, `p${Date.now().toString(36)}${randomSuffix()}`, { p: fishKind });
});

const walkDirection = player.pos.clone();

/**
 * Returns null if the player can go on fishing. Otherwise returns the message that tells them why fishing stops; it is
 * empty if no message is needed.
 */
function getStopMessage(): string | null {
  const isAsleepOrInMenu = game.state === 'sleeping' || game.state === 'menu';
  if (isAsleepOrInMenu || player.tool !== 'vara') return '';
  if (game.state === 'playing' && inputDir(walkDirection).lengthSq() > 0.02)
    return 'Você recolheu a linha.';
  return findWater() ? null : '';
}

/** Updates the player's fishing each frame: the float, the bite and the caught fish. Pauses while a panel is open. */
export function fishWorld(dt: number): void {
  if (fish.state === 'idle') return;
  const endMessage = getStopMessage();
  if (endMessage !== null) {
    fishStop(endMessage);
    return;
  }
  if (game.state !== 'playing') return;
  fish.stateTime += dt;
  UPDATERS_BY_STATE[fish.state](dt);
}

/** Position at which the float is drawn. It differs from `fish.floatPos` while the float flies or bobs. */
const shownFloatPos = { x: 0, y: 0, z: 0 };
function showFloat(dx: number, dy: number, sag: number) {
  shownFloatPos.x = fish.floatPos.x + dx;
  shownFloatPos.y = fish.floatPos.y + dy;
  shownFloatPos.z = fish.floatPos.z;
  showFishingTackle(shownFloatPos, sag);
}

const UPDATERS_BY_STATE = {
  cast: () => {
    const progress = Math.min(1, fish.stateTime / FISH_CAST);
    const rodTipPos = rodTip();
    shownFloatPos.x = lerp(rodTipPos.x, fish.floatPos.x, progress);
    shownFloatPos.y =
      lerp(rodTipPos.y, WATER_HEIGHT, progress) + 1.4 * Math.sin(progress * Math.PI);
    shownFloatPos.z = lerp(rodTipPos.z, fish.floatPos.z, progress);
    showFishingTackle(shownFloatPos, 0.05);
    if (progress < 1) return;
    startWaiting(fish.water.firstBiteDelayRange ?? ECO.firstBiteDelayRange, randomBetween(1, 2));
    ringFx(pointAbove(fish.floatPos, WATER_HEIGHT), 0xffffff, 0.1, 0.8, 0.7, 0.6);
    noise(0.15, 0.15, 900, 1, 300);
  },

  wait: (dt: number) => {
    fish.nibbleDelay -= dt;
    if (fish.nibbleDelay <= 0) {
      fish.nibbleDelay = randomBetween(1.2, 3);
      ringFx(pointAbove(fish.floatPos, WATER_HEIGHT), 0xe6f6ff, 0.08, 0.4, 0.5, 0.5);
    }
    // in the last second before each ripple, the float dips and rises again
    const dip = fish.nibbleDelay > 1 ? 0 : 0.05 * Math.sin(Math.PI * fish.nibbleDelay);
    showFloat(0, 0.025 * Math.sin(2.4 * game.time) - dip, 0.45);
    if (fish.stateTime >= fish.biteDelay) startBite();
  },

  bite: (dt: number) => {
    fish.rippleDelay -= dt;
    if (fish.rippleDelay <= 0) {
      fish.rippleDelay = 0.22;
      ringFx(pointAbove(fish.floatPos, WATER_HEIGHT), 0xffffff, 0.1, 0.9, 0.5, 0.7);
    }
    const { time } = game;
    showFloat(0.04 * Math.sin(23 * time), -0.13 + 0.02 * Math.sin(30 * time), 0.08);
    if (fish.stateTime < FISH_BITE) return;
    startWaiting(fish.water.nextBiteDelayRange ?? ECO.nextBiteDelayRange, 1.5);
    toast('Ih, escapou! Espere a próxima mordida.');
  },

  got: () => {
    const progress = Math.min(1, fish.stateTime / 0.75);
    const { flyingFish, floatPos } = fish;
    if (flyingFish) {
      const { pos } = player;
      flyingFish.position.set(
        lerp(floatPos.x, pos.x, progress),
        lerp(floatPos.y, pos.y + 1.3, progress) + 2 * Math.sin(progress * Math.PI),
        lerp(floatPos.z, pos.z, progress),
      );
      flyingFish.rotation.set(0, Math.atan2(floatPos.z - pos.z, pos.x - floatPos.x), 9 * progress);
      if (progress === 1) {
        burst(pointAbove(pos, 1.3), 0xffd84a, 10, 1.6, 2.6, 0.5);
        removeFlyingFish();
      }
    }
    showFloat(0, 0, 0.45);
    if (fish.stateTime >= 1.3) fishCast();
  },
};

function startWaiting(delayRange: [number, number], nibbleDelay: number) {
  setFishingState('wait');
  setFields(fish, { nibbleDelay, biteDelay: randomBetween(...delayRange) });
}

function startBite() {
  setFishingState('bite');
  fish.fishKind = fish.water.pickFish?.() ?? pickFish();
  fish.rippleDelay = 0;
  floatText(pointAbove(player.pos, 2.8), '!', 'gold', 0.9);
  burst(pointAbove(fish.floatPos, 0.1), 0xcfefff, 10, 1.4, 3, 0.5);
  noise(0.14, 0.18, 900, 1, 300);
}
