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
import { l2w, rectL2W } from './geometry';
import { lampLight } from './lamps';
import { beingMoved } from './placement-rules';

declare module '../buildings' {
  interface Building {
    /** open fire of a kitchen */
    fire?: ReturnType<typeof buildKitchen>['fire'];
    /** seconds until the fire's next puff of smoke */
    puffDelay?: number;
  }
}

/** Radius in metres within which a scarecrow keeps haunts (creatures that attack at night) away. */
const SCARE_R = 6;

/** True if a scarecrow keeps haunts away from this point. */
export const protectedByScarecrow = (x: number, z: number) =>
  buildings.some((building) => building.type === 'espantalho' && isNear(building, x, z, SCARE_R));

BUILDS.espantalho.setup = (building) => {
  building.obs.push(rectL2W(building, { x0: -0.2, x1: 0.2, z0: -0.2, z1: 0.2 }));
  return buildScarecrow().group;
};

/** Returns the best position for a scarecrow: the unprotected bed at which it would protect the most others. */
BUILDS.espantalho.findIdealPosition = () => {
  const unprotectedBeds = [...tiles.values()].filter(
    ({ isTilled, x, z }) => isTilled && !protectedByScarecrow(x, z),
  );
  // `nearest` returns the bed with the lowest value, so the number of protected beds is negative
  return nearest(
    unprotectedBeds,
    (bed) => -unprotectedBeds.filter(({ x, z }) => isNear(bed, x, z, SCARE_R)).length,
  );
};

/** Adds the door of a workers' building, and the spot to use it. */
function addDoor(
  building: Building,
  spotKind: string,
  spotRadius: number,
  label: string,
  hint: string,
) {
  const { depth = 4 } = BUILDS[building.type] ?? {};
  building.door = l2w(building, 0, depth / 2 + 0.3);
  spots.push({
    id: `${spotKind}:${building.id}`,
    ...building.door,
    radius: spotRadius,
    label,
    hint,
  });
}

BUILDS.casa_trab.setup = (building) => {
  building.lvl ||= 1;
  const { group, body: collider } = buildWorkerHouse(building.lvl);
  building.obs.push(rectL2W(building, collider));
  const hint = 'Ver trabalhadores, contratar e melhorar';
  addDoor(building, 'trab', 1.5, BUILDS.casa_trab.name, hint);
  return group;
};

BUILDS.cozinha.setup = (building) => {
  building.lvl ||= 1;
  const { group, body: collider, fireCollider, fire } = buildKitchen();
  building.fire = fire;
  building.obs.push(rectL2W(building, collider), rectL2W(building, fireCollider));
  addDoor(building, 'cozinha', 1.6, BUILDS.cozinha.name, 'Pôr comida para os trabalhadores');
  return group;
};

// models that are shown while the player chooses where to build
BUILDS.caminho.preview = () => buildPathTile(0);
BUILDS.espantalho.preview = () => buildScarecrow().group;
BUILDS.luminaria.preview = () => {
  const { group, groundGlow, halo } = buildLamp();
  groundGlow.visible = halo.visible = false;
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
  fire.flames.forEach(({ mesh, height, baseY, phase }: Flame, i: number) => {
    const stretch = 0.75 + 0.18 * Math.sin(time * (9 + 3 * i) + phase) + 0.12 * Math.random();
    mesh.scale.set(1 + 0.1 * Math.sin(7 * time + i), stretch, 1 + 0.1 * Math.cos(8 * time + i));
    mesh.position.y = baseY + (height * stretch) / 2;
  });
  fire.light.material.opacity = (0.15 + 0.45 * lampLight.brightness) * (0.85 + 0.3 * Math.random());
  building.puffDelay = (building.puffDelay ?? 0) - dt;
  // no smoke while the player moves the building: it would rise at the old position, which `building` still has
  if (building.puffDelay > 0 || building === beingMoved.building) return;
  building.puffDelay = 0.35;
  const firePosition = l2w(building, fire.group.position.x, fire.group.position.z);
  addPuff(firePosition.x, 1.3, firePosition.z, 1);
}
