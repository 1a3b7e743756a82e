import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { randomSource } from '../../engine/core/random';
import { invalidValues } from '../../engine/core/schemas';
import { SAVED_SECTIONS } from '../../engine/core/section';
import { setFields } from '../../engine/core/set';
import { FRAME_STEPS } from '../../engine/core/steps';
import { leaveFarm } from '../../engine/core/timers';
import { buildWorld } from '../../engine/world/build';
import { bag, newBag, readBag, writeBag } from '../../farm/bag';
import { currentDestination, showWay } from '../../farm/building/placing';
import { toast } from '../../farm/page';
import { inside } from '../../farm/player';
import { SEASON_LEN } from '../../farm/seasons';
import { falaGuest, firstMissionState } from '../../places/neighbours/tonico';
import type { Speaker } from '../../places/speech/lines';
import { falaSay, falaStop } from '../../places/speech/say';
import { markStoryHeard } from '../../places/story/heard-stories';
import { campPendente, finishMission, playerMissions } from '../../places/story/mission';
import '..';
import { addMission, CAMP, campOfertaDe, campStep } from '../chain/chain';
import { campInicia } from '../chain/progress';
import { receiveGoods } from '../chain/talk';

const toasts: string[] = [];
const shownWays: unknown[] = [];
toast.replace((text) => void toasts.push(text));
showWay.replace((destination, name) => void shownWays.push(destination && name));

beforeAll(() => buildWorld());
beforeEach(() => {
  leaveFarm();
  setFields(bag, newBag());
  setFields(game, { state: 'playing', day: 1, timeOfDay: 100 });
  inside.place = null;
  markStoryHeard('tonicoFim');
  toasts.length = shownWays.length = 0;
});

const runNotices = () => {
  for (let time = 0; time < 1; time += 0.1) FRAME_STEPS.ritmo?.(0.1);
};
const reload = () => {
  const section = SAVED_SECTIONS.missao;
  const saved = section?.read['~standard'].validate(section.write()) as { value: unknown };
  leaveFarm();
  section?.load(saved.value, { isNew: false, savedData: {} });
};
const NEWS = 'O Tonico tem um serviço para você. Veja o ícone no canto de cima.';

test('a new farm gets its first offer on the third day, and the offer is announced once', () => {
  bag.inv.cenoura = 5;
  for (const [day, state] of [
    [1, 'ocioso'],
    [2, 'ocioso'],
    [3, 'oferta'],
  ] as const) {
    game.day = day;
    runNotices();
    reload();
    expect([day, firstMissionState(), !!campPendente()]).toEqual([day, state, state === 'oferta']);
  }
  runNotices();
  expect([toasts, shownWays]).toEqual([[NEWS], ['Tonico']]);
});

test('offers are announced neither at night nor in a panel, and don’t replace the player’s destination', () => {
  setFields(game, { day: 3, timeOfDay: 600 });
  bag.inv.cenoura = 5;
  runNotices();
  setFields(game, { timeOfDay: 100, state: 'panel' });
  runNotices();
  expect(toasts).toEqual([]);
  const restoreWayTarget = currentDestination.replace(() => ({ x: 5, z: 5 }));
  game.state = 'playing';
  runNotices();
  restoreWayTarget();
  expect([toasts, shownWays]).toEqual([[NEWS], []]);
});

test('an offer isn’t announced while the player hears it or after they have refused it', () => {
  game.day = 3;
  bag.inv.cenoura = 5;
  const tonico = {
    voice: 'tonico',
    name: 'Tonico',
    bubbleY: 2,
    getPosition: () => ({ x: 0, z: 0 }),
  };
  const speaker: Speaker = { ...tonico, isVisible: () => true };
  falaSay(speaker, 'oi1');
  runNotices();
  falaSay(speaker, 'of1');
  markStoryHeard('tonicoOferta');
  runNotices();
  falaStop(speaker);
  runNotices();
  expect(toasts).toEqual([]);
});

test('a mission isn’t offered while the crops that it needs can’t be grown', () => {
  addMission('geleia', {
    title: 'Geleia',
    giver: 'tonico',
    after: 'bosque',
    reward: {},
    offer: [],
    offerText: '',
    steps: [{ kind: 'entregar', recipient: 'tonico', text: '', items: { morango: 2, madeira: 9 } }],
  });
  playerMissions.missoesFeitas = ['bosque', ...CAMP.slice(0, -1)];
  const spring = 1;
  const winter = 3 * SEASON_LEN + 1;
  for (const [day, ownedCount, offeredMission] of [
    [winter, 1, undefined],
    [winter, 2, 'geleia'],
    [spring, 0, 'geleia'],
  ] as const) {
    game.day = day;
    bag.inv.morango = ownedCount;
    expect(campOfertaDe()?.id).toBe(offeredMission);
  }
  CAMP.pop();
});

