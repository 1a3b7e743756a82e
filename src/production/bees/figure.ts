import type { Group } from 'three';
import { game } from '../../engine/core/game';
import { between } from '../../engine/core/random';
import { buildBee, hiveModel, honeyJar } from '../../engine/models/hive';
import { audio, tone } from '../../engine/sound/audio';
import { type Building, buildings } from '../../farm/buildings';
import { isNight } from '../../farm/clock';
import { inside, toPlayer } from '../../farm/player';
import { raining } from '../../farm/weather';

interface Bee {
  model: ReturnType<typeof buildBee>;
  /** where it begins, how far it flies out, how high, and how fast which way */
  ph: number;
  rad: number;
  h: number;
  sp: number;
}

declare module '../../farm/buildings' {
  interface Building {
    /** what moves at a hive */
    hive?: { bees: Bee[]; jar: Group; food: ReturnType<typeof hiveModel> };
  }
}

const BEES = 7;

/** On the farm it is larger than in its picture. */
const LARGER = 1.3;

/** An empty hive that nobody lives in. */
export function emptyHive(): Group {
  const { group, food } = hiveModel();
  food.visible = false;
  group.scale.setScalar(LARGER);
  return group;
}

/** A hive with its bees. */
export function hiveFigure(b: Building): Group {
  const food = hiveModel();
  food.group.scale.setScalar(LARGER);
  const bees = Array.from({ length: BEES }, (): Bee => {
    const model = buildBee();
    food.group.add(model.group);
    const way = Math.random() < 0.5 ? -1 : 1;
    return {
      model,
      ph: between(0, 6.3),
      rad: between(0.6, 2.1),
      h: between(0.9, 1.8),
      sp: way * between(0.7, 1.5),
    };
  });
  const jar = honeyJar();
  jar.scale.setScalar(1.4);
  jar.visible = false;
  food.group.add(jar);
  b.hive = { bees, jar, food };
  showHiveFood(b);
  return food.group;
}

/** Shows what the bees work on. */
export function showHiveFood({ hive, fed, hf }: Building): void {
  if (!hive) return;
  const { food, jar, flower } = hive.food;
  food.visible = fed;
  jar.visible = hf !== 'girassol';
  flower.visible = hf === 'girassol';
}

/** Seconds to the next buzz. */
let buzzIn = 0;

/** Bees fly by day in dry weather; a jar turns over a hive with honey. */
export function updateBees(dt: number): void {
  const out = !isNight() && !raining();
  let close = false;
  for (const b of buildings) {
    if (!b.hive) continue;
    for (const bee of b.hive.bees) fly(bee, out);
    const { jar } = b.hive;
    jar.visible = (b.honey ?? 0) > 0;
    jar.position.y = 2.1 + 0.1 * Math.sin(3 * game.time);
    jar.rotation.y = 2 * game.time;
    close ||= out && !inside.indoors && toPlayer(b) < 4.5;
  }
  if (!close || game.state !== 'playing') return;
  buzzIn -= dt;
  if (buzzIn > 0) return;
  buzzIn = between(1.3, 2.1);
  tone(between(210, 235), 0.9, 'sawtooth', 0.006, 215, 0, audio.amb);
}

function fly({ model, ph, rad, h, sp }: Bee, out: boolean) {
  const { group, wings } = model;
  group.visible = out;
  if (!out) return;
  const { time } = game;
  const a = time * sp + ph;
  const r = rad * (1 + 0.25 * Math.sin(0.7 * time + ph));
  group.position.set(Math.cos(a) * r, h + 0.18 * Math.sin(3 * time + ph), Math.sin(1.3 * a) * r);
  group.rotation.y = Math.atan2(-Math.sin(a), 1.3 * Math.cos(1.3 * a)) + (sp < 0 ? Math.PI : 0);
  const flap = 0.7 * Math.sin(70 * time + ph);
  wings.forEach((wing, i) => {
    wing.rotation.z = i ? flap : -flap;
  });
}
