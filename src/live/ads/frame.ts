import { STEPS } from '../../engine/core/steps';
import { cardFrame } from './card';

STEPS.anúncios = () => {
  cardFrame();
};
