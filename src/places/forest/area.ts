import { later } from '../../engine/core/later';
import { banner } from '../../engine/effects/banner';
import { noise, tone } from '../../engine/sound/audio';
import { fetched } from '../../farm/fetched';
import { AREA, AREAS, type AreaDef, exitRoom, rr } from '../inner/areas';
import { enterArea, hereArea } from '../inner/walk';
import { enterBosque } from '../story/old-door';
import { beforeDoor } from './door';

const forest: AreaDef = {
  name: 'Bosque escondido',
  tip: 'Um lugar diferente: colete os cogumelos azuis que brilham',
  mul: 1,
  open: true,
  bg: 0x0d2a2a,
  floor: 0x3d7a45,
  walls: [0x4a7a4a],
  beyond: 0x1d4a34,
  fog: [34, 90],
  hemi: [0xcfe8ff, 0x2a5a4a, 1.05],
  lightC: 0xbfe0ff,
  lamp: 0.25,
  rooms: [rr(-14, 14, -24, 8), exitRoom()],
  hint: () => 'Os cogumelos azuis se colhem só de passar por eles.',
  build: async (ground, a) => {
    const { buildBosqueScene } = await fetched(() => import('./clearing'));
    buildBosqueScene(ground, forest, a);
  },
};
AREAS[AREA.bosque] = forest;

enterBosque.answer(() => enterArea(AREA.bosque, beforeDoor(2.2), arrived));

function arrived() {
  noise(0.4, 0.1, 700, 1, 300);
  tone(520, 0.5, 'sine', 0.04, 780);
  tone(780, 0.6, 'sine', 0.03, 1040, 0.12);
  later(0.5, () => {
    if (hereArea() !== AREA.bosque) return;
    banner('Bosque escondido', 'Um lugar só seu: colete os cogumelos azuis que brilham');
  });
}
