import { game } from '../../../engine/core/game';
import { pointAbove } from '../../../engine/core/points';
import { pick } from '../../../engine/core/random';
import { integer } from '../../../engine/core/schemas';
import { SAVED_SECTIONS, section } from '../../../engine/core/section';
import { setFields } from '../../../engine/core/set';
import { FRAME_STEPS } from '../../../engine/core/steps';
import { onFarmCleanup, runLater } from '../../../engine/core/timers';
import { banner } from '../../../engine/effects/banner';
import { burst } from '../../../engine/effects/particles';
import { shake } from '../../../engine/effects/shake';
import { sfx } from '../../../engine/sound/sfx';
import { isNight, updateClock } from '../../../farm/clock';
import { dawn } from '../../../farm/dawn';
import { multiplayerRole } from '../../../farm/deed';
import { beastPose } from '../../../farm/haunts/animation';
import { slimeDefeated } from '../../../farm/haunts/defeat';
import { hauntAppeared, isAlive, type Slime, spawnSlime } from '../../../farm/haunts/haunt';
import { slimesAhead } from '../../../farm/haunts/spawning';
import { reward } from '../../../farm/money';
import { showNews, showNewsBanner } from '../../../farm/news';
import { calmMode } from '../../../farm/night';
import { inside } from '../../../farm/player';
import { seasonDay } from '../../../farm/seasons';
import { bossBar } from '../../../shell/night/boss-bar';
import { FENCE_DPS } from '../../fence/haunts';
import type { FencePiece } from '../../fence/piece';
import { fogoAcende, fogoApagaTudo, fogoTick } from './fire';
import { fogoDraw } from './flames';
import { findMule, MULE_THREAT_VALUE, mula, mulaForca } from './kind';
import type { MuleRig } from './model';
import './water';

declare module '../../../farm/money' {
  interface Counters {
    /** mules defeated */
    mulas: number;
  }
}

/** Day of the season on which the mule comes, after nightfall. */
const MULA_DIA = 5;

/** Seconds from nightfall until the mule appears. */
const ARRIVAL_DELAY_AFTER_DUSK = 9;
/** Seconds until the mule appears if the farm is loaded during the night of its visit. */
const ARRIVAL_DELAY_AFTER_LOADING = 6;

/** True if the mule comes on the night of that day. */
export const mulaNoite = (day = game.day) => seasonDay(day) === MULA_DIA && !calmMode();

const scheduleMule = (seconds: number) =>
  void setFields(mula, { arrivalDelay: seconds, lastVisitDay: game.day });

updateClock.wrap((inner) => (dt) => {
  const wasNight = isNight();
  inner(dt);
  if (wasNight || !isNight() || !mulaNoite()) return;
  banner(
    'Noite da Mula sem cabeça!',
    'Ela vem em chamas e põe fogo na cerca: deixe o regador cheio',
  );
  if (multiplayerRole() !== 'guest') scheduleMule(ARRIVAL_DELAY_AFTER_DUSK);
});

/** Creates the mule. Its health and damage grow with every season. */
function mulaNasce(): void {
  const { hp, kickDamagePerSecond, damage, coins } = mulaForca();
  FENCE_DPS.mula = kickDamagePerSecond;
  const haunt = spawnSlime('mula');
  haunt.def = { ...haunt.def, hp, damage, coins };
  haunt.hp = haunt.maxHp = hp;
  showNews('A Mula sem cabeça apareceu! Ela põe fogo na cerca de madeira: apague com o regador.');
}

hauntAppeared.after((_, haunt) => {
  if (haunt.kind !== 'mula') return;
  sfx.neigh();
  shake(0.35);
});

/** Minimum interval between two messages about the mule's fires, in seconds. */
const FIRE_MESSAGE_INTERVAL = 20;
const lastFireMessage = { time: -99 };

