import { pick } from '../../engine/core/random';
import { bag } from '../../farm/bag';
import { SPOT_KINDS } from '../../farm/use';
import { campStep } from '../../missions/chain/chain';
import { campPasso } from '../../missions/chain/course';
import { type FalaReply, falaOpts, hasAnswers, shakeAnswers } from '../../places/speech/answers';
import { falaSay, falaStop } from '../../places/speech/say';
import './residents.words';
import { askNote, note } from './notes';
import { LINO, VALE_MORADORES, VV } from './residents';
import { vvLoja } from './shop-panel';
import { vvAsk, vvConhece, vvEntrega, vvMet, vvMissao } from './story';

/** Voice lines of missions and orders that the player has heard since the page was loaded. */
const heard = new Set<string>();
const nameOf = (line: string) => `${bag.vila.m} ${line}`;
export const vvHeard = (line: string) => heard.has(nameOf(line));

/** Talks with a resident; `thanks` is the voice line for something that they have just received. */
export function vvConversa(i: number, thanks?: string): void {
  const w = VV.npcs[i]?.talker;
  const d = VALE_MORADORES[i];
  if (!w || !d) return;
  if (hasAnswers(w)) {
    shakeAnswers();
    return;
  }
  if (!bag.vila.fala.includes(i)) {
    vvConhece({ i });
    if (!bag.vila.fala.includes(i)) bag.vila.fala.push(i); // at once, because a guest's host answers later
  }

  const ask = thanks ? null : vvAsk(i);
  const replies: FalaReply[] = [];
  if (ask) heard.add(nameOf(ask.line));
  if (ask?.ready) {
    const label = ask.missao && !ask.missao.itens ? '✓ Pronto, conheci!' : '✓ Entregar';
    replies.push({ label, go: () => deliver(i) });
  }
  if (d.loja) {
    replies.push({
      label: 'Vender',
      icon: 'moeda',
      kind: 'sun',
      go: () => vvLoja(i, () => vvConversa(i)),
    });
  }
  replies.push({ label: 'Tchau!', kind: 'plain', go: () => falaStop(w) });

  // the mission about the tunnel ends with Lino's welcome
  const found = i === LINO && campStep()?.kind === 'tunel_lino';
  const line = thanks ?? ask?.line ?? pick(['oi1', 'oi2', 'oi3']);
  falaSay(w, line, undefined, found ? campPasso : undefined);
  const missao = vvMissao();
  const meets = missao && !missao.itens && i !== LINO;
  const others = `Missão do Lino: conhecer os moradores · ${vvMet()}/4`;
  falaOpts(w, replies, ask ? askNote(ask) : meets ? note({ title: others }) : null);
}

function deliver(i: number) {
  vvConversa(i, vvEntrega(i) ?? undefined); // null if the order has ended at dawn
}

SPOT_KINDS.vnpc = {
  use: (i) => vvConversa(Number(i)),
  verb: 'Conversar',
  person: true,
  body: [0.5, 2],
};
