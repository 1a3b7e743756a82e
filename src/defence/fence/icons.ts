import { addIcons } from '../../engine/icons/factory';
import { gateModel } from './gate-model';
import { fencePieceModel } from './side-model';

const TIER_NUMBERS = [1, 2, 3, 4];

/** Returns the model for a gate's icon: the gate, slightly open. */
function gateIconModel(tier: number) {
  const { group, wings, broken: debris } = gateModel(tier);
  debris.visible = false;
  wings.forEach((wing, i) => {
    wing.rotation.y = i ? -0.5 : 0.5;
  });
  return group;
}

addIcons(() => [
  ...TIER_NUMBERS.map((t) => [`cerca${t}`, () => fencePieceModel(t), [0.45, 0.5, 1]] as const),
  ...TIER_NUMBERS.map((t) => [`portao${t}`, () => gateIconModel(t), [0.3, 0.45, 1]] as const),
  ['portao', () => gateIconModel(1), [0.3, 0.45, 1]],
]);
