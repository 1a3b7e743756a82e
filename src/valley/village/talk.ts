import { pick } from '../../engine/core/random';
import { bag } from '../../farm/bag';
import { SPOT_KINDS } from '../../farm/use';
import { campStep } from '../../missions/chain/chain';
import { campPasso } from '../../missions/chain/progress';
import {
  type FalaReply,
  falaOpts,
  isAwaitingAnswer,
  shakeAnswerButtons,
} from '../../places/speech/answers';
import { falaSay, falaStop } from '../../places/speech/say';
import './residents.words';
import { conversationNote, noteHtml } from './notes';
import { LINO_INDEX, VALE_MORADORES, VV } from './residents';
import { vvLoja } from './shop-panel';
import { currentMission, residentsMet, saveMeeting, villageRequest, vvEntrega } from './story';

/** Voice lines of missions and orders that the player has heard since the page was loaded. */
const heardLines = new Set<string>();
const lineKey = (line: string) => `${bag.vila.m} ${line}`;
export const hasHeardLine = (line: string) => heardLines.has(lineKey(line));

/** Talks with a resident; `thanksLine` is the voice line for something that they have just received. */
export function vvConversa(residentIndex: number, thanksLine?: string): void {
  const speaker = VV.residents[residentIndex]?.speaker;
  const residentDef = VALE_MORADORES[residentIndex];
  if (!speaker || !residentDef) return;
  if (isAwaitingAnswer(speaker)) {
    shakeAnswerButtons();
    return;
  }
  if (!bag.vila.fala.includes(residentIndex)) {
    saveMeeting({ i: residentIndex });
    // a guest gets the changed bag from the host only later, so the meeting is noted here, too
    if (!bag.vila.fala.includes(residentIndex)) bag.vila.fala.push(residentIndex);
  }

  const openRequest = villageRequest();
  const request = !thanksLine && openRequest?.giver === residentIndex ? openRequest : null;
  const replies: FalaReply[] = [];
  if (request) heardLines.add(lineKey(request.line));
  if (request?.canFinish) {
    const label = request.mission && !request.mission.items ? '✓ Pronto, conheci!' : '✓ Entregar';
    replies.push({ label, onChoose: () => deliverToResident(residentIndex) });
  }
  if (residentDef.shopKey) {
    replies.push({
      label: 'Vender',
      icon: 'moeda',
      buttonClass: 'sun',
      onChoose: () => vvLoja(residentIndex, () => vvConversa(residentIndex)),
    });
  }
  replies.push({ label: 'Tchau!', buttonClass: 'plain', onChoose: () => falaStop(speaker) });

  // the last step of the tunnel's mission is done when Lino has welcomed the player
  const isWelcome = residentIndex === LINO_INDEX && campStep()?.kind === 'tunel_lino';
  const line = thanksLine ?? request?.line ?? pick(['oi1', 'oi2', 'oi3']);
  falaSay(speaker, line, undefined, isWelcome ? campPasso : undefined);
  const mission = currentMission();
  const isMeetingVillagers = mission && !mission.items && residentIndex !== LINO_INDEX;
  const meetingTitle = `Missão do Lino: conhecer os moradores · ${residentsMet()}/4`;
  falaOpts(
    speaker,
    replies,
    request
      ? conversationNote(request)
      : isMeetingVillagers
        ? noteHtml({ title: meetingTitle })
        : null,
  );
}

function deliverToResident(residentIndex: number) {
  vvConversa(residentIndex, vvEntrega(residentIndex) ?? undefined); // null if the order has ended at dawn
}

// a resident of the valley: the spot's id ends with their index
SPOT_KINDS.vnpc = {
  use: (i) => vvConversa(Number(i)),
  buttonLabel: 'Conversar',
  isPerson: true,
  body: { radius: 0.5, height: 2 },
};
