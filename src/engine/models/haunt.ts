import { Group } from 'three';
import { hook } from '../core/hook';
import { addGroup } from '../core/meshes';
import type { AnimalRig } from './rigs';

/** The model of a kind of haunt. Rooms further up add the kinds; until then it is a rig without a figure. */
export const buildBeast = hook((_kind: string): AnimalRig => {
  const root = new Group();
  const body = addGroup(root);
  const head = addGroup(body);
  return { root, body, head, legs: [] };
});

/** The one door through which every haunt's model comes, here and in the pictures of guests. */
export const buildSlime = (kind: string): AnimalRig => buildBeast(kind);
