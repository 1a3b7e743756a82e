import * as v from 'valibot';
import { quake } from '../engine/effects/shake';
import { readText, writeText } from './device';

const KEY = 'trv-settings';

const saved = v.looseObject({
  /** distance of the camera: 0 normal, 1 far, 2 near */
  zoom: v.fallback(v.picklist([0, 1, 2]), 0),
  /** the camera shakes at heavy blows */
  shake: v.fallback(v.boolean(), true),
  /** controls for fingers; auto: as the device is */
  touch: v.fallback(v.picklist(['auto', 'on', 'off']), 'auto'),
});

function read(): v.InferOutput<typeof saved> {
  try {
    return v.parse(saved, JSON.parse(readText(KEY) ?? '{}'));
  } catch {
    return v.parse(saved, {});
  }
}

/** The choices of this device, not of a farm. Fields of other rooms stay as they are. */
export const settings = read();

quake.wanted = settings.shake;

export const saveSettings = () => void writeText(KEY, JSON.stringify(settings));
