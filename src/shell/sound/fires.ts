import { audio } from '../../engine/sound/audio';
import { nz, osc, panTo, rnd } from '../../engine/sound/synth';
import { HOUSE } from '../../engine/world/landmarks';
import { buildings } from '../../farm/buildings';
import { spatial } from '../../farm/hearing';
import { isStoveOn } from '../../farm/house';
import { inside } from '../../farm/player';

/** The sound of a fire: looped noise whose volume and panning follow the player's position. */
interface FireVoice {
  source: AudioBufferSourceNode;
  /** volume of the noise and the crackles */
  g: GainNode;
  pan: AudioNode;
  /** volume and panning that were set last */
  loud: number;
  side: number;
  /** seconds since `fireAt` was last called for this fire */
  idle: number;
}

/** Sounds of all fires, by "fogao" (the stove) or "cozinha:" and the kitchen's id. */
export const fires = new Map<string, FireVoice>();

/** Seconds without a call of `fireAt` after which a fire's sound is removed. */
const REMOVE_DELAY = 1.5;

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

function setVolumeAndPan(fire: FireVoice, loud: number, side: number, now: number) {
  if (Math.abs(loud - fire.loud) > 0.002 || (loud === 0 && fire.loud > 0)) {
    fire.loud = loud;
    fire.g.gain.setTargetAtTime(loud, now, 0.2);
  }
  if (Math.abs(side - fire.side) < 0.005 || !('pan' in fire.pan)) return;
  fire.side = side;
  (fire.pan as StereoPannerNode).pan.setTargetAtTime(side, now, 0.2);
}

/** Updates the sound of a fire, heard within `range` metres. `near`: the player is in the same room. */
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
  const heard = near ? SAME_ROOM : spatial(x, z, range);
  const loud = muted ? 0 : heard.g * mult;
  let fire = fires.get(key);
  if (!fire) {
    if (loud < 0.01) return;
    fire = light(ctx, amb);
    fires.set(key, fire);
  }
  fire.idle = 0;
  setVolumeAndPan(fire, loud, heard.pan, ctx.currentTime);
  if (loud < 0.02) return;
  if (Math.random() < 14 * dt) {
    const crackle = { f: rnd(1800, 5200), q: rnd(0.8, 2), dur: rnd(0.008, 0.03) };
    nz({ ...crackle, vol: rnd(0.05, 0.25), out: fire.g });
  }
  if (Math.random() < 1.5 * dt) osc({ f: rnd(90, 160), f2: 60, dur: 0.05, vol: 0.08, out: fire.g });
}

/** Volume and panning of a fire in the same room. */
const SAME_ROOM = { g: 1, pan: 0 };

/** Updates the sounds of the stove in the house and of the workers' kitchens. */
export function updateFireSounds(dt: number): void {
  for (const fire of fires.values()) fire.idle += dt;
  if (isStoveOn()) fireAt('fogao', HOUSE, 13, 0.55, inside.indoors && !inside.inMine, dt);
  for (const b of buildings) if (b.fire) fireAt(`cozinha:${b.id}`, b, 11, 0.8, false, dt);
  for (const [key, fire] of fires) {
    // the sound of a fire that has gone out fades before it is removed
    if (fire.idle > 0 && audio.ctx) setVolumeAndPan(fire, 0, fire.side, audio.ctx.currentTime);
    if (fire.idle < REMOVE_DELAY) continue;
    fire.source.stop();
    fire.source.disconnect();
    fire.pan.disconnect();
    fires.delete(key);
  }
}
