// Who has which voice. `variant` and `pitch` (0 to 99) are the machine's; `size` makes it smaller and
// higher (above 1) or larger and deeper; `bright` and `low` cut it off, in Hz.
const captain = { variant: 'm6', pitch: 10, size: 0.87, bright: 3900 };
const granny = { variant: 'f4', pitch: 38, size: 0.98, bright: 3700 };

const CAST = {
  tonico: { variant: 'm3', pitch: 46, size: 1.12 },
  marta: { variant: 'f2', pitch: 52, size: 1.04, bright: 4600 },
  saturnino: { variant: 'm7', pitch: 62, size: 1.2, bright: 5200 },
  ze: { variant: 'm1', pitch: 30, size: 0.96, bright: 4200 },
  // the port: two of them also speak of the chain of missions
  bento: captain,
  pp_bento: captain,
  lourdes: granny,
  pp_lourdes: granny,
  pp_nina: { variant: 'f2', pitch: 64, size: 1.16 },
  pp_zeca: { variant: 'm3', pitch: 66, size: 1.3, bright: 5600 },
  pp_beto: { variant: 'm4', pitch: 40, size: 1.02, bright: 6000, low: 170 },
  pp_isa: { variant: 'f3', pitch: 50, size: 1.07, bright: 4000 },
  pp_tiao: { variant: 'm5', pitch: 24, size: 0.92, bright: 4400 },
  pp_lia: { variant: 'f1', pitch: 82, size: 1.42, bright: 6200 },
  // the valley's village
  vale_juca: { variant: 'm1', pitch: 22, size: 0.94, bright: 4000 },
  vale_cida: { variant: 'f2', pitch: 56, size: 1.08, bright: 5400 },
  vale_rosa: { variant: 'f4', pitch: 38, size: 0.99, bright: 4200 },
  vale_otavio: { variant: 'm7', pitch: 34, size: 0.98, bright: 5200 },
  vale_lino: { variant: 'm3', pitch: 78, size: 1.4, bright: 6200 },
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
