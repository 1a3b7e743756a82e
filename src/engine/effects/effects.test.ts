import { beforeEach, describe, expect, test } from 'vitest';
import { leaveFarm } from '../core/later';
import { view } from '../core/page';
import { set } from '../core/set';
import { camera, toScreen } from '../core/stage';
import { banner } from './banner';
import { floaters, floatText, updateFloaters } from './floaters';
import { burst, particles, updateParticles } from './particles';
import { fx, ringFx, updateFx } from './rings';
import { quake, shake } from './shake';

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

test('a floating text rises 1.5 m/s from its point, drifts, pops and fades, also when the camera has moved', () => {
  camera.position.set(0, 5, 12);
  camera.lookAt(0, 1, 0);
  camera.updateMatrixWorld();
  floatText(here, 'mmmm', '', 1);
  const [text] = floaters;
  if (!text) throw new Error('no text');
  const { element, dx } = text;
  updateFloaters(0);
  const wide = element.offsetWidth;
  const moving = element.getAnimations().filter(({ playState }) => playState !== 'paused');
  const at = (share: number) => {
    for (const one of moving) {
      one.pause();
      one.currentTime = 1000 * share;
    }
    const { left, top, width, height } = element.getBoundingClientRect();
    const to = toScreen(here.x + dx * share, here.y + 1.5 * share, here.z);
    expect(Math.hypot(left + width / 2 - to.x, top + height / 2 - to.y)).toBeLessThan(3);
    return [width / wide, Number(getComputedStyle(element).opacity)].map((n) => n.toFixed(2));
  };
  expect(at(0.06)).toEqual(['0.90', '1.00']);
  expect(at(0.12)).toEqual(['1.20', '1.00']);
  camera.position.x = 0.5;
  camera.updateMatrixWorld();
  updateFloaters(0);
  expect(at(0.5)).toEqual(['1.00', '1.00']);
  expect(at(0.8)).toEqual(['1.00', '0.50']);
  leaveFarm();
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
  expect(quake.amount).toBe(0.3);
  quake.amount = 0;
  view.reduceMotion = true;
  shake(1);
  view.reduceMotion = false;
  quake.wanted = false;
  shake(1);
  quake.wanted = true;
  expect(quake.amount).toBe(0);
});
