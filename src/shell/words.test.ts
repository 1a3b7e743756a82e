import { afterEach, expect, test } from 'vitest';
import { touch } from './controls/touch';
import { adaptTextToControls } from './words';

const touchBefore = touch.on;
afterEach(() => {
  touch.on = touchBefore;
});

test.each([
  ['Veja no Construir', 'Veja nas Obras', 'Veja no Construir'],
  ['Na composteira (Construir).', 'Na composteira (Obras).', 'Na composteira (Construir).'],
  ['Livre (Construir > Animais)', 'Livre (Obras > Animais)', 'Livre (Construir > Animais)'],
  ['Construir galinheiro (B)', 'Construir galinheiro', 'Construir galinheiro (B)'],
  ['Clique nele (ou Tab) agora', 'Toque nele agora', 'Clique nele (ou Tab) agora'],
  ['Clique aqui, ou toque ali', 'Toque aqui, ou toque ali', 'Clique aqui, ou clique ali'],
  ['Você abre tocando nele', 'Você abre tocando nele', 'Você abre clicando nele'],
])('%s', (text, touchText, mouseText) => {
  touch.on = true;
  expect(adaptTextToControls(text)).toBe(touchText);
  touch.on = false;
  expect(adaptTextToControls(text)).toBe(mouseText);
});
