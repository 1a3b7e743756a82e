import { audio } from '../../engine/sound/audio';
import { nz, osc, panTo, rnd } from '../../engine/sound/synth';
import { HOUSE } from '../../engine/world/landmarks';
import { buildings } from '../../farm/buildings';
import { spatial } from '../../farm/hearing';
import { stoveOn } from '../../farm/house';
import { inside } from '../../farm/player';

/** A fire that can be heard: noise without end, whose loudness and side follow the listener. */
interface FireVoice {
  source: AudioBufferSourceNode;
  /** how loud it is heard, bed and crackles alike */
  g: GainNode;
  pan: AudioNode;
  /** what both were last set to */
  loud: number;
  side: number;
  /** seconds since somebody last asked for it */
  idle: number;
}

/** By what burns: "fogao", or "cozinha:" and the building's number. */
export const fires = new Map<string, FireVoice>();

/** Seconds after which a fire that nobody asks for has been put out. */
const GONE = 1.5;

function light(ctx: AudioContext, bus: AudioNode): FireVoice {
  const source = new AudioBufferSourceNode(ctx, { buffer: audio.noiseBuf, loop: true });
  const low = new BiquadFilterNode(ctx, { type: 'lowpass', frequency: 520 });
  const bed = new GainNode(ctx, { gain: 0.05 });
  const g = new GainNode(ctx, { gain: 0 });
  const pan = panTo(0, bus);
  source.connect(low).connect(bed).connect(g).connect(pan);
  source.start();
  return { source, g, pan, loud: 0, side: 0, idle: 0 };
}

function aim(fire: FireVoice, loud: number, side: number, now: number) {
  if (Math.abs(loud - fire.loud) > 0.002 || (loud === 0 && fire.loud > 0)) {
    fire.loud = loud;
    fire.g.gain.setTargetAtTime(loud, now, 0.2);
  }
  if (Math.abs(side - fire.side) < 0.005 || !('pan' in fire.pan)) return;
  fire.side = side;
  (fire.pan as StereoPannerNode).pan.setTargetAtTime(side, now, 0.2);
}

/** A fire at a place, heard within `range` metres; `near`: the listener stands beside it. */
function fireAt(
  key: string,
  { x, z }: { x: number; z: number },
  range: number,
  mult: number,
  near: boolean,
  dt: number,
) {
  const { ctx, amb, muted } = audio;
  if (!ctx || !amb) return;
  const heard = near ? BESIDE : spatial(x, z, range);
  const loud = muted ? 0 : heard.g * mult;
  let fire = fires.get(key);
  if (!fire) {
    if (loud < 0.01) return;
    fire = light(ctx, amb);
    fires.set(key, fire);
  }
  fire.idle = 0;
  aim(fire, loud, heard.pan, ctx.currentTime);
  if (loud < 0.02) return;
  if (Math.random() < 14 * dt) {
    const crackle = { f: rnd(1800, 5200), q: rnd(0.8, 2), dur: rnd(0.008, 0.03) };
    nz({ ...crackle, vol: rnd(0.05, 0.25), out: fire.g });
  }
  if (Math.random() < 1.5 * dt) osc({ f: rnd(90, 160), f2: 60, dur: 0.05, vol: 0.08, out: fire.g });
}

const BESIDE = { g: 1, pan: 0 };

/** The stove of the house and the fires of the helpers' kitchens. */
export function updateFireSounds(dt: number): void {
  for (const fire of fires.values()) fire.idle += dt;
  if (stoveOn()) fireAt('fogao', HOUSE, 13, 0.55, inside.indoors && !inside.inMine, dt);
  for (const b of buildings) if (b.fire) fireAt(`cozinha:${b.id}`, b, 11, 0.8, false, dt);
  for (const [key, fire] of fires) {
    // a fire that went out fades before it is forgotten
    if (fire.idle > 0 && audio.ctx) aim(fire, 0, fire.side, audio.ctx.currentTime);
    if (fire.idle < GONE) continue;
    fire.source.stop();
    fire.source.disconnect();
    fire.pan.disconnect();
    fires.delete(key);
  }
}
