import { beforeEach, describe, expect, test } from 'vitest';
import { leaveFarm } from '../core/later';
import { view } from '../core/page';
import { set } from '../core/set';
import { banner } from './banner';
import { floaters, floatText, updateFloaters } from './floaters';
import { burst, particles, updateParticles } from './particles';
import { fx, ringFx, updateFx } from './rings';
import { cameraShake, shake } from './shake';

const here = { x: 1, y: 1, z: 1 };

describe('particles', () => {
  beforeEach(() => updateParticles(99));

  test('never more than 321 at once', () => {
    burst(here, 0xffffff, 300, 1, 1, 1);
    burst(here, 0xffffff, 50, 1, 1, 1);
    expect(particles.length).toBe(321);
  });

  test('bounce on the ground and fly again', () => {
    burst(here, 0xff0000, 1, 0, 0, 9);
    const [p] = particles;
    if (!p) throw new Error('no particle');
    set(p, { y: 0.07, vx: 1, vy: -10, vz: 0 });
    updateParticles(0.01);
    expect(p.y).toBe(0.06);
    expect(p.vy).toBeCloseTo(10.16 * 0.35, 6);
    expect(p.vx).toBeCloseTo(0.6, 6);
    updateParticles(99);
    burst(here, 0x00ff00, 1, 0, 0, 9);
    expect(particles[0]).toBe(p);
    expect(p.t).toBe(0);
  });
});

test('a ring spreads, fades and leaves', () => {
  ringFx(here, 0xffffff, 1, 3, 0.5);
  const ring = fx[0]?.mesh;
  updateFx(0.25);
  expect(ring?.scale.x).toBeCloseTo(2.75, 6);
  expect(ring?.material.opacity).toBeCloseTo(0.4, 6);
  updateFx(0.25);
  expect(fx.length).toBe(0);
  expect(ring?.parent).toBeNull();
});

test('a floating text is text, lives 0.9 s and begins to fade at 60 %', () => {
  floatText(here, '<b>+3</b>', 'gold');
  const element = floaters[0]?.element;
  expect(element?.className).toBe('dmg gold');
  expect(element?.textContent).toBe('<b>+3</b>');
  updateFloaters(0.53);
  expect(element?.isConnected).toBe(true);
  updateFloaters(0.38);
  expect(element?.isConnected).toBe(false);
  floatText(here, 'a');
  leaveFarm();
  expect(document.querySelectorAll('.dmg').length).toBe(0);
});

describe('a bad page asks for effects without end', () => {
  const asked = [1e9, -1, 'x' as unknown as number];
  test.each([
    ['rings', () => fx.length, 60, (s: number) => ringFx(here, 0, 1, 2, s), updateFx],
    [
      'texts',
      () => floaters.length,
      80,
      (s: number) => floatText(here, 'a', '', s),
      updateFloaters,
    ],
    [
      'particles',
      () => particles.length,
      321,
      (s: number) => burst(here, 0, 1e9, 1, 1, s),
      updateParticles,
    ],
  ] as const)('%s', (_, now, most, show, update) => {
    for (const seconds of asked) {
      for (let n = 0; n < 1000; n++) show(seconds);
      expect(now(), `${seconds}`).toBeLessThanOrEqual(most);
      update(6.1);
      expect(now(), `${seconds}`).toBe(0);
    }
  });
});

test('a banner replaces the one showing and starts anew', () => {
  (document.getElementById('hud') as HTMLElement).hidden = false;
  banner('Dia 1', 'Bem-vindo de volta');
  const box = document.getElementById('banner') as HTMLElement;
  const first = box.getAnimations()[0];
  if (first) first.currentTime = 1000;
  banner('Anoiteceu');
  expect(box.textContent?.trim()).toBe('Anoiteceu');
  expect(Number(box.getAnimations()[0]?.currentTime)).toBeLessThan(500);
});

test('a weaker shake leaves the stronger one, and some players want none', () => {
  shake(0.3);
  shake(0.1);
  expect(cameraShake.amount).toBe(0.3);
  cameraShake.amount = 0;
  view.reduceMotion = true;
  shake(1);
  view.reduceMotion = false;
  cameraShake.wanted = false;
  shake(1);
  cameraShake.wanted = true;
  expect(cameraShake.amount).toBe(0);
});
