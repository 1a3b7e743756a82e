import { afterEach, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { $, view } from '../../engine/core/page';
import { camera } from '../../engine/core/stage';
import { nearestFoe } from '../../farm/actions';
import { player } from '../../farm/player';
import { snapCamera, updateCamera } from '../../shell/camera';
import { personBox } from '../../shell/free-spot';
import { falaCard } from './answers';
import './aside';
import { addLines, type Speaker } from './lines';
import { fala, falaSay, falaStop } from './say';

addLines('ana', { oi1: 'Oi!', conta: 'Tenho uma coisa para contar.' });
/** She stands nearer to the camera than the farmer: low in the picture. */
const ana: Speaker = {
  voz: 'ana',
  nome: 'Ana',
  headY: 2.7,
  at: () => ({ x: player.pos.x - 1, z: player.pos.z + 3.2 }),
  seen: () => true,
};

/** Some seconds pass, in which the interface is measured anew. */
async function settle() {
  for (let i = 0; i < 6; i++) {
    for (let n = 0; n < 20; n++) updateCamera(0.05);
    await new Promise((done) => setTimeout(done, 40));
  }
}
const moved = () => camera.view?.enabled === true;

beforeEach(async () => {
  game.state = 'playing';
  $('hud')?.removeAttribute('hidden');
  camera.aspect = view.W / view.H;
  camera.updateProjectionMatrix();
  player.pos.set(4, 0, 4);
  snapCamera();
  await settle();
});
afterEach(() => {
  if (fala.cur) falaStop(fala.cur.w);
  fala.cur = null;
});

test('the picture shows farmer and speaker over her card, and goes back when she is done', async () => {
  expect(moved()).toBe(false);
  falaSay(ana, 'conta', () => {});
  falaCard(ana, { title: 'Um favor', text: 'Leve isto.', reward: {}, yes() {}, no() {} });
  await settle();
  const card = document.querySelector('.fala-card-box')?.getBoundingClientRect();
  for (const at of [player.pos, ana.at()]) {
    const body = personBox(at);
    expect(body?.top).toBeGreaterThan(0);
    expect(body?.bottom).toBeLessThan(card?.top ?? 0);
  }
  document.querySelector<HTMLElement>('.fala-card-box .btn.plain')?.click();
  falaStop(ana);
  await settle();
  expect(moved()).toBe(false);
});

test('it stays for a greeting in passing, for a call from afar, and in a fight', async () => {
  falaSay(ana, 'oi1');
  await settle();
  expect(moved()).toBe(false);

  const far: Speaker = { ...ana, at: () => ({ x: player.pos.x, z: player.pos.z + 12 }) };
  falaSay(far, 'conta', () => {});
  await settle();
  expect(moved()).toBe(false);

  const back = nearestFoe.replace(() => player.pos);
  falaSay(ana, 'conta', () => {});
  await settle();
  expect(moved()).toBe(false);
  back();
  await settle();
  expect(moved()).toBe(true);
});
