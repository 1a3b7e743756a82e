import { game } from '../../../engine/core/game';
import { later, whenLaid } from '../../../engine/core/later';
import { whole } from '../../../engine/core/outside';
import { over } from '../../../engine/core/points';
import { pick } from '../../../engine/core/random';
import { SAVED, section } from '../../../engine/core/section';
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
import { alive, hauntSeen, type Slime, slimes, spawnSlime } from '../../../farm/haunts/haunt';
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
import { MULA_WORTH, mula, mulaForca, mulaOut } from './kind';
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
const AFTER_DUSK = 9;
const LATE = 6;

/** True if the mule comes on the night of that day. */
export const mulaNoite = (day = game.day) => seasonDay(day) === MULA_DIA && !calmMode();

const call = (t: number) => void set(mula, { t, dia: game.day });

updateClock.wrap((inner) => (dt) => {
  const was = isNight();
  inner(dt);
  if (was || !isNight() || !mulaNoite()) return;
  banner(
    'Noite da Mula sem cabeça!',
    'Ela vem em chamas e põe fogo na cerca: deixe o regador cheio',
  );
  if (netMode() !== 'guest') call(AFTER_DUSK);
});

/** Creates the mule at its current strength. */
function mulaNasce(): void {
  const { hp, kick, dmg, coins } = mulaForca();
  FENCE_DPS.mula = kick;
  spawnSlime('mula');
  const s = slimes.at(-1);
  if (!s?.K.mule) return;
  s.K = { ...s.K, hp, dmg, coins };
  s.hp = s.maxHp = hp;
  sfx.neigh();
  shake(0.35);
  news('A Mula sem cabeça apareceu! Ela põe fogo na cerca de madeira: apague com o regador.');
}

hauntSeen.after((_, s) => {
  if (!s.K.mule) return;
  sfx.neigh();
  shake(0.35);
});

/** Minimum interval between two messages about its fires, in seconds. */
const QUIET = 20;
const warned = { at: -99 };

/** Sets the piece that the mule attacks on fire, if it is made of wood. */
function lights({ bite }: Slime) {
  if (!bite || !fogoAcende(bite as FencePiece, 0)) return;
  if (Math.abs(game.time - warned.at) <= QUIET) return;
  warned.at = game.time;
  news('A mula sem cabeça pôs fogo na cerca! Apague com o regador.');
}

function run(dt: number) {
  const she = mulaOut();
  if (!isNight() || calmMode()) {
    if (she) she.dying = 0.001;
    mula.t = 0;
    fogoApagaTudo();
    return;
  }
  if (!mula.t && !she && mula.dia !== game.day && mulaNoite()) call(LATE);
  if (mula.t) {
    mula.t = Math.max(0, mula.t - dt);
    if (!mula.t) mulaNasce();
  }
  if (she) lights(she);
  fogoTick(dt);
}

const bar = bossBar('mula');

STEPS.mula = (dt) => {
  if (netMode() !== 'guest') run(dt);
  fogoDraw(dt);
  const { n } = mulaForca();
  bar(mulaOut(), `Mula sem cabeça${n ? ` · força ${n + 1}` : ''}`);
};
STEPS.mula.waits = true;

// --- animation ---

beastPose.after((_told, s, rig, dt) => {
  if (!s.K.mule || !('flames' in rig)) return;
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
  if (!alive(s) || inside.indoors || Math.random() >= 9 * dt) return;
  const aside = () => 0.6 * (Math.random() - 0.5);
  const at = { x: s.pos.x + aside(), y: 1.5 + 0.6 * Math.random(), z: s.pos.z + aside() };
  burst(at, pick([0xffb02a, 0xff7a14]), 1, 0.7, 2.4, 0.9);
});

// --- defeat, and the next morning ---

slimeDefeated.after((_told, s) => {
  if (!s.K.mule) return;
  reward('mulas', 40);
  fogoApagaTudo();
  newsTitle('A Mula sem cabeça sumiu!', `+${s.K.coins} moedas · o fogo se apagou`);
  sfx.neigh();
  sfx.level();
  shake(0.45);
  burst(over(s.pos, 1), 0xff8a1e, 30, 5, 6, 1.2, 1.5);
});

dawn.after(() => {
  if (netMode() === 'guest' || !mulaNoite()) return;
  later(9, () => {
    if (game.state === 'menu') return;
    news('Hoje à noite vem a Mula sem cabeça: encha o regador e confira a cerca.');
  });
});

/** Counts the mule among the coming haunts as soon as it is due. */
slimesAhead.wrap((inner) => () => inner() + (mula.t ? MULA_WORTH : 0));

/** Day of the last visit that is over. During a visit 0 is saved, so that the mule comes again after loading. */
SAVED.mula = section({
  read: whole(),
  write: () => (mula.t || mulaOut() ? 0 : mula.dia),
  load: (dia = 0) => {
    mula.dia = dia;
  },
});

whenLaid(() => void set(mula, { t: 0, dia: 0 }));
