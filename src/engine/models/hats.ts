import { DoubleSide, FrontSide, type Group, RepeatWrapping, Vector3 } from 'three';
import { add, addGroup } from '../core/meshes';
import { once } from '../core/once';
import {
  ball,
  latheGeometry,
  moveVertices,
  pipeGeometry,
  sharedGeometry,
  spherePartGeometry,
  torusGeometry,
} from '../core/shapes';
import { paintTexture } from '../core/textures';
import { HEAD_R, type Look } from './look';
import { darker, lighter, mats, smooth } from './palette';
import { createModelList } from './rig-list';

/**
 * The hats of all people, each as a group, which is empty if the head is bare. During Christmas, red hats replace those
 * of the farm's workers.
 */
export const CHAPEUS = createModelList<Group>((hat) => hat);

/** Radius of wide brims, in metres. */
const BRIM_RADIUS = 0.66;

/** Returns a wide brim; `heightAt` returns the height in metres that is added at (x, z). */
const brimGeometry = (key: string, heightAt: (x: number, z: number) => number) =>
  sharedGeometry(`brim ${key}`, () => {
    const lowerSide = [0.26, 0.42, 0.54, BRIM_RADIUS - 0.012].map((r) => [r, -0.0175] as const);
    const upperSide = lowerSide.map(([r, y]) => [r, -y] as const).reverse();
    const outline = [...lowerSide, [BRIM_RADIUS, 0] as const, ...upperSide];
    const sideCount = 28;
    const geometry = moveVertices(latheGeometry(outline, sideCount), (point) => {
      point.y += heightAt(point.x, point.z);
    });
    geometry.computeVertexNormals();
    // the first and last column of vertices meet at the front of the brim: both get the same normals, so that no seam
    // shows
    const normals = geometry.getAttribute('normal');
    const lastColumn = sideCount * outline.length;
    const firstNormal = new Vector3();
    const lastNormal = new Vector3();
    for (let i = 0; i < outline.length; i++) {
      firstNormal
        .fromBufferAttribute(normals, i)
        .add(lastNormal.fromBufferAttribute(normals, lastColumn + i))
        .normalize();
      normals.setXYZ(i, firstNormal.x, firstNormal.y, firstNormal.z);
      normals.setXYZ(lastColumn + i, firstNormal.x, firstNormal.y, firstNormal.z);
    }
    return geometry;
  });

/** Texture of braided straw. Its tones are pale, because they are multiplied by the hat's colour. */
const strawTexture = once(() => {
  const weave = paintTexture(64, 64, (context) => {
    context.fillStyle = '#fff';
    context.fillRect(0, 0, 64, 64);
    context.lineWidth = 9;
    for (const [row, slant] of [
      [0, 12],
      [32, -12],
    ] as const) {
      for (let x = -32; x <= 96; x += 16) {
        context.strokeStyle = x % 32 ? '#fbf4e2' : '#e9dabb';
        context.beginPath();
        context.moveTo(x - slant, row + 2);
        context.lineTo(x + slant, row + 30);
        context.stroke();
      }
      context.fillStyle = '#d2bd93';
      context.fillRect(0, row, 64, 3);
    }
  });
  weave.wrapS = weave.wrapT = RepeatWrapping;
  weave.repeat.set(16, 5);
  return weave;
});

const strawBrimHeight = (r: number) => 0.5 * Math.max(0, r - 0.46) ** 1.6 - 0.02;
const strawBrimGeometry = () => brimGeometry('straw', (x, z) => strawBrimHeight(Math.hypot(x, z)));

/** Returns the crown of a hat, with a rounded top edge. */
const hatCrownGeometry = (bottomRadius: number, topRadius: number, height: number) =>
  sharedGeometry(`crown ${bottomRadius},${topRadius},${height}`, () => {
    const outline = [
      [bottomRadius, 0],
      [topRadius + (bottomRadius - topRadius) * 0.25, height * 0.75],
      [topRadius, height * 0.9],
      [topRadius * 0.9, height * 0.98],
      [topRadius * 0.7, height],
      [0, height],
    ] as const;
    return latheGeometry(outline, 32);
  });

const cuffGeometry = () =>
  sharedGeometry('cuff', () => {
    const fold = [
      [1.08 * HEAD_R, -0.06],
      [1.13 * HEAD_R, -0.05],
      [1.15 * HEAD_R, 0],
      [1.13 * HEAD_R, 0.05],
      [1.06 * HEAD_R, 0.06],
    ] as const;
    return latheGeometry(fold, 32);
  });

