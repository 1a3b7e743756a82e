import { game } from '../../../engine/core/game';
import { onFarmCleanup, runLater } from '../../../engine/core/later';
import { integer } from '../../../engine/core/outside';
import { pointAbove } from '../../../engine/core/points';
import { pick } from '../../../engine/core/random';
import { SAVED_SECTIONS, section } from '../../../engine/core/section';
import { set } from '../../../engine/core/set';
import { STEPS } from '../../../engine/core/steps';
import { banner } from '../../../engine/effects/banner';
import { burst } from '../../../engine/effects/particles';
import { shake } from '../../../engine/effects/shake';
import { sfx } from '../../../engine/sound/sfx';
import { isNight, updateClock } from '../../../farm/clock';
import { dawn } from '../../../farm/dawn';
import { netMode } from '../../../farm/deed';
import { slimesAhead } from '../../../farm/haunts/coming';
import { slimeDefeated } from '../../../farm/haunts/defeat';
import { beastPose } from '../../../farm/haunts/figures';
import { hauntReported, isAlive, type Slime, slimes, spawnSlime } from '../../../farm/haunts/haunt';
import { reward } from '../../../farm/money';
import { news, newsTitle } from '../../../farm/news';
import { calmMode } from '../../../farm/night';
import { inside } from '../../../farm/player';
import { seasonDay } from '../../../farm/seasons';
import { bossBar } from '../../../shell/night/boss-bar';
import { FENCE_DPS } from '../../fence/haunts';
import type { FencePiece } from '../../fence/piece';
import { fogoAcende, fogoApagaTudo, fogoTick } from './fire';
import { fogoDraw } from './flames';
import { findMule, MULA_WORTH, mula, mulaForca } from './kind';
import type { MuleRig } from './model';
import './water';

declare module '../../../farm/money' {
  interface Counters {
    mulas: number;
  }
}

/** Day of the season on whose night the mule comes. */
const MULA_DIA = 5;

/** Seconds until the mule appears: from nightfall, and from loading a farm in the middle of that night. */
const DELAY_AFTER_DUSK = 9;
const DELAY_AFTER_LOADING = 6;

/** True if the mule comes on the night of that day. */
export const mulaNoite = (day = game.day) => seasonDay(day) === MULA_DIA && !calmMode();

const scheduleMule = (t: number) => void set(mula, { t, dia: game.day });

updateClock.wrap((inner) => (dt) => {
  const was = isNight();
  inner(dt);
  if (was || !isNight() || !mulaNoite()) return;
  banner(
    'Noite da Mula sem cabeça!',
    'Ela vem em chamas e põe fogo na cerca: deixe o regador cheio',
  );
  if (netMode() !== 'guest') scheduleMule(DELAY_AFTER_DUSK);
});

/** Creates the mule at its current strength. */
function mulaNasce(): void {
  const { hp, kick, dmg, coins } = mulaForca();
  FENCE_DPS.mula = kick;
  spawnSlime('mula');
  const haunt = slimes.at(-1);
  if (!haunt?.K.mule) return;
  haunt.K = { ...haunt.K, hp, dmg, coins };
  haunt.hp = haunt.maxHp = hp;
  sfx.neigh();
  shake(0.35);
  news('A Mula sem cabeça apareceu! Ela põe fogo na cerca de madeira: apague com o regador.');
}

hauntReported.after((_, haunt) => {
  if (!haunt.K.mule) return;
  sfx.neigh();
  shake(0.35);
});

/** Minimum interval between two messages about its fires, in seconds. */
const MESSAGE_INTERVAL = 20;
const lastMessage = { at: -99 };

/** Sets the piece that the mule attacks on fire, if it is made of wood. */
function setFenceOnFire({ bite }: Slime) {
  if (!bite || !fogoAcende(bite as FencePiece, 0)) return;
  if (Math.abs(game.time - lastMessage.at) <= MESSAGE_INTERVAL) return;
  lastMessage.at = game.time;
  news('A mula sem cabeça pôs fogo na cerca! Apague com o regador.');
}

function runVisit(dt: number) {
  const mule = findMule();
  if (!isNight() || calmMode()) {
    if (mule) mule.dying = 0.001;
    mula.t = 0;
    fogoApagaTudo();
    return;
  }
  if (!mula.t && !mule && mula.dia !== game.day && mulaNoite()) scheduleMule(DELAY_AFTER_LOADING);
  if (mula.t) {
    mula.t = Math.max(0, mula.t - dt);
    if (!mula.t) mulaNasce();
  }
  if (mule) setFenceOnFire(mule);
  fogoTick(dt);
}

const healthBar = bossBar('mula');

STEPS.mula = (dt) => {
  if (netMode() !== 'guest') runVisit(dt);
  fogoDraw(dt);
  const { n } = mulaForca();
  healthBar(findMule(), `Mula sem cabeça${n ? ` · força ${n + 1}` : ''}`);
};
STEPS.mula.waits = true;

// --- animation ---

beastPose.after((_told, haunt, rig, dt) => {
  if (!haunt.K.mule || !('flames' in rig)) return;
  const { time } = game;
  (rig as MuleRig).flames.forEach((flame, i) => {
    flame.userData.h ??= flame.scale.y;
    const h = flame.userData.h as number;
    const wide = 0.42 * h;
    flame.scale.set(
      wide * (1 + 0.18 * Math.sin(16 * time + 1.9 * i)),
      h * (1 + 0.28 * Math.sin(23 * time + 2.3 * i)),
      wide * (1 + 0.18 * Math.sin(14 * time + 2.7 * i)),
    );
  });
  if (!isAlive(haunt) || inside.indoors || Math.random() >= 9 * dt) return;
  const aside = () => 0.6 * (Math.random() - 0.5);
  const at = { x: haunt.pos.x + aside(), y: 1.5 + 0.6 * Math.random(), z: haunt.pos.z + aside() };
  burst(at, pick([0xffb02a, 0xff7a14]), 1, 0.7, 2.4, 0.9);
});

// --- defeat, and the next morning ---

slimeDefeated.after((_told, haunt) => {
  if (!haunt.K.mule) return;
  reward('mulas', 40);
  fogoApagaTudo();
  newsTitle('A Mula sem cabeça sumiu!', `+${haunt.K.coins} moedas · o fogo se apagou`);
  sfx.neigh();
  sfx.level();
  shake(0.45);
  burst(pointAbove(haunt.pos, 1), 0xff8a1e, 30, 5, 6, 1.2, 1.5);
});

dawn.after(() => {
  if (netMode() === 'guest' || !mulaNoite()) return;
  runLater(9, () => {
    if (game.state === 'menu') return;
    news('Hoje à noite vem a Mula sem cabeça: encha o regador e confira a cerca.');
  });
});

/** Counts the mule among the coming haunts as soon as it is due. */
slimesAhead.wrap((inner) => () => inner() + (mula.t ? MULA_WORTH : 0));

/** Day of the last visit that is over. During a visit 0 is saved, so that the mule comes again after loading. */
SAVED_SECTIONS.mula = section({
  read: integer(),
  write: () => (mula.t || findMule() ? 0 : mula.dia),
  load: (dia = 0) => {
    mula.dia = dia;
  },
});

onFarmCleanup(() => void set(mula, { t: 0, dia: 0 }));
