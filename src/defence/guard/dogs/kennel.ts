import { pointAbove } from '../../../engine/core/points';
import { randomBetween, randomSource } from '../../../engine/core/random';
import { capitalize, falta, plural } from '../../../engine/core/texts';
import { banner } from '../../../engine/effects/banner';
import { floatText } from '../../../engine/effects/floaters';
import { burst } from '../../../engine/effects/particles';
import { addIcons } from '../../../engine/icons/factory';
import { sfx } from '../../../engine/sound/sfx';
import { playerLevel } from '../../../engine/world/land';
import { spots } from '../../../engine/world/spots';
import { bag, have, take } from '../../../farm/bag';
import { l2w, rectL2W } from '../../../farm/building/space';
import { type Building, findBuilding } from '../../../farm/buildings';
import { BUILDS } from '../../../farm/catalogue';
import { toast } from '../../../farm/page';
import { SPOT_KINDS } from '../../../farm/use';
import { acting } from '../../../online/coop/acting';
import { BUY } from '../../../shell/market/goods';
import { textForControls } from '../../../shell/words';
import {
  CAO,
  CAO_FASES,
  type Cao,
  caes,
  caoCria,
  caoDa,
  caoFase,
  casinhaLivre,
  dogPronoun,
  KENNEL_TYPE,
  phaseIndex,
  phaseName,
} from './dogs';
import { caoAnuncioOk, woundedWord } from './falling';
import { casinhaModelo } from './kennel-model';
import { CAO_CORES, caoModelo } from './model';
import { caoLatido } from './voice';

/** Names for new puppies. */
const CAO_NOMES = [
  'Rex',
  'Totó',
  'Pipoca',
  'Bidu',
  'Pretinha',
  'Caramelo',
  'Thor',
  'Mel',
  'Paçoca',
  'Zeus',
  'Luna',
  'Farofa',
];

/** Portions of feed that a dog eats in a day. */
const FEED_PER_DAY = 2;

BUILDS[KENNEL_TYPE] = {
  name: 'Casinha do cachorro',
  cost: { madeira: 30 },
  coins: 0,
  w: 1.6,
  d: 1.6,
  lvl: CAO.lvl,
  cat: 'animais',
  perLand: [1, 0.5],
  desc: 'Casa do cão de guarda: depois compre o filhote no mercado',
  done: 'Agora compre um filhote no Mercado > Animais',
  preview: () => casinhaModelo().group,
  setup: (building) => {
    const { group, comida } = casinhaModelo();
    building.tigela = comida;
    building.obs.push(rectL2W(building, { x0: -0.6, x1: 0.6, z0: -0.6, z1: 0.5 }));
    spots.push({
      id: `cao:${building.id}`,
      ...l2w(building, 0, 1.15),
      r: 1.2,
      label: 'Casinha do cachorro',
      sub: () => caoSub(building),
    });
    return group;
  },
};

const canGrow = (dog: Cao) => CAO_FASES[phaseIndex(dog) + 1] !== undefined;

/**
 * Returns what the dog needs for its next phase, like "3 dias comendo carne para virar jovem", or '' if it is grown up.
 */
function nextPhaseText(dog: Cao): string {
  const next = CAO_FASES[phaseIndex(dog) + 1];
  if (!next) return '';
  const days = plural(next.dias - dog.dias, 'dia', 'dias');
  return `${days} comendo carne para virar ${phaseName(dog, next)}`;
}

/** Returns what the dog has eaten today; for a young one also what makes it grow. */
function mealText(dog: Cao): string {
  if (dog.comeu === 2) return 'comeu carne hoje';
  if (dog.comeu === 1)
    return canGrow(dog) ? 'comeu ração (para crescer precisa de carne)' : 'comeu ração hoje';
  return `com fome: carne${canGrow(dog) ? ' (faz crescer)' : ''} ou 2 rações`;
}

/** Returns the hint over a kennel: the dog's health, meal and growth. */
function caoSub(building: Building): string {
  const dog = caoDa(building);
  if (!dog) return 'Sem cachorro: compre o filhote no Mercado > Animais';
  const { vida } = caoFase(dog);
  const health = `vida ${Math.max(0, Math.round(dog.hp))}/${vida}`;
  const parts = [dog.nome, phaseName(dog), health, mealText(dog), nextPhaseText(dog)];
  return parts.filter(Boolean).join(' · ');
}

