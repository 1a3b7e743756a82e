import { hook } from '../engine/core/hook';

/** Takes the player back into the house or the inner world; false when that place isn't there. */
export const goInside = hook((_where: 'house' | 'inner', _area: number): boolean => false);

/** Takes the player one step out: before the door of the house, or of the place that he is in. */
export const stepOutside = hook((): void => {});

/** The area of the inner world in which the player is. */
export const innerArea = hook((): number => 0);
