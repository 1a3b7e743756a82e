// The characters' voices. `variant` and `pitch` (0 to 99) are settings of espeak-ng. `size` is the playback speed:
// above 1, the speaker sounds smaller. `maxFrequency` and `minFrequency` are in Hz.
const captain = { variant: 'm6', pitch: 10, size: 0.87, maxFrequency: 3900 };
const granny = { variant: 'f4', pitch: 38, size: 0.98, maxFrequency: 3700 };

const SPEAKERS = {
  tonico: { variant: 'm3', pitch: 46, size: 1.12 },
  marta: { variant: 'f2', pitch: 52, size: 1.04, maxFrequency: 4600 },
  saturnino: { variant: 'm7', pitch: 62, size: 1.2, maxFrequency: 5200 },
  ze: { variant: 'm1', pitch: 30, size: 0.96, maxFrequency: 4200 },
  // people in the port. Each key is the folder with the person's recordings. Bento and Lourdes have a second folder,
  // without `pp_`, for missions.
  bento: captain,
  pp_bento: captain,
  lourdes: granny,
  pp_lourdes: granny,
  pp_nina: { variant: 'f2', pitch: 64, size: 1.16 },
  pp_zeca: { variant: 'm3', pitch: 66, size: 1.3, maxFrequency: 5600 },
  pp_beto: { variant: 'm4', pitch: 40, size: 1.02, maxFrequency: 6000, minFrequency: 170 },
  pp_isa: { variant: 'f3', pitch: 50, size: 1.07, maxFrequency: 4000 },
  pp_tiao: { variant: 'm5', pitch: 24, size: 0.92, maxFrequency: 4400 },
  pp_lia: { variant: 'f1', pitch: 82, size: 1.42, maxFrequency: 6200 },
  // people in the valley's village
  vale_juca: { variant: 'm1', pitch: 22, size: 0.94, maxFrequency: 4000 },
  vale_cida: { variant: 'f2', pitch: 56, size: 1.08, maxFrequency: 5400 },
  vale_rosa: { variant: 'f4', pitch: 38, size: 0.99, maxFrequency: 4200 },
  vale_otavio: { variant: 'm7', pitch: 34, size: 0.98, maxFrequency: 5200 },
  vale_lino: { variant: 'm3', pitch: 78, size: 1.4, maxFrequency: 6200 },
};

/** Returns settings for a voice that isn't in the table, derived from its name. Names that end in "f" are women. */
function createSpeaker(voice) {
  const isWoman = /f$/.test(voice);
  const letterSum = [...voice].reduce((sum, letter) => sum + letter.charCodeAt(0), 0);
  return {
    variant: isWoman ? `f${1 + (letterSum % 4)}` : `m${1 + (letterSum % 7)}`,
    pitch: (isWoman ? 48 : 34) + (letterSum % 5) * 5,
    size: (isWoman ? 1.1 : 1) + (letterSum % 7) * 0.025,
  };
}

export const findSpeaker = (voice) => SPEAKERS[voice] ?? createSpeaker(voice);
