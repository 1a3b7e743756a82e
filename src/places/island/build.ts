import { game } from '../../engine/core/game';
import { clamp } from '../../engine/core/maths';
import { distanceToPath } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { gCyl } from '../../engine/core/shapes';
import { type Ground, toInnerWorld } from '../inner/areas';
import { boatBody } from '../scenery/boats';
import { addGulls, playGullCry } from '../scenery/gulls';
import type { Life } from '../scenery/life';
import { ilhaTint } from '../scenery/pieces';
import { addLampLight } from '../scenery/pools';
import { mixColours, type Site, startSite } from '../scenery/site';
import { updateSky } from '../scenery/sky';
import { makeSoil } from '../scenery/soil';
import { addSun } from '../scenery/sun';
import { ilhaTonico, updateCharacter } from '../scenery/tonico';
import { atRandomIntervals, makeWater, playSwash } from '../scenery/water';
import { buildBeach } from './beach';
import { ilhaRedeFrame } from './cast-net';
import { ilhaPescFrame } from './catch';
import { chest } from './chest';
import { addWalkingCrab } from './crab';
import {
  addTorches,
  buildHutBase,
  buildLanding,
  LAMP_POSITION,
  OLD_BOAT_POSITION,
  TORCH_POSITIONS,
} from './homestead';
import { ilha, LAST_STAGE } from './island';
import { ilhaBuildObra } from './repair/works';
import {
  addPalms,
  buildShore,
  CENTRE_Z,
  HALF_LENGTH_X,
  HALF_LENGTH_Z,
  outlineShare,
} from './shore';
import { worksFrame } from './works-frame';

/** Builds grandfather's island: a beach with palms, his hut, his chest, and his boat pulled up on the sand. */
export function ilhaBuildIlha(ground: Ground, a: number): Life {
  const site = startSite(ground, a, 8080);
  land(site);
  addPalms(site);
  buildShore(site);
  buildBeach(site);
  buildHutBase(site);
  addTorches(site);
  chest(site);
  buildLanding(site);
  const tonico = ilhaTonico(ground.group, 3.6, 3.3, Math.atan2(1.6 - 3.6, 5 - 3.3));
  ilha.tonicoIlha = tonico;
  site.solid(3.6, 3.3, 0.45);
  site.finish();
  ilhaBuildObra(ground, a);

  const sea = makeWater({
    size: [420, 420],
    cells: [80, 80],
    at: [0, -0.3, -6],
    amp: 0.12,
    out: distanceFromShore,
    colour: (x, z) => {
      const d = 18 * (Math.hypot(x / HALF_LENGTH_X, (z - CENTRE_Z) / HALF_LENGTH_Z) - 1);
      return d < 7
        ? mixColours(0x4fd8cf, 0x2fa8d0, d / 7)
        : mixColours(0x2fa8d0, 0x1d6fb0, (d - 7) / 18);
    },
  });
  site.add(sea.mesh);
  const sun = addSun(ground.group, { z: CENTRE_Z, half: 27, day: 0.5 });
  const pools = addLampLight(ground.group, [...TORCH_POSITIONS, LAMP_POSITION], 4.2, 0.25);

  const talk = { id: 'ilha_tonico', ...toInnerWorld(a, 3.6, 3.3), r: 1.2 };
  ground.spots.push(
    {
      id: 'ilha_bau',
      ...toInnerWorld(a, -2.4, -8.7),
      r: 1.8,
      label: 'Baú do vovô',
      sub: 'O baú que o vovô deixou na ilha',
    },
    {
      // out of reach for a player who has just landed or talks to Tonico
      id: 'ilha_volta',
      ...toInnerWorld(a, 5, 6.6),
      r: 1.6,
      label: 'Barco',
      sub: 'Voltar para a fazenda',
      body: boatBody(toInnerWorld(a, OLD_BOAT_POSITION.x, OLD_BOAT_POSITION.z)),
    },
    Object.assign(talk, { label: 'Tonico', sub: 'Conversar' }),
    {
      id: 'ilha_rede',
      ...ilha.redePos,
      r: 1.6,
      label: 'Rede de pesca',
      sub: () => (ilha.stage < LAST_STAGE ? 'O ranchinho ainda não existe' : 'Jogar a rede'),
    },
  );

  const gulls = addGulls(ground.group, {
    count: 5,
    x: [-12, 12],
    z: [-14, 10],
    r: [6, 16],
    sp: [0.2, 0.5],
    h: [6, 11],
  });
  const crab = addWalkingCrab(ground.group, -4, 6);
  const waves = atRandomIntervals(1.8, 3.4, () => playSwash());
  const cries = atRandomIntervals(6, 15, playGullCry);
  return {
    light: (night, eve) => {
      updateSky(a, night, { hemi: [0.48, 0.4], rooms: [0.06, 0.32], stage: ilha.stage });
      sun(night, eve);
      pools(night);
      sea.shine(night);
    },
    frame: (dt) => {
      sea.roll(dt);
      updateCharacter(tonico, dt);
      const { x, z } = tonico.root.position;
      set(talk, toInnerWorld(a, x, z));
      gulls();
      crab(game.time);
      worksFrame(game.time);
      ilhaRedeFrame(dt);
      ilhaPescFrame(dt);
      waves(dt);
      cries(dt);
    },
  };
}

/** Returns the distance to the shoreline, in metres; negative on land. */
const distanceFromShore = (x: number, z: number) => {
  const dx = x / HALF_LENGTH_X;
  const dz = (z - CENTRE_Z) / HALF_LENGTH_Z;
  return 18 * (Math.hypot(dx, dz) / outlineShare(Math.atan2(dz, dx)) - 1.03);
};

/** Areas with grass, as ellipses: x and z of the middle, and both radii. */
const MEADOWS = [
  [-3.5, -12.5, 9.5, 6.5],
  [3, -14, 5, 3.6],
  [-8, -8.5, 3.5, 2.5],
] as const;

/** The path from the beach to the hut. */
const PATH_POINTS = [
  [1.2, 3],
  [0.6, -1],
  [-1.4, -4.6],
  [-3.4, -7.8],
] as const;

function land({ add, put, r, between }: Site) {
  const soil = makeSoil({
    x: [0, 60],
    z: [CENTRE_Z, 60],
    cells: [110, 110],
    level: -0.3,
    steep: 0.15,
    out: distanceFromShore,
    grass: (x, z) =>
      Math.max(
        ...MEADOWS.map(([cx, cz, rx, rz]) => rz * (1 - Math.hypot((x - cx) / rx, (z - cz) / rz))),
      ),
    path: (x, z) => distanceToPath(x, z, PATH_POINTS) - 0.55,
    shade: (x, z) => 0.35 * clamp(1 - Math.hypot((x + 4) / 8, (z + 14) / 5), 0, 1),
    colours: { grass: 0x78aa46, dry: 0x98c05c, dirt: 0xd0b078, sand: 0xecd6a2, wet: 0xcdb07a },
  });
  add(soil);
  for (let k = 0; k < 9; k++) {
    const t = k / 8;
    const step = between(0.3, 0.42);
    const x = 1.2 - 4.6 * t + 0.5 * Math.sin(3 * t) + (k % 2 ? 0.16 : -0.16);
    const stone = gCyl(1, 1.08, 0.06, 8);
    put(stone, ilhaTint(0xb8ad98, r), x, 0, 3 - 10.8 * t, step, 1, 0.8 * step, 0, 6 * r());
  }
}
