import { expect, test, vi } from 'vitest';
import { guardDoublePresses } from './double-press';

guardDoublePresses();

test('only the first press of a double click counts where another button appears under it', () => {
  const ask = document.createElement('button');
  const erase = document.createElement('button');
  document.body.append(ask, erase);
  const erased = vi.fn();
  erase.addEventListener('click', erased);
  let now = 1000;
  const press = (on: Element, after: number, detail = 1) => {
    now += after;
    const down = new PointerEvent('pointerdown', { bubbles: true, clientX: 9, clientY: 9 });
    Object.defineProperty(down, 'timeStamp', { value: now });
    on.dispatchEvent(down);
    on.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail }));
  };
  press(ask, 0);
  press(erase, 120);
  press(erase, 120); // three quick taps
  expect(erased).not.toHaveBeenCalled();
  press(erase, 600);
  press(erase, 90); // the same button, pressed fast
  expect(erased).toHaveBeenCalledTimes(2);
});
