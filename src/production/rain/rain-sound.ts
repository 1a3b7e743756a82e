import { game } from '../../engine/core/game';
import { audio, noise } from '../../engine/sound/audio';
import { inside } from '../../farm/player';
import { weather } from './showers';

/** The sound of the rain. Once created, it never stops: without rain its volume is 0. */
let rainSound: { gain: GainNode; lowpass: BiquadFilterNode } | null = null;

function makeRainSound(ctx: AudioContext, output: AudioNode) {
  const source = new AudioBufferSourceNode(ctx, { buffer: audio.noiseBuffer, loop: true });
  const highpass = new BiquadFilterNode(ctx, { type: 'highpass', frequency: 700 });
  const lowpass = new BiquadFilterNode(ctx, { type: 'lowpass', frequency: 5200 });
  const gain = new GainNode(ctx, { gain: 0 });
  source.connect(highpass).connect(lowpass).connect(gain).connect(output);
  source.start();
  return { gain, lowpass };
}

/** Adjusts the sound to how hard it rains; indoors it is muffled. */
export function updateRainSound(dt: number): void {
  const { ctx, amb, muted } = audio;
  if (!ctx || !amb) return;
  const isSilent = muted || game.state === 'menu';
  const volume = isSilent ? 0 : weather.rainStrength * (inside.isAwayFromFarm ? 0.3 : 1);
  if (!rainSound && volume >= 0.01) rainSound = makeRainSound(ctx, amb);
  if (!rainSound) return;
  rainSound.gain.gain.setTargetAtTime(volume * 0.09, ctx.currentTime, 0.6);
  rainSound.lowpass.frequency.setTargetAtTime(
    inside.isAwayFromFarm ? 1400 : 5200,
    ctx.currentTime,
    0.2,
  );
  if (volume > 0.05 && Math.random() < dt * 9) {
    const random = Math.random;
    noise(
      0.01 + 0.02 * random(),
      (0.02 + 0.05 * random()) * volume,
      2400 + 4100 * random(),
      1.4,
      0,
      amb,
    );
  }
}
