import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { leaveFarm } from '../../engine/core/later';
import { set } from '../../engine/core/set';
import { STEPS } from '../../engine/core/steps';
import { buildWorld } from '../../engine/world/build';
import { bag, newBag } from '../../farm/bag';
import { toast } from '../../farm/page';
import { inside } from '../../farm/player';
import { falaGuest } from '../../places/neighbours/tonico';
import { missaoSet, story } from '../../places/story/mission';
import '..';
import { isReady, rtMissao, rtPedidos, type TrackerCard } from './cards';

const said: string[] = [];
toast.replace((text) => void said.push(text));

beforeAll(() => buildWorld());
beforeEach(() => {
  leaveFarm();
  set(bag, newBag());
  set(game, { state: 'playing', day: 9, t: 100 });
  inside.place = null;
  said.length = 0;
  const hud = document.getElementById('hud');
  if (hud) hud.hidden = false;
});

const look = () => STEPS.rastreador?.(1);
const runs = (id: string, step = 0, n = 0) => {
  story.missao = { id, step, n, flags: {}, since: 0 };
};
const order = (i: number, wish: object) => ({ i, st: 1, R: { coins: 90, xp: 18 }, ...wish });
const orders = (...list: object[]) => {
  Object.assign(bag.porto, { ped: { day: 9, livre: 0, ult: -1, list } });
};
const eggs = order(1, { t: 'trazer', v: 0, k: 'ovo', n: 3 });
const box = () => document.getElementById('rastro') as HTMLElement;
const cards = () => [...box().querySelectorAll<HTMLElement>('.rt-card')];
const looks = () => cards().map((c) => `${c.dataset.id} ${c.className.replace('rt-card ', '')}`);
const text = (selector: string) =>
  box().querySelector(selector)?.textContent?.replace(/\s+/g, ' ').trim();

test('a card says what each step asks for, and of whom', () => {
  story.missoesFeitas = ['bosque'];
  const rows = () =>
    rtMissao()?.rows.map((r) => ('txt' in r ? r.txt : `${r.nome} ${r.have}/${r.need}`));
  const ready = () => isReady(rtMissao() as TrackerCard);
  const told = () => [rows(), rtMissao()?.alvo?.nome, rtMissao()?.etapa, ready()];
  bag.wood = 40;
  runs('rede');
  expect(told()).toEqual([['Madeira 12/12', 'Palha 0/4'], 'Tonico', [0, 1], false]);
  bag.inv.gosma = 4;
  expect(ready()).toBe(true);
  runs('bosque', 1);
  expect(told()).toEqual([['Cenoura 0/5'], 'Dona Marta', [0, 5], false]);
  runs('bosque', 3, 2);
  expect(told()).toEqual([['Cogumelos azuis 2/6'], undefined, [2, 5], false]);
  runs('capitao');
  bag.inv.ferro = 5;
  expect([rtMissao()?.busca, rtMissao()?.alvo?.onde]).toEqual(['ouro', 'no porto']);
  runs('ilha', 1);
  expect(told()).toEqual([
    [rtMissao()?.rows.length && expect.any(String)],
    undefined,
    [1, 3],
    false,
  ]);
  orders(eggs, order(6, { t: 'recado', to: 7 }), { ...eggs, i: 2, st: 0 });
  expect(rtPedidos().map((c) => [c.id, c.titulo, c.alvo?.nome])).toEqual([
    ['p:1', 'Pedido de Nina', 'Nina'],
    ['p:6', 'Recado de Tião', 'Lia'],
  ]);
});

test('new cards open the tracker, and what is ready is told once', () => {
  runs('rede');
  look(); // what was accepted before the farm was loaded is no news
  expect([looks(), box().hidden]).toEqual([['m:rede missao'], false]);
  box().querySelector('button')?.click();
  expect([cards(), localStorage.getItem('trv-rastro-min'), text('.h2-res')]).toEqual([
    [],
    'true',
    'A rede furada',
  ]);
  orders(eggs);
  look();
  expect(looks()).toEqual(['m:rede missao', 'p:1 pedido nova']);
  bag.inv.ovo = 3;
  look();
  look();
  expect(said).toEqual(['Tudo pronto! Pedido de Nina: entregue para a Nina no porto.']);
  expect(looks()[1]).toContain('pronto');
  bag.inv.ovo = 0;
  look();
  bag.inv.ovo = 3;
  look();
  expect(said.length).toBe(2);

  story.missao = null;
  orders();
  look();
  expect(box().hidden).toBe(true);
  runs('capitao');
  look();
  expect(looks()).toEqual(['m:capitao missao nova']);
  missaoSet(1);
  expect(looks()).toEqual(['m:capitao missao pronto nova pulsa']);
  const end = falaGuest.replace(() => true);
  look();
  expect(box().hidden).toBe(true);
  end();
});

test('dragged by its head it stays there, and falls back near its own place', () => {
  runs('rede');
  look();
  const head = box().querySelector('button') as HTMLElement;
  head.setPointerCapture = () => {};
  const drag = (dx: number, dy: number) => {
    const { x, y } = head.getBoundingClientRect();
    for (const [type, fx, fy] of [
      ['pointerdown', 0, 0],
      ['pointermove', dx, dy],
      ['pointerup', dx, dy],
    ] as const) {
      const at = { clientX: x + fx, clientY: y + fy, pointerId: 1, isPrimary: true, button: 0 };
      head.dispatchEvent(new PointerEvent(type, at));
    }
    head.click(); // comes with the release, and folds nothing
  };
  const place = () => {
    const { x, y } = box().getBoundingClientRect();
    return [Math.round(x), Math.round(y)];
  };
  const [x = 0, y = 0] = place();
  drag(120, 60);
  look();
  expect([place(), cards().length]).toEqual([[x + 120, y + 60], 1]);
  drag(-5000, 0);
  look();
  expect(place()).toEqual([4, y + 60]);
  drag(x - 4, -50);
  look();
  expect([place(), localStorage.getItem('trv-rastro-pos')]).toEqual([[x, y], null]);
});
