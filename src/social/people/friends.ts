import { html, nothing } from 'lit-html';
import * as v from 'valibot';
import { listSkippingInvalid } from '../../engine/core/schemas';
import { type Person, personSchema } from '../wire';
import { isFriendshipChanging, mwAmizade, mwDesfaz, removeButtonLabel } from './friendship';
import type { PeopleRow } from './list';
import { levelAndHouse, nov } from './news';
import { mwBtVisitar, mwLinha } from './row';
import { mwQuando } from './times';

/** The server's response with the received requests, the friends and the sent requests. */
export const friendListsSchema = v.object({
  pedidos: listSkippingInvalid(personSchema),
  amigos: listSkippingInvalid(personSchema),
  enviados: listSkippingInvalid(personSchema),
});

/** Interval in ms at which an open list of friends is loaded again. */
export const FRIENDS_POLL_INTERVAL = 5000;

interface FriendListOptions {
  /** closes the panel before a visit begins */
  closePanel?: () => void;
  writeMessage?: (person: Person) => void;
  /** true if refusing or cancelling a request needs a second press, too; ending a friendship always does */
  alwaysConfirm: boolean;
  /** called when a person must disappear from the list */
  onRemoved(person: Person): void;
}

/** The rows of the friends list: received requests, friends, sent requests. */
export function friendRows(
  lists: v.InferOutput<typeof friendListsSchema>,
  options: FriendListOptions,
): PeopleRow[] {
  nov.pedidos = lists.pedidos.filter(({ amigo }) => amigo !== 'sim').length; // shown on the buttons that open the list
  const visitButton = (person: Person) => mwBtVisitar(person, options.closePanel);

  const removeButton = (person: Person, buttonText: string, tooltip?: string) => {
    const remove = async () => {
      if (await mwDesfaz(person, options.alwaysConfirm || person.amigo === 'sim'))
        options.onRemoved(person);
    };
    return html`
      <button class="btn plain" aria-label=${removeButtonLabel(person, tooltip ?? buttonText)} title=${tooltip ?? nothing} ?disabled=${isFriendshipChanging(person)} @click=${remove}>
        ${removeButtonLabel(person, buttonText)}
      </button>
    `;
  };

  const requestRow = (person: Person) =>
    person.amigo === 'sim'
      ? mwLinha(person, `${levelAndHouse(person)} · agora são amigos`, visitButton(person))
      : mwLinha(
          person,
          `${levelAndHouse(person)} · quer fazer amizade`,
          html`
            <button class="btn" ?disabled=${isFriendshipChanging(person)} @click=${() => mwAmizade(person)}>Aceitar</button>
            ${removeButton(person, 'Recusar')}
          `,
          true,
        );

  const friendRow = (person: Person) => {
    const { writeMessage } = options;
    const lastPlayedText = mwQuando(person.jogou, 'jogou');
    const messageLabel = `Mandar mensagem só para ${person.nick}`;
    return mwLinha(
      person,
      [levelAndHouse(person), lastPlayedText].filter(Boolean).join(' · '),
      html`
        ${visitButton(person)}
        ${
          writeMessage
            ? html`<button class="btn sun" title=${messageLabel} aria-label=${messageLabel} @click=${() => writeMessage(person)}>Mensagem</button>`
            : nothing
        }
        ${removeButton(person, '✕', 'Desfazer amizade')}
      `,
    );
  };

  const sentRow = (person: Person) =>
    mwLinha(
      person,
      `${levelAndHouse(person)} · esperando resposta`,
      removeButton(person, 'Cancelar'),
    );

  const listSection = (
    title: string,
    people: readonly Person[],
    renderRow: typeof sentRow,
  ): PeopleRow[] =>
    people.length
      ? [{ sec: title }, ...people.map((person) => ({ p: person, html: () => renderRow(person) }))]
      : [];
  return [
    ...listSection('Pedidos de amizade', lists.pedidos, requestRow),
    ...listSection('Seus amigos', lists.amigos, friendRow),
    ...listSection('Pedidos que você mandou', lists.enviados, sentRow),
  ];
}
