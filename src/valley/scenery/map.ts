import { cssColour } from '../../engine/core/colours';
import type { AreaPicture } from '../../places/inner/areas';
import {
  VALE_CASAS,
  VALE_LAGOA,
  VALE_MURO_Z,
  VALE_POCO,
  VALE_PONTES,
  VALE_PRACA,
  VALE_RIO_W,
  VALE_RX,
  VALE_RZ,
  VALE_SERRA,
  VALE_T,
  valeE,
  valeEll,
  valeNoTunel,
  valeRioD,
  valeTrilhaD,
} from '../shape';

/** Scale of the map's picture, in pixels per metre. */
const VALE_MPM = 2;

const SEA_COLOUR = 0x3d9fd0;
const SHALLOWS_COLOUR = 0x6fd0e0;
const SAND_COLOUR = 0xf0d99a;
const GRASS_COLOUR = 0x86c860;
const WOODS_COLOUR = 0x4f9a44;
const WATER_COLOUR = 0x4fb6e6;
const PATH_COLOUR = 0xd8b47a;
const ROCK_COLOUR = 0x9a9286;
const TUNNEL_COLOUR = 0x5a5048;

function colourAt(x: number, z: number): number {
  const relativeDistance = valeE(x, z);
  if (valeNoTunel(x, z) && Math.abs(x - VALE_T.x) < 2.1) return TUNNEL_COLOUR;
  const isWater =
    valeRioD(x, z) < VALE_RIO_W || valeEll(x, z, VALE_LAGOA) < 1 || valeEll(x, z, VALE_POCO) < 1;
  if (relativeDistance < 1 && isWater) return WATER_COLOUR;
  if (z > VALE_MURO_Z && relativeDistance > 0.9) return ROCK_COLOUR;
  if (relativeDistance > 1.12) return SEA_COLOUR;
  if (relativeDistance > 1.02) return SHALLOWS_COLOUR;
  if (relativeDistance > 0.9) return SAND_COLOUR;
  if (valeEll(x, z, VALE_SERRA) < 1.05) return ROCK_COLOUR;
  const isOnSquare = Math.hypot(x - VALE_PRACA.x, z - VALE_PRACA.z) < 6.5;
  if (isOnSquare || valeTrilhaD(x, z) < 1.3) return PATH_COLOUR;
  return (x < -18 && z < -12) || (x > 34 && z < 2) ? WOODS_COLOUR : GRASS_COLOUR;
}

/** Draws the valley from above, for the minimap. */
export function valeMapa(): AreaPicture | undefined {
  const westX = -1.2 * VALE_RX;
  const northZ = -1.2 * VALE_RZ;
  const image = document.createElement('canvas');
  image.width = Math.round(-2 * westX * VALE_MPM);
  image.height = Math.round(-2 * northZ * VALE_MPM);
  const context = image.getContext('2d');
  if (!context) return undefined;
  const pixels = context.createImageData(image.width, image.height);
  for (let row = 0, byteIndex = 0; row < image.height; row++) {
    for (let column = 0; column < image.width; column++, byteIndex += 4) {
      const colour = colourAt(westX + (column + 0.5) / VALE_MPM, northZ + (row + 0.5) / VALE_MPM);
      pixels.data.set([colour >> 16, (colour >> 8) & 255, colour & 255, 255], byteIndex);
    }
  }
  context.putImageData(pixels, 0, 0);
  const drawSquare = ({ x, z }: { x: number; z: number }, size: number, colour: number) => {
    context.fillStyle = cssColour(colour);
    context.fillRect(
      (x - westX) * VALE_MPM - size / 2,
      (z - northZ) * VALE_MPM - size / 2,
      size,
      size,
    );
  };
  for (const house of VALE_CASAS) {
    drawSquare(house, 10, 0x4a2a12);
    drawSquare(house, 8, house.roof);
  }
  for (const bridge of VALE_PONTES) drawSquare(bridge, 6, 0xb88850);
  return {
    image,
    x0: westX,
    z0: northZ,
    pixelsPerMetre: VALE_MPM,
    viewRadius: 30,
    backgroundColour: cssColour(SEA_COLOUR),
  };
}
