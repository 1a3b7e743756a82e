import { type BufferGeometry, Color, type Mesh, type MeshBasicMaterial, type Scene } from 'three';
import { clamp, lerp } from '../../engine/core/maths';
import { setFields } from '../../engine/core/set';
import { buildGarden, buildLawnLight } from '../../engine/models/room/garden';
import { roomFurnishings } from '../../engine/models/room/plan';
import { buildSunlight } from '../../engine/models/room/sunlight';
import { hourNow } from '../clock';
import { seasonIdx } from '../seasons';
import { rainStrength } from '../weather';

// The garden and the sunlight, as seen from inside the house.

type ColouredMesh = Mesh<BufferGeometry, MeshBasicMaterial>;

/** What the player sees outside the room, and the scene, house level, room size and season that it was built for. */
const outsideView = {
  scene: null as Scene | null,
  level: 0,
  roomHalfSize: [0, 0] as readonly [halfWidth: number, halfDepth: number],
  garden: null as ColouredMesh | null,
  /** the lamplight that falls from the room onto the lawn at night */
  lawnLight: null as ColouredMesh | null,
  season: -1,
  sunlight: null as ReturnType<typeof buildSunlight> | null,
};

/** Each row: hour, colour of the garden, colour of the sunlight. Between two hours, the colours change gradually. */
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

/** Adds the garden and the sunlight that belong to the house's upgrade level. */
export function addOutsideView(
  scene: Scene,
  level: number,
  roomHalfSize: typeof outsideView.roomHalfSize,
): void {
  if (level === outsideView.level) return;
  disposeMesh(outsideView.sunlight?.mesh);
  disposeMesh(outsideView.lawnLight);
  outsideView.sunlight = buildSunlight(
    roomFurnishings(level, roomHalfSize).filter(({ kind }) => kind === 'window'),
  );
  outsideView.lawnLight = buildLawnLight(roomHalfSize);
  scene.add(outsideView.sunlight.mesh, outsideView.lawnLight);
  setFields(outsideView, { scene, level, roomHalfSize });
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
  disposeMesh(outsideView.garden);
  outsideView.garden = buildGarden(outsideView.roomHalfSize, season);
  outsideView.season = season;
  outsideView.scene?.add(outsideView.garden);
}

/** Updates the colours for the hour, the rain and the season. `night` is 0 by day and 1 at night. */
export function updateOutsideColours(night: number): void {
  const { sunlight, lawnLight } = outsideView;
  if (!sunlight || !lawnLight) return;
  if (seasonIdx() !== outsideView.season) replaceGarden(seasonIdx());
  const hour = clamp(hourNow(), 5, 30);
  let nextIndex = 1;
  while ((HOURLY_COLOURS[nextIndex]?.hour ?? hour) < hour) nextIndex++;
  const previousColours = HOURLY_COLOURS[nextIndex - 1];
  const nextColours = HOURLY_COLOURS[nextIndex];
  if (!previousColours || !nextColours || !outsideView.garden) return;
  const blend = (hour - previousColours.hour) / (nextColours.hour - previousColours.hour);
  const rain = rainStrength();
  const tint = outsideView.garden.material.color
    .copy(previousColours.garden)
    .lerp(nextColours.garden, blend);
  tint.multiplyScalar(1 - 0.3 * rain).lerp(RAIN_TINT, 0.25 * rain * tint.g);
  sunlight.material.color
    .copy(previousColours.sun)
    .lerp(nextColours.sun, blend)
    .multiplyScalar(1 - 0.85 * rain);
  // the sun shines in from the east in the morning, and from the west in the evening
  sunlight.setSlant(lerp(-0.42, 0.5, (hour - 6) / 14));
  sunlight.mesh.visible = night < 1;
  lawnLight.visible = night > 0;
  lawnLight.material.color.setScalar(night);
}
