declare module './items' {
  interface ItemDef {
    /** experience for each one harvested or landed; a crop without it gives 3 */
    xp?: number;
  }
}

/** Experience for each deed. */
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
