import {
  Mesh,
  MeshLambertMaterial,
  OrthographicCamera,
  PlaneGeometry,
  PointLight,
  Scene,
  WebGLRenderer,
  WebGLRenderTarget,
} from 'three';
import { afterEach, describe, expect, test, vi } from 'vitest';
import { lightIntensity } from './colours';
import { hook } from './hook';
import { angDiff, clamp, damp, easeInOut, lerpAngle } from './maths';
import { showError } from './page';
import { mulberry32, noise2 } from './random';
import { patchShader } from './shaders';
import { gBox, gCyl } from './shapes';
import { camera, toScreen } from './stage';
import { everySeconds } from './steps';
import { articleOf, countWithName, falta, plural } from './texts';

describe('a hook', () => {
  test('calls the newest version everywhere, and a replacement can be undone', () => {
    const messages: string[] = [];
    const greet = hook((name: string) => void messages.push(`hello ${name}`));
    const kept = greet;
    greet.wrap((inner) => (name) => {
      inner(name);
      messages.push('bye');
    });
    const restore = greet.replace((name) => void messages.push(`shh ${name}`));
    kept('Ana');
    restore();
    kept('Ana');
    expect(messages).toEqual(['shh Ana', 'hello Ana', 'bye']);
  });

  test('keeps wraps that were added before it got its implementation', () => {
    const say = hook((n: number) => `nobody ${n}`);
    say.wrap((inner) => (n) => `<${inner(n)}>`);
    expect(say(1)).toBe('<nobody 1>');
    say.answer((n) => `owner ${n}`);
    expect(say(2)).toBe('<owner 2>');
    expect(() => say.answer(() => '')).toThrow();
  });

  test('lets several replacements end in any order', () => {
    const say = hook(() => 'owner');
    const endA = say.replace(() => 'a');
    const endB = say.replace(() => 'b');
    endA();
    expect(say()).toBe('b');
    endB();
    endB();
    expect(say()).toBe('owner');
  });
});

test.each([
  ['a fast device', 1 / 144, 41],
  ['a slow device', 0.07, 41],
  ['frames that are longer than the interval', 0.5, 20],
])(
  'a step with an interval of a quarter of a second runs that often: %s',
  (_, dt, expectedRuns) => {
    const passed: number[] = [];
    const step = everySeconds(0.25, (seconds) => void passed.push(seconds));
    step(dt);
    expect(passed).toEqual([dt]);
    for (let time = dt; time < 10 - dt / 2; time += dt) step(dt);
    expect(Math.abs(passed.length - expectedRuns)).toBeLessThan(2);
    expect(passed.reduce((sum, seconds) => sum + seconds)).toBeCloseTo(10, 0);
  },
);

describe('maths', () => {
  test('clamp, angles and easing functions return the right values', () => {
    expect([clamp(5, 0, 1), clamp(-1, 0, 1), clamp(0.5, 0, 1)]).toEqual([1, 0, 0.5]);
    // the shorter turn crosses ±π instead of 0
    expect(lerpAngle(3, -3, 0.5)).toBeCloseTo(Math.PI, 5);
    expect(angDiff(0.1, 2 * Math.PI - 0.1)).toBeCloseTo(-0.2, 9);
    expect(easeInOut(0.25) + easeInOut(0.75)).toBeCloseTo(1, 9);
    expect((1 - damp(5, 0.02)) ** 2).toBeCloseTo(1 - damp(5, 0.04), 9);
  });

  test('the seeded random generator keeps its sequence, on which saved trees and rocks depend', () => {
    const next = mulberry32(4242);
    const first = [next(), next(), next()];
    const again = mulberry32(4242 + 2 ** 32);
    expect([again(), again(), again()]).toEqual(first);
    expect(mulberry32(1)()).toBeCloseTo(0.62707394058816, 12);
    for (const n of first) expect(n).toBeGreaterThanOrEqual(0);
    expect(noise2(3.999999, 2)).toBeCloseTo(noise2(4, 2), 4);
  });
});

