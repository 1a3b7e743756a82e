// How a model is made, whatever it is: a hen, a barn, a haunt, a person.
//
//   export const buildHen = () =>
//     blRig('hen', () => {
//       const root = new Group();
//       const body = addGroup(root);
//       add(body, ball(0.28, 14, 10), M.white, 0, 0.42);   // as many pieces and colours as it takes
//       …
//       return { root, body, head, legs };
//     });
//
// The record that comes back names what can change later, and all else becomes one mesh for each
// part that it names, drawn together with every other model of the farm:
//
//  - a node in it (also in lists and inner records) stays what it is: it can move, turn, hide;
//  - a material in it stays apart and can change colour; every copy has its own
//    (one that changes for all models at once, like the glass of windows, has `userData.live` instead);
//  - a piece with `userData` stays apart with its like, and a hidden one that nobody names is left as it is.
//  - a material with `userData.grows` is a plant's: in winter it is white with frost;
//  - a root with `userData.life` sways in the wind (see sway.ts), and nobody has to move it.
//
// The root is the record's `root` or `group`; a model that never moves can be a bare group.
// `blRig` builds once for each key and hands out light copies, so the key holds everything that the
// looks depend on (`barn 5x4`). `merged` is for what exists once, or looks different each time.
//
// A scene of one's own draws its models together after `drawInGroups(scene)`, of world/groups.ts.
//
// Pieces cost nothing then, and round ones get as many sides as their size needs. Triangles do cost:
// leave out what lies under other pieces. Colours come from the palette, never from textures of one's
// own, unless something is written there.

import { Box3, Group, type Material, Matrix4, Mesh, Object3D, Vector3 } from 'three';
import { blCanon, blJunta, type MergeItem } from './join';
import { blMaterial, blOwn } from './vertex-material';

/** What a builder hands back: a node, or a record of nodes, materials and facts. */
type Model = object;

const isRecord = (value: unknown): value is Record<string, unknown> =>
  !!value && Object.getPrototypeOf(value) === Object.prototype;

const isMaterial = (value: unknown): value is Material =>
  value instanceof Object && 'isMaterial' in value;

function rootOf(model: Model): Object3D {
  if (model instanceof Object3D) return model;
  const { root, group, grp } = model as Record<string, unknown>;
  const found = root ?? group ?? grp;
  if (found instanceof Object3D) return found;
  throw new Error('A model has a `root` or a `group`.');
}

/** Everything in a record, and in its lists and inner records, that is a node or a material. */
function* namedIn(value: unknown): Generator<Object3D | Material> {
  if (value instanceof Object3D || isMaterial(value)) yield value;
  else if (Array.isArray(value)) for (const one of value) yield* namedIn(one);
  else if (isRecord(value)) for (const one of Object.values(value)) yield* namedIn(one);
}

/** What becomes one mesh. */
interface Pile {
  items: MergeItem[];
  like: Mesh;
  material: Material;
  cast: boolean;
}