/** Sets the piece that the mule attacks on fire, if it is made of wood. */
function setFenceOnFire({ bite: attackedFence }: Slime) {
  if (!attackedFence || !fogoAcende(attackedFence as FencePiece, 0)) return;
  if (Math.abs(game.time - lastFireMessage.time) <= FIRE_MESSAGE_INTERVAL) return;
  lastFireMessage.time = game.time;
  showNews('A mula sem cabeça pôs fogo na cerca! Apague com o regador.');
}

function runVisit(dt: number) {
  const mule = findMule();
  if (!isNight() || calmMode()) {
    if (mule) mule.fadeTime = 0.001;
    mula.arrivalDelay = 0;
    fogoApagaTudo();
    return;
  }
  if (!mula.arrivalDelay && !mule && mula.lastVisitDay !== game.day && mulaNoite())
    scheduleMule(ARRIVAL_DELAY_AFTER_LOADING);
  if (mula.arrivalDelay) {
    mula.arrivalDelay = Math.max(0, mula.arrivalDelay - dt);
    if (!mula.arrivalDelay) mulaNasce();
  }
  if (mule) setFenceOnFire(mule);
  fogoTick(dt);
}

const healthBar = bossBar('mula');

FRAME_STEPS.mula = (dt) => {
  if (multiplayerRole() !== 'guest') runVisit(dt);
  fogoDraw(dt);
  const { seasonCount } = mulaForca();
  healthBar(findMule(), `Mula sem cabeça${seasonCount ? ` · força ${seasonCount + 1}` : ''}`);
};

// --- animation ---

beastPose.after((_result, haunt, rig, dt) => {
  if (haunt.kind !== 'mula' || !('flames' in rig)) return;
  const { time } = game;
  (rig as MuleRig).flames.forEach((flame, i) => {
    flame.userData.height ??= flame.scale.y;
    const height = flame.userData.height as number;
    const width = 0.42 * height;
    flame.scale.set(
      width * (1 + 0.18 * Math.sin(16 * time + 1.9 * i)),
      height * (1 + 0.28 * Math.sin(23 * time + 2.3 * i)),
      width * (1 + 0.18 * Math.sin(14 * time + 2.7 * i)),
    );
  });
  if (!isAlive(haunt) || inside.isAwayFromFarm || Math.random() >= 9 * dt) return;
  const randomOffset = () => 0.6 * (Math.random() - 0.5);
  const position = {
    x: haunt.pos.x + randomOffset(),
    y: 1.5 + 0.6 * Math.random(),
    z: haunt.pos.z + randomOffset(),
  };
  burst(position, pick([0xffb02a, 0xff7a14]), 1, 0.7, 2.4, 0.9);
});

// --- defeat, and the next morning ---

slimeDefeated.after((_result, haunt) => {
  if (haunt.kind !== 'mula') return;
  reward('mulas', 40);
  fogoApagaTudo();
  showNewsBanner('A Mula sem cabeça sumiu!', `+${haunt.def.coins} moedas · o fogo se apagou`);
  sfx.neigh();
  sfx.level();
  shake(0.45);
  burst(pointAbove(haunt.pos, 1), 0xff8a1e, 30, 5, 6, 1.2, 1.5);
});

dawn.after(() => {
  if (multiplayerRole() === 'guest' || !mulaNoite()) return;
  runLater(9, () => {
    if (game.state === 'menu') return;
    showNews('Hoje à noite vem a Mula sem cabeça: encha o regador e confira a cerca.');
  });
});

// Counts the mule among tonight's haunts even before it appears. It is as dangerous as several ordinary ones.
slimesAhead.wrap((inner) => () => inner() + (mula.arrivalDelay ? MULE_THREAT_VALUE : 0));

/** Day of the mule's last visit. Until that visit is over, 0 is saved, so that the mule comes again after loading. */
SAVED_SECTIONS.mula = section({
  read: integer(),
  write: () => (mula.arrivalDelay || findMule() ? 0 : mula.lastVisitDay),
  load: (day = 0) => {
    mula.lastVisitDay = day;
  },
});

onFarmCleanup(() => void setFields(mula, { arrivalDelay: 0, lastVisitDay: 0 }));
