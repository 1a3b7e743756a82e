import { game } from '../../engine/core/game';
import { audio } from '../../engine/sound/audio';
import { osc, panTo, rnd } from '../../engine/sound/synth';
import { isNight } from '../../farm/clock';
import { inside } from '../../farm/player';
import { rainStrength } from '../../farm/weather';

/** Seconds until the next call. */
const next = { bird: 2, cricket: 1 };

/** Plays birds by day, unless it rains hard, and crickets at night. They are heard everywhere alike. */
export function updateNature(dt: number): void {
  const { amb } = audio;
  if (!amb) return;
  const dim = inside.indoors ? 0.3 : 1;
  if (game.state !== 'menu' && isNight()) {
    next.cricket -= dt;
    if (next.cricket > 0) return;
    next.cricket = rnd(0.5, 1.4);
    playCricket(panTo(rnd(-0.9, 0.9), amb), dim);
    return;
  }
  if (rainStrength() > 0.5) return;
  next.bird -= dt;
  if (next.bird > 0) return;
  next.bird = rnd(1.5, 5);
  playBird(panTo(rnd(-0.8, 0.8), amb), dim);
}

function playBird(out: AudioNode, dim: number) {
  const base = rnd(2300, 3900);
  const rising = Math.random() < 0.5;
  const chirps = 2 + Math.floor(3 * Math.random());
  for (let i = 0; i < chirps; i++) {
    const [f, f2] = rising ? [base, 1.3 * base] : [1.25 * base, 0.9 * base];
    osc({ f, f2, dur: rnd(0.05, 0.09), vol: 0.028 * dim, delay: i * rnd(0.08, 0.12), out });
  }
}

function playCricket(out: AudioNode, dim: number) {
  const f = rnd(4200, 4900);
  const chirps = 3 + Math.floor(4 * Math.random());
  for (let i = 0; i < chirps; i++) osc({ f, dur: 0.028, vol: 0.012 * dim, delay: 0.045 * i, out });
}
