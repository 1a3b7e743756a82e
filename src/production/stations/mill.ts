import { html } from 'lit-html';
import { angDiff, lerp } from '../../engine/core/maths';
import { fmtN, um } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { type buildBarnModel, MILLSTONE } from '../../engine/models/barn';
import { sfx } from '../../engine/sound/sfx';
import { playerLevel } from '../../engine/world/land';
import { bag, have } from '../../farm/bag';
import { l2w } from '../../farm/building/space';
import { allItems, itemCountText, itemName, itemOf } from '../../farm/items';
import { addPuff } from '../../farm/smoke';
import { isRaining } from '../../farm/weather';
import { STATIONS } from './station';

declare module '../../farm/buildings' {
  interface Building {
    /** the barn's moving parts */
    cel?: ReturnType<typeof buildBarnModel>;
    /** angle of the millstone in radians, and seconds until the next puff of flour */
    mill?: { a: number; puff: number };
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

const feedOf = (k: string, n: number) => n * (itemOf(k)?.feed ?? 0);

STATIONS.celeiro = {
  title: 'Celeiro',
  icon: 'b_celeiro',
  who: ['Moleiro', 'Moleira'],
  labelY: 3.9,
  intro: 'O catavento mói os grãos e faz ração para os bichos. Na chuva ele mói mais rápido.',
  npc: { x: 0.25, y: MILLSTONE.y, z: 0, scale: 0.8, anim: 'mill' },
  waitAt: { x: MILLSTONE.cx, y: MILLSTONE.y, z: 1.55 },
  idleSub: 'Ponha milho, girassol e outros grãos para virar ração',
  verb: 'Moer',
  noun: ['grão', 'grãos'],
  empty:
    'Sem grãos na mochila. Plante milho (primavera e verão), girassol (verão), abóbora, mandioca ou cenoura.',
  cap: () => 4 + playerLevel(),
  res: () => html`<span title="Ração">${ico('racao', 's')}<b>${fmtN(bag.racao)}</b></span>`,
  options: () =>
    allItems()
      .filter((k) => itemOf(k)?.feed && have(k) > 0)
      .sort((a, b) => feedOf(a, 1) - feedOf(b, 1))
      .map((k) => ({
        k,
        name: itemName(k),
        icon: k,
        stock: have(k),
        hint: `Cada ${um(itemName(k))} vira ${itemCountText(feedOf(k, 1), 'racao')} · ${MILL_SEC} s por ração`,
      })),
  limit: (_b, { stock }) => stock,
  cost: (_b, { k }, n) => ({ [k]: n }),
  out: (_b, { k }, n) => ({ k: 'racao', n: feedOf(k, n) }),
  sec: (_b, { k }, n) => feedOf(k, n) * MILL_SEC,
  speed: () => (isRaining() ? 1.6 : 1),
  doing: ({ k, n }) => `Moendo ${itemCountText(n, k)}`,
  give: (_b, { out }) => {
    bag.racao += out.n;
    return `Você pegou ${itemCountText(out.n, 'racao')}. Ponha no cocho do galinheiro ou do estábulo.`;
  },
  refresh: ({ cel, job }) => {
    if (cel) cel.sacks.visible = job?.done ?? false;
  },
  spin: ({ cel }, dt, working) => {
    if (cel) cel.wheel.rotation.z += dt * (working ? (isRaining() ? 7 : 4.5) : 1.2);
  },
  // the miller walks in a circle and pushes the millstone's bar
  work: (building, npc, dt, near) => {
    const { cel } = building;
    if (!cel) return;
    building.mill ??= { a: 0, puff: 0 };
    const { mill } = building;
    const speed = isRaining() ? 1.26 : 0.9;
    mill.a += dt * speed;
    cel.spin.rotation.y = mill.a;
    const { root, legs, armR, armL, body } = npc.r;
    const k = Math.min(1, 6 * dt);
    const sin = Math.sin(mill.a);
    const cos = Math.cos(mill.a);
    root.position.x = lerp(root.position.x, MILLSTONE.cx + MILLSTONE.R * cos, k);
    root.position.y = lerp(root.position.y, MILLSTONE.y, k);
    root.position.z = lerp(root.position.z, MILLSTONE.cz - MILLSTONE.R * sin, k);
    root.rotation.y += angDiff(root.rotation.y, Math.atan2(-sin, -cos)) * k;
    npc.ph += dt * 5 * speed;
    const step = Math.sin(npc.ph);
    legs[0].rotation.x = 0.6 * step;
    legs[1].rotation.x = -0.6 * step;
    armR.rotation.x = -1.25;
    armL.rotation.x = -1.25 + 0.08 * step;
    body.rotation.x = 0.18;
    body.position.y = 0.03 * Math.abs(step);
    mill.puff -= dt;
    if (mill.puff > 0) return;
    mill.puff = 0.55;
    const at = l2w(building, MILLSTONE.cx, MILLSTONE.cz);
    addPuff(at.x, 0.9, at.z, 0.7);
    if (near) sfx.till();
  },
};
