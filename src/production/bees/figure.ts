import type { Group } from 'three';
import { game } from '../../engine/core/game';
import { randomBetween } from '../../engine/core/random';
import { buildBee, hiveModel, honeyJar } from '../../engine/models/hive';
import { audio, tone } from '../../engine/sound/audio';
import { type Building, buildings } from '../../farm/buildings';
import { isNight } from '../../farm/clock';
import { distanceToPlayer } from '../../farm/player';
import { isRaining } from '../../farm/weather';

interface Bee {
  model: ReturnType<typeof buildBee>;
  /** phase of its flight path, in radians */
  phase: number;
  /** radius of the path, in metres */
  radius: number;
  /** height, in metres */
  height: number;
  /** angular speed; its sign is the direction */
  angularSpeed: number;
}

declare module '../../farm/buildings' {
  interface Building {
    /** models of a hive: its bees, the honey jar that floats above it, and the parts of the hive itself */
    hive?: { bees: Bee[]; honeyJarModel: Group; parts: ReturnType<typeof hiveModel> };
  }
}

const BEES_PER_HIVE = 7;

/** Scale of a hive on the farm, compared with its icon. */
const HIVE_SCALE = 1.3;

/** Creates the model of a hive without bees, shown while a hive is being placed or built. */
export function buildEmptyHive(): Group {
  const { group, food } = hiveModel();
  food.visible = false;
  group.scale.setScalar(HIVE_SCALE);
  return group;
}

/** Creates the model of a finished hive. `updateBees` animates the bees. */
export function buildHiveWithBees(building: Building): Group {
  const parts = hiveModel();
  parts.group.scale.setScalar(HIVE_SCALE);
  const bees = Array.from({ length: BEES_PER_HIVE }, (): Bee => {
    const model = buildBee();
    parts.group.add(model.group);
    const direction = Math.random() < 0.5 ? -1 : 1;
    return {
      model,
      phase: randomBetween(0, 6.3),
      radius: randomBetween(0.6, 2.1),
      height: randomBetween(0.9, 1.8),
      angularSpeed: direction * randomBetween(0.7, 1.5),
    };
  });
  const honeyJarModel = honeyJar();
  honeyJarModel.scale.setScalar(1.4);
  honeyJarModel.visible = false;
  parts.group.add(honeyJarModel);
  building.hive = { bees, honeyJarModel, parts };
  showHiveFood(building);
  return parts.group;
}

/** Shows the bees' food on the hive's model while they have any: a syrup jar or a sunflower. */
export function showHiveFood({ hive, fed, lastFood }: Building): void {
  if (!hive) return;
  const { food, syrupJar, flower } = hive.parts;
  food.visible = fed;
  syrupJar.visible = lastFood !== 'girassol';
  flower.visible = lastFood === 'girassol';
}

/** Seconds until the next buzz. */
let buzzDelay = 0;

/** Animates the bees, which only fly by day in dry weather, and the honey jar above each hive that has honey. */
export function updateBees(dt: number): void {
  const isFlying = !isNight() && !isRaining();
  let isPlayerNearHive = false;
  for (const building of buildings) {
    if (!building.hive) continue;
    for (const bee of building.hive.bees) flyBee(bee, isFlying);
    const { honeyJarModel } = building.hive;
    honeyJarModel.visible = (building.honey ?? 0) > 0;
    honeyJarModel.position.y = 2.1 + 0.1 * Math.sin(3 * game.time);
    honeyJarModel.rotation.y = 2 * game.time;
    isPlayerNearHive ||= isFlying && distanceToPlayer(building) < 4.5;
  }
  if (!isPlayerNearHive || game.state !== 'playing') return;
  buzzDelay -= dt;
  if (buzzDelay > 0) return;
  buzzDelay = randomBetween(1.3, 2.1);
  tone(randomBetween(210, 235), 0.9, 'sawtooth', 0.006, 215, 0, audio.amb);
}

function flyBee({ model, phase, radius, height, angularSpeed }: Bee, isFlying: boolean) {
  const { group, wings } = model;
  group.visible = isFlying;
  if (!isFlying) return;
  const { time } = game;
  const angle = time * angularSpeed + phase;
  const distance = radius * (1 + 0.25 * Math.sin(0.7 * time + phase));
  group.position.set(
    Math.cos(angle) * distance,
    height + 0.18 * Math.sin(3 * time + phase),
    Math.sin(1.3 * angle) * distance,
  );
  group.rotation.y =
    Math.atan2(-Math.sin(angle), 1.3 * Math.cos(1.3 * angle)) + (angularSpeed < 0 ? Math.PI : 0);
  const flap = 0.7 * Math.sin(70 * time + phase);
  wings.forEach((wing, i) => {
    wing.rotation.z = i ? flap : -flap;
  });
}
