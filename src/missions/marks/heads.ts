import './heads.css';
import { html, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { $, hide } from '../../engine/core/page';
import type { Pos } from '../../engine/core/points';
import { isInView, toScreen } from '../../engine/core/stage';
import { every, STEPS } from '../../engine/core/steps';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { inside } from '../../farm/player';
import { AREA, inWorld } from '../../places/inner/areas';
import { hereArea } from '../../places/inner/walk';
import { ilha } from '../../places/island/island';
import { siteOf } from '../../places/neighbours/neighbours';
import { falaGuest } from '../../places/neighbours/tonico';
import { PORTO_LOOKS, porto } from '../../places/port/port';
import type { Speaker } from '../../places/speech/lines';
import { FALA_BRAIN } from '../../places/speech/near';
import { talksWith } from '../../places/speech/say';
import { campHas, campStep, campTem } from '../chain/chain';
import { campPortoTem, portTalks } from '../chain/port-people';
import { islandNews } from '../island/chapter';
import { pedidoDe, pedPronto, pedVez, recadoPara } from '../orders/asks';

/** What stands over somebody's head: he has something to say, waits for goods, or can take them. */
export type Mark = {
  /** it is about an order of the port, not about a mission */
  order?: boolean;
} & (
  | { kind: '!' | 'ok' | 'recado' }
  /** the first of the goods, and how many of all there are */
  | { kind: 'espera'; k: string; h: number; n: number }
);
const SIGNS = { '!': '!', ok: '✓', recado: '✉' };

/** How far the running step's delivery to somebody is; none when it isn't for him. */
export function aproxEntrega(who: string): Mark | null {
  const step = campStep();
  if (step?.kind !== 'entregar' || step.who !== who || !step.items) return null;
  if (campHas(step.items)) return { kind: 'ok' };
  const items = Object.entries(step.items);
  const sum = (of: (k: string, n: number) => number) =>
    items.reduce((all, [k, n]) => all + of(k, n), 0);
  const h = sum(campTem);
  return { kind: 'espera', k: items[0]?.[0] ?? '', h, n: sum((_, n) => n) };
}

const CALLS: Mark = { kind: '!' };

/** Tonico on the island has something for the player now. */
export function aproxIlhaTem(): boolean {
  if (falaGuest()) return false;
  const step = campStep();
  return step?.who === 'tonico_ilha' ? campHas(step.items) : islandNews() !== null;
}

/** What his order has to say there. */
function orderMark(i: number): Mark | null {
  if (recadoPara(i)) return { kind: 'recado', order: true };
  const q = pedidoDe(i);
  if (q && !q.st) return { kind: '!', order: true };
  if (q?.t !== 'trazer') return null;
  if (pedPronto(q)) return { kind: 'ok', order: true };
  return { kind: 'espera', order: true, k: q.k, h: have(q.k), n: q.n };
}

/** What stands over somebody of the port. */
export function portMark(i: number): Mark | null {
  if (pedVez(i)) return orderMark(i);
  return campPortoTem(i) ? (aproxEntrega(`porto:${i}`) ?? CALLS) : null;
}

/** Where a head is and what stands over it; nothing where he isn't seen. */
interface Head {
  at: Pos;
  w?: Speaker | null;
  mark: Mark | null;
}

export function neighbour(id: string): Head | null {
  const w = siteOf(id);
  if (!w || inside.indoors || !w.seen()) return null;
  return { at: w.at(), w, mark: aproxEntrega(id) ?? (FALA_BRAIN[id]?.temAlgo() ? CALLS : null) };
}

function islander(): Head | null {
  const { tonicoIlha } = ilha;
  if (hereArea() !== AREA.ilha || !tonicoIlha) return null;
  const { x, z } = tonicoIlha.root.position;
  const mark = aproxEntrega('tonico_ilha') ?? (aproxIlhaTem() ? CALLS : null);
  return { at: inWorld(AREA.ilha, x, z), mark };
}

function villager(i: number): Head | null {
  const npc = hereArea() === AREA.porto ? porto.npcs[i] : undefined;
  if (!npc || portTalks(i)) return null;
  return { at: inWorld(AREA.porto, npc.x, npc.z), mark: portMark(i) };
}

/** Everybody who can have something to say. */
export const HEADS: Record<string, () => Head | null> = {
  tonico: () => neighbour('tonico'),
  ilha: islander,
};
for (const i of PORTO_LOOKS.keys()) HEADS[`porto:${i}`] = () => villager(i);

interface Label {
  box: HTMLElement;
  head: Head | null;
  seen: string;
}
const labels = new Map<string, Label>();

function labelOf(id: string): Label {
  let label = labels.get(id);
  if (!label) {
    const box = document.createElement('div');
    box.hidden = true;
    label = { box, head: null, seen: '' };
    labels.set(id, label);
    $('floaters')?.append(box);
  }
  return label;
}

/** Looks at what somebody has to say; written anew only when that has changed. */
function look(id: string, label: Label) {
  const head = falaGuest() ? null : (HEADS[id]?.() ?? null);
  label.head = head?.mark && !(head.w && talksWith(head.w)) ? head : null;
  const mark = label.head?.mark;
  const seen = JSON.stringify(mark ?? null);
  if (!mark || seen === label.seen) return;
  label.seen = seen;
  label.box.className = `camp-mark ${mark.kind === '!' ? '' : mark.kind} ${mark.order ? 'order' : ''}`;
  const inner =
    mark.kind === 'espera'
      ? html`${ico(mark.k)}<small>${mark.h}/${mark.n}</small>`
      : SIGNS[mark.kind];
  render(inner, label.box);
}

/** Height over the ground, and seconds between two looks. */
const HIGH = 3.05;
const EVERY = 0.2;
const lookAtAll = every(EVERY, () => {
  for (const id of Object.keys(HEADS)) look(id, labelOf(id));
});

STEPS.marcas = (dt) => {
  lookAtAll(dt);
  for (const { head, box } of labels.values()) {
    const at = head && game.state === 'playing' ? toScreen(head.at.x, HIGH, head.at.z) : null;
    const seen = at !== null && isInView(at); // one that hops out of sight costs as much
    hide(box, !seen);
    if (seen) box.style.transform = `translate(${at.x}px, ${at.y}px) translate(-50%, -100%)`;
  }
};
