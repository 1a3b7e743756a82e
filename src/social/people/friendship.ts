import { html, nothing } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { ico } from '../../engine/icons/icons';
import { toast } from '../../farm/page';
import { api, errorMessageOf } from '../../online/account/api';
import { createPressConfirmation } from '../../shell/press-confirmation';
import type { Person } from '../wire';
import { nov } from './news';

/** Called when a person has changed: lists that show them merge `_changes` and draw themselves again. */
export const mwAtualiza = hook((_id: number, _changes: Partial<Person>): void => {});

/** Ids of people for whom a request is running. */
const idsWithRequest = new Set<number>();
/** Remembers which button waits for its second press. */
const removalConfirmation = createPressConfirmation();

async function sendFriendshipChange(method: 'POST' | 'DELETE', { id }: Person) {
  idsWithRequest.add(id);
  mwAtualiza(id, {});
  const response = await api(method, `/amigos/${id}`);
  idsWithRequest.delete(id);
  if (!response.ok) toast(errorMessageOf(response));
  return response;
}

const decreaseRequestCount = () => {
  nov.pedidos = Math.max(0, nov.pedidos - 1);
};

/** Sends a friend request, or accepts one; `successText` is shown when the two players have become friends. */
export async function mwAmizade(
  person: Person,
  successText = `Agora você e ${person.nick} são amigos!`,
): Promise<void> {
  const { ok, data } = await sendFriendshipChange('POST', person);
  if (ok && data.amigo === 'sim') {
    decreaseRequestCount();
    toast(successText);
  } else if (ok) toast(`Pedido de amizade enviado para ${person.nick}.`);
  mwAtualiza(person.id, ok ? { amigo: data.amigo === 'sim' ? 'sim' : 'pedi' } : {});
}

/**
 * Refuses a friend request, cancels a sent one, or ends a friendship. With `needsConfirmation`, the first press only
 * asks for a second one. Returns true if the request or friendship is gone.
 */
export async function mwDesfaz(person: Person, needsConfirmation: boolean): Promise<boolean> {
  if (needsConfirmation && !removalConfirmation.press(person.id, () => mwAtualiza(person.id, {})))
    return false;
  const { ok } = await sendFriendshipChange('DELETE', person);
  if (ok && person.amigo === 'pediu') decreaseRequestCount();
  mwAtualiza(person.id, ok ? { amigo: null } : {});
  return ok;
}

/** True while a friend request to this person, or its removal, is being sent. */
export const isFriendshipChanging = ({ id }: Person) => idsWithRequest.has(id);
/** Returns the button's label, or a question while the button waits for the second press. */
export const removeButtonLabel = ({ id }: Person, label: string) =>
  removalConfirmation.isPending(id) ? 'Certeza?' : label;

/** Labels by the state of a friendship: `pedi` if the player has sent a request, `pediu` if the other person has. */
const BUTTON_LABELS = { pedi: 'Pedido enviado', pediu: 'Aceitar amizade', none: 'Pedir amizade' };

/** Label of the button for a friend request. */
export const friendButtonLabel = ({ amigo: friendState }: Person) =>
  BUTTON_LABELS[friendState === 'sim' ? 'none' : (friendState ?? 'none')];

/** Button that sends or accepts a friend request; nothing for friends and the player's own entry. */
export function mwBtAmigo(person: Person) {
  if (person.amigo === 'sim' || person.eu) return nothing;
  const label = friendButtonLabel(person);
  return html`
    <button class="btn ${person.amigo === 'pediu' ? '' : 'sun'}" title=${label}
      ?disabled=${person.amigo === 'pedi' || isFriendshipChanging(person)} @click=${() => mwAmizade(person)}>
      ${ico('amigo', 's')}<span>${label}</span>
    </button>
  `;
}
