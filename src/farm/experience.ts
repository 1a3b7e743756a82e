declare module './items' {
  interface ItemDef {
    /** experience points for harvesting or catching one; 3 for crops if absent */
    experience?: number;
  }
}

/**
 * Experience points for felling a tree, breaking a rock, defeating a haunt (night creature), killing a deer, collecting
 * a product, cooking a portion, finishing a building, and buying land.
 */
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
