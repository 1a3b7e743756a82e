import * as v from 'valibot';
import { hook } from '../engine/core/hook';
import { clamp } from '../engine/core/maths';
import { or, text } from '../engine/core/outside';
import { quake } from '../engine/effects/shake';
import { remembered } from './device';

/** A slider's value within its ends; a missing one is at `first`, one that is no number at 0. */
const level = (first: number, most = 100) =>
  v.optional(
    v.pipe(
      v.unknown(),
      v.transform((n) => clamp(Number(n) || 0, 0, most)),
    ),
    first,
  );

const fields = {
  /** volumes in per cent, as the ear hears them: `vol` makes a gain of one */
  music: level(60),
  sfx: level(80),
  amb: level(70),
  /** of friends in the voice chat */
  voice: level(80),
  /** the own microphone, in per cent: 100 is as it is */
  mic: level(100, 200),
  /** the music in the background: "todas" in turn, or a track's id */
  track: or(text(40), 'todas'),
  /** the camera shakes at heavy blows */
  shake: or(v.boolean(), true),
  /** controls for fingers; auto: as the device is */
  touch: or(v.picklist(['auto', 'on', 'off']), 'auto'),
  /** distance of the camera: 0 normal, 1 far, 2 near */
  zoom: or(v.picklist([0, 1, 2]), 0),
  /** nights without haunts */
  calm: or(v.boolean(), false),
  /** of the small map, in per cent */
  mapSize: v.optional(
    v.pipe(
      v.unknown(),
      v.transform((n) => clamp(Number(n) || 100, 60, 160)),
    ),
    100,
  ),
};

const saved = v.looseObject(fields);

/** The choices of this device. Rooms further up declare theirs here, and read them themselves. */
export interface Settings extends v.InferOutput<typeof saved> {}

/** What a new device begins with. */
export const SETTINGS0 = v.parse(v.object(fields), {}) as Partial<Settings>;

const kept = remembered('trv-settings', saved, v.parse(saved, {}));

/** Reads what is kept, field by field: a bad one falls back alone. */
export const readSettings = () => kept.read() as Settings;

/** The choices of this device, not of a farm. Fields of other rooms stay as they are. */
export const settings = readSettings();

quake.wanted = settings.shake;

export const saveSettings = () => void kept.keep(settings);

/** Opens their panel over the start screen or, while a panel is open, in the profile's place. */
export const openSettings = hook((_from: 'menu' | 'profile' | 'hud'): void => {});

/** A volume of 0 to 100 as a gain: the ear takes half of it for a quarter. */
export const vol = (percent: number) => (percent / 100) ** 2;
