import * as v from 'valibot';
import { hook } from '../engine/core/hook';
import { clamp } from '../engine/core/maths';
import { orDefault, text } from '../engine/core/outside';
import { cameraShake } from '../engine/effects/shake';
import { storedValue } from './device';

/** Schema of a slider's value, limited to its range. A missing value becomes `first`, an invalid one 0. */
const levelSchema = (first: number, most = 100) =>
  v.optional(
    v.pipe(
      v.unknown(),
      v.transform((n) => clamp(Number(n) || 0, 0, most)),
    ),
    first,
  );

const fields = {
  /** volumes in per cent, as they are perceived: `vol` converts them to a gain */
  music: levelSchema(60),
  sfx: levelSchema(80),
  amb: levelSchema(70),
  /** of friends in the voice chat */
  voice: levelSchema(80),
  /** gain of the player's own microphone, in per cent: 100 leaves it unchanged */
  mic: levelSchema(100, 200),
  /** background music: "todas" plays all tracks in turn; otherwise a track's id */
  track: orDefault(text(40), 'todas'),
  /** whether the camera shakes at heavy blows */
  shake: orDefault(v.boolean(), true),
  /** touch controls; "auto" follows the device */
  touch: orDefault(v.picklist(['auto', 'on', 'off']), 'auto'),
  /** camera distance: 0 normal, 1 far, 2 near */
  zoom: orDefault(v.picklist([0, 1, 2]), 0),
  /** nights without haunts */
  calm: orDefault(v.boolean(), false),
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

const storedSettings = storedValue('trv-settings', saved, v.parse(saved, {}));

/** Reads the stored settings. An invalid field is replaced by a valid value; the others are kept. */
export const readSettings = () => storedSettings.read() as Settings;

/** Settings of this device, not of a farm. Fields that belong to other modules are kept. */
export const settings = readSettings();

cameraShake.wanted = settings.shake;

export const saveSettings = () => void storedSettings.keep(settings);

/** Opens the settings over the start screen or, while a panel is open, in place of the profile. */
export const openSettings = hook((_from: 'menu' | 'profile' | 'hud'): void => {});

/** Converts a volume of 0 to 100 to a gain. Half the volume needs a quarter of the gain. */
export const vol = (percent: number) => (percent / 100) ** 2;
