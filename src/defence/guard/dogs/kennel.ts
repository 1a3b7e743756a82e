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
import { l2w, rectL2W } from '../../../farm/building/geometry';
import { type Building, findBuilding } from '../../../farm/buildings';
import { BUILDS } from '../../../farm/catalogue';
import { toast } from '../../../farm/page';
import { SPOT_KINDS } from '../../../farm/use';
import { guestAction } from '../../../online/coop/acting';
import { BUY } from '../../../shell/market/goods';
import { adaptTextToControls } from '../../../shell/words';
import {
  CAO,
  CAO_FASES,
  CAO_NOMES,
  type Cao,
  caes,
  caoCria,
  caoDa,
  caoFase,
  casinhaLivre,
  dogPronoun,
  KENNEL_BUILDING_TYPE,
  phaseIndex,
  phaseName,
} from './dogs';
import { casinhaModelo } from './kennel-model';
import { CAO_CORES, caoModelo } from './model';
import { caoLatido } from './voice';
import { caoAnuncioOk, woundedWord } from './wounded';

/** Portions of feed that a dog eats in a day. */
const FEED_PER_DAY = 2;

BUILDS[KENNEL_BUILDING_TYPE] = {
  name: 'Casinha do cachorro',
  cost: { madeira: 30 },
  coins: 0,
  width: 1.6,
  depth: 1.6,
  requiredLevel: CAO.requiredLevel,
  category: 'animais',
  maxPerLand: { onFirstLand: 1, perFurtherLand: 0.5 },
  description: 'Casa do cão de guarda: depois compre o filhote no mercado',
  finishedSubtitle: 'Agora compre um filhote no Mercado > Animais',
  preview: () => casinhaModelo().group,
  setup: (kennel) => {
    const { group, food } = casinhaModelo();
    kennel.bowlFood = food;
    kennel.obs.push(rectL2W(kennel, { x0: -0.6, x1: 0.6, z0: -0.6, z1: 0.5 }));
    spots.push({
      id: `cao:${kennel.id}`,
      ...l2w(kennel, 0, 1.15),
      radius: 1.2,
      label: 'Casinha do cachorro',
      hint: () => caoSub(kennel),
    });
    return group;
  },
};

const canGrow = (dog: Cao) => CAO_FASES[phaseIndex(dog) + 1] !== undefined;

/**
 * Returns what the dog needs for its next phase, like "3 dias comendo carne para virar jovem", or '' if it is grown up.
 */
function nextPhaseText(dog: Cao): string {
  const nextPhase = CAO_FASES[phaseIndex(dog) + 1];
  if (!nextPhase) return '';
  const days = plural(nextPhase.meatDays - dog.meatDays, 'dia', 'dias');
  return `${days} comendo carne para virar ${phaseName(dog, nextPhase)}`;
}

/** Returns what the dog has eaten today; for a young one also what makes it grow. */
function mealText(dog: Cao): string {
  if (dog.mealKind === 2) return 'comeu carne hoje';
  if (dog.mealKind === 1)
    return canGrow(dog) ? 'comeu ração (para crescer precisa de carne)' : 'comeu ração hoje';
  return `com fome: carne${canGrow(dog) ? ' (faz crescer)' : ''} ou 2 rações`;
}

/** Returns the hint over a kennel: the dog's health, meal and growth. */
function caoSub(kennel: Building): string {
  const dog = caoDa(kennel);
  if (!dog) return 'Sem cachorro: compre o filhote no Mercado > Animais';
  const { vida: maxHealth } = caoFase(dog);
  const health = `vida ${Math.max(0, Math.round(dog.hp))}/${maxHealth}`;
  const parts = [dog.name, phaseName(dog), health, mealText(dog), nextPhaseText(dog)];
  return parts.filter(Boolean).join(' · ');
}

/** Adds a new puppy to a kennel. */
function caoNovo(kennel: Building | undefined): void {
  if (!kennel) {
    toast('Construa uma casinha do cachorro primeiro (Construir > Animais).');
    return;
  }
  const freeNames = CAO_NOMES.filter((name) => !caes.some((dog) => dog.name === name));
  const name = freeNames.find(() => randomSource.next() < 0.5) ?? freeNames[0] ?? 'Rex';
  const dog = caoCria({
    home: kennel.id,
    name,
    coat: Math.floor(randomBetween(0, CAO_CORES.length)),
  });
  const feedingHint = `Ponha 1 carne por dia na tigela da casinha para ${dogPronoun(dog)} crescer`;
  banner(`${name} chegou!`, feedingHint);
  caoLatido(dog);
}

