declare module './items' {
  interface ItemDef {
    /** experience for each one harvested or caught; 3 for a crop without it */
    xp?: number;
  }
}

/** Experience points by action. */
export const XP = {
  arvore: 3,
  pedra: 2,
  gosma: 5,
  cervo: 8,
  produto: 1,
  prato: 2,
  obra: 15,
  terreno: 25,
};