/** Adds a new puppy to a kennel. */
function caoNovo(building: Building | undefined): void {
  if (!building) {
    toast('Construa uma casinha do cachorro primeiro (Construir > Animais).');
    return;
  }
  const free = CAO_NOMES.filter((nome) => !caes.some((dog) => dog.nome === nome));
  const nome = free.find(() => randomSource.next() < 0.5) ?? free[0] ?? 'Rex';
  const dog = caoCria({
    home: building.id,
    nome,
    cor: Math.floor(randomBetween(0, CAO_CORES.length)),
  });
  const meat = `Ponha 1 carne por dia na tigela da casinha para ${dogPronoun(dog)} crescer`;
  banner(`${nome} chegou!`, meat);
  caoLatido(dog);
}

/** Feeds the dog of a kennel, or pets it if it isn't hungry. A guest uses the host's feed, and can't give meat. */
function caoUsar(building: Building): void {
  const dog = caoDa(building);
  if (!dog) {
    toast('Sem cachorro nesta casinha: compre o filhote no Mercado > Animais.');
    return;
  }
  if (dog.down) {
    const help = caoAnuncioOk() ? ' Veja o anúncio para salvar.' : '';
    toast(`${dog.nome} está ${woundedWord(dog)}!${help}`);
    return;
  }
  const meat = !acting.who && have('carne') > 0;
  const store = acting.mine ?? bag;
  if (dog.comeu === 2 || (dog.comeu === 1 && !meat)) {
    petDog(dog);
    return;
  }
  if (meat) {
    take('carne', 1);
    dog.comeu = 2;
    floatText(pointAbove(dog.pos, 1.3), `${dog.nome} comeu carne!`, 'gold');
    const who = dogPronoun(dog) === 'ela' ? 'Ela' : 'Ele';
    const next = nextPhaseText(dog);
    toast(
      `${dog.nome} comeu carne! ${next ? `${capitalize(falta(next))}.` : `${who} está forte!`}`,
    );
  } else if (store.racao >= FEED_PER_DAY) {
    store.racao -= FEED_PER_DAY;
    dog.comeu = 1;
    floatText(pointAbove(dog.pos, 1.3), `${dog.nome} comeu ração`, 'info');
    const but = canGrow(dog) ? ', mas só cresce comendo carne' : '';
    toast(`${dog.nome} comeu ração: matou a fome de hoje${but}.`);
  } else {
    const why = canGrow(dog) ? ' (para crescer)' : '';
    toast(`${dog.nome} está com fome: precisa de carne${why} ou 2 rações.`);
    return;
  }
  sfx.plant();
}

function petDog(dog: Cao) {
  burst(pointAbove(dog.pos, 1), 0xff7aa8, 8, 1.2, 2, 0.5);
  caoLatido(dog);
  const hint = canGrow(dog) ? ': para crescer, precisa de carne (caça de cervo)' : '';
  const fed = dog.comeu === 2 ? 'carne hoje' : `ração hoje${hint}`;
  toast(`${dog.nome} abanou o rabo! Já comeu ${fed}.`);
}

SPOT_KINDS.cao = {
  use: (ref) => {
    const building = findBuilding(Number(ref));
    if (building?.type === KENNEL_TYPE) caoUsar(building);
  },
  verb: 'Cachorro',
  shared: true,
};

BUY.push({
  name: 'Filhote de cachorro',
  short: 'Filhote',
  icon: 'cao',
  cat: 'animais',
  sub: () =>
    casinhaLivre()
      ? 'Cão de guarda: cresce comendo carne e protege os bichos à noite'
      : textForControls('Precisa de uma casinha do cachorro livre (Construir > Animais)'),
  price: () => CAO.preco,
  buy: () => caoNovo(casinhaLivre()),
  can: () => !!casinhaLivre(),
  lacks: () => 'Sem casinha',
  casa: () => (casinhaLivre() ? null : KENNEL_TYPE),
  lockLvl: () => (playerLevel() < CAO.lvl ? CAO.lvl : 0),
  lockTxt: () => `O cão de guarda libera no nível ${CAO.lvl}`,
});

function puppyModel() {
  const { root, head } = caoModelo();
  head.scale.setScalar(CAO_FASES[0].cabeca);
  return root;
}

addIcons(() => [
  ['cao', puppyModel, [1, 0.5, 1.2]],
  [`b_${KENNEL_TYPE}`, () => casinhaModelo().group, [0.6, 0.5, 1]],
]);