/**
 * Feeds the dog that lives in a kennel: with meat, or with feed if the player has no meat. Pets the dog if it needs
 * nothing more today. A guest can only give feed, which comes from the host's goods.
 */
function caoUsar(kennel: Building): void {
  const dog = caoDa(kennel);
  if (!dog) {
    toast('Sem cachorro nesta casinha: compre o filhote no Mercado > Animais.');
    return;
  }
  if (dog.isWounded) {
    const rescueHint = caoAnuncioOk() ? ' Veja o anúncio para salvar.' : '';
    toast(`${dog.name} está ${woundedWord(dog)}!${rescueHint}`);
    return;
  }
  const hasMeat = !guestAction.guest && have('carne') > 0;
  const feedBag = guestAction.hostBag ?? bag;
  if (dog.mealKind === 2 || (dog.mealKind === 1 && !hasMeat)) {
    petDog(dog);
    return;
  }
  if (hasMeat) {
    take('carne', 1);
    dog.mealKind = 2;
    floatText(pointAbove(dog.pos, 1.3), `${dog.name} comeu carne!`, 'gold');
    const pronoun = dogPronoun(dog) === 'ela' ? 'Ela' : 'Ele';
    const growthText = nextPhaseText(dog);
    toast(
      `${dog.name} comeu carne! ${growthText ? `${capitalize(falta(growthText))}.` : `${pronoun} está forte!`}`,
    );
  } else if (feedBag.racao >= FEED_PER_DAY) {
    feedBag.racao -= FEED_PER_DAY;
    dog.mealKind = 1;
    floatText(pointAbove(dog.pos, 1.3), `${dog.name} comeu ração`, 'info');
    const growthNote = canGrow(dog) ? ', mas só cresce comendo carne' : '';
    toast(`${dog.name} comeu ração: matou a fome de hoje${growthNote}.`);
  } else {
    const reason = canGrow(dog) ? ' (para crescer)' : '';
    toast(`${dog.name} está com fome: precisa de carne${reason} ou 2 rações.`);
    return;
  }
  sfx.plant();
}

function petDog(dog: Cao) {
  burst(pointAbove(dog.pos, 1), 0xff7aa8, 8, 1.2, 2, 0.5);
  caoLatido(dog);
  const hint = canGrow(dog) ? ': para crescer, precisa de carne (caça de cervo)' : '';
  const lastMeal = dog.mealKind === 2 ? 'carne hoje' : `ração hoje${hint}`;
  toast(`${dog.name} abanou o rabo! Já comeu ${lastMeal}.`);
}

SPOT_KINDS.cao = {
  use: (buildingId) => {
    const kennel = findBuilding(Number(buildingId));
    if (kennel?.type === KENNEL_BUILDING_TYPE) caoUsar(kennel);
  },
  buttonLabel: 'Cachorro',
  changesFarm: true,
};

BUY.push({
  name: 'Filhote de cachorro',
  shortName: 'Filhote',
  icon: 'cao',
  category: 'animais',
  description: () =>
    casinhaLivre()
      ? 'Cão de guarda: cresce comendo carne e protege os bichos à noite'
      : adaptTextToControls('Precisa de uma casinha do cachorro livre (Construir > Animais)'),
  price: () => CAO.price,
  buy: () => caoNovo(casinhaLivre()),
  canHaveMore: () => !!casinhaLivre(),
  missingRequirement: () => 'Sem casinha',
  requiredHouseType: () => (casinhaLivre() ? null : KENNEL_BUILDING_TYPE),
  lockLvl: () => (playerLevel() < CAO.requiredLevel ? CAO.requiredLevel : 0),
  lockedText: () => `O cão de guarda libera no nível ${CAO.requiredLevel}`,
});

function puppyModel() {
  const { root, head } = caoModelo();
  head.scale.setScalar(CAO_FASES[0].headScale);
  return root;
}

addIcons(() => [
  ['cao', puppyModel, [1, 0.5, 1.2]],
  [`b_${KENNEL_BUILDING_TYPE}`, () => casinhaModelo().group, [0.6, 0.5, 1]],
]);
