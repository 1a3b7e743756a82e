import { hook } from '../../engine/core/hook';
import type { Building } from '../../farm/buildings';

// A visitor who watches an advertisement gets seeds or feed to help the farm's owner with. The module that shows the
// videos implements these hooks.

/** True if this device can show videos. */
export const ajTemVideo = hook((): boolean => false);

/** Opens the offer of seeds for the owner's empty beds. */
export const ajPlantarJan = hook((): void => {});
/** Plants a seed from a video in the bed (i, j). */
export const ajPlanta = hook((_i: number, _j: number): void => {});
/** Opens the offer to fill a pen's trough. */
export const ajRacaoJan = hook((_building: Building): void => {});
/** Opens the offer to repair a broken tool; false if there is none. */
export const ajConsertoJan = hook((_tool: string): boolean => false);
/** Offers to speed up the building job with this key, or tells the visitor why that isn't possible. */
export const offerBuildingWorkHelp = hook((_workKey: string): void => {});
