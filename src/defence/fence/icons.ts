import { addIcons } from '../../engine/icons/factory';
import { gateModel } from './gate-model';
import { fencePieceModel } from './side-model';

const TIERS = [1, 2, 3, 4];

/** Returns the model of a slightly open gate, for its icon. */
function halfOpenGate(tier: number) {
  const { group, leaves, broken: debris } = gateModel(tier);
  debris.visible = false;
  leaves.forEach((leaf, i) => {
    leaf.rotation.y = i ? -0.5 : 0.5;
  });
  return group;
}

addIcons(() => [
  ...TIERS.map((t) => [`cerca${t}`, () => fencePieceModel(t), [0.45, 0.5, 1]] as const),
  ...TIERS.map((t) => [`portao${t}`, () => halfOpenGate(t), [0.3, 0.45, 1]] as const),
  ['portao', () => halfOpenGate(1), [0.3, 0.45, 1]],
]);
