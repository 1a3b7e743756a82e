import { touch } from './controls/touch';

/** Replacements for touch screens, where there are no keys to press. */
const TOUCH_WORDS: [RegExp, string][] = [
  [/Aperte <b>B<\/b>/g, 'Toque em <b>Obras</b>'],
  [/ \((?:B|R|G|Esc|ou Tab)\)/g, ''],
  [/ · <b>(?:R|G|Esc)<\/b> [a-zà-ú]+/g, ''],
  [/\b([Nn])o Construir\b/g, '$1as Obras'],
  [/\b([Ee]m) Construir\b/g, '$1 Obras'], // no lookbehind: browsers without it wouldn't even show the start screen
  [/\bConstruir(?= >|, no topo|\))/g, 'Obras'],
  [/\bclique\b/g, 'toque'],
  [/\bClique\b/g, 'Toque'],
  [/\bclicar ou apertar uma tecla\b/g, 'tocar na tela'],
];
const MOUSE_WORDS: [RegExp, string][] = [
  [/\btoque\b/g, 'clique'],
  [/\bToque\b/g, 'Clique'],
  [/\btocando\b/g, 'clicando'],
];

/** Adapts a text to the current controls: "toque" on a touch screen, "clique" with a mouse. */
export const adaptTextToControls = (text: string) =>
  (touch.on ? TOUCH_WORDS : MOUSE_WORDS).reduce(
    (result, [from, to]) => result.replace(from, to),
    text,
  );
