const rows = {
  cenoura: 3,
  milho: 5,
  abobora: 8,
  morango: 4,
  tomate: 4,
  girassol: 6,
  mandioca: 9,
  cafe: 7,
  arvore: 3,
  pedra: 2,
  gosma: 5,
  cervo: 8,
  produto: 1,
  prato: 2,
  obra: 15,
  terreno: 25,
};

/** Experience for each deed; a crop without a row gives 3. */
export const XP: Record<string, number> & typeof rows = rows;