/** A page address that says so leaves models in their pieces, for devices that draw merged ones wrongly. */
const IN_PIECES = /[?&#]bichos=pesados/.test(location.href);

/** Metres that a model is high, wide or deep before it can hide the farmer; nobody with a hat on is. */
const HIDES = 3;

/** What shows of it decides: a folded fishing rod makes nobody tall. */
function canHide(root: Object3D): boolean {
  const whole = new Box3();
  root.traverseVisible((part) => {
    if (!(part instanceof Mesh)) return;
    part.geometry.boundingBox ?? part.geometry.computeBoundingBox();
    whole.union(piece.copy(part.geometry.boundingBox).applyMatrix4(part.matrixWorld));
  });
  return Math.max(...whole.getSize(size)) > HIDES;
}
const piece = new Box3();
const size = new Vector3();

/** Makes one mesh of each moving part, in place. Shapes that are kept are there for good. */
export function merged<M extends Model>(model: M, keep = false): M {
  if (IN_PIECES) return model;
  const root = rootOf(model);
  const named = new Set(namedIn(model)).add(root);
  root.updateWorldMatrix(true, true);
  const opens = canHide(root);
  for (const part of named) {
    if (!(part instanceof Object3D)) continue;
    const piles = pilesOf(part, named, part === root);
    for (const { items, like, material, cast } of piles.values()) {
      const own = part === like;
      const mesh = own ? (part as Mesh) : new Mesh();
      mesh.geometry = blCanon(blJunta(items, opens, root.userData.life), keep);
      mesh.material = material;
      mesh.name = 'bl';
      mesh.castShadow = cast;
      if (own) continue;
      mesh.receiveShadow = like.receiveShadow;
      // what nobody knows by a name or a mark stays where it is in its part
      mesh.userData = Object.keys(like.userData).length ? like.userData : { pinned: true };
      part.add(mesh);
    }
  }
  return model;
}

/** Takes the pieces of a part off it, sorted by what cannot be in one mesh. */
function pilesOf(part: Object3D, named: Set<unknown>, still: boolean): Map<string, Pile> {
  const piles = new Map<string, Pile>();
  const toPart = new Matrix4().copy(part.matrixWorld).invert();

  const pick = (mesh: Mesh) => {
    const from = mesh.material as Material;
    const apart = named.has(from) || from.userData.live;
    const material = (!apart && blMaterial(from)) || from;
    if (apart) blOwn(from);
    const marks = JSON.stringify(mesh.userData);
    // what moves is small: there a second mesh costs more than the shadow of a few trimmings
    const shadow = still && mesh.castShadow;
    const key = [material.uuid, shadow, mesh.receiveShadow, marks].join();
    const pile = piles.get(key) ?? { items: [], like: mesh, material, cast: false };
    pile.cast ||= mesh.castShadow;
    const place = toPart.clone().multiply(mesh.matrixWorld);
    pile.items.push({ shape: mesh.geometry, material: from, place });
    piles.set(key, pile);
  };

  /** True when nothing is left of a node. */
  const take = (node: Object3D): boolean => {
    if (named.has(node) || !node.visible) return false;
    takeAll(node);
    if (isPiece(node)) {
      pick(node);
      if (node.children.length) standIn(node);
      return !node.children.length;
    }
    return node.type === 'Group' && !node.children.length;
  };
  const takeAll = (node: Object3D) => {
    for (const child of [...node.children]) if (take(child)) child.removeFromParent();
  };

  if (isPiece(part)) pick(part);
  takeAll(part);
  return piles;
}

const USUAL = ['position', 'normal', 'uv', 'color'];

/** What is instanced, drawn in an order of its own, painted by its corners or merged already stays. */
const isPiece = (node: Object3D): node is Mesh =>
  node instanceof Mesh &&
  !('isInstancedMesh' in node || 'isSkinnedMesh' in node || node.renderOrder) &&
  node.name !== 'bl' &&
  !Array.isArray(node.material) &&
  Object.keys(node.geometry.attributes).every((name) => USUAL.includes(name));

/** Puts an empty group in the place of a piece that carries something which stays. */
function standIn(piece: Mesh) {
  const { parent } = piece;
  const group = new Group();
  group.position.copy(piece.position);
  group.quaternion.copy(piece.quaternion);
  group.scale.copy(piece.scale);
  group.add(...piece.children);
  parent?.add(group);
}

// --- copies ---

const templates = new Map<string, Model>();

/** A copy of the model of that key, which is built and merged at the first request. */
export function blRig<M extends Model>(key: string, build: () => M): M {
  let first = templates.get(key) as M | undefined;
  if (!first) {
    first = merged(build(), true);
    templates.set(key, first);
  }
  return copyOf(first);
}

/** The same record over nodes and named materials of its own; shapes are shared. */
function copyOf<M extends Model>(model: M): M {
  const twins = new Map<unknown, unknown>();
  const root = rootOf(model);
  const pair = (from: Object3D, to: Object3D) => {
    twins.set(from, to);
    from.children.forEach((child, i) => {
      pair(child, to.children[i] as Object3D);
    });
  };
  pair(root, root.clone());
  for (const one of namedIn(model)) {
    if (!isMaterial(one) || twins.has(one)) continue;
    const own = one.clone();
    blOwn(own, one);
    twins.set(one, own);
  }
  for (const node of twins.values()) {
    if (node instanceof Mesh) node.material = twins.get(node.material) ?? node.material;
  }

  const copied = (value: unknown): unknown => {
    if (twins.has(value)) return twins.get(value);
    if (Array.isArray(value)) return value.map(copied);
    if (!isRecord(value)) return value;
    return Object.fromEntries(Object.entries(value).map(([name, one]) => [name, copied(one)]));
  };
  return copied(model) as M;
}
