import { type BufferGeometry, Color, type Mesh, type MeshBasicMaterial, type Scene } from 'three';
import { clamp, lerp } from '../../engine/core/maths';
import { set } from '../../engine/core/set';
import { buildGarden, buildSpill } from '../../engine/models/room/garden';
import { roomPlan } from '../../engine/models/room/plan';
import { sunlightModel } from '../../engine/models/room/sunlight';
import { hourNow } from '../clock';
import { seasonIdx } from '../seasons';
import { rainNow } from '../weather';

// The garden and the sunlight, as seen from inside the house.

type Painted = Mesh<BufferGeometry, MeshBasicMaterial>;

/** What is in the scene now. */
const now = {
  scene: null as Scene | null,
  level: 0,
  size: [0, 0] as readonly [hw: number, hd: number],
  garden: null as Painted | null,
  spill: null as Painted | null,
  season: -1,
  sunlight: null as ReturnType<typeof sunlightModel> | null,
};

/** Colours of the garden and of the sunlight by hour. Between two hours they change gradually. */
const HOURS = [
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
const CLOUDY = new Color(0x8fa3ad);

/** Adds the garden and the sunlight for a level of the house. */
export function layOutside(scene: Scene, level: number, size: typeof now.size): void {
  if (level === now.level) return;
  drop(now.sunlight?.mesh);
  drop(now.spill);
  now.sunlight = sunlightModel(roomPlan(level, size).filter(({ kind }) => kind === 'window'));
  now.spill = buildSpill(size);
  scene.add(now.sunlight.mesh, now.spill);
  set(now, { scene, level, size });
  plant(seasonIdx());
}

/** Removes a mesh, and frees its memory. */
function drop(mesh?: Painted | null) {
  mesh?.removeFromParent();
  mesh?.geometry.dispose();
  mesh?.material.dispose();
}

/** Replaces the garden with that of a season. */
function plant(season: number) {
  drop(now.garden);
  now.garden = buildGarden(now.size, season);
  now.season = season;
  now.scene?.add(now.garden);
}

/** Updates the colours for the hour, the rain and the season. */
export function lightOutside(night: number): void {
  const { sunlight, spill } = now;
  if (!sunlight || !spill) return;
  if (seasonIdx() !== now.season) plant(seasonIdx());
  const h = clamp(hourNow(), 5, 30);
  let next = 1;
  while ((HOURS[next]?.hour ?? h) < h) next++;
  const a = HOURS[next - 1];
  const b = HOURS[next];
  if (!a || !b || !now.garden) return;
  const k = (h - a.hour) / (b.hour - a.hour);
  const rain = rainNow();
  const tint = now.garden.material.color.copy(a.garden).lerp(b.garden, k);
  tint.multiplyScalar(1 - 0.3 * rain).lerp(CLOUDY, 0.25 * rain * tint.g);
  sunlight.paint.color
    .copy(a.sun)
    .lerp(b.sun, k)
    .multiplyScalar(1 - 0.85 * rain);
  // the sun shines in from the east in the morning, and from the west in the evening
  sunlight.lean(lerp(-0.42, 0.5, (h - 6) / 14));
  sunlight.mesh.visible = night < 1;
  spill.visible = night > 0;
  spill.material.color.setScalar(night);
}
