import { audio } from '../../engine/sound/audio';
import { nz, osc, panTo, rnd } from '../../engine/sound/synth';
import { HOUSE } from '../../engine/world/landmarks';
import { buildings } from '../../farm/buildings';
import { isStoveOn } from '../../farm/house';
import { isInHouse } from '../../farm/player';
import { spatial } from '../../farm/spatial-sound';

/** The sound of a fire: looped noise whose volume and panning follow the player's position. */
interface FireSound {
  source: AudioBufferSourceNode;
  /** volume of the noise and the crackles */
  volumeNode: GainNode;
  panNode: AudioNode;
  /** the volume that was last set on `volumeNode` */
  appliedVolume: number;
  /** the panning that was last set on `panNode` */
  appliedPan: number;
  /** seconds since the fire went out; 0 while it burns */
  timeSinceBurning: number;
}

/** Sounds of all fires, by "fogao" (the stove) or "cozinha:" and the kitchen's id. */
export const fires = new Map<string, FireSound>();

/** Seconds after which the sound of a fire that has gone out is removed. It fades before that. */
const REMOVE_DELAY = 1.5;

function createFireSound(ctx: AudioContext, output: AudioNode): FireSound {
  const source = new AudioBufferSourceNode(ctx, { buffer: audio.noiseBuffer, loop: true });
  const lowpass = new BiquadFilterNode(ctx, { type: 'lowpass', frequency: 520 });
  const noiseVolume = new GainNode(ctx, { gain: 0.05 });
  const volumeNode = new GainNode(ctx, { gain: 0 });
  const panNode = panTo(0, output);
  source.connect(lowpass).connect(noiseVolume).connect(volumeNode).connect(panNode);
  source.start();
  return { source, volumeNode, panNode, appliedVolume: 0, appliedPan: 0, timeSinceBurning: 0 };
}

function setVolumeAndPan(fire: FireSound, volume: number, pan: number, now: number) {
  if (Math.abs(volume - fire.appliedVolume) > 0.002 || (volume === 0 && fire.appliedVolume > 0)) {
    fire.appliedVolume = volume;
    fire.volumeNode.gain.setTargetAtTime(volume, now, 0.2);
  }
  if (Math.abs(pan - fire.appliedPan) < 0.005 || !('pan' in fire.panNode)) return;
  fire.appliedPan = pan;
  (fire.panNode as StereoPannerNode).pan.setTargetAtTime(pan, now, 0.2);
}

/** Updates the sound of a fire. It is heard within `audibleDistance` metres, or at full volume in the same room. */
function updateFireSound(
  key: string,
  { x, z }: { x: number; z: number },
  audibleDistance: number,
  maxVolume: number,
  isInSameRoom: boolean,
  dt: number,
) {
  const { ctx, amb, muted } = audio;
  if (!ctx || !amb) return;
  const volumeAndPan = isInSameRoom ? SAME_ROOM_SOUND : spatial(x, z, audibleDistance);
  const volume = muted ? 0 : volumeAndPan.volume * maxVolume;
  let fire = fires.get(key);
  if (!fire) {
    if (volume < 0.01) return;
    fire = createFireSound(ctx, amb);
    fires.set(key, fire);
  }
  fire.timeSinceBurning = 0;
  setVolumeAndPan(fire, volume, volumeAndPan.pan, ctx.currentTime);
  if (volume < 0.02) return;
  if (Math.random() < 14 * dt) {
    const crackle = {
      frequency: rnd(1800, 5200),
      resonance: rnd(0.8, 2),
      duration: rnd(0.008, 0.03),
    };
    nz({ ...crackle, vol: rnd(0.05, 0.25), output: fire.volumeNode });
  }
  if (Math.random() < 1.5 * dt)
    osc({
      frequency: rnd(90, 160),
      endFrequency: 60,
      duration: 0.05,
      vol: 0.08,
      output: fire.volumeNode,
    });
}

/** Volume and panning of a fire in the same room. */
const SAME_ROOM_SOUND = { volume: 1, pan: 0 };

/** Updates the sounds of the stove in the house and of the workers' kitchens. */
export function updateFireSounds(dt: number): void {
  for (const fire of fires.values()) fire.timeSinceBurning += dt;
  if (isStoveOn()) updateFireSound('fogao', HOUSE, 13, 0.55, isInHouse(), dt);
  for (const building of buildings)
    if (building.fire) updateFireSound(`cozinha:${building.id}`, building, 11, 0.8, false, dt);
  for (const [key, fire] of fires) {
    // the sound of a fire that has gone out fades before it is removed
    if (fire.timeSinceBurning > 0 && audio.ctx)
      setVolumeAndPan(fire, 0, fire.appliedPan, audio.ctx.currentTime);
    if (fire.timeSinceBurning < REMOVE_DELAY) continue;
    fire.source.stop();
    fire.source.disconnect();
    fire.panNode.disconnect();
    fires.delete(key);
  }
}
