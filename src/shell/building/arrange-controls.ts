import { html } from 'lit-html';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import type { Pos } from '../../engine/core/points';
import { setFields } from '../../engine/core/set';
import { articleOf } from '../../engine/core/texts';
import { farmHouse, well } from '../../engine/world/house-and-well';
import { HOUSE, WELL } from '../../engine/world/landmarks';
import {
  arrange,
  arrangeClick,
  confirmArrange,
  type Movable,
  movableAt,
  mvSai,
  pickMovable,
  rotateArrange,
  unpickArrange,
  updateArrange,
} from '../../farm/building/arrange';
import { startPlacing } from '../../farm/building/placing';
import { stash, stashableTypes, storeArrange } from '../../farm/building/stash';
import { buildings } from '../../farm/buildings';
import { BUILDS, buildCatOf, dims } from '../../farm/catalogue';
import { closePanels, toast } from '../../farm/page';
import { mouse } from '../controls/aim';
import { capturePointer } from '../controls/fingers';
import { addKeyListener, keyName } from '../controls/keys';
import { addPressListener } from '../controls/presses';
import { findTarget, groundPoint, type Target } from '../controls/targets';
import { touch } from '../controls/touch';
import { interactNear } from '../controls/use/action-finders';
import { openPanel } from '../panels';
import { stashCards } from './cards';
import { findThingByModel, type ThingWithModel } from './pointed-building';

const isArranging = () => arrange.current !== null;

const refuse = () => toast('Termine a arrumação primeiro.');

interactNear.wrap((inner) => () => (isArranging() ? refuse() : inner()));
openPanel.wrap((inner) => (id) => {
  if (!isArranging()) return inner(id);
  refuse();
  return false;
});

/**
 * Returns the position of the building whose wall or roof is visible at a window pixel. If there is none, returns
 * `point`, the point of the ground there.
 */
function pointedPosition(point: Pos, pointerX?: number, pointerY?: number): Pos {
  if (pointerX === undefined || pointerY === undefined) return point;
  const things: ThingWithModel[] = [...buildings];
  things.push({ model: farmHouse.group, ...HOUSE }, { model: well.group, ...WELL });
  return findThingByModel(things, pointerX, pointerY) ?? point;
}

/** Offset from the pointer to the centre of the thing it holds, so that the thing doesn't jump when it is picked up. */
const gripOffset = { x: 0, z: 0 };
const addGripOffset = ({ x, z }: Pos) => ({ x: x + gripOffset.x, z: z + gripOffset.z });

/**
 * Sets `gripOffset` after a press at (x, z). If the press is far from the held thing, the thing's centre jumps to the
 * pointer. If the press is near the thing, or has just picked it up, the thing keeps its distance.
 */
function setGripOffset({ x, z }: Pos, isJustPicked: boolean) {
  const { heldThing } = arrange.current ?? {};
  if (!heldThing) return;
  const { width, depth } = dims(heldThing.type);
  const dx = heldThing.x - x;
  const dz = heldThing.z - z;
  const isHeldWherePressed = isJustPicked || Math.hypot(dx, dz) < Math.max(width, depth) / 2 + 1;
  setFields(gripOffset, isHeldWherePressed ? { x: dx, z: dz } : { x: 0, z: 0 });
}

/** Picks up a thing whose marker was pressed, and lets it follow the pointer that pressed the marker. */
export function pickUpWithPointer(
  movable: Movable,
  { clientX: x, clientY: y, pointerId }: PointerEvent,
): void {
  setFields(mouse, { x, y, isOverWorld: true });
  pickMovable(movable);
  const point = groundPoint(x, y);
  if (point) setGripOffset(point, true);
  const canvas = $('game');
  if (canvas) capturePointer(canvas, pointerId);
}

addPressListener('arrange', (point, e) => {
  if (!isArranging()) return false;
  const { heldThing } = arrange.current ?? {};
  // a finger hides the place under it, so it only picks up and drags; a button on the screen puts the thing down
  if (heldThing && e.pointerType === 'mouse') arrangeClick(addGripOffset(point), e.button);
  else {
    if (!heldThing) arrangeClick(pointedPosition(point, e.clientX, e.clientY), e.button);
    setGripOffset(point, !heldThing);
  }
  return true;
});

const ACTIONS_BY_KEY: Record<string, () => void> = {
  r: rotateArrange,
  g: () => storeArrange(),
  escape: () => (arrange.current?.heldThing ? unpickArrange() : mvSai()),
  enter: () => confirmArrange(),
  b: refuse,
};

addKeyListener('game', (e) => {
  if (!isArranging() || game.state !== 'playing' || !Object.hasOwn(ACTIONS_BY_KEY, keyName(e)))
    return false;
  e.preventDefault();
  if (!e.repeat) ACTIONS_BY_KEY[keyName(e)]?.();
  return true;
});

/** Returns the target under the pointer, with its hint, while the farm is being rearranged. */
function arrangeTarget({ x, z }: Pos, pointerX?: number, pointerY?: number): Target {
  const commonFields = { kind: 'ground', x, z, extraReach: Infinity } as const;
  const heldThing = arrange.current?.heldThing;
  if (heldThing) {
    const { type, problem } = heldThing;
    const storeHint = BUILDS[type]?.storageListPosition ? 'G guarda · ' : '';
    const detail =
      problem || `Clique para colocar aqui · R gira · ${storeHint}Esc volta para onde estava`;
    return { ...commonFields, label: BUILDS[type]?.name ?? '', detail };
  }
  const movable = movableAt(pointedPosition({ x, z }, pointerX, pointerY));
  const def = BUILDS[movable?.type ?? ''];
  if (!movable || !def) {
    const detail = 'Clique numa construção para mudar de lugar';
    return { ...commonFields, label: 'Reorganizar', detail };
  }
  const ringRadius = 0.6 * Math.max(def.width, def.depth);
  return {
    ...commonFields,
    x: movable.x,
    z: movable.z,
    ringRadius,
    label: def.name,
    detail: 'Clique para mudar de lugar',
  };
}

findTarget.wrap(
  (inner) => (point, pointerX, pointerY) =>
    isArranging() ? arrangeTarget(point, pointerX, pointerY) : inner(point, pointerX, pointerY),
);

/** Lets the thing that was picked up follow the pointer. Runs every frame. */
export function updateHeldThing(): void {
  if (!arrange.current?.heldThing || game.state !== 'playing') return;
  if (!mouse.isOverWorld && !touch.on) return;
  const point = groundPoint(mouse.x, mouse.y);
  updateArrange(point && addGripOffset(point));
}

stashCards.answer((isInTab) =>
  stashableTypes().flatMap((type) => {
    const def = BUILDS[type];
    const count = stash[type] ?? 0;
    if (!def || !count || !isInTab(buildCatOf(type))) return [];
    return {
      look: 'stash',
      icon: `b_${type}`,
      tagText: `×${count}`,
      isTagGolden: true,
      name: def.name,
      description: `Guardad${articleOf(def.name)} na fazenda: coloca de graça, na hora.`,
      costs: html`<span class="cost">Guardad${articleOf(def.name)} · sem custo</span>`,
      statusText: `${count} guardad${articleOf(def.name)[0]}${count > 1 ? 's' : ''}`,
      status: 'ok',
      button: {
        label: 'Colocar',
        stashedType: type,
        press: () => {
          closePanels();
          startPlacing(type, true);
        },
      },
    };
  }),
);
