import '../../engine/models/yard-ground';
import { game } from '../../engine/core/game';
import { nearest } from '../../engine/core/maths';
import { isNear } from '../../engine/core/points';
import { buildKitchen, type Flame } from '../../engine/models/kitchen';
import { buildLamp } from '../../engine/models/lamp';
import { buildScarecrow } from '../../engine/models/scarecrow';
import { buildPathTile } from '../../engine/models/stone-path';
import { buildWorkerHouse } from '../../engine/models/worker-house';
import { spots } from '../../engine/world/spots';
import { tiles } from '../beds';
import { type Building, buildings } from '../buildings';
import { BUILDS } from '../catalogue';
import { houseSmoke } from '../house';
import { addPuff, updatePuffs } from '../smoke';
import { dusk } from './lamps';
import { lifted } from './rules';
import { l2w, rectL2W } from './space';

declare module '../buildings' {
  interface Building {
    /** open fire of a kitchen */
    fire?: ReturnType<typeof buildKitchen>['fire'];
    /** seconds until its next puff of smoke */
    puffT?: number;
  }
}

/** Radius in metres within which a scarecrow keeps haunts away. */
const SCARE_R = 6;

/** True if a scarecrow keeps haunts away from this point. */
export const protectedByScarecrow = (x: number, z: number) =>
  buildings.some((building) => building.type === 'espantalho' && isNear(building, x, z, SCARE_R));

BUILDS.espantalho.setup = (building) => {
  building.obs.push(rectL2W(building, { x0: -0.2, x1: 0.2, z0: -0.2, z1: 0.2 }));
  return buildScarecrow().group;
};

/** Suggests the unprotected bed at which a scarecrow protects the most others. */
BUILDS.espantalho.seek = () => {
  const open = [...tiles.values()].filter(({ soil, x, z }) => soil && !protectedByScarecrow(x, z));
  return nearest(open, (bed) => -open.filter(({ x, z }) => isNear(bed, x, z, SCARE_R)).length);
};

/** Adds the door of a workers' building, and the spot to use it. */
function addDoor(building: Building, id: string, r: number, label: string, sub: string) {
  const { d = 4 } = BUILDS[building.type] ?? {};
  building.door = l2w(building, 0, d / 2 + 0.3);
  spots.push({ id: `${id}:${building.id}`, ...building.door, r, label, sub });
}

BUILDS.casa_trab.setup = (building) => {
  building.lvl ||= 1;
  const { group, body } = buildWorkerHouse(building.lvl);
  building.obs.push(rectL2W(building, body));
  const sub = 'Ver trabalhadores, contratar e melhorar';
  addDoor(building, 'trab', 1.5, BUILDS.casa_trab.name, sub);
  return group;
};

BUILDS.cozinha.setup = (building) => {
  building.lvl ||= 1;
  const { group, body, body2, fire } = buildKitchen();
  building.fire = fire;
  building.obs.push(rectL2W(building, body), rectL2W(building, body2));
  addDoor(building, 'cozinha', 1.6, BUILDS.cozinha.name, 'Pôr comida para os trabalhadores');
  return group;
};

// models for the preview, before they are built
BUILDS.caminho.preview = () => buildPathTile(0);
BUILDS.espantalho.preview = () => buildScarecrow().group;
BUILDS.luminaria.preview = () => {
  const { group, glow, halo } = buildLamp();
  glow.visible = halo.visible = false;
  return group;
};
BUILDS.casa_trab.preview = () => buildWorkerHouse(1).group;
BUILDS.cozinha.preview = () => {
  const { group, fire } = buildKitchen();
  fire.light.removeFromParent();
  return group;
};

/** Animates all fires and their smoke. */
export function updateFires(dt: number): void {
  for (const building of buildings) if (building.fire) animateFire(building, building.fire, dt);
  houseSmoke(dt);
  updatePuffs(dt);
}

function animateFire(building: Building, fire: NonNullable<Building['fire']>, dt: number) {
  const { time } = game;
  fire.flames.forEach(({ m, h, base, ph }: Flame, i: number) => {
    const s = 0.75 + 0.18 * Math.sin(time * (9 + 3 * i) + ph) + 0.12 * Math.random();
    m.scale.set(1 + 0.1 * Math.sin(7 * time + i), s, 1 + 0.1 * Math.cos(8 * time + i));
    m.position.y = base + (h * s) / 2;
  });
  fire.light.material.opacity = (0.15 + 0.45 * dusk.n) * (0.85 + 0.3 * Math.random());
  building.puffT = (building.puffT ?? 0) - dt;
  if (building.puffT > 0 || building === lifted.building) return; // the player is moving it, so its fire is elsewhere
  building.puffT = 0.35;
  const at = l2w(building, fire.group.position.x, fire.group.position.z);
  addPuff(at.x, 1.3, at.z, 1);
}
