import { hook } from '../engine/core/hook';
import { clamp } from '../engine/core/maths';
import type { Pos } from '../engine/core/points';
import { setFields } from '../engine/core/set';
import { curScene } from '../engine/core/stage';
import { sceneAt } from '../engine/effects/scenes';
import { audio } from '../engine/sound/audio';
import { panTo } from '../engine/sound/synth';
import { inside, player } from './player';

/** The object that `spatial` returns. It is reused, so that frames allocate no memory. */
const heardSound = { volume: 0, pan: 0 };

/**
 * Returns how a sound at a position is heard: `volume` from 0 to 1, and `pan` from -1 (left) to 1 (right).
 * Sounds from the farm are quieter in the house. The next call reuses the returned object.
 */
export function spatial(x: number, z: number, maxDistance: number): typeof heardSound {
  const isInSameScene = !inside.isAwayFromFarm || sceneAt(x) === curScene();
  const listener = isInSameScene ? player.pos : player.lastFarmPos;
  const closeness = Math.max(0, 1 - Math.hypot(x - listener.x, z - listener.z) / maxDistance);
  heardSound.volume = closeness * closeness * (isInSameScene ? 1 : 0.35);
  heardSound.pan = 0.75 * clamp((x - listener.x) / (maxDistance / 2), -1, 1);
  return heardSound;
}

/**
 * Panning and closeness are rounded to multiples of 1 / these numbers, so that sounds can share audio nodes. The
 * rounding can't be heard.
 */
const ROUNDING_STEPS = { pan: 16, closeness: 32 };
/**
 * Returns a version of `createNode` that rounds `value` to a multiple of 1 / `steps`, and reuses the audio node for the
 * same output and value. Otherwise, a night with many creatures would need dozens of new nodes a second.
 */
function memoizeNodes(steps: number, createNode: (output: AudioNode, value: number) => AudioNode) {
  const nodesByOutput = new WeakMap<AudioNode, Map<number, AudioNode>>();
  return (output: AudioNode, value: number): AudioNode => {
    let nodesByStep = nodesByOutput.get(output);
    if (!nodesByStep) {
      nodesByStep = new Map();
      nodesByOutput.set(output, nodesByStep);
    }
    const step = Math.round(steps * value);
    let node = nodesByStep.get(step);
    if (!node) {
      node = createNode(output, step / steps);
      nodesByStep.set(step, node);
    }
    return node;
  };
}
const pannedOutput = memoizeNodes(ROUNDING_STEPS.pan, (bus, pan) => panTo(pan, bus));
const distantOutput = memoizeNodes(ROUNDING_STEPS.closeness, (output, closeness) => {
  const gain = new GainNode(output.context, { gain: closeness * closeness });
  gain.connect(output);
  return gain;
});

/** Returns the audio node to which a sound at a position on the farm connects, or null if it can't be heard. */
export const soundOutputAt = hook(
  (
    x: number,
    z: number,
    maxDistance: number,
    bus: AudioNode | null = audio.sfx,
  ): AudioNode | null => {
    const { ctx, muted, isInBackground } = audio;
    if (!ctx || !bus || muted || isInBackground) return null;
    const { volume, pan } = spatial(x, z, maxDistance);
    if (volume < 0.015) return null;
    return distantOutput(pannedOutput(bus, pan), Math.sqrt(volume));
  },
);

/**
 * Runs `work`. All sounds that it plays come from a position on the farm, and can be heard within `maxDistance` metres.
 */
export function playSoundsAt({ x, z }: Pos, maxDistance: number, work: () => void): void {
  const output = soundOutputAt(x, z, maxDistance);
  const { nearbyOutput, muted } = audio;
  if (output) audio.nearbyOutput = output;
  else audio.muted = true;
  try {
    work();
  } finally {
    setFields(audio, { nearbyOutput, muted });
  }
}
