import { type BufferGeometry, Color, type Mesh, type MeshBasicMaterial, type Scene } from 'three';
import { clamp, lerp } from '../../engine/core/maths';
import { set } from '../../engine/core/set';
import { buildGarden, buildLawnLight } from '../../engine/models/room/garden';
import { roomPlan } from '../../engine/models/room/plan';
import { buildSunlight } from '../../engine/models/room/sunlight';
import { hourNow } from '../clock';
import { seasonIdx } from '../seasons';
import { rainStrength } from '../weather';

// The garden and the sunlight, as seen from inside the house.

type ColouredMesh = Mesh<BufferGeometry, MeshBasicMaterial>;

/** What is in the scene now. */
const current = {
  scene: null as Scene | null,
  level: 0,
  size: [0, 0] as readonly [hw: number, hd: number],
  garden: null as ColouredMesh | null,
  spill: null as ColouredMesh | null,
  season: -1,
  sunlight: null as ReturnType<typeof buildSunlight> | null,
};

/** Colours of the garden and of the sunlight by hour. Between two hours they change gradually. */
const HOURLY_COLOURS = [
  [5, 0x4a5aa2, 0x000000],
  [6, 0x8f7f96, 0x2a1a12],
  [7, 0xf4dcc0, 0x6b4326],
  [9, 0xffffff, 0x66583a],
  [16, 0xffffff, 0x66583a],
  [17.6, 0xffc796, 0x7a4420],
  [18.8, 0x837ecb, 0x3a1a1c],
  [20.2, 0x4a5aa2, 0x000000],
  [29, 0x4a5aa2, 0x000000],
  [30, 0x8f7f96, 0x2a1a12],
].map(([hour = 0, garden, sun]) => ({
  hour,
  garden: new Color(garden),
  sun: new Color(sun),
}));

/** Colour that rain mixes into the garden. */
const RAIN_TINT = new Color(0x8fa3ad);

/** Adds the garden and the sunlight for a level of the house. */
export function addOutside(scene: Scene, level: number, size: typeof current.size): void {
  if (level === current.level) return;
  disposeMesh(current.sunlight?.mesh);
  disposeMesh(current.spill);
  current.sunlight = buildSunlight(roomPlan(level, size).filter(({ kind }) => kind === 'window'));
  current.spill = buildLawnLight(size);
  scene.add(current.sunlight.mesh, current.spill);
  set(current, { scene, level, size });
  replaceGarden(seasonIdx());
}

/** Removes a mesh, and frees its memory. */
function disposeMesh(mesh?: ColouredMesh | null) {
  mesh?.removeFromParent();
  mesh?.geometry.dispose();
  mesh?.material.dispose();
}

/** Replaces the garden with that of a season. */
function replaceGarden(season: number) {
  disposeMesh(current.garden);
  current.garden = buildGarden(current.size, season);
  current.season = season;
  current.scene?.add(current.garden);
}

/** Updates the colours for the hour, the rain and the season. */
export function updateOutsideColours(night: number): void {
  const { sunlight, spill } = current;
  if (!sunlight || !spill) return;
  if (seasonIdx() !== current.season) replaceGarden(seasonIdx());
  const hour = clamp(hourNow(), 5, 30);
  let next = 1;
  while ((HOURLY_COLOURS[next]?.hour ?? hour) < hour) next++;
  const before = HOURLY_COLOURS[next - 1];
  const after = HOURLY_COLOURS[next];
  if (!before || !after || !current.garden) return;
  const blend = (hour - before.hour) / (after.hour - before.hour);
  const rain = rainStrength();
  const tint = current.garden.material.color.copy(before.garden).lerp(after.garden, blend);
  tint.multiplyScalar(1 - 0.3 * rain).lerp(RAIN_TINT, 0.25 * rain * tint.g);
  sunlight.paint.color
    .copy(before.sun)
    .lerp(after.sun, blend)
    .multiplyScalar(1 - 0.85 * rain);
  // the sun shines in from the east in the morning, and from the west in the evening
  sunlight.lean(lerp(-0.42, 0.5, (hour - 6) / 14));
  sunlight.mesh.visible = night < 1;
  spill.visible = night > 0;
  spill.material.color.setScalar(night);
}
