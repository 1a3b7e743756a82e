import {
  ConeGeometry,
  DoubleSide,
  type Group,
  type MeshStandardMaterial,
  RepeatWrapping,
  SphereGeometry,
  Vector3,
} from 'three';
import { clamp } from '../core/maths';
import { add } from '../core/meshes';
import { once } from '../core/once';
import { mulberry32 } from '../core/random';
import {
  ball,
  latheGeometry,
  moveVertices,
  sharedGeometry,
  spherePartGeometry,
} from '../core/shapes';
import { paintTexture } from '../core/textures';
import { HEAD_R, type Look } from './look';
import { darker, smooth } from './palette';

/** Returns a cap of hair: the upper part of a ball down to `rimAngle`, with the rim curved in toward the skin. */
const hairCapGeometry = (radius: number, rimAngle: number) =>
  sharedGeometry(`hair cap ${radius},${rimAngle}`, () => {
    const rimY = radius * Math.cos(rimAngle);
    const outline: [r: number, y: number][] = [
      [0.97 * HEAD_R * Math.sin(rimAngle), rimY - 0.003],
      [radius * Math.sin(rimAngle) - 0.005, rimY - 0.004],
    ];
    for (let i = 7; i >= 0; i--) {
      const angle = (rimAngle * i) / 7;
      outline.push([radius * Math.sin(angle), radius * Math.cos(angle)]);
    }
    return latheGeometry(outline, 32);
  });

/** Texture of lighter and darker strands that run down from the crown. */
const strandTexture = once(() => {
  const random = mulberry32(11);
  const strands = paintTexture(256, 1, (context) => {
    for (let x = 0; x < 256; x += 4) {
      const brightness = Math.round(255 * (0.74 + 0.26 * random()));
      context.fillStyle = `rgb(${brightness} ${brightness} ${brightness})`;
      context.fillRect(x, 0, 4, 1);
    }
  });
  strands.wrapS = RepeatWrapping;
  return strands;
});

/** Creates the material for hair and beard. */
export const hairMat = (color: number) =>
  smooth(color, { roughness: 0.95, side: DoubleSide, map: strandTexture() });

const upward = new Vector3(0, 1, 0);
/** Reused for every direction that is computed below. */
const direction = new Vector3();

/** Adds a look's hair to a head whose centre is at height `headY`. Parts that would stick out of a hat are left out. */
export function addHair(
  parent: Group,
  look: Look,
  headY: number,
  hasHat: boolean,
  hairMaterial: MeshStandardMaterial,
): void {
  const style = look.hairS;
  if (style === 'careca') return;
  if (style === 'cacheado') {
    // unlike `hairMaterial`, this one is drawn from outside only: curls are closed shapes, and their inner side would
    // show as specks along the outline
    const curlyMaterial = smooth(look.hair, { roughness: 0.95, map: strandTexture() });
    addCurls(parent, headY, hasHat, curlyMaterial);
    return;
  }

  // tilted back, so that the forehead is free and the nape is covered
  const tilt = style === 'franja' ? -0.55 : style === 'comprido' ? -0.35 : -0.42;
  const rimAngle = (style === 'espetado' ? 0.48 : 0.5) * Math.PI;
  add(parent, hairCapGeometry(1.05 * HEAD_R, rimAngle), hairMaterial, 0, headY, 0).rotation.x =
    tilt;

  if (style === 'espetado' && !hasHat) addSpikes(parent, headY, hairMaterial);
  if (style === 'franja') {
    const fringe = add(
      parent,
      spherePartGeometry(1.075 * HEAD_R, 0.2, 0.375, 2),
      hairMaterial,
      0,
      headY,
      0,
    );
    fringe.rotation.set(0, 0.3, 0.2);
  }
  if (style === 'comprido') {
    add(parent, longHairGeometry(), hairMaterial, 0, headY, 0);
    // a full lock on each side frames the face
    for (const side of [1, -1]) {
      const hairLock = add(
        parent,
        ball(0.07, 14, 12),
        hairMaterial,
        0.335 * side,
        headY - 0.14,
        0.165,
      );
      hairLock.scale.set(0.8, 4.5, 1.1);
      hairLock.rotation.z = 0.1 * side;
    }
  }
  if (style === 'rabo') {
    const tieMaterial = smooth(darker(look.hair, 0.7));
    add(parent, ball(0.065, 12, 10), tieMaterial, 0, headY + 0.12, -HEAD_R - 0.04, false);
    const ponytail = add(parent, ball(0.13, 16, 12), hairMaterial, 0, headY - 0.1, -HEAD_R - 0.12);
    ponytail.scale.set(0.85, 2, 0.85);
    ponytail.rotation.x = 0.2;
  }
  // a bun on top of the head
  if (style === 'coque' && !hasHat) add(parent, ball(0.16), hairMaterial, 0, headY + 0.34, -0.22);
}

