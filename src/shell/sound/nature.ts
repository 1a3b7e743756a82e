import { game } from '../../engine/core/game';
import { audio } from '../../engine/sound/audio';
import { osc, panTo, rnd } from '../../engine/sound/synth';
import { isNight } from '../../farm/clock';
import { inside } from '../../farm/player';
import { rainStrength } from '../../farm/weather';

/** Seconds until the next call of a bird or cricket. */
const soundDelays = { birdDelay: 2, cricketDelay: 1 };

/** Plays birds by day, unless it rains hard, and crickets at night. They are equally loud everywhere outdoors. */
export function updateNature(dt: number): void {
  const { amb } = audio;
  if (!amb) return;
  const volume = inside.isAwayFromFarm ? 0.3 : 1;
  if (game.state !== 'menu' && isNight()) {
    soundDelays.cricketDelay -= dt;
    if (soundDelays.cricketDelay > 0) return;
    soundDelays.cricketDelay = rnd(0.5, 1.4);
    playCricket(panTo(rnd(-0.9, 0.9), amb), volume);
    return;
  }
  if (rainStrength() > 0.5) return;
  soundDelays.birdDelay -= dt;
  if (soundDelays.birdDelay > 0) return;
  soundDelays.birdDelay = rnd(1.5, 5);
  playBird(panTo(rnd(-0.8, 0.8), amb), volume);
}

function playBird(output: AudioNode, volume: number) {
  const basePitch = rnd(2300, 3900);
  const isRising = Math.random() < 0.5;
  const chirpCount = 2 + Math.floor(3 * Math.random());
  for (let i = 0; i < chirpCount; i++) {
    const [startFrequency, endFrequency] = isRising
      ? [basePitch, 1.3 * basePitch]
      : [1.25 * basePitch, 0.9 * basePitch];
    osc({
      frequency: startFrequency,
      endFrequency,
      duration: rnd(0.05, 0.09),
      vol: 0.028 * volume,
      delay: i * rnd(0.08, 0.12),
      output,
    });
  }
}

function playCricket(output: AudioNode, volume: number) {
  const frequency = rnd(4200, 4900);
  const chirpCount = 3 + Math.floor(4 * Math.random());
  for (let i = 0; i < chirpCount; i++)
    osc({ frequency, duration: 0.028, vol: 0.012 * volume, delay: 0.045 * i, output });
}
