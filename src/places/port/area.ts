import { clamp, lerp, smoothstep } from '../../engine/core/maths';
import { view } from '../../engine/core/page';
import { fetched } from '../../farm/fetched';
import { player } from '../../farm/player';
import { ROUGH_SEA } from '../crossing/crossing';
import { AREA, AREAS, type AreaDef, originOf, rr } from '../inner/areas';
import { portoVoltar } from './port';

const { z: ORIGIN } = originOf(AREA.porto);

/** Out on the pier nothing stands between the camera and the farmer: it comes down and shows the town. */
const camera: AreaDef['camera'] = (at, look, k) => {
  const { x, z } = player.pos;
  const out = smoothstep(clamp((z - ORIGIN - 7) / 9, 0, 1));
  const far = view.upright * k;
  at.set(x + 1.6 * out, lerp(12, 4.9, out) * far, z + lerp(9.5, 15.2, out) * far);
  look.set(x - 1.6 * out, lerp(1, 4, out), z - 3 * out);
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
    const { buildPorto } = await fetched(() => import('./town'));
    Object.assign(row, buildPorto(ground, a));
  },
  onExit: () => portoVoltar(),
};
AREAS[AREA.porto] = row;
