import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { set } from '../../engine/core/set';
import { buildWorld } from '../../engine/world/build';
import { bag, newBag } from '../../farm/bag';
import { closePanels, toast } from '../../farm/page';
import { player } from '../../farm/player';
import { profile } from '../../shell/profile/profile';
import { isAwaitingAnswer, removeAnswers } from '../speech/answers';
import { FALAS, lineText } from '../speech/lines';
import { FALA_BRAIN, falaTap } from '../speech/near';
import { fala, falaFrame, falaSay } from '../speech/say';
import { callFromOthers } from '../speech/staff';
import '../port/shops/panel';
import { openPortoFeira } from '../port/port';
import './marta';
import { findNeighbour, vizL2W } from './neighbours';
import { openViz, vizPanelOpen } from './panel';
import { tonicoState } from './tonico';
import { vizBuy, vizLeft, vizPrice, vizSell } from './trade';

const said: string[] = [];
toast.replace((text) => void said.push(text));

beforeAll(() => buildWorld());
beforeEach(() => {
  set(bag, newBag());
  set(game, { state: 'playing', day: 3, t: 100, coins: 100 });
  profile.stats = {};
  said.length = 0;
});

test('a neighbour buys thirty things a day, and none that he has no use for', () => {
  const marta = findNeighbour('marta')?.v;
  if (!marta) throw new Error('Nobody lives there.');
  set(bag.inv, { ovo: 40, cenoura: 3 });
  vizSell({ id: 'marta', k: 'cenoura', n: 1 });
  vizSell({ id: 'marta', k: 'ovo', n: 99 });
  expect([bag.inv.ovo, bag.inv.cenoura, vizLeft('marta')]).toEqual([10, 3, 0]);
  expect(game.coins).toBe(100 + 30 * vizPrice('ovo', marta));
  vizSell({ id: 'marta', k: 'ovo', n: 1 });
  expect(said).toEqual(['Dona Marta já comprou o que podia hoje.']);
  game.day = 4;
  expect(vizLeft('marta')).toBe(30);
  vizBuy({ id: 'marta', i: 0, n: 2 });
  expect(bag.racao).toBe(5);
  game.coins = 6;
  vizBuy({ id: 'marta', i: 0, n: 1 });
  expect([bag.racao, said.at(-1)]).toEqual([5, 'Faltam moedas.']);
});

test.each([
  ['a neighbour', () => vizPanelOpen('marta', 'sell'), { ovo: 6, leite: 6 }],
  ['the port', () => openPortoFeira(0), { cenoura: 6, milho: 6 }],
])('who presses "Tudo" again sells %s none of the next goods', (_who, open, goods) => {
  Object.assign(bag.inv, goods);
  open();
  for (let n = 0; n < 3; n++) {
    const buttons = document.querySelectorAll<HTMLElement>('.overlay:not([hidden]) .side .btn');
    [...buttons].find(({ textContent }) => textContent.includes('Tudo'))?.click();
  }
  closePanels();
  const left = Object.keys(goods).map((k) => bag.inv[k]);
  expect(left.sort()).toEqual([0, 6]);
});

test('a line types itself, ends, and only then does what follows', () => {
  const w = findNeighbour('tonico');
  if (!w) throw new Error('Nobody lives there.');
  set(player.pos, vizL2W(w.v, 0, 3));
  const order: string[] = [];
  falaSay(
    w,
    'chama',
    () => order.push('then'),
    () => order.push('fin'),
  );
  const text = () => document.querySelector('#falaBubble p')?.firstChild?.textContent;
  expect(text()).toBe('');
  falaFrame(1.5); // no recording comes
  falaFrame(0.9);
  expect(text()).toBe(lineText('tonico', 'chama')?.slice(0, text()?.length));
  expect([(text()?.length ?? 0) > 5, order]).toEqual([true, []]);
  falaSay(w, 'oi1', undefined, () => order.push('second'));
  expect(order).toEqual(['fin']); // cut short: nothing follows
  falaFrame(1.5);
  falaFrame(9);
  expect([order, fala.cur?.ended]).toEqual([['fin', 'second'], true]);
  falaSay(w, 'no such line', () => order.push('never'));
  expect(order).toHaveLength(2);
});

test('a tap never cuts a story short, and nobody waits for an answer from who has gone', () => {
  const w = findNeighbour('tonico');
  if (!w) throw new Error('Nobody lives there.');
  const end = tonicoState.replace(() => 'oferta');
  set(player.pos, vizL2W(w.v, 0, 3));
  w.rig.root.visible = true;
  falaSay(w, 'chama');
  const line = () => {
    falaTap(w);
    const { id } = fala.cur ?? {};
    falaFrame(1.5);
    falaFrame(20);
    return id;
  };
  expect([line(), line()]).toEqual(['of1', 'of2']);
  expect(isAwaitingAnswer(w)).toBe(true);
  removeAnswers();
  falaTap(w);
  player.pos.x += 20;
  falaFrame(1.5);
  falaFrame(20);
  expect([fala.cur?.ended, isAwaitingAnswer()]).toEqual([true, false]);
  end();
});

test('whatever Tonico has to say has words, whichever answers one gives', () => {
  const w = findNeighbour('tonico');
  if (!w) throw new Error('Nobody lives there.');
  const missing: string[] = [];
  const heard = new Set<string>();
  const quick = falaSay.replace((who, id, then, fin) => {
    if (!lineText(who.voz, id)) missing.push(id);
    const again = heard.has(id);
    heard.add(id);
    fin?.();
    if (!again) then?.();
  });
  for (const estado of ['nada', 'oferta', 'oferta', 's1', 's2', 's5', 'feito', 'feito'] as const) {
    const end = tonicoState.replace(() => estado);
    for (let n = 0; n < 4; n++) {
      FALA_BRAIN.tonico?.conversa(w);
      const answers = document.querySelectorAll<HTMLElement>('#falaAnswers button');
      answers[n % Math.max(1, answers.length)]?.click();
    }
    end();
  }
  quick();
  expect(missing).toEqual([]);
  expect(heard.size).toBeGreaterThan(12);
  for (const lines of Object.values(FALAS)) expect(Object.values(lines)).not.toContain('');
});

test('Dona Marta reminds the player of her carrots while he lacks them', () => {
  const w = findNeighbour('marta');
  if (!w) throw new Error('Nobody lives there.');
  set(player.pos, vizL2W(w.v, 0, 3));
  const end = tonicoState.replace(() => 's1');
  w.rig.root.visible = true;
  bag.inv.cenoura = 5;
  expect(callFromOthers()).toBe(false);
  bag.inv.cenoura = 4;
  expect([callFromOthers(), fala.cur?.id]).toEqual([true, 'sem_cenoura']);
  end();
});

test('a shop that was closed opens again though its keeper still bids welcome', () => {
  for (const _ of [1, 2]) {
    openViz('ze');
    expect(game.state).toBe('panel');
    closePanels();
  }
});
