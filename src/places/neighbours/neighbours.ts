import type { Group } from 'three';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { damp, lerp, lerpAngle } from '../../engine/core/maths';
import { $, hide } from '../../engine/core/page';
import { over, type Pos, pointOf } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { scene, toScreen } from '../../engine/core/stage';
import { STEPS } from '../../engine/core/steps';
import { floatText } from '../../engine/effects/floaters';
import { buildFarmer } from '../../engine/models/farmer';
import type { Look } from '../../engine/models/look';
import { addToWorld } from '../../engine/world/build';
import { clearGround } from '../../engine/world/clear-ground';
import { cropKeys } from '../../engine/world/crop-kinds';
import { pathDist } from '../../engine/world/roads';
import { type Circle, obstacles } from '../../engine/world/solid';
import { type Spot, spots } from '../../engine/world/spots';
import { hourNow } from '../../farm/clock';
import { inside, player, toPlayer } from '../../farm/player';
import { lineOf } from '../speech/lines';
import { brainOf, falaNpc, greeting, type Talker } from '../speech/near';
import { fala, falaFrame, falaSay } from '../speech/say';
import './people.words';
import { homestead } from './homestead';
import { trailOf } from './trail';

/** One neighbour and his place. */
export interface NeighbourDef {
  /** also his voice */
  id: string;
  name: string;
  place: string;
  x: number;
  z: number;
  /** which of the workers' houses he lives in, and what he does there */
  roof?: 1 | 2 | 3;
  kind?: 'horta' | 'leite' | 'pesca';
  look: Partial<Look>;
  /** what he buys, the dearest to him first */
  loves: readonly string[];
  /** talks in the world instead of trading */
  talker?: boolean;
  /** … and trades all the same */
  trade?: boolean;
  /** what he pays, times the market's price */
  mult?: number;
  /** where his front looks; to the farm if absent */
  ang?: number;
  sub?: string;
  /** on the map, instead of his house */
  icon?: string;
  /** builds a place of his own */
  build?(v: NeighbourDef): Group;
  /** shows all that he buys, also what the player lacks */
  tabela?: boolean;
}

/** In the order in which they were added. */
export const VIZ: NeighbourDef[] = [
  {
    id: 'ze',
    name: 'Seu Zé',
    place: 'Sítio do Seu Zé',
    x: -56,
    z: -24,
    ang: 0.5,
    roof: 1,
    kind: 'horta',
    look: {
      hat: 'palha',
      hatC: 0xe6c776,
      shirt: 0x4f9a36,
      pants: 0x6b4a2e,
      skin: 0xc98a5a,
      hair: 0x3a2a1c,
      hairS: 'curto',
      beard: 'bigode',
      bottom: 'macacao',
    },
    get loves() {
      return cropKeys();
    },
  },
  {
    id: 'marta',
    name: 'Dona Marta',
    place: 'Sítio da Dona Marta',
    x: 52,
    z: 26,
    ang: -0.6,
    roof: 2,
    kind: 'leite',
    look: {
      body: 'f',
      hat: 'nada',
      hair: 0xcfcfcf,
      hairS: 'coque',
      beard: 'nada',
      bottom: 'saia',
      shirt: 0xe8798a,
      pants: 0x4a6fa5,
      skin: 0xf0c08c,
    },
    loves: [
      'ovo',
      'leite',
      'queijo',
      'ovo_codorna',
      'ovo_pato',
      'la',
      'trufa',
      'bolo',
      'torta',
      'pamonha',
      'curau',
      'doce',
      'geleia',
      'paoqueijo',
      'cafezinho',
    ],
  },
  {
    id: 'tonico',
    name: 'Tonico',
    place: 'Sítio do Tonico',
    x: -44,
    z: 34,
    ang: 0.66,
    roof: 3,
    kind: 'pesca',
    look: {
      hat: 'pescador',
      hatC: 0x3f6fa8,
      shirt: 0xf2efe6,
      pants: 0x5a4a3a,
      skin: 0xb87a4a,
      hair: 0x2a2018,
      hairS: 'curto',
      beard: 'cheia',
      bottom: 'calca',
    },
    loves: [],
    talker: true,
  },
];

/** A neighbour who stands at his place. */
export interface NeighbourSite extends Talker {
  v: NeighbourDef;
  grp: Group;
  label: HTMLElement;
  /** what walkers bump into, where he stands, and what is used there */
  body: Circle;
  spot: Spot;
  /** on an errand somebody else moves him */
  away?: boolean;
  /** seconds for which he waves, and until he greets again */
  wave: number;
  waveCool: number;
  near: boolean;
}

export const vizWorld: NeighbourSite[] = [];
export const siteOf = (id: string) => vizWorld.find(({ v }) => v.id === id);

/** Where a neighbour's front looks. */
export const vizAng = ({ ang, x, z }: NeighbourDef) => ang ?? Math.atan2(-x, -z);

/** A point of his place, in metres of the farm. */
export const vizL2W = (v: NeighbourDef, lx: number, lz: number): Pos =>
  pointOf(v, vizAng(v), lx, lz);