test.each([
  ['Rede de cipó', 'a', '2 redes de cipó'],
  ['Pão de queijo', 'o', '2 pães de queijo'],
  ['Estacas afiadas', 'as', '2 estacas afiadas'],
  ['Pregos do capitão', 'os', '2 pregos do capitão'],
  ['Ração', 'a', '2 rações'],
  ['Leitão', 'o', '2 leitões'],
  ['Missão da cooperativa', 'a', '2 missões da cooperativa'],
  ['Mula sem cabeça', 'a', '2 mulas sem cabeça'],
  ['Corpo-seco', 'o', '2 corpos-secos'],
  ['Cogumelo azul', 'o', '2 cogumelos azuis'],
  ['Girassol', 'o', '2 girassóis'],
  ['Túnel da montanha', 'o', '2 túneis da montanha'],
  ['Lobisomem', 'o', '2 lobisomens'],
  ['Mel', 'o', '2 potes de mel'],
  ['Fubá', 'o', '2 fubás'],
])('a name gets the right article and plural: %s', (name, the, two) => {
  expect([articleOf(name), countWithName(2, name)]).toEqual([the, two]);
});

test('a large number is formatted with a point between the thousands', () => {
  expect(plural(10684, 'moeda', 'moedas')).toBe('10.684 moedas');
});

test('`falta` chooses the singular or plural verb by the first number', () => {
  expect([countWithName(1, 'Pedra'), countWithName(1500, 'moeda')].map(falta)).toEqual([
    'falta 1 pedra',
    'faltam 1.500 moedas',
  ]);
  expect(['1', '10', '1 h 20 min', '45 s'].map((what) => falta(what).split(' ')[0])).toEqual([
    'falta',
    'faltam',
    'falta',
    'faltam',
  ]);
});

test('geometries with equal measurements are the same object', () => {
  expect(gCyl(0.1, 0.1, 1, 8)).toBe(gCyl(0.1, 0.1, 1, 8));
  expect(gCyl(0.1, 0.1, 1, 9)).not.toBe(gCyl(0.1, 0.1, 1, 8));
  expect(gBox(0.1 + 0.2, 1, 1)).not.toBe(gBox(0.3, 1, 1));
});

test('`toScreen` returns where the camera shows a world point', () => {
  camera.position.set(0, 0, 10);
  camera.lookAt(0, 0, 0);
  camera.updateMatrixWorld();
  expect({ ...toScreen(0, 0, 0) }).toEqual({
    x: window.innerWidth / 2,
    y: window.innerHeight / 2,
    isInFront: true,
  });
  expect(toScreen(0, 0, 20).isInFront).toBe(false);
});

test('patching a shader throws an error if the code to replace is missing', () => {
  expect(patchShader('a = size;', 'size', 'wide')).toBe('a = wide;');
  expect(() => patchShader('a = size;', 'length', 'wide')).toThrow('length');
});

test("a lamp's light falls to zero at its range, as its decay says", () => {
  const renderer = new WebGLRenderer();
  const target = new WebGLRenderTarget(1, 1);
  const scene = new Scene();
  scene.add(new Mesh(new PlaneGeometry(0.1, 0.1), new MeshLambertMaterial()));
  const lamp = new PointLight(0xffffff, lightIntensity(1), 10);
  scene.add(lamp);
  const testCamera = new OrthographicCamera(-0.01, 0.01, 0.01, -0.01, 0.1, 50);
  testCamera.position.z = 20;
  const brightness = (distance: number, decay: number) => {
    lamp.position.z = distance;
    lamp.decay = decay;
    renderer.setRenderTarget(target);
    renderer.render(scene, testCamera);
    const pixel = new Uint8Array(4);
    renderer.readRenderTargetPixels(target, 0, 0, 1, 1, pixel);
    return (pixel[0] ?? 0) / 255;
  };
  expect(brightness(1, 1)).toBeCloseTo(0.9, 1);
  expect(brightness(5, 1)).toBeCloseTo(0.5, 2);
  expect(brightness(5, 2)).toBeCloseTo(0.25, 2);
  expect(brightness(10, 1)).toBe(0);
  target.dispose();
  renderer.dispose();
});

describe('without WebGL', () => {
  afterEach(() => vi.restoreAllMocks());

  test('the player reads what to do', async () => {
    vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(null);
    vi.spyOn(console, 'error').mockReturnValue();
    const showErrorSpy = vi.fn();
    showError.replace(showErrorSpy);
    const { createRenderer } = await import('./stage');
    expect(createRenderer()).toBe(false);
    expect(showErrorSpy).toHaveBeenCalledExactlyOnceWith(
      'Seu navegador não conseguiu iniciar o 3D (WebGL). Tente outro navegador ou ative a aceleração de hardware.',
    );
  });
});
