import * as v from 'valibot';
import { hook } from '../engine/core/hook';
import { clamp } from '../engine/core/maths';
import { or, text } from '../engine/core/outside';
import { quake } from '../engine/effects/shake';
import { remembered } from './device';

/** Schema of a slider's value, limited to its range. A missing value becomes `first`, an invalid one 0. */
const level = (first: number, most = 100) =>
  v.optional(
    v.pipe(
      v.unknown(),
      v.transform((n) => clamp(Number(n) || 0, 0, most)),
    ),
    first,
  );

const fields = {
  /** volumes in per cent, as they are perceived: `vol` converts them to a gain */
  music: level(60),
  sfx: level(80),
  amb: level(70),
  /** of friends in the voice chat */
  voice: level(80),
  /** gain of the player's own microphone, in per cent: 100 leaves it unchanged */
  mic: level(100, 200),
  /** background music: "todas" plays all tracks in turn; otherwise a track's id */
  track: or(text(40), 'todas'),
  /** whether the camera shakes at heavy blows */
  shake: or(v.boolean(), true),
  /** touch controls; "auto" follows the device */
  touch: or(v.picklist(['auto', 'on', 'off']), 'auto'),
  /** camera distance: 0 normal, 1 far, 2 near */
  zoom: or(v.picklist([0, 1, 2]), 0),
  /** nights without haunts */
  calm: or(v.boolean(), false),
  /** size of the minimap, in per cent */
  mapSize: v.optional(
    v.pipe(
      v.unknown(),
      v.transform((n) => clamp(Number(n) || 100, 60, 160)),
    ),
    100,
  ),
};

const saved = v.looseObject(fields);

/** Settings of this device. Modules in upper layers declare theirs here, and read them themselves. */
export interface Settings extends v.InferOutput<typeof saved> {}

/** The default settings. */
export const SETTINGS0 = v.parse(v.object(fields), {}) as Partial<Settings>;

const kept = remembered('trv-settings', saved, v.parse(saved, {}));

/** Reads the stored settings. An invalid field gets its default value; the others are kept. */
export const readSettings = () => kept.read() as Settings;

/** Settings of this device, not of a farm. Fields that belong to other modules are kept. */
export const settings = readSettings();

quake.wanted = settings.shake;

export const saveSettings = () => void kept.keep(settings);

/** Opens the settings over the start screen or, while a panel is open, in place of the profile. */
export const openSettings = hook((_from: 'menu' | 'profile' | 'hud'): void => {});

/** Converts a volume of 0 to 100 to a gain. Half the volume needs a quarter of the gain. */
export const vol = (percent: number) => (percent / 100) ** 2;
