import './net-box.css';
import { html, nothing, render, svg } from 'lit-html';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { net } from '../net';
import { toggleEmos } from '../together/reactions';
import { voice, voiceChanged, voiceDeaf, voiceMic } from '../voice/voice';
import { isOwner, netLeave, startOnline } from './playing';

/** What other rooms put beside its buttons. */
export const NET_BUTTONS: (() => unknown)[] = [];

const art = (drawing: unknown, off: boolean) => html`
  <svg viewBox="0 0 24 24" width="22" height="22" fill="none" stroke="currentColor" stroke-width="2.2"
    stroke-linecap="round" aria-hidden="true">${drawing}${off ? svg`<path d="m4 4 16 16" />` : nothing}</svg>
`;
const mic = svg`<rect x="9" y="3" width="6" height="11" rx="3" /><path d="M5.500 11.500a6.500 6.500 0 0 0 13 0M12 18v3" />`;
const ear = svg`<path d="M4 9.500v5h3.500l5 4v-13l-5 4ZM16 9a4 4 0 0 1 0 6M18.500 6.500a8 8 0 0 1 0 11" />`;

/** Leaving takes two presses within 3 s. */
const leaving = { step: 'rest' as 'rest' | 'armed' | 'going', timer: 0 };
const LEAVE = { rest: 'Sair', armed: 'Sair mesmo?', going: 'Saindo…' };

function leave() {
  clearTimeout(leaving.timer);
  if (leaving.step === 'rest') {
    leaving.step = 'armed';
    leaving.timer = window.setTimeout(() => {
      leaving.step = 'rest';
      renderNetBox();
    }, 3000);
  } else {
    leaving.step = 'going';
    netLeave();
  }
  renderNetBox();
}

const box = document.createElement('section');
box.id = 'netBox';
box.hidden = true;
box.addEventListener('click', ({ target }) => {
  if (target instanceof Element) target.closest('button')?.blur(); // keys go on to the game
});
$('hud')?.append(box);

/** Shows the room and who is in it. */
export function renderNetBox(): void {
  const { room, peers, mode } = net;
  box.hidden = !mode || !room || game.state === 'menu';
  if (box.hidden || !room) return;
  const friends = [...peers.values()].map(({ nick }) => nick).join(', ');
  const whose = isOwner() ? 'seu servidor' : `de ${room.owner}`;
  const { micOn, deaf, talkMe } = voice;
  render(
    html`
      <b>${room.alwaysOn ? '⭐ ' : ''}${room.name}</b>
      <span>${peers.size + 1}/${room.max} · ${whose}${friends ? ` · com ${friends}` : ''}</span>
      <div>
        <button id="vcMic" class="btn ${micOn ? (talkMe ? 'talk' : '') : 'plain'}"
          title=${micOn ? 'Microfone ligado' : 'Microfone desligado'}
          aria-label=${micOn ? 'Desligar microfone' : 'Ligar microfone'}
          @click=${() => voiceMic(!voice.micOn)}>${art(mic, !micOn)}</button>
        <button id="vcDeaf" class="btn ${deaf ? 'berry' : 'plain'}"
          title=${deaf ? 'Vozes desligadas' : 'Vozes ligadas'}
          aria-label=${deaf ? 'Ligar o som das vozes' : 'Desligar o som das vozes'}
          @click=${() => voiceDeaf(!voice.deaf)}>${art(ear, deaf)}</button>
        <button class="btn plain" data-emo title="Reações" aria-label="Reações"
          @click=${toggleEmos}>😊</button>
        ${NET_BUTTONS.map((draw) => draw())}
        <button id="netLeave" class="btn ${leaving.step === 'rest' ? 'plain' : 'berry'}"
          ?disabled=${leaving.step === 'going'} @click=${leave}>${LEAVE[leaving.step]}</button>
      </div>
    `,
    box,
  );
}

startOnline.wrap((inner) => (entry) => {
  inner(entry);
  renderNetBox();
});

voiceChanged.answer(renderNetBox);