test('the next mission is offered two or three days after the last one, but repairs follow each other at once', () => {
  const finish = (id: string, finishedMissions: string[]) => {
    playerMissions.missoesFeitas = finishedMissions;
    playerMissions.missao = { id, step: 0, n: 0, flags: {}, since: 0 };
    finishMission();
    reload();
    return bag.missao.r;
  };
  game.day = 10;
  const { next: originalRandom } = randomSource;
  randomSource.next = () => 0.2;
  expect(finish('rede', ['bosque'])).toBe(12);
  randomSource.next = () => 0.7;
  expect(finish('ilha', ['bosque', 'rede', 'encomenda', 'capitao'])).toBe(13);
  randomSource.next = originalRandom;
  expect([campOfertaDe(), campPendente(), campOfertaDe('tonico_ilha')?.id]).toEqual([
    null,
    null,
    'reparo1',
  ]);
  campInicia({ id: 'reparo1' });
  expect(playerMissions.missao?.id).toBe('reparo1');
  expect(finish('reparo1', playerMissions.missoesFeitas)).toBe(13);
  game.day = 13;
  expect(campPendente()?.text).toBe('O Tonico tem um serviço na ilha');
});

test('Tonico offers the next mission as soon as he has the nails, and it can be accepted after a refusal', () => {
  const saidLines: string[] = [];
  const restoreFalaSay = falaSay.replace((_, id, onSpoken, onEnd) => {
    saidLines.push(id);
    onEnd?.();
    onSpoken?.();
  });
  playerMissions.missoesFeitas = ['bosque', 'rede', 'encomenda'];
  playerMissions.missao = { id: 'capitao', step: 1, n: 0, flags: {}, since: 0 };
  bag.inv.pregos = 1;
  const tonico = {
    voice: 'tonico',
    name: 'Tonico',
    bubbleY: 2,
    getPosition: () => ({ x: 0, z: 0 }),
  };
  const step = campStep();
  if (step) receiveGoods({ ...tonico, isVisible: () => true } as Speaker, step);
  restoreFalaSay();
  expect(saidLines).toEqual(['cap_tonico', 'ilha_of1', 'ilha_of2']);
  document.querySelector<HTMLElement>('#falaAnswers .btn.plain')?.click();
  expect([playerMissions.missao, campOfertaDe('tonico')?.id]).toEqual([null, 'ilha']);
  // the end of another mission delays new offers, but not one that the player has already heard
  playerMissions.missao = { id: 'peixaria', step: 0, n: 0, flags: {}, since: 0 };
  finishMission();
  expect([campOfertaDe('tonico')?.id, campPendente()?.text]).toEqual([
    'ilha',
    'O Tonico tem um serviço para você',
  ]);
});

test('the captain offers his mission on the day on which the player is sent to him', () => {
  playerMissions.missoesFeitas = ['bosque', 'rede'];
  playerMissions.missao = { id: 'encomenda', step: 0, n: 0, flags: {}, since: 0 };
  finishMission();
  expect(campOfertaDe('porto:0')?.id).toBe('capitao');
});

test('older saved games don’t wait for the next mission, and a guest without missions has no offers', () => {
  playerMissions.missoesFeitas = ['bosque'];
  expect([bag.missao.r, campOfertaDe()?.id]).toEqual([undefined, 'rede']);
  const restoreFalaGuest = falaGuest.replace(() => true);
  expect([campOfertaDe(), campOfertaDe('tonico_ilha'), campPendente()]).toEqual([null, null, null]);
  restoreFalaGuest();
});

test('a new player’s bag is the same after saving and loading', () => {
  const invalidBefore = invalidValues.count;
  const newPlayerBag = newBag();
  expect(readBag(JSON.parse(JSON.stringify(writeBag(newPlayerBag))))).toMatchObject({
    missao: newPlayerBag.missao,
    porto: newPlayerBag.porto,
  });
  expect(invalidValues.count).toBe(invalidBefore);
});
