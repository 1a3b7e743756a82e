import './net-box.css';
import { html, render } from 'lit-html';
import { $, hide } from '../../engine/core/page';
import { H2 } from '../../shell/layout';
import { net } from '../net';
import { voice, voiceChanged, voiceDeaf } from '../voice/voice';
import { earArt, emoButton, micButton } from './buttons';
import { leaving, pressLeave } from './leaving';
import { isOwner, startOnline } from './playing';

/** What other rooms put beside its buttons. */
export const NET_BUTTONS: (() => unknown)[] = [];

const LEAVE = { rest: 'Sair', armed: 'Sair mesmo?', going: 'Saindo…' };

const box = document.createElement('section');
box.id = 'netBox';
box.className = 'at-home';
box.hidden = true;
box.addEventListener('click', ({ target }) => {
  if (target instanceof Element) target.closest('button')?.blur(); // keys go on to the game
});
$('hud')?.append(box);

/** Shows the room and who is in it. */
export function renderNetBox(): void {
  const { room, peers, mode } = net;
  // the newer look has the group's strip in its place
  hide(box, H2.on || !mode || !room);
  if (box.hidden || !room) return;
  const friends = [...peers.values()].map(({ nick }) => nick).join(', ');
  const whose = isOwner() ? 'seu servidor' : `de ${room.owner}`;
  const { deaf } = voice;
  render(
    html`
      <b>${room.alwaysOn ? '⭐ ' : ''}${room.name}</b>
      <span>${peers.size + 1}/${room.max} · ${whose}${friends ? ` · com ${friends}` : ''}</span>
      <div>
        ${micButton()}
        <button id="vcDeaf" class="btn ${deaf ? 'berry' : 'plain'}"
          title=${deaf ? 'Vozes desligadas' : 'Vozes ligadas'}
          aria-label=${deaf ? 'Ligar o som das vozes' : 'Desligar o som das vozes'}
          @click=${() => voiceDeaf(!voice.deaf)}>${earArt(deaf)}</button>
        ${emoButton()}
        ${NET_BUTTONS.map((draw) => draw())}
        <button id="netLeave" class="btn ${leaving() === 'rest' ? 'plain' : 'berry'}"
          ?disabled=${leaving() === 'going'} @click=${() => pressLeave(renderNetBox)}>${LEAVE[leaving()]}</button>
      </div>
    `,
    box,
  );
}

startOnline.after(renderNetBox);

voiceChanged.answer(renderNetBox);
