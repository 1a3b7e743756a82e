// Who has which voice. `variant` and `pitch` (0 to 99) are the machine's; `size` makes it smaller and
// higher (above 1) or larger and deeper; `bright` and `low` cut it off, in Hz.
const CAST = {
  tonico: { variant: 'm3', pitch: 46, size: 1.12 },
  marta: { variant: 'f2', pitch: 52, size: 1.04, bright: 4600 },
  saturnino: { variant: 'm7', pitch: 62, size: 1.2, bright: 5200 },
  ze: { variant: 'm1', pitch: 30, size: 0.96, bright: 4200 },
};

/** Voices without a row of their own sound like nobody else all the same. */
function anybody(voice) {
  const woman = /f$/.test(voice);
  const n = [...voice].reduce((sum, letter) => sum + letter.charCodeAt(0), 0);
  return {
    variant: woman ? `f${1 + (n % 4)}` : `m${1 + (n % 7)}`,
    pitch: (woman ? 48 : 34) + (n % 5) * 5,
    size: (woman ? 1.1 : 1) + (n % 7) * 0.025,
  };
}

export const castOf = (voice) => CAST[voice] ?? anybody(voice);
