import type { Group, Mesh, MeshStandardMaterial, Object3D } from 'three';

/** The moving parts of a person. Poses turn exactly these. */
export interface FarmerRig {
  /** placed and turned by the owner */
  root: Group;
  body: Group;
  /** hips: left, right */
  legs: [Group, Group];
  /** shoulders */
  armR: Group;
  armL: Group;
  /** grip in the right hand; tools hang from it along -y */
  hand: Group;
  /** models that the hand can hold, by name; at most one is shown */
  tools: Record<string, Group>;
  /** the neck */
  head: Group;
  /** on the head, empty when that is bare */
  hat: Group;
  olhos?: Mesh[];
  brilhos?: Mesh[];
  /** marks the rig as registered */
  v?: object;
}

/** The moving parts of an animal; which exist depends on the model. */
export interface AnimalRig {
  root: Group;
  /** holds every mesh */
  body: Group;
  head: Group;
  /** four: front pair, then back pair, +x first; birds have two */
  legs: Object3D[];
  /** the deer's, lowered to graze */
  neck?: Group;
  /** the deer's fur, which flashes when it is hit */
  mats?: MeshStandardMaterial[];
  /** a haunt's skin, which shows hits */
  mat?: MeshStandardMaterial;
  /** shoulders; each is built as it hangs at rest */
  arms?: Object3D[];
  tail?: Object3D;
  /** what hovers, and how high */
  float?: Object3D;
  floatY?: number;
  /** how far the body leans forward at rest */
  lean?: number;
}

/** Radians that nobody sees: a millimetre at the end of a leg. */
const UNSEEN = 0.003;

/**
 * Turns a part about one of its axes. Each real turn costs six sines and cosines, and most of a herd
 * stands as it stood before.
 */
export function turn({ rotation }: Object3D, axis: 'x' | 'y' | 'z', angle: number): void {
  if (Math.abs(rotation[axis] - angle) > UNSEEN) rotation[axis] = angle;
}