/** Where the trodden path from his door to the farm runs, in metres of his place. */
function trailFrom(v: NeighbourDef): Pos[] {
  const farm = Math.atan2(-v.x, -v.z) - vizAng(v);
  return trailOf({ x: Math.sin(farm), z: Math.cos(farm) });
}

/** From half past nine in the evening until dawn. */
export const vizAsleep = () => hourNow() >= 21.5;

/** Within so many metres nothing grows. */
const CLEAR = 11;
/** … and so near to the paths that lead to them. */
const BESIDE = 2.2;

/** Clears the woods around all places. Rooms with places of their own follow. */
export const vizClear = hook((): void => {
  const trails = VIZ.filter(({ build }) => !build).flatMap((v) => {
    const points = trailFrom(v).map(({ x, z }) => vizL2W(v, x, z));
    return points
      .slice(1)
      .map(({ x, z }, i) => [points[i]?.x ?? x, points[i]?.z ?? z, x, z] as const);
  });
  const taken = ({ x, z }: Pos) =>
    VIZ.some((v) => Math.hypot(v.x - x, v.z - z) < CLEAR) || pathDist(x, z, trails) < BESIDE;
  clearGround(taken);
});

/** What his spot says of him. */
function subOf({ sub, talker }: NeighbourDef): string {
  if (vizAsleep()) return 'Está dormindo: volte de manhã';
  if (sub) return sub;
  return talker
    ? 'Conversar: ele tem histórias e missões'
    : 'Conversar, comprar e vender (paga mais pelo que adora)';
}

function settle(v: NeighbourDef) {
  const grp = v.build?.(v) ?? homestead(v, vizAng(v), (lx, lz) => vizL2W(v, lx, lz), trailFrom(v));
  scene.add(grp);
  const rig = buildFarmer(v.look, { tools: false });
  const { x, z } = vizL2W(v, 0, 0.6);
  rig.root.position.set(x, 0, z);
  rig.root.rotation.y = vizAng(v);
  rig.root.scale.setScalar(1.02);
  scene.add(rig.root);
  const body: Circle = { x, z, r: 0.45, moves: true };
  obstacles.push(body);
  const label = document.createElement('div');
  label.className = 'wlabel';
  label.textContent = v.name;
  label.hidden = true;
  $('floaters')?.append(label);
  const spot = { id: `viz:${v.id}`, x, z, r: 2.2, label: v.name, sub: () => subOf(v) };
  spots.push(spot);
  vizWorld.push({
    v,
    grp,
    rig,
    label,
    body,
    spot,
    voz: v.id,
    nome: v.name,
    headY: 2.7,
    wave: 0,
    waveCool: 0,
    near: false,
    at: () => ({ x: body.x, z: body.z }),
    seen: () => rig.root.visible,
  });
}

/** He stands somewhere else now, with all that is his. */
export function vizStands(w: NeighbourSite, { x, z }: Pos): void {
  w.rig.root.position.set(x, 0, z);
  for (const part of [w.body, w.spot]) set(part, { x, z });
}

addToWorld(() => {
  for (const v of VIZ) addToWorld(() => settle(v));
  addToWorld(vizClear);
});

/** Metres at which a neighbour greets, and at which his name is read. */
const GREETS = 7;
const TALKS = 14;
const NAMED = 16;

function greet(w: NeighbourSite) {
  w.wave = 1.6;
  w.waveCool = 40;
  if (lineOf(w.voz, 'oi1')) falaSay(w, greeting());
  else floatText(over(w.body, 2.3), 'Oi!', 'info', 1.4);
}

function live(w: NeighbourSite, dt: number) {
  const { v, rig, label, body } = w;
  const d = toPlayer(body);
  const shown = !vizAsleep() && !inside.indoors;
  rig.root.visible = shown;
  if (!shown) {
    hide(label, true);
    return;
  }
  const near = d < (v.talker ? TALKS : GREETS);
  if (!v.talker && near && !w.near && w.waveCool <= 0) greet(w);
  w.near = near;
  w.waveCool -= dt;

  if (!w.away) {
    const yaw = near ? Math.atan2(player.pos.x - body.x, player.pos.z - body.z) : vizAng(v);
    rig.root.rotation.y = lerpAngle(rig.root.rotation.y, yaw, damp(4, dt));
  }
  rig.body.position.y = 0.012 * Math.sin(2 * game.time + body.x);
  w.wave = Math.max(0, w.wave - dt);
  const arm = rig.armR.rotation;
  arm.x = w.wave ? -2.7 + 0.35 * Math.sin(11 * game.time) : lerp(arm.x, 0.08, damp(8, dt));
  if (v.talker && brainOf(w)) falaNpc(w, d, dt);
  hide(label, d >= NAMED || (fala.cur?.w === w && fala.cur.bub));
  if (label.hidden) return;
  const p = toScreen(body.x, 2.45, body.z);
  label.style.transform = `translate(${p.x}px, ${p.y}px) translate(-50%, -100%)`;
  label.style.opacity = p.ok ? '1' : '0';
}

/** Neighbours live, and whoever speaks goes on. */
export const vizFrame = hook((dt: number): void => {
  if (game.state !== 'menu') for (const w of vizWorld) live(w, dt);
  falaFrame(dt);
});
STEPS.vizinhos = (dt) => vizFrame(dt);
