import * as crops from './crops';
import type { IconRecipe } from './factory';
import * as food from './food';
import * as goods from './goods';
import type { Trio } from './shaping';
import * as symbols from './symbols';

const FRONT: Trio = [0.45, 0.35, 1];

export const FIRST_CROPS = (): IconRecipe[] => [
  ['sem_cenoura', () => crops.seedBag(0xf08a24, crops.carrotIcon), FRONT],
  ['sem_milho', () => crops.seedBag(0xf2d04a, crops.cornIcon), FRONT],
  ['sem_abobora', () => crops.seedBag(0xe8762b, crops.pumpkinIcon), FRONT],
  ['cenoura', crops.carrotIcon, [0.2, 0.3, 1]],
  ['milho', crops.cornIcon, [0.2, 0.3, 1]],
  ['abobora', crops.pumpkinIcon],
  ['madeira', goods.logsIcon, [0.5, 0.5, 1]],
];

export const INTERFACE_ICONS = (): IconRecipe[] => [
  ['fuba', food.fubaIcon],
  ['bolo', food.cakeIcon],
  ['queijo', food.cheeseIcon],
  ['torta', food.pieIcon],
  ['mapa', symbols.signpostIcon],
  ['mochila', symbols.backpackIcon, [0.6, 0.5, 1]],
  ['fogao', symbols.stoveIcon],
  ['barraca', symbols.stallIcon],
  ['terreno', symbols.landIcon],
];

/** The second crops, their seeds and the dishes made of them. */
export const NEW_ICONS = (): IconRecipe[] => [
  ['morango', crops.strawberryIcon, [0.2, 0.5, 1]],
  ['tomate', crops.tomatoIcon, [0.2, 0.35, 1]],
  ['girassol', crops.sunflowerIcon, [0.1, 0.2, 1]],
  ['mandioca', crops.cassavaIcon, [0.2, 0.6, 1]],
  ['cafe', crops.coffeeIcon, [0.2, 0.9, 1]],
  ['sem_morango', () => crops.seedBag(0xe5394a, crops.strawberryIcon), FRONT],
  ['sem_tomate', () => crops.seedBag(0xe8432f, crops.tomatoIcon), FRONT],
  ['sem_girassol', () => crops.seedBag(0xf7c623, crops.sunflowerIcon), FRONT],
  ['sem_mandioca', () => crops.seedBag(0xb07a45, crops.cassavaIcon), FRONT],
  ['sem_cafe', () => crops.seedBag(0x8e2a1e, crops.coffeeIcon), FRONT],
  ['pamonha', food.pamonhaIcon, [0.3, 0.7, 1]],
  ['curau', food.curauIcon],
  ['cuscuz', food.cuscuzIcon, [0.3, 0.8, 1]],
  ['paoqueijo', food.cheeseBunIcon, [0.3, 0.8, 1]],
  ['cafezinho', food.coffeeCupIcon, [0.4, 0.6, 1]],
  ['sementes', crops.seedPouch],
];

/** The detailed models of the most common goods, read last. */
export const ITENS_ICONS = (): IconRecipe[] => [
  ['racao', goods.feedSack, [1, 0.75, 1.3]],
  ['adubo', goods.fertiliserSack, [1, 0.75, 1.3]],
  ['gosma', goods.strawModel, [0.3, 0.8, 1]],
  ['couro', goods.hideModel, [0.3, 1, 0.8]],
  ['carne', food.steakModel, [0.5, 0.9, 1]],
  ['moeda', symbols.coinModel, [0.15, 0.3, 1]],
  ['leite', food.milkModel, [0.4, 0.3, 1]],
  ['ovo', goods.henEggs],
  ['ovo_codorna', goods.quailNest, [0.5, 0.8, 1]],
  ['ovo_pato', goods.duckEggs],
  ['trufa', goods.truffleModel, [0.5, 0.9, 1]],
  ['la', goods.woolModel, [0.5, 0.6, 1]],
  ['geleia', food.berryJam],
  ['doce', food.pumpkinJam],
  ['cogumelo', goods.mushroomModel, [0.5, 0.8, 1]],
];