/** Returns long hair: open at the face, down to the shoulders, with its ends curling in. */
const longHairGeometry = () =>
  sharedGeometry('long hair', () => {
    const outline = [
      [1.04 * HEAD_R, 0.06],
      [1.08 * HEAD_R, -0.1],
      [1.12 * HEAD_R, -0.27],
      [1.11 * HEAD_R, -0.39],
      [1.02 * HEAD_R, -0.46],
    ] as const;
    return latheGeometry(outline, 28, 1, 2 * Math.PI - 2);
  });

/**
 * Rows of spikes from the forehead to the back: the number of spikes, how far back the row is, and how far it reaches
 * to each side, both as angles in radians.
 */
const SPIKE_ROWS = [
  [4, -0.42, 0.75],
  [3, 0.08, 0.55],
  [2, 0.6, 0.3],
] as const;

function addSpikes(parent: Group, headY: number, hairMaterial: MeshStandardMaterial): void {
  const cone = sharedGeometry('hair spike', () =>
    new ConeGeometry(0.075, 0.25, 8).translate(0, 0.09, 0),
  );
  for (const [count, backAngle, sideAngle] of SPIKE_ROWS) {
    for (let i = 0; i < count; i++) {
      const side = sideAngle * ((2 * i) / (count - 1) - 1);
      direction.set(
        Math.sin(side),
        Math.cos(side) * Math.cos(backAngle),
        -Math.cos(side) * Math.sin(backAngle),
      );
      const spike = add(
        parent,
        cone,
        hairMaterial,
        direction.x * HEAD_R,
        headY + direction.y * HEAD_R,
        direction.z * HEAD_R,
      );
      direction.z -= 0.45;
      spike.quaternion.setFromUnitVectors(upward, direction.normalize());
    }
  }
}

/**
 * Curly hair is made of rings of curls, from the crown down. For each ring: the number of curls, its height on a ball
 * of radius 1, and the angle in radians that it covers around the back of the head.
 */
const CURL_RINGS = [
  [1, 1, 0],
  [5, 0.72, 2 * Math.PI],
  [5, 0.25, 4.2],
  [3, -0.3, 2.6],
] as const;

/** Returns a ball covered in curls, which are small domes side by side. */
const curlyBallGeometry = (radius: number) =>
  sharedGeometry(`curly ${radius}`, () => {
    const curlCount = 64;
    const curlTops = Array.from({ length: curlCount }, (_, i) => {
      const y = 1 - (2 * i + 1) / curlCount;
      const angle = i * 2.39996; // the golden angle spreads them evenly
      const ringRadius = Math.sqrt(1 - y * y);
      return new Vector3(Math.cos(angle) * ringRadius, y, Math.sin(angle) * ringRadius);
    });
    const geometry = moveVertices(new SphereGeometry(radius, 52, 36), (point) => {
      direction.copy(point).normalize();
      const angleToTop = Math.acos(
        Math.min(1, Math.max(...curlTops.map((top) => top.dot(direction)))),
      );
      const domeHeight = Math.sqrt(Math.max(0, 1 - (angleToTop / 0.27) ** 2));
      // the curls flatten toward the forehead, which stays free
      const curliness = clamp(2.2 - 2.6 * direction.z + 1.5 * Math.max(0, direction.y), 0, 1);
      point.multiplyScalar(1 + curliness * (0.11 * domeHeight - 0.03));
    });
    geometry.computeVertexNormals();
    // both edges of the sphere's seam get the same normals, so that it doesn't show
    const normals = geometry.getAttribute('normal');
    for (let i = 0; i < normals.count; i += 53) {
      direction.fromBufferAttribute(normals, i);
      normals.setXYZ(i + 52, direction.x, direction.y, direction.z);
    }
    // the texture shows straight strands, which don't suit curls: with the same texture column for every vertex, the
    // curls have a single colour
    const textureCoordinates = geometry.getAttribute('uv');
    for (let i = 0; i < textureCoordinates.count; i++) textureCoordinates.setX(i, 0.5);
    return geometry;
  });

