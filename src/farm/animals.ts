/** Bought animals that wait for a free place in a house, by kind. */
export const waiting: Record<string, number> = { galinha: 2, vaca: 0 };
