import { openBand } from './band.mjs';
import { chords, picked, walked } from './hands.mjs';
import { bass, drum, flute, guitar, knock, reeds, seeds, viola } from './instruments.mjs';
import { below, melody } from './notes.mjs';

/** G major */
const SCALE = [7, 9, 11, 0, 2, 4, 6];

const THEME = melody(
  [
    'D5/1 B4/.5 D5/.5 G5/1.5 F#5/.5',
    'E5/1.5 G5/.5 E5/1 D5/1',
    'D5/1 B4/.5 D5/.5 C5/1 B4/1',
    'A4/3 -/1',
    'D5/1 B4/.5 D5/.5 G5/1.5 A5/.5',
    'B5/1.5 A5/.5 G5/1 E5/1',
    'G5/1 E5/.5 C5/.5 D5/1 F#5/1',
    'G5/3 -/1',
  ],
  4,
);
const THEME_CHORDS = 'G | C | G/B | D7 | G | C | Am D7 | G';

/** The same walk with small detours, for when it has been heard twice. */
const THEME_AGAIN = melody(
  [
    'D5/.5 E5/.5 D5/.5 B4/.5 G5/1.5 F#5/.5',
    'E5/1 G5/.5 A5/.5 G5/.5 E5/.5 D5/1',
    'B4/.5 C5/.5 D5/1 G5/.5 D5/.5 B4/1',
    'A4/2 C5/.5 B4/.5 A4/1',
    'B4/.5 C5/.5 D5/1 G5/1.5 A5/.5',
    'B5/1 D6/.5 B5/.5 A5/.5 G5/.5 E5/1',
    'G5/.5 A5/.5 G5/.5 E5/.5 F#5/1 A5/1',
    'G5/3 -/1',
  ],
  4,
);

/** Where the first voice takes breath, another one answers. */
const ANSWERS = melody(
  [
    '-/4',
    '-/4',
    '-/4',
    '-/1 F#5/.5 A5/.5 C6/1 A5/.5 F#5/.5',
    'G5/2 -/2',
    '-/4',
    '-/4',
    '-/1 B4/.5 D5/.5 E5/1 D5/1',
  ],
  4,
);

const HILLS = melody(
  [
    'G5/1.5 F#5/.5 E5/1 B5/1',
    'A5/.5 F#5/.5 D5/2 -/1',
    'E5/1.5 D5/.5 C5/1 G5/1',
    'F#5/.5 D5/.5 B4/2 -/1',
    'C5/1 E5/.5 A5/.5 G5/1.5 E5/.5',
    'F5/1.5 G5/.5 A5/1 C6/1',
    'B5/1.5 G5/.5 E5/1 G5/1',
    'A5/2 F#5/1 -/1',
  ],
  4,
);
const HILLS_CHORDS = 'Em | Bm | C | G | Am | F | G/D | D7';

/** Noon rest: the bass goes down step by step and the country guitar is alone with it. */
const SHADE = melody(
  [
    'B4/.5 D5/.5 G5/1 D5/.5 B4/.5 D5/1',
    'A4/.5 D5/.5 F#5/1 D5/.5 A4/.5 D5/1',
    'A4/.5 C5/.5 F5/1 C5/.5 A4/.5 C5/1',
    'G4/.5 C5/.5 E5/1 C5/.5 G4/.5 C5/1',
    'G4/.5 C5/.5 Eb5/1 D5/.5 C5/.5 G4/1',
    'G4/.5 B4/.5 D5/1 E5/.5 D5/.5 B4/1',
    'A4/.5 C#5/.5 E5/1 G5/1.5 E5/.5',
    'F#5/1 D5/.5 C5/.5 A4/2',
  ],
  4,
);
const SHADE_CHORDS = 'G | D/F# | F | C/E | Cm/Eb | G/D | A7/C# | D7';
const SHADE_LINE = melody(['B4/4', 'A4/4', 'A4/4', 'G4/4', 'G4/4', 'G4/4', 'G4/4', 'F#4/3 -/1'], 4);

