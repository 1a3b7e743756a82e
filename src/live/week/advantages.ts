import { over, type Point } from '../../engine/core/points';
import { chance } from '../../engine/core/random';
import { floatText } from '../../engine/effects/floaters';
import { collectAnimal } from '../../farm/animals/collecting';
import { animalOf } from '../../farm/animals/kinds';
import { give } from '../../farm/bag';
import { netMode } from '../../farm/deed';
import { itemName } from '../../farm/items';
import { player } from '../../farm/player';
import { mineRock } from '../../farm/woodwork';
import { mineOre } from '../../places/mine/mining';
import { fish, fishPull } from '../../production/fishing/fishing';
import { sellPrice } from '../../shell/market/trade';
import { visita } from '../../social/visit/state';
import { semEstado } from './record';
import type { ThemeKey } from './themes';

// What a week makes better. What comes on top doesn't count for its steps.

sellPrice.wrap((inner) => (k) => {
  const { planta } = semEstado();
  return k === planta ? 2 * inner(k) : inner(k);
});

const lucky = (theme: ThemeKey, share: number) =>
  semEstado().ev === theme && !visita.on && netMode() !== 'guest' && chance.next() < share;

function extra(k: string, at: Point, text: string) {
  give(k, 1);
  floatText(at, text, 'gold', 1.4);
}

collectAnimal.wrap((inner) => (a) => {
  const { ready } = a;
  inner(a);
  if (ready && !a.ready && lucky('bichos', 0.3)) {
    extra(animalOf(a.type).prod, over(a.pos, 2.4), '+1 bônus da semana!');
  }
});

fishPull.wrap((inner) => () => {
  const { kind, st } = fish;
  inner();
  if (kind && st === 'bite' && fish.st === 'got' && lucky('pesca', 0.3)) {
    extra(kind, over(player.pos, 3.3), '+1 peixe bônus da semana!');
  }
});

mineOre.wrap((inner) => (o) => {
  const { stage } = o;
  inner(o);
  if (stage === 'ore' && o.stage === 'gone' && lucky('mina', 0.35)) {
    extra(o.kind, over(o, 2.2), `+1 ${itemName(o.kind).toLowerCase()} bônus da semana!`);
  }
});

mineRock.wrap((inner) => (rock) => {
  const { stage } = rock;
  inner(rock);
  if (stage !== 'gone' && rock.stage === 'gone' && lucky('mina', 0.35)) {
    extra('pedra', over(rock, 2), '+1 pedra bônus da semana!');
  }
});
