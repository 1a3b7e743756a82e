import './heads.css';
import { html, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { $, setHidden } from '../../engine/core/page';
import type { Pos } from '../../engine/core/points';
import { isInView, toScreen } from '../../engine/core/stage';
import { everySeconds, FRAME_STEPS } from '../../engine/core/steps';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { inside } from '../../farm/player';
import { AREA, areaToWorld } from '../../places/inner/areas';
import { currentAreaIndex } from '../../places/inner/walk';
import { ilha } from '../../places/island/island';
import { findNeighbour } from '../../places/neighbours/neighbours';
import { falaGuest } from '../../places/neighbours/tonico';
import { PORTO_LOOKS, porto } from '../../places/port/port';
import type { Speaker } from '../../places/speech/lines';
import { isTalking } from '../../places/speech/say';
import { FALA_BRAIN } from '../../places/speech/talking';
import { campHas, campStep, type Items, ownedCountForMission } from '../chain/chain';
import { campPortoTem, isTalkingInPort } from '../chain/port-people';
import { findIslandNews } from '../island/chapter';
import { messageOrderFor, orderGivenBy, shouldTalkAboutOrder } from '../orders/current-orders';

/**
 * Mark over a person's head:
 * - '!': the person has something to say
 * - 'ok': the player has all the goods that the person asked for
 * - 'recado': the player has a message for the person
 * - 'espera': the player still lacks some of the goods that the person asked for
 */
export type Mark = {
  /** True if the mark belongs to an order of the port, not to a mission. */
  isOrder?: boolean;
} & (
  | { kind: '!' | 'ok' | 'recado' }
  /** `item` is the first of the items asked for; the counts are the totals of all of them. */
  | { kind: 'espera'; item: string; ownedCount: number; neededCount: number }
);
const MARK_SYMBOLS = { '!': '!', ok: '✓', recado: '✉' };

/** Returns the mark for the current step's delivery, or null if this person isn't its receiver. */
export function aproxEntrega(recipient: string): Mark | null {
  const step = campStep();
  if (step?.kind !== 'entregar' || step.recipient !== recipient || !step.items) return null;
  return deliveryMark(step.items, ownedCountForMission);
}

/**
 * Returns the mark over a person who waits for goods. `countOwned` returns how many of the needed items the player has.
 */
export function deliveryMark(
  goods: Items,
  countOwned = (item: string, needed: number) => Math.min(needed, have(item)),
): Mark {
  const items = Object.entries(goods);
  const sumOf = (getCount: (item: string, count: number) => number) =>
    items.reduce((total, [item, count]) => total + getCount(item, count), 0);
  const ownedCount = sumOf(countOwned);
  const neededCount = sumOf((_, count) => count);
  if (ownedCount === neededCount) return { kind: 'ok' };
  return { kind: 'espera', item: items[0]?.[0] ?? '', ownedCount, neededCount };
}

const NEWS_MARK: Mark = { kind: '!' };

/** True if Tonico has something to say to the player on the island. */
export function aproxIlhaTem(): boolean {
  const step = campStep();
  return step?.recipient === 'tonico_ilha' ? campHas(step.items) : findIslandNews() !== null;
}

/** Returns the mark for the order of this person in the port. */
function orderMark(personIndex: number): Mark | null {
  if (messageOrderFor(personIndex)) return { kind: 'recado', isOrder: true };
  const order = orderGivenBy(personIndex);
  if (order && !order.state) return { kind: '!', isOrder: true };
  if (order?.kind !== 'trazer') return null;
  return { ...deliveryMark({ [order.item]: order.count }), isOrder: true };
}

/** Returns the mark over a person in the port. */
export function portMark(personIndex: number): Mark | null {
  if (shouldTalkAboutOrder(personIndex)) return orderMark(personIndex);
  return campPortoTem(personIndex) ? (aproxEntrega(`porto:${personIndex}`) ?? NEWS_MARK) : null;
}

/** A person's position, and the mark over their head. The functions below return null if the person can't be seen. */
interface MarkedPerson {
  position: Pos;
  speaker?: Speaker | null;
  mark: Mark | null;
}

export function findMarkedNeighbour(id: string): MarkedPerson | null {
  const neighbour = findNeighbour(id);
  if (!neighbour || inside.isAwayFromFarm || !neighbour.isVisible()) return null;
  return {
    position: neighbour.getPosition(),
    speaker: neighbour,
    mark: aproxEntrega(id) ?? (FALA_BRAIN[id]?.hasNews() ? NEWS_MARK : null),
  };
}

function findMarkedIslander(): MarkedPerson | null {
  const { islandTonico } = ilha;
  if (currentAreaIndex() !== AREA.ilha || !islandTonico) return null;
  const { x, z } = islandTonico.root.position;
  const mark = aproxEntrega('tonico_ilha') ?? (aproxIlhaTem() ? NEWS_MARK : null);
  return { position: areaToWorld(AREA.ilha, x, z), mark };
}

function findMarkedPortPerson(personIndex: number): MarkedPerson | null {
  const person = currentAreaIndex() === AREA.porto ? porto.people[personIndex] : undefined;
  if (!person || isTalkingInPort(personIndex)) return null;
  return { position: areaToWorld(AREA.porto, person.x, person.z), mark: portMark(personIndex) };
}

/** For everybody who can have a mark over their head: a function that returns their position and current mark. */
export const MARKED_PERSON_FINDERS: Record<string, () => MarkedPerson | null> = {
  tonico: () => findMarkedNeighbour('tonico'),
  ilha: findMarkedIslander,
};
for (const personIndex of PORTO_LOOKS.keys())
  MARKED_PERSON_FINDERS[`porto:${personIndex}`] = () => findMarkedPortPerson(personIndex);

interface MarkLabel {
  box: HTMLElement;
  person: MarkedPerson | null;
  renderedMarkKey: string;
}
const markLabels = new Map<string, MarkLabel>();

function getMarkLabel(id: string): MarkLabel {
  let label = markLabels.get(id);
  if (!label) {
    const box = document.createElement('div');
    box.hidden = true;
    label = { box, person: null, renderedMarkKey: '' };
    markLabels.set(id, label);
    $('floaters')?.append(box);
  }
  return label;
}

/** Updates the mark over a person's head, such as "!" for news. Its HTML is rendered only if the mark has changed. */
function updateMark(id: string, label: MarkLabel) {
  const person = falaGuest() ? null : (MARKED_PERSON_FINDERS[id]?.() ?? null);
  label.person = person?.mark && !(person.speaker && isTalking(person.speaker)) ? person : null;
  const mark = label.person?.mark;
  const markKey = JSON.stringify(mark ?? null);
  if (!mark || markKey === label.renderedMarkKey) return;
  label.renderedMarkKey = markKey;
  label.box.className = `camp-mark ${mark.kind === '!' ? '' : mark.kind} ${mark.isOrder ? 'order' : ''}`;
  const content =
    mark.kind === 'espera'
      ? html`${ico(mark.item)}<small>${mark.ownedCount}/${mark.neededCount}</small>`
      : MARK_SYMBOLS[mark.kind];
  render(content, label.box);
}

/** Height of the marks above the ground, in metres. */
const MARK_HEIGHT = 3.05;
/** Seconds between two updates of the marks. */
const UPDATE_INTERVAL = 0.2;
const updateMarks = everySeconds(UPDATE_INTERVAL, () => {
  for (const id of Object.keys(MARKED_PERSON_FINDERS)) updateMark(id, getMarkLabel(id));
});

FRAME_STEPS.marcas = (dt) => {
  updateMarks(dt);
  for (const { person, box } of markLabels.values()) {
    const screenPos =
      person && game.state === 'playing'
        ? toScreen(person.position.x, MARK_HEIGHT, person.position.z)
        : null;
    const isShown = screenPos !== null && isInView(screenPos); // off screen, the mark's animation would still cost time
    setHidden(box, !isShown);
    if (isShown)
      box.style.transform = `translate(${screenPos.x}px, ${screenPos.y}px) translate(-50%, -100%)`;
  }
};
