import {
  BoxGeometry,
  Group,
  HemisphereLight,
  Matrix4,
  Mesh,
  OrthographicCamera,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  Vector3,
  WebGLRenderer,
  WebGLRenderTarget,
} from 'three';
import { expect, test } from 'vitest';
import { add, addGroup, stdMat } from '../core/meshes';
import { ball, gBox } from '../core/shapes';
import { frosted, seenThrough } from '../world/leaves';
import { blCanon, blJunta } from './join';
import { blRig, mergeModel } from './merge';
import { PLANT_SETTINGS, smooth } from './palette';
import { drawingMaterials, repaint } from './vertex-material';

const meshes = (node: Group) => {
  const found: Mesh[] = [];
  node.traverse((part) => {
    if (part instanceof Mesh) found.push(part);
  });
  return found;
};

/** A hut with a door to open, a lamp that changes colour, and something hidden for later. */
function hut() {
  const group = new Group();
  const wood = stdMat(0x8a5a33);
  const red = smooth(0xd2493f);
  const lamp = smooth(0xffe2a0);
  add(group, gBox(2, 1, 2), wood, 0, 0.5);
  const attic = addGroup(group, [0, 1, 0]);
  add(attic, gBox(1, 0.5, 1), red, 0, 0.25);
  const door = addGroup(attic, [0.5, -1, 1]);
  add(door, gBox(0.5, 1, 0.1), red, 0.25, 0.5);
  add(door, ball(0.05, 20, 14), wood, 0.4, 0.5, 0.05);
  add(group, ball(0.1, 20, 14), lamp, 0, 1.8);
  const snow = add(group, gBox(2, 0.1, 2), smooth(0xffffff), 0, 1.05);
  snow.visible = false;
  const bell = add(group, gBox(0.1, 0.1, 0.1), red, 1, 1);
  bell.userData.rings = true;
  return { group, parts: { door }, lamp, size: 3 };
}

test('what a record names stays, and all else becomes one mesh for each part', () => {
  const { group, parts, lamp } = mergeModel(hut());
  const names = (node: Group) => node.children.filter((child) => child.name === 'bl').length;
  // body, lamp and bell on the root; the door; the hidden snow
  expect([names(group), names(parts.door), meshes(group).length]).toEqual([3, 1, 5]);
  expect(parts.door.getWorldPosition(new Vector3()).toArray()).toEqual([0.5, 0, 1]);
  expect(meshes(group).filter(({ material }) => material === lamp)).toHaveLength(1);
  expect(meshes(group).filter(({ userData }) => userData.rings)).toHaveLength(1);
});

test('copies share their shapes, and each has the nodes and materials that its record names', () => {
  const a = blRig('test hut', hut);
  const b = blRig('test hut', hut);
  const shapes = ({ group }: typeof a) => meshes(group).map(({ geometry }) => geometry);
  expect(shapes(a)).toEqual(shapes(b));
  shapes(a).forEach((shape, i) => {
    expect(shape).toBe(shapes(b)[i]);
  });
  expect([a.size, a.parts.door.parent?.parent]).toEqual([3, a.group]);
  expect(a.parts.door).not.toBe(b.parts.door);
  expect(a.lamp).not.toBe(b.lamp);
  expect(meshes(a.group).filter(({ material }) => material === a.lamp)).toHaveLength(1);
});

test('what changes colour is drawn with all others again once it is repainted, and finds its old shape', () => {
  const { group, lamp } = blRig('test hut', hut);
  const bulb = meshes(group).find(({ material }) => material === lamp) as Mesh;
  const [shape, kind] = [bulb.geometry, drawingMaterials(lamp)];
  const red = () => bulb.geometry.attributes.blEmi?.getX(0);
  for (const light of [0.5, 1]) {
    lamp.emissive.setRGB(light, 0, 0);
    expect(drawingMaterials(lamp)).not.toBe(kind);
    repaint(group, lamp);
    expect([drawingMaterials(lamp) === kind, red()]).toEqual([true, light]);
  }
  lamp.emissive.setHex(0);
  repaint(group, lamp);
  expect([drawingMaterials(lamp) === kind, bulb.geometry === shape]).toEqual([true, true]);
});

