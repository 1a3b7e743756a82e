/** What neighbours ask for, and the least and most of it on a new farm. */
export const ORDER_Q: Record<string, [least: number, most: number]> = {
  cenoura: [3, 6],
  milho: [2, 5],
  abobora: [1, 3],
  morango: [3, 6],
  tomate: [3, 5],
  girassol: [2, 4],
  mandioca: [1, 3],
  cafe: [2, 4],
  ovo: [3, 6],
  leite: [2, 4],
  cafezinho: [1, 3],
  fuba: [1, 3],
  bolo: [1, 2],
  queijo: [1, 2],
  torta: [1, 2],
  pamonha: [1, 2],
  curau: [1, 2],
  cuscuz: [1, 2],
  paoqueijo: [1, 2],
  doce: [1, 2],
  geleia: [1, 3],
  couro: [1, 3],
  lambari: [3, 6],
  tilapia: [2, 4],
  traira: [1, 2],
  tucunare: [1, 2],
  dourado: [1, 1],
  moqueca: [1, 2],
  peixefrito: [1, 3],
  carne: [2, 4],
  madeira: [10, 20],
  pedra: [6, 12],
  gosma: [3, 6],
};

type Asker = readonly [who: string, why: string];

/** Who asks for food in general. */
const FOOD: readonly Asker[] = [
  ['Dona Lurdes', 'Pra receber as visitas'],
  ['Seu Bento', 'Pra levar na viagem'],
  ['Padaria da Vila', 'Pro estoque da semana'],
  ['Dona Rosa', 'Pro almoço de domingo'],
  ['Restaurante do Vale', 'Pro cardápio de hoje'],
  ['Escola da Vila', 'Pra merenda das crianças'],
  ['Seu Chico', 'Encomenda da família'],
  ['Dona Fátima', 'Pra festa de aniversário'],
];

/** What has customers of its own. */
const ORDER_WHO: Record<string, readonly Asker[]> = {
  madeira: [
    ['Carpintaria do Vale', 'Pra fazer móveis novos'],
    ['Seu Orlando', 'Pra consertar o telhado'],
  ],
  pedra: [
    ['Seu Orlando', 'Pra calçar o quintal'],
    ['Prefeitura da Vila', 'Pra arrumar a praça'],
  ],
  couro: [['Selaria do Vale', 'Pra fazer selas e botas']],
  gosma: [['Seu Zé da Horta', 'Pra adubar a roça dele']],
  girassol: [
    ['Floricultura da Vila', 'Pra montar os buquês'],
    ['Dona Rosa', 'Pra enfeitar a igreja'],
  ],
  lambari: [
    ['Peixaria do Vale', 'Pro balcão de amanhã'],
    ['Seu Chico', 'Pra fritar no almoço'],
  ],
  tilapia: [
    ['Peixaria do Vale', 'Pro balcão de amanhã'],
    ['Restaurante do Vale', 'Pro prato do dia'],
  ],
  traira: [['Peixaria do Vale', 'Encomenda especial']],
  tucunare: [['Restaurante do Vale', 'Pro prato do chef']],
  dourado: [['Prefeitura da Vila', 'Pro concurso de pesca']],
  cafe: [
    ['Cafeteria da Praça', 'Pra torrar e moer'],
    ['Seu Bento', 'Pro café da tarde'],
  ],
  cafezinho: [
    ['Cafeteria da Praça', 'Pros clientes da manhã'],
    ['Escola da Vila', 'Pra sala dos professores'],
  ],
};

/** Who may ask for an item, and whether these are its own customers. */
export function whoAsks(k: string): { list: readonly Asker[]; own: boolean } {
  const own = Object.hasOwn(ORDER_WHO, k) ? ORDER_WHO[k] : undefined;
  return { list: own ?? FOOD, own: !!own };
}
