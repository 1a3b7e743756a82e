import type { Group } from 'three';
import { game } from '../../engine/core/game';
import { lerp } from '../../engine/core/maths';
import { randomBetween } from '../../engine/core/random';
import { gIco } from '../../engine/core/shapes';
import { buildFarmer } from '../../engine/models/farmer';
import { buildFishStall, buildMarketStall } from '../../engine/models/market';
import type { CircleCollider } from '../../engine/world/colliders';
import { player } from '../../farm/player';
import { type AreaContents, areaToWorld, type BuiltArea, originOf } from '../inner/areas';
import { boatClickArea } from '../scenery/boats';
import { addGulls, playGullCry } from '../scenery/gulls';
import { ilhaHalo } from '../scenery/halos';
import { ilhaLampPost } from '../scenery/lamp-post';
import { ilhaMat, ilhaMesh, ilhaPut, type ScenePiece } from '../scenery/pieces';
import { addLampLightDiscs } from '../scenery/pools';
import { updateSky } from '../scenery/sky';
import { addSun } from '../scenery/sun';
import { atRandomIntervals, playWaveSound } from '../scenery/water';
import {
  buildLighthouse,
  buildPortHouse,
  buildWarehouse,
  LIGHTHOUSE_LAMP_HEIGHT,
  LIGHTHOUSE_POSITION,
  PORT_HOUSES,
} from './buildings';
import { addPennantLamps, PENNANT_LIGHT_CENTRES } from './flags';
import { buildFountain } from './fountain';
import { buildGreenery, PALMS } from './greenery';
import { buildPortGround, COMPASS_ROSE_POSITION } from './ground';
import { PORTO_LOOKS, type PortoNpc, porto } from './port';
import {
  addBoats,
  BARRELS,
  buildQuay,
  CRATES,
  QUAY_COLLIDERS,
  TONICOS_BOAT_POSITION,
} from './quay';
import { buildTownSquare, PARASOL_TABLES, TOWN_SQUARE_COLLIDERS } from './square';
import { PORTO_NODES, startNodeOf, updateTownsperson } from './streets';
import { PORTO_VENDORS } from './vendors';
import './shops/panel';

/** Positions of the street lamps as [x, z]. */
const STREET_LAMPS = [
  [-6, -1.1],
  [6, -1.1],
  [-18, -1.1],
  [18, -1.1],
  [-6, -13.2],
  [6, -13.2],
] as const;
/** Z positions of the lamps along the pier. */
const PIER_LAMPS = [10, 16, 22];

/** Adds a person at their first intersection. */
function addPerson(
  person: (typeof PORTO_LOOKS)[number],
  personIndex: number,
  { group, spots }: AreaContents,
  areaIndex: number,
) {
  const rig = buildFarmer(person.look, { tools: false });
  const node = startNodeOf(personIndex);
  const { x, z } = PORTO_NODES[node] ?? { x: 0, z: 0 };
  const spot = {
    id: `aldeao:${personIndex}`,
    ...areaToWorld(areaIndex, x, z),
    radius: 1.5,
    label: person.name,
    hint: 'Conversar',
  };
  rig.root.position.set(x, 0, z);
  group.add(rig.root);
  spots.push(spot);
  const npc: PortoNpc = {
    def: person,
    rig,
    spot,
    lastNodeIndex: node,
    nextNodeIndex: node,
    x,
    z,
    talk: 0,
    wait: randomBetween(0, 3),
    walk: randomBetween(0, 6),
    timeSinceStuckCheck: 0,
    lastCheckedDistance: Infinity,
  };
  porto.people.push(npc);
}

const placeModel = (group: Group, x: number, z: number) => {
  group.position.set(x, 0, z);
  return group;
};

