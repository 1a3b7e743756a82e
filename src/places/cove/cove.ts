import { runLater } from '../../engine/core/later';
import { clamp, lerp, smoothstep } from '../../engine/core/maths';
import { view } from '../../engine/core/page';
import { banner } from '../../engine/effects/banner';
import { noise, tone } from '../../engine/sound/audio';
import { moveTo } from '../../farm/doors';
import { loadModule } from '../../farm/fetched';
import { player } from '../../farm/player';
import { SPOT_KINDS } from '../../farm/use';
import { crossing } from '../crossing/crossing';
import { countVisit } from '../crossing/landed';
import { AREA, AREAS, rr, toInnerWorld } from '../inner/areas';
import { enterArea, hereArea } from '../inner/walk';
import { viajarIlha } from '../island/trips';
import type { Life } from '../scenery/life';
import { campEvento } from '../story/mission';

/** Light and animation of the cove, once it is built. */
let life: Life | undefined;

AREAS[AREA.cais] = {
  name: 'Cais escondido',
  tip: 'Uma enseada escondida no mato, com o barco antigo do vovô',
  mul: 1,
  bg: 0xa6d8e8,
  floor: 0x6fae4f,
  walls: [0x77746c],
  open: true,
  fog: [45, 140],
  hemi: [0xfff3dc, 0x4a6a4a, 1.1],
  lightC: 0xffe2b0,
  lamp: 0.12,
  exitZ: 9.1,
  // clearing and beach, the trail to the door, the pier
  rooms: [rr(-11, 11, -8.6, 7.2), rr(-1.6, 1.6, 6, 9.6), rr(-1.25, 1.25, -25.2, -7)],
  arrival: { x: 0, z: 4.8, yaw: Math.PI },
  hint: () => 'O barco do vovô está no fim do píer.',
  build: async (ground, a) => {
    life = (await loadModule(() => import('./build'))).ilhaBuildCais(ground, a);
  },
  onExit: ilhaSairCais,
  // The camera is high at the door, and sinks as the player walks out to the pier.
  camera: (at, look, k) => {
    const { x, z } = player.pos;
    const out = smoothstep(clamp((toInnerWorld(AREA.cais, 0, 4).z - z) / 12, 0, 1));
    const distance = view.upright * k;
    at.set(x, lerp(8.5, 6.4, out) * distance, z + lerp(8, 12.2, out) * distance);
    // keeps the player above the toolbar
    look.set(x, lerp(1.4, 2, out), z - lerp(2.2, 4, out));
  },
  light: (night, eve) => life?.light(night, eve),
  frame: (dt) => life?.frame(dt),
};

/** Enters the cove from the farm, through the door in the scrub. */
export function entrarCais(): void {
  if (!crossing.travel) enterArea(AREA.cais, player.pos, announceArrival);
}

function announceArrival() {
  noise(0.4, 0.08, 700, 1, 300);
  tone(440, 0.5, 'sine', 0.03, 660);
  tone(660, 0.6, 'sine', 0.025, 880, 0.12);
  countVisit({ k: 'caisVisita' });
  runLater(0.5, () => {
    if (hereArea() !== AREA.cais) return;
    banner('Cais escondido', 'O barco do vovô está amarrado no fim do píer');
  });
  campEvento('chegou_cais');
}

/** Returns to the farm through the door. */
function ilhaSairCais(): void {
  if (crossing.travel || hereArea() !== AREA.cais) return;
  moveTo(null);
}

SPOT_KINDS.ilha_barco = {
  // the missions can refuse the trip if it is too early
  use: () => void (campEvento('barco_cais') || viajarIlha()),
  verb: 'Navegar',
  ringY: 0.15,
};
