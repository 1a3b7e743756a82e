import type { Look } from '../../engine/models/look';

/** A vendor and their stall in the port. */
export interface Vendor {
  name: string;
  shopKind: 'mercado' | 'peixaria';
  /** name of the shop */
  shop: string;
  /** second line of the prompt at the stall */
  promptHint: string;
  /** greeting in the shop's panel */
  greet: string;
  /** position in the port's coordinates */
  x: number;
  z: number;
  look: Partial<Look>;
}

/** The port's two shops. Interaction points refer to them by index. */
export const PORTO_VENDORS: readonly Vendor[] = [
  {
    name: 'Seu Almir',
    shopKind: 'mercado',
    shop: 'Mercado do Almir',
    x: 15.5,
    z: 1.8,
    promptHint: 'Colheita, ovos, leite, pratos e mais: paga mais caro',
    greet: 'Chegue, freguês! Compro de tudo um pouco e pago bem pelo que vem de fora.',
    look: {
      hat: 'cowboy',
      hatC: 0xb8432f,
      shirt: 0xf2d04a,
      pants: 0x35404a,
      skin: 0xb07a4a,
      hair: 0x888888,
      hairS: 'curto',
      beard: 'bigode',
      bottom: 'macacao',
    },
  },
  {
    name: 'Dona Léa',
    shopKind: 'peixaria',
    shop: 'Peixaria da Léa',
    x: 21,
    z: 1.8,
    promptHint: 'Só peixe e pescado: paga mais caro',
    greet: 'Peixe fresco é comigo! Traga o que você pescou que eu pago bem.',
    look: {
      body: 'f',
      hat: 'nada',
      shirt: 0x3a9ac8,
      pants: 0xf2efe6,
      skin: 0xe0ae7c,
      hair: 0x3a2418,
      hairS: 'coque',
      bottom: 'saia',
    },
  },
];
