import { html, nothing } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { ico } from '../../engine/icons/icons';
import { toast } from '../../farm/page';
import { api, messageOf } from '../../online/account/api';
import { secondPress } from '../../shell/second-press';
import type { Person } from '../wire';
import { nov } from './news';

/** Called when something about a person has changed: lists that show them merge `_news` and draw themselves again. */
export const mwAtualiza = hook((_id: number, _news: Partial<Person>): void => {});

/** Ids of people for whom a request is running. */
const waitingIds = new Set<number>();
/** Remembers which button waits for its second press. */
const removeButton = secondPress();

async function sendRequest(method: 'POST' | 'DELETE', { id }: Person) {
  waitingIds.add(id);
  mwAtualiza(id, {});
  const answer = await api(method, `/amigos/${id}`);
  waitingIds.delete(id);
  if (!answer.ok) toast(messageOf(answer));
  return answer;
}

const decreaseRequests = () => {
  nov.pedidos = Math.max(0, nov.pedidos - 1);
};

/** Sends a friend request, or accepts one; `both` is the text shown when they have become friends. */
export async function mwAmizade(
  p: Person,
  both = `Agora você e ${p.nick} são amigos!`,
): Promise<void> {
  const { ok, data } = await sendRequest('POST', p);
  if (ok && data.amigo === 'sim') {
    decreaseRequests();
    toast(both);
  } else if (ok) toast(`Pedido de amizade enviado para ${p.nick}.`);
  mwAtualiza(p.id, ok ? { amigo: data.amigo === 'sim' ? 'sim' : 'pedi' } : {});
}

/**
 * Refuses a friend request, cancels a sent one, or ends a friendship. With `sure` it needs a second press. True when it
 * is done.
 */
export async function mwDesfaz(p: Person, sure: boolean): Promise<boolean> {
  if (sure && !removeButton.press(() => mwAtualiza(p.id, {}), p.id)) return false;
  const { ok } = await sendRequest('DELETE', p);
  if (ok && p.amigo === 'pediu') decreaseRequests();
  mwAtualiza(p.id, ok ? { amigo: null } : {});
  return ok;
}

export const hasRequestRunning = ({ id }: Person) => waitingIds.has(id);
/** The button's label: a question while it waits for the second press. */
export const labelOrConfirm = ({ id }: Person, words: string) =>
  removeButton.asks(id) ? 'Certeza?' : words;

const BUTTON_LABELS = { pedi: 'Pedido enviado', pediu: 'Aceitar amizade', none: 'Pedir amizade' };

/** Label of the button for a friend request. */
export const friendButtonLabel = ({ amigo }: Person) =>
  BUTTON_LABELS[amigo === 'sim' ? 'none' : (amigo ?? 'none')];

/** Button that sends or accepts a friend request; nothing for friends and the player's own entry. */
export function mwBtAmigo(p: Person) {
  if (p.amigo === 'sim' || p.eu) return nothing;
  const words = friendButtonLabel(p);
  return html`
    <button class="btn ${p.amigo === 'pediu' ? '' : 'sun'}" title=${words}
      ?disabled=${p.amigo === 'pedi' || hasRequestRunning(p)} @click=${() => mwAmizade(p)}>
      ${ico('amigo', 's')}<span>${words}</span>
    </button>
  `;
}
