import { clamp, lerp, smoothstep } from '../../engine/core/maths';
import { view } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { loadModule } from '../../farm/fetched';
import { player } from '../../farm/player';
import { ROUGH_SEA } from '../crossing/crossing';
import { AREA, AREAS, type AreaDef, originOf, rr } from '../inner/areas';
import { portoVoltar } from './port';

const ORIGIN = originOf(AREA.porto);

const ease = (share: number) => smoothstep(clamp(share, 0, 1));

/**
 * Camera in the port: high above the roofs between the houses, lower on the square and the street north of it, and on
 * the pier low enough to show the whole town.
 */
const camera: AreaDef['camera'] = (at, look, k) => {
  const { x, z } = player.pos;
  const lz = z - ORIGIN.z;
  const out = ease((lz - 7) / 9);
  const open = Math.max(ease((lz + 6) / 4), ease((6 - Math.abs(x - ORIGIN.x)) / 3));
  const far = view.upright * k;
  const up = lerp(lerp(12, 8.2, open), 4.9, out);
  const back = lerp(lerp(9.5, 12.2, open), 15.2, out);
  // moves aside, so that the lighthouse isn't between camera and player
  const aside = open * Math.max(0, ORIGIN.x - 19.4 - x);
  at.set(x + aside + 1.6 * out, up * far, z + back * far);
  look.set(x - 1.6 * out, lerp(1 + open, 4, out), z - 3 * Math.max(open, out));
};

const row: AreaDef = {
  name: 'Porto',
  tip: 'Uma vila de pescadores do outro lado do mar: venda no mercado e na peixaria, converse com o povo',
  mul: 1,
  bg: 0x9fd6f2,
  open: true,
  fog: [70, 190],
  exitZ: null,
  hemi: [0xfff3dc, 0x6a8a9a, 1.15],
  lightC: 0xfff1d6,
  lamp: 0.1,
  rooms: [rr(-26, 26, -31, 9), rr(-2.4, 2.4, 8, 24)],
  arrival: { x: 0, z: 19, yaw: Math.PI },
  shut: ROUGH_SEA,
  hint: () => 'Chegue perto de alguém, de uma loja ou do barco.',
  camera,
  build: async (ground, a) => {
    const { buildPorto } = await loadModule(() => import('./town'));
    set(row, buildPorto(ground, a));
  },
  onExit: () => portoVoltar(),
};
AREAS[AREA.porto] = row;