/** "Campo de girassóis": a morning in the field, unhurried. */
export function girassois() {
  const band = openBand({ bpm: 90, beatsInBar: 4, bars: 62, tail: 1 });

  const strum = (bar, text, pattern, vol = 0.22) =>
    band.play(guitar, picked(chords(text, 4), pattern), { bar, vol, pan: -0.3, room: 0.22 });
  const ground = (bar, text) =>
    band.play(
      bass,
      walked(chords(text, 4), [
        [0, 1.4],
        [1.5, 1.3],
        [3, 0.9],
      ]),
      {
        bar,
        vol: 0.18,
        room: 0.04,
      },
    );
  const sing = (notes, bar, vol = 0.27) =>
    band.play(flute, notes, { bar, vol, pan: 0.12, room: 0.42, force: 0.5 });
  const pluck = (notes, bar, vol = 0.2) =>
    band.play(viola, notes, { bar, vol, pan: 0.36, room: 0.28, hold: 1.3 });
  /** Long notes of the chord's fingers. */
  const breathe = (bar, text, vol = 0.05) => {
    const held = chords(text, 4).flatMap(([beat, beats, [, , ...fingers]]) =>
      fingers.map((midi) => ({ beat, beats, midi })),
    );
    band.play(reeds, held, { bar, vol, pan: -0.1, room: 0.4, force: 0.3 });
  };
  /** The walk of a small horse. */
  const trot = (bar, bars, vol = 1) => {
    for (let beat = bar * 4; beat < (bar + bars) * 4; beat += 4) {
      for (const [at, force] of [
        [0, 0.8],
        [1.5, 0.5],
        [3, 0.3],
      ]) {
        band.put(drum(force), beat + at, { vol: 0.2 * vol * (0.5 + force / 2), room: 0.1 });
      }
      band.put(knock(), beat + 2, { vol: 0.07 * vol, pan: -0.3, room: 0.3 });
      for (let half = 0; half < 8; half++) {
        const force = half % 2 ? 0.7 : 0.35;
        band.put(seeds(force), beat + half / 2, { vol: 0.2 * vol * force, pan: 0.5, room: 0.15 });
      }
    }
  };

  const EASY = '0 2 3 1 4 3 2 3';
  const FULL = '0 2 34 1 23 4 12 3';

  strum(0, 'G | C | G | D7', EASY);
  pluck(melody(['-/4', '-/4', '-/2 B4/.5 D5/.5 G5/1', 'F#5/1.5 E5/.5 D5/1 C5/1'], 4), 0, 0.15);

  strum(4, THEME_CHORDS, EASY);
  ground(4, THEME_CHORDS);
  sing(THEME, 4);

  strum(12, THEME_CHORDS, FULL);
  ground(12, THEME_CHORDS);
  trot(12, 8, 0.8);
  pluck(THEME, 12);
  pluck(below(THEME, SCALE, chords(THEME_CHORDS, 4)), 12, 0.15);
  sing(ANSWERS, 12, 0.16);

  strum(20, HILLS_CHORDS, EASY);
  ground(20, HILLS_CHORDS);
  breathe(20, HILLS_CHORDS);
  trot(20, 8, 0.7);
  sing(HILLS, 20);

  strum(28, THEME_CHORDS, FULL);
  ground(28, THEME_CHORDS);
  trot(28, 8);
  sing(THEME_AGAIN, 28);
  pluck(below(THEME_AGAIN, SCALE, chords(THEME_CHORDS, 4)), 28, 0.12);

  strum(36, SHADE_CHORDS, '0 - 3 - 1 - 4 -', 0.2);
  breathe(36, SHADE_CHORDS, 0.026);
  pluck(SHADE, 36, 0.22);
  sing(SHADE_LINE.slice(4), 36, 0.1);

  strum(44, HILLS_CHORDS, FULL);
  ground(44, HILLS_CHORDS);
  breathe(44, HILLS_CHORDS, 0.045);
  trot(44, 8, 0.8);
  pluck(HILLS, 44, 0.16);
  sing(below(HILLS, SCALE, chords(HILLS_CHORDS, 4)), 44, 0.17);

  strum(52, THEME_CHORDS, FULL);
  ground(52, THEME_CHORDS);
  breathe(52, THEME_CHORDS, 0.03);
  trot(52, 8, 0.9);
  sing(THEME, 52);
  pluck(below(THEME, SCALE, chords(THEME_CHORDS, 4)), 52, 0.14);

  strum(60, 'C | G', '0 2 3 4 - - - -');
  band.play(bass, melody(['C3/4', 'G2/4'], 4), { bar: 60, vol: 0.2 });
  sing(melody(['E5/1.5 G5/.5 E5/2', 'D5/4'], 4), 60, 0.16);
  pluck(melody(['-/4', 'G4/.5 B4/.5 D5/.5 G5/2.5'], 4), 60, 0.14);
  return band.finish();
}
