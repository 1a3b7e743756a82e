/*
 * Registers the barn as a station that mills items into feed for the animals. One number per item,
 * `feed` on its definition, decides which items are offered, how much feed an order yields and how
 * long it takes. The station code takes the items when an order starts, and `give` adds the feed
 * when the player collects it. The animation callbacks move the barn model and the miller from one
 * shared millstone angle, and run faster in the rain, as the milling does.
 */
import { html } from 'lit-html';
import { angDiff, lerp } from '../../engine/core/maths';
import { fmtN, indefiniteArticleOf } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { type buildBarnModel, MILLSTONE } from '../../engine/models/barn';
import { sfx } from '../../engine/sound/sfx';
import { playerLevel } from '../../engine/world/land';
import { bag, have } from '../../farm/bag';
import { l2w } from '../../farm/building/geometry';
import { allItems, itemCountText, itemDefOf, itemName } from '../../farm/items';
import { addPuff } from '../../farm/smoke';
import { isRaining } from '../../farm/weather';
import { STATIONS } from './station';

declare module '../../farm/buildings' {
  interface Building {
    /** the barn's moving parts */
    barnModel?: ReturnType<typeof buildBarnModel>;
    /** angle of the millstone in radians, and seconds until the next puff of flour */
    millstone?: { angle: number; puffDelay: number };
  }
}
declare module '../../farm/items' {
  interface ItemDef {
    /** units of feed that the mill makes from one of this item; without it, the item can't be milled */
    feed?: number;
  }
}

/** Seconds of milling for one unit of feed. */
const MILL_SEC = 2;

/**
 * Unknown items and items without `feed` give 0, and an order that yields less than 1 is refused
 * when it starts.
 */
const feedMadeFrom = (item: string, count: number) => count * (itemDefOf(item)?.feed ?? 0);

STATIONS.celeiro = {
  title: 'Celeiro',
  icon: 'b_celeiro',
  jobTitles: ['Moleiro', 'Moleira'],
  markHeight: 3.9,
  intro: 'O catavento mói os grãos e faz ração para os bichos. Na chuva ele mói mais rápido.',
  workPlace: { x: 0.25, y: MILLSTONE.floorY, z: 0, scale: 0.8, workKind: 'mill' },
  waitPos: { x: MILLSTONE.centerX, y: MILLSTONE.floorY, z: 1.55 },
  idleHint: 'Ponha milho, girassol e outros grãos para virar ração',
  orderVerb: 'Moer',
  countedNoun: ['grão', 'grãos'],
  noItemsText:
    'Sem grãos na mochila. Plante milho (primavera e verão), girassol (verão), abóbora, mandioca ou cenoura.',
  // Counts items put in, not feed made: at level 3 the limit is 7 items.
  maxCountByLevel: () => 4 + playerLevel(),
  stockHtml: () => html`<span title="Ração">${ico('racao', 's')}<b>${fmtN(bag.racao)}</b></span>`,
  // Lists only millable items that the player has, lowest yield first. The panel preselects the
  // first option, so the order matters.
  options: () =>
    allItems()
      .filter((item) => itemDefOf(item)?.feed && have(item) > 0)
      .sort((a, b) => feedMadeFrom(a, 1) - feedMadeFrom(b, 1))
      .map((item) => ({
        item,
        name: itemName(item),
        icon: item,
        ownedCount: have(item),
        hint: `Cada ${indefiniteArticleOf(itemName(item))} vira ${itemCountText(feedMadeFrom(item, 1), 'racao')} · ${MILL_SEC} s por ração`,
      })),
  maxCountByMaterial: (_building, { ownedCount }) => ownedCount,
  cost: (_building, { item }, count) => ({ [item]: count }),
  producedGoods: (_building, { item }, count) => ({
    item: 'racao',
    count: feedMadeFrom(item, count),
  }),
  // Time follows the feed made, not the items: 5 items with `feed` 2 make 10 units, so 20 seconds
  // at normal speed.
  workSeconds: (_building, { item }, count) => feedMadeFrom(item, count) * MILL_SEC,
  // Read each time the order advances, so a change of weather affects only the work still to do.
  // In constant rain, 20 seconds of work take 12.5.
  workSpeed: () => (isRaining() ? 1.6 : 1),
  progressText: ({ item, count }) => `Moendo ${itemCountText(count, item)}`,
  give: (_building, { goods }) => {
    bag.racao += goods.count;
    return `Você pegou ${itemCountText(goods.count, 'racao')}. Ponha no cocho do galinheiro ou do estábulo.`;
  },
  updateModel: ({ barnModel, job }) => {
    if (barnModel) barnModel.sacks.visible = job?.done ?? false;
  },
  animateBuilding: ({ barnModel }, dt, isWorking) => {
    if (barnModel) barnModel.wheel.rotation.z += dt * (isWorking ? (isRaining() ? 7 : 4.5) : 1.2);
  },
  // the miller walks in a circle and pushes the millstone's bar
  animateAttendant: (building, attendant, dt, isNear) => {
    const { barnModel } = building;
    if (!barnModel) return;
    building.millstone ??= { angle: 0, puffDelay: 0 };
    const { millstone } = building;
    const speed = isRaining() ? 1.26 : 0.9;
    // The stone and the miller's position both derive from this angle, which keeps them together.
    millstone.angle += dt * speed;
    barnModel.upperStone.rotation.y = millstone.angle;
    const { root, legs, armR, armL, body } = attendant.rig;
    // Share of the remaining distance covered in this frame. The cap at 1 stops the miller
    // overshooting after a frame longer than a sixth of a second.
    const moveShare = Math.min(1, 6 * dt);
    const sin = Math.sin(millstone.angle);
    const cos = Math.cos(millstone.angle);
    root.position.x = lerp(
      root.position.x,
      MILLSTONE.centerX + MILLSTONE.pathRadius * cos,
      moveShare,
    );
    root.position.y = lerp(root.position.y, MILLSTONE.floorY, moveShare);
    root.position.z = lerp(
      root.position.z,
      MILLSTONE.centerZ - MILLSTONE.pathRadius * sin,
      moveShare,
    );
    // Faces along the circle: the x and z positions follow cos and -sin, so the direction of
    // travel is (-sin, -cos).
    root.rotation.y += angDiff(root.rotation.y, Math.atan2(-sin, -cos)) * moveShare;
    attendant.strokeProgress += dt * 5 * speed;
    const legSwing = Math.sin(attendant.strokeProgress);
    legs[0].rotation.x = 0.6 * legSwing;
    legs[1].rotation.x = -0.6 * legSwing;
    armR.rotation.x = -1.25;
    armL.rotation.x = -1.25 + 0.08 * legSwing;
    body.rotation.x = 0.18;
    body.position.y = 0.03 * Math.abs(legSwing);
    millstone.puffDelay -= dt;
    // The delay starts at 0, so the first frame puffs at once. Code that must run every frame
    // belongs above this return.
    if (millstone.puffDelay > 0) return;
    millstone.puffDelay = 0.55;
    const millstonePos = l2w(building, MILLSTONE.centerX, MILLSTONE.centerZ);
    addPuff(millstonePos.x, 0.9, millstonePos.z, 0.7);
    if (isNear) sfx.till();
  },
};
