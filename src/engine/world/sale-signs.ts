import { Group, PlaneGeometry } from 'three';
import { add } from '../core/meshes';
import { once } from '../core/once';
import { gBox, sharedGeometry } from '../core/shapes';
import { scene } from '../core/stage';
import { blRig } from '../models/merge';
import { mats } from '../models/palette';
import { signMat } from '../models/signs';
import { obstacles } from './colliders';
import {
  buyable,
  CELL,
  cellBeside,
  cellCoordinates,
  LAND_NAMES,
  landSignSub,
  owned,
  SALE,
  SIDES,
} from './land';
import { spots } from './spots';

let saleSigns: Group[] = [];

/** Puts up a sign in front of each piece of land that can be bought next. */
export function buildSigns(): void {
  for (const sign of saleSigns) sign.removeFromParent();
  saleSigns = [];
  removeWhere(spots, (spot) => spot.id.startsWith('terreno:'));
  removeWhere(obstacles, (obstacle) => obstacle.sign !== undefined);
  for (const key of SALE) {
    if (!buyable(key)) continue;
    const { cellX, cellZ } = cellCoordinates(key);
    // direction to the farm
    const [toFarmX, toFarmZ] = SIDES.find((side) => owned.has(cellBeside(key, side))) ?? SIDES[0];
    // outside the fence, beside that side's gate
    const x = CELL * cellX + (CELL / 2 - 2.4) * toFarmX + (toFarmZ ? 3.4 : 0);
    const z = CELL * cellZ + (CELL / 2 - 2.4) * toFarmZ + (toFarmX ? 3.4 : 0);
    const sign = makeSaleSign();
    sign.position.set(x, 0, z);
    // the sign faces the farm; signs east and west of the farm are half turned to the camera, so that they can be read
    sign.rotation.y = Math.atan2(toFarmX, toFarmZ || 1);
    scene.add(sign);
    saleSigns.push(sign);
    obstacles.push({ x, z, radius: 0.15, sign: key });
    spots.push({
      id: `terreno:${key}`,
      x,
      z,
      radius: 1.1,
      directionFromFarm: [-toFarmX, -toFarmZ],
      label: `${LAND_NAMES[key]} à venda`,
      hint: landSignSub,
    });
  }
}

function removeWhere<T>(list: T[], shouldRemove: (item: T) => boolean) {
  for (let i = list.length - 1; i >= 0; i--) if (shouldRemove(list[i] as T)) list.splice(i, 1);
}

const labelGeometry = () => sharedGeometry('saleStrip', () => new PlaneGeometry(1, 0.4));
const labelMaterial = once(() => signMat('À VENDA', 256, 102, '#d2493f', '#fff6dc'));

const makeSaleSign = () =>
  blRig('venda', () => {
    const sign = new Group();
    const { wood, red } = mats();
    add(sign, gBox(0.12, 1.3, 0.12), wood, 0, 0.65, 0);
    add(sign, gBox(1.1, 0.6, 0.08), wood, 0, 1.25, 0.07);
    add(sign, gBox(0.9, 0.22, 0.02), red, 0, 1.3, 0.12, false);
    add(sign, labelGeometry(), labelMaterial(), 0, 1.3, 0.131, false);
    return sign;
  });