function addCurls(
  parent: Group,
  headY: number,
  hasHat: boolean,
  hairMaterial: MeshStandardMaterial,
): void {
  if (hasHat) {
    add(parent, hairCapGeometry(1.04 * HEAD_R, Math.PI / 2), hairMaterial, 0, headY, 0).rotation.x =
      -0.42;
    for (const side of [1, -1])
      add(parent, ball(0.17, 14, 10), hairMaterial, 0.34 * side, headY - 0.06, -0.12);
    add(parent, ball(0.26, 16, 12), hairMaterial, 0, headY - 0.08, -0.26);
    return;
  }
  const ballRadius = 1.27 * HEAD_R;
  const ballY = headY + 0.16;
  const ballZ = -0.135;
  add(parent, curlyBallGeometry(ballRadius), hairMaterial, 0, ballY, ballZ);
  // single curls in rings around the ball; the lower rings are open at the front, where the face is
  for (const [count, height, arc] of CURL_RINGS) {
    const ringRadius = Math.sqrt(1 - height * height);
    for (let i = 0; i < count; i++) {
      const angle = Math.PI + arc * ((i + 0.5) / count - 0.5);
      direction
        .set(Math.sin(angle) * ringRadius, height, Math.cos(angle) * ringRadius)
        .multiplyScalar(0.85 * ballRadius);
      add(
        parent,
        ball(0.11, 12, 8),
        hairMaterial,
        direction.x,
        ballY + direction.y,
        ballZ + direction.z,
      );
    }
  }
}

/** Adds a look's beard to a head whose centre is at height `headY`. */
export function addBeard(
  parent: Group,
  look: Look,
  headY: number,
  hairMaterial: MeshStandardMaterial,
): void {
  if (look.beard === 'nada') return;
  for (const side of [1, -1]) {
    const moustacheHalf = add(
      parent,
      ball(0.06, 14, 10),
      hairMaterial,
      0.06 * side,
      headY - 0.1,
      HEAD_R - 0.015,
      false,
    );
    moustacheHalf.scale.set(1.5, 0.62, 0.7);
    moustacheHalf.rotation.z = -0.22 * side;
  }
  // the short beard (`curta`) and the full one (`cheia`) cover the jaw up to the ears; the full one also hangs below
  // the chin
  if (look.beard === 'curta') {
    add(
      parent,
      spherePartGeometry(1.04 * HEAD_R, 0.55, 1, 3.1),
      hairMaterial,
      0,
      headY,
      0,
      false,
    ).rotation.x = 0.42;
  }
  if (look.beard === 'cheia') {
    add(
      parent,
      spherePartGeometry(1.05 * HEAD_R, 0.52, 1, 3.1),
      hairMaterial,
      0,
      headY,
      0,
      false,
    ).rotation.x = 0.22;
    add(parent, ball(0.2), hairMaterial, 0, headY - 0.25, 0.13).scale.set(1.5, 0.95, 1.02);
    add(parent, ball(0.2), hairMaterial, 0, headY - 0.34, 0.2).scale.set(1.05, 1.15, 0.7);
  }
}
