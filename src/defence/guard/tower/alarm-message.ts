import './alarm-message.css';
import { html, render } from 'lit-html';
import { once } from '../../../engine/core/once';
import type { Pos } from '../../../engine/core/points';
import { hideMessage, placeBox, showMessage } from '../../../engine/page/messages';
import { showWay } from '../../../farm/building/placing';

/** An alarm tower's warning about a haunt, a creature that attacks at night. */
export interface Alarm {
  title: string;
  detail: string;
  /** direction from the player to the haunt, clockwise from north, in radians */
  direction: number;
  place: Pos;
}

/** Creates the alarm's button on the screen. Pressing it shows the way to the haunt (a night creature). */
const alertaDom = once(() => {
  const button = document.createElement('button');
  button.id = 'alertaPill';
  button.className = 'at-home';
  button.setAttribute('role', 'alert');
  button.hidden = true;
  placeBox(button, 'saysTop', 'alertaPill');
  return button;
});

/** Shows an alarm on the screen. */
export function alertaAcende({ title, detail, direction, place }: Alarm): void {
  const button = alertaDom();
  button.onclick = () => {
    showWay(place, 'Alerta da torre');
    hideAlarm();
  };
  render(
    html`
      <svg viewBox="-20 -20 40 40" aria-hidden="true">
        <circle r="19" />
        <path d="M0-12 9 9 0 4-9 9Z" transform="rotate(${Math.round((direction * 180) / Math.PI)})" />
      </svg>
      <b>${title}</b><small>${detail}</small>
    `,
    button,
  );
  showMessage(button);
}

export const hideAlarm = () => hideMessage(alertaDom());
