import { hook } from '../../engine/core/hook';
import type { Building } from '../../farm/buildings';

// Help that takes a video: whoever shows videos answers.

/** This device can show videos. */
export const ajTemVideo = hook((): boolean => false);

/** Offers seeds for the owner's empty beds. */
export const ajPlantarJan = hook((): void => {});
/** Plants one of them. */
export const ajPlanta = hook((_i: number, _j: number): void => {});
export const ajRacaoJan = hook((_b: Building): void => {});
/** Offers to mend a broken tool; false when there is no such offer. */
export const ajConsertoJan = hook((_tool: string): boolean => false);
/** Opens the offer to speed a work up, by its key, or says why there is none. */
export const ajObraJan = hook((_work: string): void => {});
