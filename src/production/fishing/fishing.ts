import type { Object3D } from 'three';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { later, whenLeaving } from '../../engine/core/later';
import { lerp } from '../../engine/core/maths';
import { over } from '../../engine/core/points';
import { between } from '../../engine/core/random';
import { set } from '../../engine/core/set';
import { curScene } from '../../engine/core/stage';
import { oA } from '../../engine/core/texts';
import { floatText } from '../../engine/effects/floaters';
import { burst } from '../../engine/effects/particles';
import { ringFx } from '../../engine/effects/rings';
import { buildFish } from '../../engine/models/fish';
import { noise } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { POND } from '../../engine/world/pond';
import { faceTo, startAct } from '../../farm/actions';
import { give } from '../../farm/bag';
import { ECO } from '../../farm/economy';
import { help, helped } from '../../farm/help';
import { reward } from '../../farm/money';
import { toast } from '../../farm/page';
import { player } from '../../farm/player';
import { inputDir } from '../../farm/walking';
import { pickFish } from '../../farm/workers/fishing';
import { profile } from '../../shell/profile/profile';
import { FISH, pondFish } from './fish';
import { hasRod, tellHost } from './rod';
import { hideTackle, rodTip, showTackle } from './tackle';
import { type Water, waterHere } from './water';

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
export const WATER = 0.06;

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
  bob: { x: 0, y: WATER, z: 0 },
  /** the tool that the player held before */
  prevTool: null as string | null,
  /** seconds until the next nibble */
  nib: 0,
  /** seconds until the next ripple during a bite */
  ring: 0,
  /** model of the caught fish while it flies to the player */
  flyMesh: null as Object3D | null,
};

const enter = (st: typeof fish.st) => set(fish, { st, t: 0 });

/** The action for everything that starts fishing or pulls in a fish: the pier, the rod in hand, the Use button. */
export function openFishing(): void {
  if (!hasRod()) {
    toast('Você precisa de uma vara de pescar. Tem no mercado, em Ferramentas.');
    return;
  }
  if (fish.st === 'bite') fishPull();
  else if (fish.st === 'wait') toast('Espere o peixe morder.');
  const water = waterHere();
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
  const far = Math.hypot(dx, dz) || 1;
  const out = r * between(0.35, 0.55);
  const aside = between(-0.8, 0.8);
  faceTo(x, z);
  fish.bob.x = x + (dx * out - dz * aside) / far;
  fish.bob.y = WATER;
  fish.bob.z = z + (dz * out + dx * aside) / far;
  fish.kind = null;
  enter('cast');
  startAct('vara');
  noise(0.25, 0.12, 2400, 0.7, 900);
}

/** Ends fishing and gives the player back the tool they held before. */
export function fishStop(msg = ''): void {
  if (fish.st === 'idle') return;
  enter('idle');
  hideTackle();
  dropFlying();
  if (fish.prevTool !== null && player.tool === 'vara') player.tool = fish.prevTool;
  fish.prevTool = null;
  if (msg) toast(msg);
}
whenLeaving(() => fishStop());

function dropFlying() {
  fish.flyMesh?.removeFromParent();
  fish.flyMesh = null;
}

/** Fish that a visitor catches for the farm's owner; only those of the pond count. */
const landing = help('peixe', {
  apply: (_, gain, { p = '' }) => {
    if (!pondFish().includes(p)) return 0;
    gain(p, 1);
    return 1;
  },
  told: 'goods',
});
const five = () => Math.random().toString(36).slice(2, 7).padEnd(5, '0');

/** Catches the fish that bites. */
export const fishPull = hook((): void => {
  const { kind, bob } = fish;
  const row = kind && FISH[kind];
  if (fish.st !== 'bite' || !kind || !row) return;
  const seen = `peixe_${kind}` as const;
  const isNew = !profile.stats[seen];
  profile.stats[seen] = (profile.stats[seen] ?? 0) + 1;
  give(kind, 1);
  tellHost(kind);
  reward('peixes', row.xp);
  startAct('vara');
  sfx.pickup();
  later(0.15, () => sfx.coin());
  dropFlying();
  fish.flyMesh = buildFish(row);
  fish.flyMesh.scale.setScalar(0.55);
  fish.flyMesh.position.set(bob.x, bob.y, bob.z);
  curScene().add(fish.flyMesh);
  enter('got');
  burst(over(bob, 0.15), 0xcfefff, 12, 1.8, 3.5, 0.6);
  ringFx(over(bob, WATER), 0xffffff, 0.15, 1.2, 0.7, 0.6);
  floatText(
    over(player.pos, 2.7),
    `+1 ${row.name}${isNew ? ` · Nov${oA(row.name)}!` : ''}`,
    'gold',
    1.6,
  );
  helped(landing, `p${Date.now().toString(36)}${five()}`, { p: kind });
});

