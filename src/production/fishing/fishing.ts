import type { Object3D } from 'three';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { onLeaveFarm, runLater } from '../../engine/core/later';
import { lerp } from '../../engine/core/maths';
import { pointAbove } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { set } from '../../engine/core/set';
import { curScene } from '../../engine/core/stage';
import { articleOf } from '../../engine/core/texts';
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
import { help, helped } from '../../farm/help';
import { reward } from '../../farm/money';
import { toast } from '../../farm/page';
import { player } from '../../farm/player';
import { inputDir } from '../../farm/walking';
import { pickFish } from '../../farm/workers/fishing';
import { profile } from '../../shell/profile/profile';
import { FISH, pondFishKeys } from './fish';
import { hasRod, reportCatch } from './rod';
import { hideTackle, rodTip, showTackle } from './tackle';
import { findWater, type Water } from './water';

declare module '../../farm/money' {
  interface Counters {
    peixes: number;
    /** number caught of each kind */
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
  /** cast: the float is in the air; wait: no bite yet; bite: the player can pull; got: the caught fish flies to them */
  st: 'idle' as 'idle' | 'cast' | 'wait' | 'bite' | 'got',
  /** seconds in that state */
  t: 0,
  /** seconds until the bite */
  wait: 0,
  /** key of the fish that bites */
  kind: null as string | null,
  /** the water in which the player is fishing */
  water: POND as Water,
  /** position of the float */
  bob: { x: 0, y: WATER_HEIGHT, z: 0 },
  /** the tool that the player held before */
  prevTool: null as string | null,
  /** seconds until the next nibble */
  nib: 0,
  /** seconds until the next ripple during a bite */
  ring: 0,
  /** model of the caught fish while it flies to the player */
  flyMesh: null as Object3D | null,
};

const setState = (st: typeof fish.st) => set(fish, { st, t: 0 });

/** The action for everything that starts fishing or pulls in a fish: the pier, the rod in hand, the Use button. */
export function openFishing(): void {
  if (!hasRod()) {
    toast('Você precisa de uma vara de pescar. Tem no mercado, em Ferramentas.');
    return;
  }
  if (fish.st === 'bite') fishPull();
  else if (fish.st === 'wait') toast('Espere o peixe morder.');
  const water = findWater();
  if (fish.st !== 'idle' || game.state !== 'playing' || !water) return;
  fish.water = water;
  if (player.tool !== 'vara') {
    fish.prevTool = player.tool;
    player.tool = 'vara';
  }
  fishCast();
}

/** Casts to a random point of the water, on the player's side. */
function fishCast() {
  const { x, z, r } = fish.water;
  const dx = player.pos.x - x;
  const dz = player.pos.z - z;
  const distance = Math.hypot(dx, dz) || 1;
  const out = r * randomBetween(0.35, 0.55);
  const aside = randomBetween(-0.8, 0.8);
  turnPlayerTo(x, z);
  fish.bob.x = x + (dx * out - dz * aside) / distance;
  fish.bob.y = WATER_HEIGHT;
  fish.bob.z = z + (dz * out + dx * aside) / distance;
  fish.kind = null;
  setState('cast');
  startAct('vara');
  noise(0.25, 0.12, 2400, 0.7, 900);
}

/** Ends fishing and gives the player back the tool they held before. */
export function fishStop(message = ''): void {
  if (fish.st === 'idle') return;
  setState('idle');
  hideTackle();
  removeFlyingFish();
  if (fish.prevTool !== null && player.tool === 'vara') player.tool = fish.prevTool;
  fish.prevTool = null;
  if (message) toast(message);
}
onLeaveFarm(() => fishStop());

function removeFlyingFish() {
  fish.flyMesh?.removeFromParent();
  fish.flyMesh = null;
}

/**
 * Fish that a visitor catches for the farm's owner; only those of the pond count. Each catch gets a random key, because
 * the same key counts only once.
 */
const catchHelp = help('peixe', {
  apply: (_, gain, { p = '' }) => {
    if (!pondFishKeys().includes(p)) return 0;
    gain(p, 1);
    return 1;
  },
  told: 'goods',
});
const randomSuffix = () => Math.random().toString(36).slice(2, 7).padEnd(5, '0');

/** Catches the fish that bites. */
export const fishPull = hook((): void => {
  const { kind, bob } = fish;
  const def = kind && FISH[kind];
  if (fish.st !== 'bite' || !kind || !def) return;
  const seen = `peixe_${kind}` as const;
  const isNew = !profile.stats[seen];
  profile.stats[seen] = (profile.stats[seen] ?? 0) + 1;
  give(kind, 1);
  reportCatch(kind);
  reward('peixes', def.xp);
  startAct('vara');
  sfx.pickup();
  runLater(0.15, () => sfx.coin());
  removeFlyingFish();
  fish.flyMesh = buildFish(def);
  fish.flyMesh.scale.setScalar(0.55);
  fish.flyMesh.position.set(bob.x, bob.y, bob.z);
  curScene().add(fish.flyMesh);
  setState('got');
  burst(pointAbove(bob, 0.15), 0xcfefff, 12, 1.8, 3.5, 0.6);
  ringFx(pointAbove(bob, WATER_HEIGHT), 0xffffff, 0.15, 1.2, 0.7, 0.6);
  floatText(
    pointAbove(player.pos, 2.7),
    `+1 ${def.name}${isNew ? ` · Nov${articleOf(def.name)}!` : ''}`,
    'gold',
    1.6,
  );
  helped(catchHelp, `p${Date.now().toString(36)}${randomSuffix()}`, { p: kind });
});

const walkDirection = player.pos.clone();

/** Decides if fishing has to stop. Returns the message for the player, empty for none, or null to go on. */
function reasonToStop(): string | null {
  const away = game.state === 'sleeping' || game.state === 'menu';
  if (away || player.tool !== 'vara') return '';
  if (game.state === 'playing' && inputDir(walkDirection).lengthSq() > 0.02)
    return 'Você recolheu a linha.';
  return findWater() ? null : '';
}

/** Advances the fishing; it pauses while a panel is open. */
export function fishWorld(dt: number): void {
  if (fish.st === 'idle') return;
  const endMessage = reasonToStop();
  if (endMessage !== null) {
    fishStop(endMessage);
    return;
  }
  if (game.state !== 'playing') return;
  fish.t += dt;
  STATE_UPDATES[fish.st](dt);
}

/** Position at which the float is drawn: it bobs around its real one. */
const floatPosition = { x: 0, y: 0, z: 0 };
function showFloat(dx: number, dy: number, sag: number) {
  floatPosition.x = fish.bob.x + dx;
  floatPosition.y = fish.bob.y + dy;
  floatPosition.z = fish.bob.z;
  showTackle(floatPosition, sag);
}

const STATE_UPDATES = {
  cast: () => {
    const progress = Math.min(1, fish.t / FISH_CAST);
    const from = rodTip();
    floatPosition.x = lerp(from.x, fish.bob.x, progress);
    floatPosition.y = lerp(from.y, WATER_HEIGHT, progress) + 1.4 * Math.sin(progress * Math.PI);
    floatPosition.z = lerp(from.z, fish.bob.z, progress);
    showTackle(floatPosition, 0.05);
    if (progress < 1) return;
    startWaiting(fish.water.wait ?? ECO.fishWait, randomBetween(1, 2));
    ringFx(pointAbove(fish.bob, WATER_HEIGHT), 0xffffff, 0.1, 0.8, 0.7, 0.6);
    noise(0.15, 0.15, 900, 1, 300);
  },

  wait: (dt: number) => {
    fish.nib -= dt;
    if (fish.nib <= 0) {
      fish.nib = randomBetween(1.2, 3);
      ringFx(pointAbove(fish.bob, WATER_HEIGHT), 0xe6f6ff, 0.08, 0.4, 0.5, 0.5);
    }
    // after a nibble the float rises again slowly
    const dip = fish.nib > 1 ? 0 : 0.05 * Math.sin(Math.PI * fish.nib);
    showFloat(0, 0.025 * Math.sin(2.4 * game.time) - dip, 0.45);
    if (fish.t >= fish.wait) startBite();
  },

  bite: (dt: number) => {
    fish.ring -= dt;
    if (fish.ring <= 0) {
      fish.ring = 0.22;
      ringFx(pointAbove(fish.bob, WATER_HEIGHT), 0xffffff, 0.1, 0.9, 0.5, 0.7);
    }
    const { time } = game;
    showFloat(0.04 * Math.sin(23 * time), -0.13 + 0.02 * Math.sin(30 * time), 0.08);
    if (fish.t < FISH_BITE) return;
    startWaiting(fish.water.again ?? ECO.fishAgain, 1.5);
    toast('Ih, escapou! Espere a próxima mordida.');
  },

  got: () => {
    const progress = Math.min(1, fish.t / 0.75);
    const { flyMesh, bob } = fish;
    if (flyMesh) {
      const { pos } = player;
      flyMesh.position.set(
        lerp(bob.x, pos.x, progress),
        lerp(bob.y, pos.y + 1.3, progress) + 2 * Math.sin(progress * Math.PI),
        lerp(bob.z, pos.z, progress),
      );
      flyMesh.rotation.set(0, Math.atan2(bob.z - pos.z, pos.x - bob.x), 9 * progress);
      if (progress === 1) {
        burst(pointAbove(pos, 1.3), 0xffd84a, 10, 1.6, 2.6, 0.5);
        removeFlyingFish();
      }
    }
    showFloat(0, 0, 0.45);
    if (fish.t >= 1.3) fishCast();
  },
};

function startWaiting(range: [number, number], nib: number) {
  setState('wait');
  set(fish, { nib, wait: randomBetween(...range) });
}

function startBite() {
  setState('bite');
  fish.kind = fish.water.pick?.() ?? pickFish();
  fish.ring = 0;
  floatText(pointAbove(player.pos, 2.8), '!', 'gold', 0.9);
  burst(pointAbove(fish.bob, 0.1), 0xcfefff, 10, 1.4, 3, 0.5);
  noise(0.14, 0.18, 900, 1, 300);
}
