import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { buildWorld } from '../../engine/world/build';
import { bag, newBag } from '../../farm/bag';
import { lineText, type Speaker } from '../../places/speech/lines';
import { falaSay } from '../../places/speech/say';
import { type ConversationPartner, FALA_BRAIN } from '../../places/speech/talking';
import { markStoryHeard } from '../../places/story/heard-stories';
import { MISSOES, missaoPlaca, playerMissions } from '../../places/story/mission';
import '..';
import { CAMP, campOfertaDe, type StepMissionDef } from './chain';
import { campPasso, campTake } from './progress';
import { campOferta, receiveGoods } from './talk';

const saidLines: string[] = [];
const createSpeaker = (voice: string) =>
  ({
    voice,
    name: voice,
    bubbleY: 2,
    getPosition: () => ({ x: 0, z: 0 }),
    isVisible: () => true,
  }) as Speaker;
const tonico = createSpeaker('tonico') as ConversationPartner;
const bento = createSpeaker('bento');

beforeAll(() => buildWorld());
beforeEach(() => {
  setFields(bag, newBag());
  setFields(game, { state: 'playing', coins: 0 });
  markStoryHeard('tonicoFim');
  playerMissions.missoesFeitas = ['bosque'];
  saidLines.length = 0;
  falaSay.replace((speaker, id, onSpoken, onEnd) => {
    saidLines.push(id);
    if (lineText(speaker.voice, id) === undefined)
      throw new Error(`${speaker.voice} has no line ${id}`);
    onEnd?.();
    onSpoken?.();
  });
});

test('each mission follows the one before, and all its voice lines exist', () => {
  const voices: Record<string, string> = { 'porto:0': 'bento', 'porto:3': 'lourdes' };
  const voiceOf = (giver = '') => voices[giver] ?? 'tonico';
  let previousMission = 'bosque';
  for (const id of CAMP) {
    const {
      giver,
      after: requiredMission,
      offer: offerLines,
      repeatLine,
      acceptLine,
      declineLine,
      steps,
    } = MISSOES[id] as StepMissionDef;
    expect(requiredMission).toBe(previousMission);
    previousMission = id;
    const lines = [...offerLines, repeatLine, acceptLine, declineLine].map((line) => [giver, line]);
    for (const { recipient, reminderLine, thanksLine, alreadyHasLine, tonicoLine } of steps) {
      lines.push(
        [recipient ?? '', reminderLine],
        [recipient ?? '', thanksLine],
        [recipient ?? '', alreadyHasLine],
        ['', tonicoLine],
      );
    }
    for (const [speakerKey, line] of lines)
      if (line) expect(lineText(voiceOf(speakerKey), line)).toBeTruthy();
  }
});

test('a player who already has the goods delivers them at once, without a card, and is paid once', () => {
  setFields(bag, { wood: 12 });
  bag.inv.gosma = 5;
  FALA_BRAIN.tonico?.startConversation(tonico);
  expect(saidLines).toEqual(['rede_of1', 'rede_of2', 'ja_tem', 'rede_fim']);
  campPasso();
  expect([game.coins, bag.wood, bag.inv.gosma, bag.inv.adubo]).toEqual([180, 0, 1, 3]);
  expect([playerMissions.missao, playerMissions.missoesFeitas]).toEqual([null, ['bosque', 'rede']]);
  game.day += 3; // new missions are offered only after a few days
  expect([campOfertaDe()?.id, campOfertaDe('porto:0')]).toEqual(['encomenda', null]);
  expect(missaoPlaca()?.text).toBe('O Tonico tem um serviço para você');
});

test('a refused mission is offered again, and goods are taken only when they are complete', () => {
  playerMissions.missoesFeitas.push('rede', 'encomenda');
  const mission = campOfertaDe('porto:0');
  if (!mission) throw new Error('The captain has nothing to offer.');
  const offerAgain = () => {
    campOferta(bento, mission);
    const acceptButton = document.querySelector<HTMLElement>(
      '#falaAnswers footer .btn:not(.plain)',
    );
    return { button: acceptButton, again: document.querySelector('#falaAnswers .link') !== null };
  };
  expect(offerAgain().again).toBe(false);
  document.querySelector<HTMLElement>('#falaAnswers footer .plain')?.click();
  const { button: acceptButton, again: canRepeat } = offerAgain();
  expect([canRepeat, saidLines.at(-1)]).toEqual([true, 'cap_volta']);
  acceptButton?.click();
  expect(playerMissions.missao?.id).toBe('capitao');
  const step = mission.steps[0];
  if (!step) throw new Error('The mission has no steps.');
  setFields(bag.inv, { ferro: 4, ouro: 1 });
  receiveGoods(bento, step);
  campTake();
  campPasso();
  expect([saidLines.at(-1), bag.inv.ferro, playerMissions.missao?.step]).toEqual([
    'cap_lembra',
    4,
    0,
  ]);
  bag.inv.ferro = 5;
  receiveGoods(bento, step);
  expect([bag.inv.ferro, bag.inv.pregos, playerMissions.missao?.step]).toEqual([0, 1, 1]);
  expect(missaoPlaca()?.text).toBe(
    'Leve os pregos do capitão para o Tonico (1/1 pregos do capitão)',
  );
  FALA_BRAIN.tonico?.startConversation(tonico);
  expect([bag.inv.pregos, playerMissions.missoesFeitas.at(-1)]).toEqual([0, 'capitao']);
  expect(saidLines.slice(-2)).toEqual(['ilha_of1', 'ilha_of2']); // Tonico offers the next mission at once
});
