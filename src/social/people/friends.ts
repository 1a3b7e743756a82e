import { html, nothing } from 'lit-html';
import * as v from 'valibot';
import { lenientList } from '../../engine/core/outside';
import { mwQuando } from '../people/words';
import { type Person, personSchema } from '../wire';
import { hasRequestRunning, labelOrConfirm, mwAmizade, mwDesfaz } from './friendship';
import type { PeopleRow } from './list';
import { levelAndHouse, nov } from './news';
import { mwBtVisitar, mwLinha } from './row';

/** The server's response with the player's friends and friend requests. */
export const friendListsSchema = v.object({
  pedidos: lenientList(personSchema),
  amigos: lenientList(personSchema),
  enviados: lenientList(personSchema),
});

/** Interval in ms at which an open list of friends is loaded again. */
export const FRIENDS_POLL_INTERVAL = 5000;

interface FriendListOptions {
  /** closes the panel before a visit begins */
  leave?: () => void;
  write?: (p: Person) => void;
  /** refusing and cancelling a request need a second press, too */
  sure: boolean;
  /** removes a person from the list */
  gone(p: Person): void;
}

/** The rows of the friends list: received requests, friends, sent requests. */
export function friendItems(
  lists: v.InferOutput<typeof friendListsSchema>,
  options: FriendListOptions,
): PeopleRow[] {
  nov.pedidos = lists.pedidos.filter(({ amigo }) => amigo !== 'sim').length; // shown on the buttons that open the list
  const visit = (p: Person) => mwBtVisitar(p, options.leave);

  const removeButton = (p: Person, words: string, label?: string) => {
    const remove = async () => {
      if (await mwDesfaz(p, options.sure || p.amigo === 'sim')) options.gone(p);
    };
    return html`
      <button class="btn plain" aria-label=${label ?? nothing} title=${label ?? nothing} ?disabled=${hasRequestRunning(p)} @click=${remove}>
        ${labelOrConfirm(p, words)}
      </button>
    `;
  };

  const requestRow = (p: Person) =>
    p.amigo === 'sim'
      ? mwLinha(p, `${levelAndHouse(p)} · agora são amigos`, visit(p))
      : mwLinha(
          p,
          `${levelAndHouse(p)} · quer fazer amizade`,
          html`
            <button class="btn" ?disabled=${hasRequestRunning(p)} @click=${() => mwAmizade(p)}>Aceitar</button>
            ${removeButton(p, 'Recusar')}
          `,
          true,
        );

  const friendRow = (p: Person) => {
    const { write } = options;
    const played = mwQuando(p.jogou, 'jogou');
    const messageLabel = `Mandar mensagem só para ${p.nick}`;
    return mwLinha(
      p,
      [levelAndHouse(p), played].filter(Boolean).join(' · '),
      html`
        ${visit(p)}
        ${
          write
            ? html`<button class="btn sun" title=${messageLabel} aria-label=${messageLabel} @click=${() => write(p)}>Mensagem</button>`
            : nothing
        }
        ${removeButton(p, '✕', 'Desfazer amizade')}
      `,
    );
  };

  const sentRow = (p: Person) =>
    mwLinha(p, `${levelAndHouse(p)} · esperando resposta`, removeButton(p, 'Cancelar'));

  const section = (sec: string, list: readonly Person[], row: typeof sentRow): PeopleRow[] =>
    list.length ? [{ sec }, ...list.map((p) => ({ p, html: () => row(p) }))] : [];
  return [
    ...section('Pedidos de amizade', lists.pedidos, requestRow),
    ...section('Seus amigos', lists.amigos, friendRow),
    ...section('Pedidos que você mandou', lists.enviados, sentRow),
  ];
}
