import type { Mesh } from 'three';
import { game } from '../../engine/core/game';
import { add, addGroup, stdMat } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import { setFields } from '../../engine/core/set';
import { gBox } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { everySeconds } from '../../engine/core/steps';
import { plural } from '../../engine/core/texts';
import { mergeModel } from '../../engine/models/merge';
import { buildMuralModel } from '../../engine/models/order-board';
import { mats } from '../../engine/models/palette';
import { queueWorldBuild } from '../../engine/world/build';
import { obstacles } from '../../engine/world/colliders';
import { MARKET } from '../../engine/world/landmarks';
import { findSpot, spots } from '../../engine/world/spots';
import { SPOT_KINDS } from '../../farm/use';
import { market, orderReady, ordersChanged, readyOrders } from './orders';

/** Position of the order board. */
export const MURAL = { x: MARKET.x + 3.4, z: MARKET.z - 0.1 };

setFields(SPOT_KINDS.mural ?? {}, { buttonLabel: 'Pedidos' });

const readyOrderPinMaterial = once(() => stdMat(0x55b532));

/** The board's model with the mark that floats above it; null until it is built. */
let boardModel:
  | (ReturnType<typeof buildMuralModel> & { readyMark: ReturnType<typeof addGroup> })
  | null = null;
/** The orders as the board last showed them, one digit each: 0 none, 1 open, 2 ready to deliver. */
let drawnOrderStates = '';

/** Puts the order board beside the market stall. */
export function buildMural(): void {
  const model = mergeModel(buildMuralModel());
  const { x, z } = MURAL;
  model.group.position.set(x, 0, z);
  model.group.rotation.y = Math.PI;
  scene.add(model.group);
  const readyMark = addGroup(scene, [x, 2.9, z]);
  const glow = stdMat(0xffcf3d, { emissive: 0x6b4a00, emissiveIntensity: 0.5 });
  add(readyMark, gBox(0.16, 0.48, 0.16), glow, 0, 0.42, 0, false);
  add(readyMark, gBox(0.17, 0.17, 0.17), glow, 0, 0, 0, false);
  readyMark.visible = false;
  boardModel = { ...model, readyMark };
  obstacles.push({ rect: true, x0: x - 1.1, x1: x + 1.1, z0: z - 0.3, z1: z + 0.3 });
  spots.push({ id: 'mural', x, z: z - 1.3, radius: 1.2, label: 'Mural de pedidos', hint: '' });
  updateMural();
}

/** Updates the board's papers and pins, and the labels of board and stall, to match the orders. */
export function updateMural(): void {
  if (!boardModel) return;
  const readyCount = readyOrders();
  boardModel.readyMark.visible = readyCount > 0;
  const orderStates = market.orders
    .map((order) => (order ? (orderReady(order) ? 2 : 1) : 0))
    .join('');
  if (orderStates === drawnOrderStates) return;
  drawnOrderStates = orderStates;
  boardModel.papers.forEach((paper, i) => {
    paper.visible = orderStates[i] !== '0' && orderStates[i] !== undefined;
  });
  boardModel.pins.forEach((pin: Mesh, i) => {
    pin.material = orderStates[Math.floor(i / 2)] === '2' ? readyOrderPinMaterial() : mats().red;
  });
  const readyText = plural(readyCount, 'pedido pronto', 'pedidos prontos');
  const hasOrders = market.orders.some(Boolean);
  const boardSpot = findSpot('mural');
  if (boardSpot) {
    boardSpot.hint = readyCount
      ? `${readyText} para entregar`
      : hasOrders
        ? 'Ver o que os vizinhos pediram'
        : 'Pedidos novos chegam amanhã';
  }
  const stallSpot = findSpot('barraca');
  if (stallSpot)
    stallSpot.hint = readyCount ? `Vender, comprar · ${readyText}` : 'Vender colheita e comprar';
}
ordersChanged.after(updateMural);

/** Updates the board twice a second, because the goods in the backpack decide which orders can be delivered. */
const updateMuralTwiceASecond = everySeconds(0.5, updateMural);

/** Called each frame: animates the mark above the board, and updates the board itself twice a second. */
export function animateMural(dt: number): void {
  if (!boardModel || game.state === 'menu') return;
  updateMuralTwiceASecond(dt);
  if (!boardModel.readyMark.visible) return;
  boardModel.readyMark.position.y = 2.9 + 0.12 * Math.sin(3 * game.time);
  boardModel.readyMark.rotation.y += 1.6 * dt;
}
queueWorldBuild(buildMural);