test('a mirrored piece shows its outside, a decal lies over its ground, own light is carried along', () => {
  const shape = new BoxGeometry(1, 1, 1);
  const light = smooth(0x000000, { emissive: 0xff0000, emissiveIntensity: 0.5 });
  const decal = smooth(0xffffff, { polygonOffset: true });
  const whole = blJunta([
    { shape, material: light, place: new Matrix4().makeScale(-1, 1, 1) },
    { shape: new PlaneGeometry(1, 1), material: decal, place: new Matrix4() },
  ]);
  const { position, normal, blEmi } = whole.attributes;
  const corner = (i: number) => new Vector3().fromBufferAttribute(position as never, i);
  const index = whole.index?.array ?? [];
  for (let i = 0; i < index.length; i += 3) {
    const [a, b, c] = [0, 1, 2].map((k) => corner(index[i + k] as number)) as [
      Vector3,
      Vector3,
      Vector3,
    ];
    const facing = b.sub(a).cross(c.sub(a));
    const said = new Vector3().fromBufferAttribute(normal as never, index[i] as number);
    expect(facing.dot(said)).toBeGreaterThan(0);
  }
  expect(blEmi?.getX(0)).toBe(0.5);
  expect(blEmi?.getX(24)).toBe(0);
  expect(position?.getZ(24)).toBeCloseTo(0.007, 6);
});

test('equal shapes become one; a large one counts its corners in more bits', () => {
  const of = (cells: number) =>
    blJunta([
      {
        shape: new PlaneGeometry(1, 1, cells, 255),
        material: smooth(0xffffff),
        place: new Matrix4(),
      },
    ]);
  expect([of(254), of(256)].map(({ index }) => index?.array.BYTES_PER_ELEMENT)).toEqual([2, 4]);
  const first = blCanon(of(3));
  expect(blCanon(of(3))).toBe(first);
  expect(blCanon(of(4))).not.toBe(first);
});

test('frost lies on merged plants, and on nothing else', () => {
  const yard = new Group();
  const green = 0x40a030;
  add(yard, gBox(2, 1, 2), stdMat(green, PLANT_SETTINGS), -1);
  add(yard, gBox(2, 1, 2), stdMat(green), 1);
  const scene = new Scene().add(mergeModel(yard), new HemisphereLight(0xffffff, 0xffffff, 3));
  const eye = new OrthographicCamera(-2, 2, 1, -1, 0.1, 9);
  eye.position.set(0, 4, 0.1);
  eye.lookAt(0, 0, 0);
  const renderer = new WebGLRenderer();
  const target = new WebGLRenderTarget(2, 1);
  renderer.setRenderTarget(target);
  /** How blue the plant and the box beside it are. */
  const blue = (frost: number) => {
    frosted.value = frost;
    renderer.render(scene, eye);
    const pixels = new Uint8Array(8);
    renderer.readRenderTargetPixels(target, 0, 0, 2, 1, pixels);
    return [pixels[2] ?? 0, pixels[6] ?? 0] as const;
  };
  const summer = blue(0);
  const winter = blue(0.85);
  frosted.value = 0;
  target.dispose();
  renderer.dispose();
  expect(summer[0]).toBe(summer[1]);
  expect(winter[1]).toBe(summer[1]);
  expect(winter[0]).toBeGreaterThan(2 * summer[0]);
});

test('a roof opens before the farmer; a hat, or whoever stands high, never does', () => {
  const eye = new PerspectiveCamera(1, 1, 0.1, 30);
  eye.position.set(0, 12, 9.5);
  eye.lookAt(0, 1.25, 0);
  const renderer = new WebGLRenderer();
  const target = new WebGLRenderTarget(1, 1);
  renderer.setRenderTarget(target);
  const hides = (high: number) => {
    const model = new Group();
    add(model, gBox(0.5, high, 0.5), smooth(0xffffff), 0, 3.8 - high / 2, 2);
    renderer.render(new Scene().add(mergeModel(model), new HemisphereLight()), eye);
    const pixel = new Uint8Array(4);
    renderer.readRenderTargetPixels(target, 0, 0, 1, 1, pixel);
    return (pixel[0] ?? 0) > 0;
  };
  const [farmer] = seenThrough.value;
  farmer?.set(0, 1.25, 0, 1.6);
  const before = [hides(3.8), hides(0.8)];
  farmer?.setW(0);
  expect([before, hides(3.8)]).toEqual([[false, true], true]);
  target.dispose();
  renderer.dispose();
});
