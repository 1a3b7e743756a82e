import { Group } from 'three';
import { add } from '../core/meshes';
import { gCyl, gIco } from '../core/shapes';
import { mats } from './palette';

/** Builders of the small models that stand for animal products, by product. Modules add their own. */
export const PROD_MODELS: Record<string, () => Group> = {};

/** Builds the model of a product that floats over an animal when it is ready. */
export function buildIcon(product: string): Group {
  const buildProduct = Object.hasOwn(PROD_MODELS, product) ? PROD_MODELS[product] : undefined;
  if (buildProduct) return buildProduct();
  const { egg, milk, cap } = mats();
  const model = new Group();
  if (product === 'ovo') {
    add(model, gIco(0.16, 1), egg, 0, 0, 0, false).scale.y = 1.3;
  } else {
    add(model, gCyl(0.13, 0.15, 0.34, 8), milk, 0, 0, 0, false);
    add(model, gCyl(0.07, 0.07, 0.1, 8), cap, 0, 0.22, 0, false);
  }
  return model;
}
