import { game } from '../../engine/core/game';
import { audio, noise } from '../../engine/sound/audio';
import { inside } from '../../farm/player';
import { weather } from './showers';

/** The sound of the rain; created once, then only its volume and filter change. */
let hiss: { gain: GainNode; low: BiquadFilterNode } | null = null;

function makeHiss(ctx: AudioContext, out: AudioNode) {
  const source = new AudioBufferSourceNode(ctx, { buffer: audio.noiseBuf, loop: true });
  const high = new BiquadFilterNode(ctx, { type: 'highpass', frequency: 700 });
  const low = new BiquadFilterNode(ctx, { type: 'lowpass', frequency: 5200 });
  const gain = new GainNode(ctx, { gain: 0 });
  source.connect(high).connect(low).connect(gain).connect(out);
  source.start();
  return { gain, low };
}

/** Adjusts the sound to how hard it rains; indoors it is muffled. */
export function updateHiss(dt: number): void {
  const { ctx, amb, muted } = audio;
  if (!ctx || !amb) return;
  const silent = muted || game.state === 'menu';
  const loud = silent ? 0 : weather.amt * (inside.indoors ? 0.3 : 1);
  if (!hiss && loud >= 0.01) hiss = makeHiss(ctx, amb);
  if (!hiss) return;
  hiss.gain.gain.setTargetAtTime(loud * 0.09, ctx.currentTime, 0.6);
  hiss.low.frequency.setTargetAtTime(inside.indoors ? 1400 : 5200, ctx.currentTime, 0.2);
  if (loud > 0.05 && Math.random() < dt * 9) {
    const r = Math.random;
    noise(0.01 + 0.02 * r(), (0.02 + 0.05 * r()) * loud, 2400 + 4100 * r(), 1.4, 0, amb);
  }
}
