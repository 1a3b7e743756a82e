import { hook } from '../engine/core/hook';
import { clamp } from '../engine/core/maths';
import type { Pos } from '../engine/core/points';
import { set } from '../engine/core/set';
import { curScene } from '../engine/core/stage';
import { sceneAt } from '../engine/effects/scenes';
import { audio } from '../engine/sound/audio';
import { panTo } from '../engine/sound/synth';
import { inside, player } from './player';

const heard = { g: 0, pan: 0 };

/**
 * Loudness, from 0 to 1, and side, from left -1 to right 1, of what sounds at a place of the world:
 * muffled, when the farmer is in the house. The answer is one record, written anew by the next call.
 */
export function spatial(x: number, z: number, range: number): typeof heard {
  const beside = !inside.indoors || sceneAt(x) === curScene();
  const ear = beside ? player.pos : player.outPos;
  const near = Math.max(0, 1 - Math.hypot(x - ear.x, z - ear.z) / range);
  heard.g = near * near * (beside ? 1 : 0.35);
  heard.pan = 0.75 * clamp((x - ear.x) / (range / 2), -1, 1);
  return heard;
}

/** Steps from the middle to one side, and from far to near: finer than one hears. */
const STEPS = { aside: 16, near: 32 };
/**
 * Ways into each node, one for each step, kept once `lay` has laid them: a night of haunts takes dozens a
 * second.
 */
function kept(steps: number, lay: (into: AudioNode, share: number) => AudioNode) {
  const ways = new WeakMap<AudioNode, Map<number, AudioNode>>();
  return (into: AudioNode, share: number): AudioNode => {
    let known = ways.get(into);
    if (!known) {
      known = new Map();
      ways.set(into, known);
    }
    const step = Math.round(steps * share);
    let way = known.get(step);
    if (!way) {
      way = lay(into, step / steps);
      known.set(step, way);
    }
    return way;
  };
}
const fromSide = kept(STEPS.aside, (bus, pan) => panTo(pan, bus));
const fromAfar = kept(STEPS.near, (side, near) => {
  const gain = new GainNode(side.context, { gain: near * near });
  gain.connect(side);
  return gain;
});

/** The output for one sound at a place of the farm, heard within `range` metres; none if it is too far. */
export const at = hook(
  (x: number, z: number, range: number, bus: AudioNode | null = audio.sfx): AudioNode | null => {
    const { ctx, muted, bgPaused } = audio;
    if (!ctx || !bus || muted || bgPaused) return null;
    const { g, pan } = spatial(x, z, range);
    if (g < 0.015) return null;
    return fromAfar(fromSide(bus, pan), Math.sqrt(g));
  },
);

/** Does something whose sounds come from a place of the farm, heard within `range` metres. */
export function soundsFrom({ x, z }: Pos, range: number, work: () => void): void {
  const out = at(x, z, range);
  const { here, muted } = audio;
  if (out) audio.here = out;
  else audio.muted = true;
  try {
    work();
  } finally {
    set(audio, { here, muted });
  }
}
