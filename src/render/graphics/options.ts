import { view } from '../../engine/core/page';
import { saveSettings, settings } from '../../shell/settings';

/** Quality of the sun's shadows. */
interface ShadowQuality {
  name: string;
  /** width and height of the shadow map, in pixels */
  size: number;
  /** distance from the player within which things cast shadows, in metres */
  shadowDistance: number;
  /** number of frames after which the shadow map is drawn again; 0 without shadows */
  frameInterval: number;
  /** blur of the edges */
  blurRadius: number;
}

export const GFX_SOMBRAS = {
  off: { name: 'Nenhuma', size: 16, shadowDistance: 16, frameInterval: 0, blurRadius: 1 },
  minima: { name: 'Mínimas', size: 512, shadowDistance: 16, frameInterval: 2, blurRadius: 1.5 },
  leve: { name: 'Leves', size: 1024, shadowDistance: 22, frameInterval: 1, blurRadius: 1.4 },
  suave: {
    name: 'Suaves',
    size: view.isPhoneOrTablet ? 1024 : 2048,
    shadowDistance: 26,
    frameInterval: 1,
    blurRadius: 1,
  },
} satisfies Record<string, ShadowQuality>;

/** Graphics options that a preset sets. */
export interface GfxPresetOptions {
  sombra: keyof typeof GFX_SOMBRAS;
  /** resolution, in percent of the device's own */
  res: number;
  /** maximum number of frames per second; 0 for as many as the display shows */
  fps: number;
  /** lights of the lamps: one that follows the player, or one for each lamp */
  luzes: 'perto' | 'todas';
  /**
   * "glass": true for small effects: a blurred background of the touch joystick, darker edges of the screen, and
   * glowing Christmas lights
   */
  vidro: boolean;
}

/** Presets of graphics options, from the fastest to the most beautiful. */
export const GFX_PRESETS = {
  economico: {
    name: 'Econômico',
    options: { sombra: 'minima', res: 70, fps: 30, luzes: 'perto', vidro: false },
  },
  equilibrado: {
    name: 'Equilibrado',
    options: { sombra: 'leve', res: 100, fps: 60, luzes: 'perto', vidro: true },
  },
  bonito: {
    name: 'Bonito',
    options: { sombra: 'suave', res: 100, fps: 0, luzes: 'perto', vidro: true },
  },
} satisfies Record<string, { name: string; options: GfxPresetOptions }>;

export type GfxPreset = keyof typeof GFX_PRESETS;

export const RESOLUTIONS = [50, 70, 85, 100];
export const FRAME_RATES = [30, 60, 0];

export interface Gfx extends GfxPresetOptions {
  preset: GfxPreset | 'custom';
  /** true if the frame rate is shown */
  medidor: boolean;
  /** true if the automatic reduction of the graphics is switched off */
  autoOff: boolean;
  /** how often the graphics were reduced automatically */
  autoN: number;
}

declare module '../../shell/settings' {
  interface Settings {
    gfx: Gfx;
  }
}

const isKeyOf = <T extends object>(table: T, key: unknown): key is keyof T =>
  typeof key === 'string' && Object.hasOwn(table, key);

/** Values by which older versions saved that something is off. */
const OLD_OFF_VALUES: readonly unknown[] = [false, 0, '0'];

/**
 * Reads the saved options. If the player chose a preset, its current values are used, even if they were different
 * at that time.
 */
export function gfxCarrega(savedOptions: unknown): Gfx {
  const savedFields: Record<string, unknown> =
    savedOptions !== null && typeof savedOptions === 'object' ? { ...savedOptions } : {};
  const defaultPreset = view.isPhoneOrTablet ? 'equilibrado' : 'bonito';
  const presetKey = isKeyOf(GFX_PRESETS, savedFields.preset) ? savedFields.preset : null;
  const presetOptions: GfxPresetOptions = GFX_PRESETS[presetKey ?? defaultPreset].options;
  const customOptions = presetKey || savedFields.preset !== 'custom' ? {} : savedFields;
  const allowedNumber = (list: number[], value: unknown, fallback: number) =>
    value !== null && value !== '' && list.includes(Number(value)) ? Number(value) : fallback;
  return {
    preset: presetKey ?? (savedFields.preset === 'custom' ? 'custom' : defaultPreset),
    sombra: isKeyOf(GFX_SOMBRAS, customOptions.sombra)
      ? customOptions.sombra
      : presetOptions.sombra,
    res: allowedNumber(RESOLUTIONS, customOptions.res, presetOptions.res),
    fps: allowedNumber(FRAME_RATES, customOptions.fps, presetOptions.fps),
    luzes:
      customOptions.luzes === 'todas' || customOptions.luzes === 'perto'
        ? customOptions.luzes
        : presetOptions.luzes,
    vidro:
      'vidro' in customOptions
        ? !OLD_OFF_VALUES.includes(customOptions.vidro)
        : presetOptions.vidro,
    medidor: !!savedFields.medidor,
    autoOff: !!savedFields.autoOff,
    autoN: Math.max(0, Math.trunc(Number(savedFields.autoN)) || 0),
  };
}

// Replaces invalid or missing graphics options. The button "Restaurar padrão" (restore defaults) doesn't change these
// options, because the default settings (`SETTINGS0`) don't contain them.
settings.gfx = gfxCarrega(settings.gfx);

/** Graphics options of this device. This object is never replaced. */
export const gfx = settings.gfx;

const areOptionsSet = (options: GfxPresetOptions) =>
  Object.entries(options).every(([key, value]) => gfx[key as keyof GfxPresetOptions] === value);

/** Changes some options, and finds the preset that matches the result. */
export function gfxFixa(fields: Partial<GfxPresetOptions>): void {
  Object.assign(gfx, fields);
  const keys = Object.keys(GFX_PRESETS) as GfxPreset[];
  gfx.preset = keys.find((key) => areOptionsSet(GFX_PRESETS[key].options)) ?? 'custom';
  saveSettings();
}

export const gfxPreset = (key: GfxPreset): void => gfxFixa(GFX_PRESETS[key].options);

/** Reduces the graphics by one step. False if nothing is left to reduce. */
export function gfxMaisLeve(): boolean {
  const { preset, luzes, sombra, res, vidro } = gfx;
  if (preset === 'bonito') gfxPreset('equilibrado');
  else if (preset === 'equilibrado') gfxPreset('economico');
  else if (luzes !== 'perto') gfxFixa({ luzes: 'perto' });
  else if (sombra === 'suave' || sombra === 'leve') gfxFixa({ sombra: 'minima' });
  else if (res > 70) gfxFixa({ res: 70 });
  else if (vidro) gfxFixa({ vidro: false });
  else if (res > 50) gfxFixa({ res: 50 });
  else if (sombra !== 'off') gfxFixa({ sombra: 'off' });
  else return false;
  return true;
}
