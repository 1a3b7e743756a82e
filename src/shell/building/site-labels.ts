import { html, render, type TemplateResult } from 'lit-html';
import { game, inPlay } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { $ } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { toScreen } from '../../engine/core/stage';
import { ico } from '../../engine/icons/icons';
import { spotOf } from '../../engine/world/spots';
import { canDeliver } from '../../farm/building/sites';
import { type Work, workPct, works } from '../../farm/building/works';
import { type Site, sites } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { CLICK_REACH, inside } from '../../farm/player';
import { distTo, spotTarget } from '../controls/targets';
import { floatLabel } from '../free-spot';
import { textForControls } from '../words';
import { needChips } from './costs';

interface Label {
  element: HTMLElement;
  text: string;
  /** whether it is still needed in this frame */
  alive: boolean;
  /** whether it contains a button */
  button?: boolean;
}

const labels = new Map<Site | Work, Label>();

/** Returns the label's text for a special kind of site; null hides the label, undefined leaves the usual text. */
export const siteLabelText = hook((_site: Site): string | null | undefined => undefined);

/** Returns the text beside a work's progress bar. */
export const workText = hook((work: Work): string => `${workPct(work)}%`);
/** Returns a button for that label, if the player can do something about the work. */
export const workButton = hook((_work: Work): TemplateResult | null => null);

function labelOf(thing: Site | Work, cls: string): Label {
  let label = labels.get(thing);
  if (!label) {
    const element = document.createElement('div');
    element.className = cls;
    $('floaters')?.append(element);
    label = { element, text: '', alive: true };
    labels.set(thing, label);
  }
  label.alive = true;
  return label;
}

/** Returns the height of the buttons at the top of the screen, in pixels. */
export const topButtonsHeight = hook((): number => 64);
/** Height of a label with a button, in pixels. */
const BUTTON_LABEL_HEIGHT = 44;

/** Places a label above its point of the world, or beside what the screen shows there. */
function positionLabel({ element, button }: Label, id: string, x: number, y: number, z: number) {
  const at = toScreen(x, y, z);
  if (button && at.y > 0) at.y = Math.max(at.y, topButtonsHeight() + BUTTON_LABEL_HEIGHT);
  floatLabel(id, element, at);
}

/** Seconds between two updates of the labels' texts. */
const TEXT_INTERVAL = 0.2;
const textUpdate = { now: true, next: 0 };

/** Updates all labels: a site shows the materials it needs, a work its progress. Runs every frame. */
export function updateBuildLabels(): void {
  textUpdate.now = game.time >= textUpdate.next;
  if (textUpdate.now) textUpdate.next = game.time + TEXT_INTERVAL;
  for (const label of labels.values()) label.alive = false;
  if (inPlay() && !inside.indoors) {
    for (const work of works) showWork(work);
    if (game.state === 'playing') for (const site of sites) if (!site.work) showSite(site);
  }
  for (const [thing, { alive, element }] of labels) {
    if (alive) continue;
    element.remove();
    labels.delete(thing);
  }
}

function showWork(work: Work) {
  const label = labelOf(work, 'build-label work');
  positionLabel(
    label,
    `obra ${work.x} ${work.z}`,
    work.x,
    Math.max(work.w, work.d) >= 3.5 ? 3.9 : 2.4,
    work.z,
  );
  if (label.text && !textUpdate.now) return;
  const share = workPct(work);
  const says = workText(work);
  const button = workButton(work);
  const text = `${share} ${says} ${!!button}`;
  if (label.text === text) return;
  set(label, { text, button: !!button });
  render(
    html`${ico('martelo', 's')}<span class="bar"><i style="width:${share}%"></i></span><b>${says}</b>${button}`,
    label.element,
  );
}

function deliveryHint({ id }: Site): string {
  const spot = spotOf(`obra:${id}`);
  const near = spot && distTo(spotTarget(spot)) <= CLICK_REACH;
  return near ? 'Clique na obra para entregar' : 'Chegue perto para entregar';
}

function showSite(site: Site) {
  const own = siteLabelText(site);
  const row = BUILDS[site.type];
  if (own === null || !row) return;
  const label = labelOf(site, 'build-label');
  positionLabel(label, `obra ${site.x} ${site.z}`, site.x, 2.4, site.z);
  if (label.text && !textUpdate.now) return;
  const says = own ?? (canDeliver(site) ? deliveryHint(site) : 'Falta material');
  const text = JSON.stringify(site.got) + says;
  if (label.text === text) return;
  label.text = text;
  render(
    html`<b>${row.name}</b><span>${needChips(row.cost, site.got)}</span><small>${textForControls(says)}</small>`,
    label.element,
  );
}
