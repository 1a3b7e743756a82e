import type { Group, Mesh, MeshStandardMaterial, Object3D } from 'three';

/** The parts of a person's model that can move. */
export interface FarmerRig {
  /** the whole person: the object to place and turn in the scene */
  root: Group;
  body: Group;
  /** hips: left, right */
  legs: [Group, Group];
  /** shoulder joints: right, left */
  armR: Group;
  armL: Group;
  /** grip in the right hand; tools hang from it along -y */
  hand: Group;
  /** models that the hand can hold, by name; at most one is shown */
  tools: Record<string, Group>;
  /** its origin is at the neck, where it turns */
  head: Group;
  /** the hat on the head; an empty group if the head is bare */
  hat: Group;
  /** eyes, and the highlights in them */
  eyes?: Mesh[];
  eyeHighlights?: Mesh[];
  /** set when the person is added to the list `BON`, so that nobody is added twice */
  registrationMark?: object;
}

/** The moving parts of an animal; which exist depends on the model. */
export interface AnimalRig {
  root: Group;
  /** holds every mesh */
  body: Group;
  head: Group;
  /** four: front pair, then back pair, +x first; birds have two */
  legs: Object3D[];
  /** the deer's neck, lowered to graze */
  neck?: Group;
  /** the deer's fur, which flashes when it is hit */
  furMaterials?: MeshStandardMaterial[];
  /** skin of a creature that attacks at night; its glow changes while the creature is hit or about to strike */
  skinMaterial?: MeshStandardMaterial;
  /** the arms, which turn at the shoulder; the model is built with them at rest */
  arms?: Object3D[];
  tail?: Object3D;
  /** the part of a ghost or a flame that floats up and down */
  floatingPart?: Object3D;
  /** mean height of `floatingPart` in metres: it moves up and down around it */
  floatY?: number;
  /** angle by which the body leans forward at rest */
  lean?: number;
}

/** Smallest change of a rotation that is applied, in radians: it moves the end of a leg by about a millimetre. */
const MIN_ROTATION_CHANGE = 0.003;

/**
 * Sets a part's rotation about one axis, unless the change is too small to see. Every change costs six sines and
 * cosines, and most animals of a herd stand still.
 */
export function setRotation({ rotation }: Object3D, axis: 'x' | 'y' | 'z', angle: number): void {
  if (Math.abs(rotation[axis] - angle) > MIN_ROTATION_CHANGE) rotation[axis] = angle;
}