/** Builds the port. Returns the functions that set its light by the time of day, and animate it. */
export function buildPorto(areaContents: AreaContents, areaIndex: number): BuiltArea {
  const { group, obs, spots } = areaContents;
  const { sea, landMeshes } = buildPortGround();
  const { group: warehouse, wheel: windWheel } = buildWarehouse();
  const lighthouse = buildLighthouse();
  group.add(
    sea.mesh,
    ...landMeshes,
    buildQuay(),
    buildTownSquare(),
    ...buildFountain(COMPASS_ROSE_POSITION.x, COMPASS_ROSE_POSITION.z),
    warehouse,
    lighthouse.group,
  );

  // colliders, for the player as well as for the people in the streets
  const colliders: CircleCollider[] = [];
  const addCollider = (x: number, z: number, radius: number) => colliders.push({ x, z, radius });
  for (const house of PORT_HOUSES) {
    const { group: model, footprint } = buildPortHouse(house);
    group.add(model);
    for (let x = footprint.x0 - 0.3; x <= footprint.x1 + 0.3; x += 1.3) {
      addCollider(x, footprint.z0 + 0.8, 0.9);
      addCollider(x, footprint.z1 - 0.5, 0.9);
    }
  }
  for (const x of [-19, -17.6, -16.2, -14.8]) addCollider(x, 3.4, 1.1);
  addCollider(LIGHTHOUSE_POSITION.x, LIGHTHOUSE_POSITION.z, 1.9);
  for (const [x, z] of BARRELS) addCollider(x, z, 0.5);
  for (const [x, z] of CRATES) addCollider(x, z, 0.8);
  for (const [x, z, radius] of [...QUAY_COLLIDERS, ...TOWN_SQUARE_COLLIDERS])
    addCollider(x, z, radius);
  addCollider(COMPASS_ROSE_POSITION.x, COMPASS_ROSE_POSITION.z, 1.8);

  const postPieces: ScenePiece[] = [];
  const glowingPieces: ScenePiece[] = [];
  for (const [x, z] of STREET_LAMPS) {
    ilhaLampPost(postPieces, glowingPieces, group, areaIndex, x, z, 2.6);
    addCollider(x, z, 0.3);
  }
  for (const z of PIER_LAMPS)
    ilhaLampPost(postPieces, glowingPieces, group, areaIndex, -2.2, z, 2.6);
  addPennantLamps(glowingPieces);
  for (const [x, z] of PARASOL_TABLES)
    ilhaPut(glowingPieces, gIco(0.1, 1), 0xffdf9a, ilhaMat(x, 0.88, z));
  const lampPosts = ilhaMesh(postPieces);
  lampPosts.castShadow = true;
  group.add(lampPosts, ilhaMesh(glowingPieces, 'glow'), ...buildGreenery());
  for (const [x, z] of PALMS) addCollider(x, z, 0.8);

  PORTO_VENDORS.forEach(({ shopKind, look, shop, promptHint, x, z }, i) => {
    const buildStall = shopKind === 'peixaria' ? buildFishStall : buildMarketStall;
    const stall = placeModel(buildStall(), x, z + 1.6);
    stall.scale.setScalar(1.05);
    const { root } = buildFarmer(look, { tools: false });
    group.add(stall, placeModel(root, x, z - 0.6));
    spots.push({
      id: `porto_feira:${i}`,
      ...areaToWorld(areaIndex, x, z + 1.6),
      radius: 2.4,
      label: shop,
      hint: promptHint,
    });
    for (const dx of [-1.2, 0, 1.2]) addCollider(x + dx, z + 1.6, 0.8);
  });
  spots.push({
    // the player arrives outside this spot's radius, so that its prompt doesn't appear at once
    id: 'barco_volta',
    ...areaToWorld(areaIndex, 2.2, 21.5),
    radius: 1.9,
    label: 'Barco do Tonico',
    hint: 'Voltar para a fazenda',
    body: boatClickArea(areaToWorld(areaIndex, TONICOS_BOAT_POSITION.x, TONICOS_BOAT_POSITION.z)),
  });
  PORTO_LOOKS.forEach((person, i) => {
    addPerson(person, i, areaContents, areaIndex);
  });
  obs.push(...colliders.map(({ x, z, radius }) => ({ ...areaToWorld(areaIndex, x, z), radius })));

  ilhaHalo(
    group,
    areaIndex,
    LIGHTHOUSE_POSITION.x,
    LIGHTHOUSE_LAMP_HEIGHT,
    LIGHTHOUSE_POSITION.z,
    7,
    0xffe0a0,
  );
  const updateLampLight = addLampLightDiscs(
    group,
    [
      ...STREET_LAMPS,
      ...PIER_LAMPS.map((z) => [-2, z] as const),
      ...PORT_HOUSES.map(([x, z]) => [x, z + 2.6] as const),
      ...PORTO_VENDORS.map(({ x, z }) => [x, z + 2.4] as const),
      ...PENNANT_LIGHT_CENTRES,
      ...PARASOL_TABLES,
      [COMPASS_ROSE_POSITION.x, COMPASS_ROSE_POSITION.z],
    ],
    5.6,
    0.5,
  );
  const updateSun = addSun(group, { z: -6 });
  const updateBoats = addBoats(group);
  const updateGulls = addGulls(group, {
    count: 7,
    x: [-20, 20],
    z: [10, 40],
    radius: [5, 15],
    speed: [0.25, 0.55],
    height: [5, 10],
  });
  const playSounds = [
    atRandomIntervals(1.8, 3.4, playWaveSound),
    atRandomIntervals(6, 15, playGullCry),
  ];
  const street = { people: porto.people, obstacles: colliders };
  const origin = originOf(areaIndex);
  const playerPos = { x: 0, z: 0 };

  return {
    updateLight: (night, evening) => {
      // less light than by default, so that the lamps stand out
      updateSky(areaIndex, night, { hemi: [0.5, 0.33], pointLights: [0.06, 0.3] });
      updateSun(night, evening);
      updateLampLight(night);
      sea.dimAtNight(night);
      lighthouse.beamMaterial.opacity = 0.16 * night;
      lighthouse.beam.visible = night > 0;
      lighthouse.light.emissiveIntensity = lerp(0.5, 2.1, night);
    },
    animate: (dt) => {
      const { time } = game;
      lighthouse.beam.rotation.y += 0.7 * dt;
      windWheel.rotation.z -= 1.4 * dt;
      sea.moveWaves(dt);
      updateBoats(time);
      updateGulls();
      for (const playSound of playSounds) playSound(dt);
      playerPos.x = player.pos.x - origin.x;
      playerPos.z = player.pos.z - origin.z;
      for (const person of porto.people) {
        updateTownsperson(person, dt, time, street, playerPos);
        person.rig.root.position.set(person.x, 0, person.z);
        person.spot.x = origin.x + person.x;
        person.spot.z = origin.z + person.z;
      }
    },
  };
}
