import * as v from 'valibot';
import { hook } from '../engine/core/hook';
import { clamp } from '../engine/core/maths';
import { orDefault, text } from '../engine/core/schemas';
import { cameraShake } from '../engine/effects/shake';
import { storedValue } from './device';

/** Schema of a slider's value, from 0 to `max`. A missing value becomes `initialValue`; what isn't a number, 0. */
const sliderSchema = (initialValue: number, max = 100) =>
  v.optional(
    v.pipe(
      v.unknown(),
      v.transform((n) => clamp(Number(n) || 0, 0, max)),
    ),
    initialValue,
  );

const settingFields = {
  /** volume of the music, in per cent; like all volumes here, `volumeToGain` converts it to a gain */
  music: sliderSchema(60),
  /** volume of sound effects, in per cent */
  sfx: sliderSchema(80),
  /** volume of ambient sounds, in per cent */
  amb: sliderSchema(70),
  /** volume of friends in the voice chat, in per cent */
  voice: sliderSchema(80),
  /** gain of the player's own microphone, in per cent: 100 leaves it unchanged */
  mic: sliderSchema(100, 200),
  /** background music: "todas" plays all tracks in turn; otherwise a track's id */
  track: orDefault(text(40), 'todas'),
  /** true if the camera shakes, e.g. when a tree falls or the player is hit */
  shake: orDefault(v.boolean(), true),
  /** touch controls; "auto" follows the device */
  touch: orDefault(v.picklist(['auto', 'on', 'off']), 'auto'),
  /** camera distance: 0 normal, 1 far, 2 near */
  zoom: orDefault(v.picklist([0, 1, 2]), 0),
  /** size of the minimap, in per cent */
  mapSize: v.optional(
    v.pipe(
      v.unknown(),
      v.transform((n) => clamp(Number(n) || 100, 60, 160)),
    ),
    100,
  ),
};

const settingsSchema = v.looseObject(settingFields);

/** Settings of this device. Modules in upper layers add their fields to this interface, and validate them. */
export interface Settings extends v.InferOutput<typeof settingsSchema> {}

/** The default settings. */
export const SETTINGS0 = v.parse(v.object(settingFields), {}) as Partial<Settings>;

const storedSettings = storedValue('trv-settings', settingsSchema, v.parse(settingsSchema, {}));

/** Reads the stored settings. An invalid field is replaced by a valid value; the others are kept. */
export const readSettings = () => storedSettings.read() as Settings;

/** The current settings of this device. They don't belong to a farm. */
export const settings = readSettings();

cameraShake.isEnabled = settings.shake;

export const saveSettings = () => void storedSettings.write(settings);

/**
 * Opens the settings, over the start screen ('menu') or in place of the open profile. Closing them then shows the
 * profile again ('profile') or returns to the game ('hud').
 */
export const openSettings = hook((_from: 'menu' | 'profile' | 'hud'): void => {});

/** Converts a volume of 0 to 100 to a gain. Half the volume needs a quarter of the gain. */
export const volumeToGain = (percent: number) => (percent / 100) ** 2;