/** Returns a cap's visor: half a disc toward +z, with its sides bent down. */
const visorGeometry = () =>
  sharedGeometry('visor', () => {
    const lowerSide = [0.001, 0.1, 0.2, 0.28, 0.3].map((r) => [r, -0.0125] as const);
    const upperSide = lowerSide.map(([r, y]) => [r, -y] as const).reverse();
    const visor = moveVertices(
      latheGeometry([...lowerSide, ...upperSide], 20, -Math.PI / 2, Math.PI),
      (point) => {
        point.y -= 0.9 * point.x ** 2;
      },
    );
    visor.computeVertexNormals();
    return visor;
  });

/**
 * Adds the hat that a character wears to their head, whose centre is at height `headY`. Returns the hat's group, which
 * is empty if they wear none.
 */
export function addHat(head: Group, look: Look, headY: number): Group {
  const hat = addGroup(head);
  // `chapeu` marks the group as a hat; `H` is the height of the head's centre, which the red Christmas hat needs
  hat.userData = { chapeu: true, H: headY };
  CHAPEUS.push(hat);

  // only the fisherman's hat is open: closed shapes drawn from both sides show specks along their outline
  const hatMaterial = smooth(look.hatC, { side: look.hat === 'pescador' ? DoubleSide : FrontSide });
  const bandMaterial = smooth(darker(look.hatC, 0.5), { side: DoubleSide });
  const brimY = headY + 0.55 * HEAD_R;

  if (look.hat === 'palha') {
    hatMaterial.map = strawTexture();
    add(hat, strawBrimGeometry(), hatMaterial, 0, brimY, 0);
    const edgeMaterial = smooth(darker(look.hatC, 0.86));
    const edge = add(
      hat,
      torusGeometry(BRIM_RADIUS - 0.008, 0.02, 44),
      edgeMaterial,
      0,
      brimY + strawBrimHeight(BRIM_RADIUS),
      0,
      false,
    );
    edge.rotation.x = Math.PI / 2;
    add(hat, hatCrownGeometry(0.4, 0.33, 0.3), hatMaterial, 0, brimY, 0);
    add(hat, pipeGeometry(0.398, 0.407, 0.075, 32), mats().band, 0, brimY + 0.05, 0, false);
  }
  if (look.hat === 'cowboy') {
    const brim = brimGeometry('cowboy', (x) => 0.6 * Math.max(0, Math.abs(x) - 0.25) ** 1.4);
    add(hat, brim, hatMaterial, 0, brimY, 0);
    add(hat, hatCrownGeometry(0.38, 0.3, 0.36), hatMaterial, 0, brimY, 0);
    add(hat, pipeGeometry(0.375, 0.387, 0.07, 32), bandMaterial, 0, brimY + 0.06, 0, false);
    const creaseMaterial = smooth(darker(look.hatC, 0.8));
    add(hat, ball(0.2, 16, 10), creaseMaterial, 0, brimY + 0.35, 0, false).scale.set(
      0.55,
      0.16,
      1.2,
    );
  }
  if (look.hat === 'pescador') {
    add(hat, hatCrownGeometry(0.39, 0.35, 0.26), hatMaterial, 0, brimY, 0);
    add(hat, pipeGeometry(0.39, 0.55, 0.1, 32), hatMaterial, 0, brimY - 0.03, 0);
    add(hat, pipeGeometry(0.39, 0.397, 0.06, 32), bandMaterial, 0, brimY + 0.05, 0, false);
  }
  if (look.hat === 'bone' || look.hat === 'bonetras') {
    const cap = add(
      hat,
      spherePartGeometry(1.08 * HEAD_R, 0, 0.5),
      hatMaterial,
      0,
      headY + 0.02,
      0,
    );
    cap.rotation.x = -0.3;
    const direction = look.hat === 'bone' ? 1 : -1;
    const visor = add(
      hat,
      visorGeometry(),
      hatMaterial,
      0,
      headY + 0.02 + 0.11 * direction,
      0.25 * direction,
    );
    if (direction < 0) visor.rotation.set(0, Math.PI, 0);
    visor.rotation.x = -0.18;
    const buttonPosition = [
      0,
      headY + 0.02 + 1.08 * HEAD_R * Math.cos(0.3),
      -1.08 * HEAD_R * Math.sin(0.3),
    ] as const;
    add(hat, ball(0.035, 10, 8), bandMaterial, ...buttonPosition, false);
  }
  if (look.hat === 'gorro') {
    const beanie = addGroup(hat, [0, headY + 0.02, 0], [-0.25, 0, 0]);
    add(beanie, spherePartGeometry(1.1 * HEAD_R, 0, 0.5), hatMaterial);
    const cuffMaterial = smooth(darker(look.hatC, 0.82), { side: DoubleSide });
    add(beanie, cuffGeometry(), cuffMaterial, 0, 0.04, 0, false);
    add(beanie, ball(0.1, 14, 10), smooth(lighter(look.hatC, 0.65)), 0, 1.1 * HEAD_R + 0.05, 0);
  }
  return hat;
}
