/** Parts of the game that bring goods, buttons and advice of their own. */
export type GamePart = 'assombrações';

/** Each part adds itself as it loads; what would lead to it is offered only from then on. */
export const opened = new Set<GamePart>();