const wish = player.pos.clone();

/** Decides if fishing has to stop. Returns the message for the player, empty for none, or null to go on. */
function endsBy(): string | null {
  const away = game.state === 'sleeping' || game.state === 'menu';
  if (away || player.tool !== 'vara') return '';
  if (game.state === 'playing' && inputDir(wish).lengthSq() > 0.02) return 'Você recolheu a linha.';
  return waterHere() ? null : '';
}

/** Advances the fishing; it pauses while a panel is open. */
export function fishWorld(dt: number): void {
  if (fish.st === 'idle') return;
  const end = endsBy();
  if (end !== null) {
    fishStop(end);
    return;
  }
  if (game.state !== 'playing') return;
  fish.t += dt;
  STEPS[fish.st](dt);
}

/** Position at which the float is drawn: it bobs around its real one. */
const shown = { x: 0, y: 0, z: 0 };
function showAt(dx: number, dy: number, sag: number) {
  shown.x = fish.bob.x + dx;
  shown.y = fish.bob.y + dy;
  shown.z = fish.bob.z;
  showTackle(shown, sag);
}

const STEPS = {
  cast: () => {
    const q = Math.min(1, fish.t / FISH_CAST);
    const from = rodTip();
    shown.x = lerp(from.x, fish.bob.x, q);
    shown.y = lerp(from.y, WATER, q) + 1.4 * Math.sin(q * Math.PI);
    shown.z = lerp(from.z, fish.bob.z, q);
    showTackle(shown, 0.05);
    if (q < 1) return;
    startWait(fish.water.wait ?? ECO.fishWait, between(1, 2));
    ringFx(over(fish.bob, WATER), 0xffffff, 0.1, 0.8, 0.7, 0.6);
    noise(0.15, 0.15, 900, 1, 300);
  },

  wait: (dt: number) => {
    fish.nib -= dt;
    if (fish.nib <= 0) {
      fish.nib = between(1.2, 3);
      ringFx(over(fish.bob, WATER), 0xe6f6ff, 0.08, 0.4, 0.5, 0.5);
    }
    // after a nibble the float rises again slowly
    const dip = fish.nib > 1 ? 0 : 0.05 * Math.sin(Math.PI * fish.nib);
    showAt(0, 0.025 * Math.sin(2.4 * game.time) - dip, 0.45);
    if (fish.t >= fish.wait) bite();
  },

  bite: (dt: number) => {
    fish.ring -= dt;
    if (fish.ring <= 0) {
      fish.ring = 0.22;
      ringFx(over(fish.bob, WATER), 0xffffff, 0.1, 0.9, 0.5, 0.7);
    }
    const { time } = game;
    showAt(0.04 * Math.sin(23 * time), -0.13 + 0.02 * Math.sin(30 * time), 0.08);
    if (fish.t < FISH_BITE) return;
    startWait(fish.water.again ?? ECO.fishAgain, 1.5);
    toast('Ih, escapou! Espere a próxima mordida.');
  },

  got: () => {
    const q = Math.min(1, fish.t / 0.75);
    const { flyMesh, bob } = fish;
    if (flyMesh) {
      const { pos } = player;
      flyMesh.position.set(
        lerp(bob.x, pos.x, q),
        lerp(bob.y, pos.y + 1.3, q) + 2 * Math.sin(q * Math.PI),
        lerp(bob.z, pos.z, q),
      );
      flyMesh.rotation.set(0, Math.atan2(bob.z - pos.z, pos.x - bob.x), 9 * q);
      if (q === 1) {
        burst(over(pos, 1.3), 0xffd84a, 10, 1.6, 2.6, 0.5);
        dropFlying();
      }
    }
    showAt(0, 0, 0.45);
    if (fish.t >= 1.3) fishCast();
  },
};

function startWait(range: [number, number], nib: number) {
  enter('wait');
  set(fish, { nib, wait: between(...range) });
}

function bite() {
  enter('bite');
  fish.kind = fish.water.pick?.() ?? pickFish();
  fish.ring = 0;
  floatText(over(player.pos, 2.8), '!', 'gold', 0.9);
  burst(over(fish.bob, 0.1), 0xcfefff, 10, 1.4, 3, 0.5);
  noise(0.14, 0.18, 900, 1, 300);
}
