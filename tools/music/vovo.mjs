import { openBand } from './band.mjs';
import { chords, picked, walked } from './hands.mjs';
import { bass, chime, flute, guitar, reeds } from './instruments.mjs';
import { melody } from './notes.mjs';

const TEA = melody(
  [
    'A4/1 C5/1 F5/1',
    'E5/2 C5/1',
    'D5/1 F5/1 Bb5/1',
    'A5/1 G5/2',
    'A5/1.5 G5/.5 F5/1',
    'E5/1 D5/2',
    'Bb4/1 D5/1 G5/1',
    'E5/3',
    'A4/1 C5/1 F5/1',
    'Eb5/2 C5/1',
    'D5/1 F5/1 Bb5/1',
    'Db6/1 Bb5/2',
    'A5/1.5 G5/.5 F5/1',
    'C6/1 A5/1 F#5/1',
    'G5/1 Bb5/.5 G5/.5 E5/1',
    'F5/3',
  ],
  3,
);
const TEA_CHORDS =
  'F | F/A | Bb | C7 | F | Dm | Gm | C7 | F | F7/A | Bb | Bbm | F/C | D7 | Gm C7 | F';

const LETTERS = melody(
  [
    'F5/2 E5/.5 D5/.5',
    'E5/2 A4/1',
    'D5/1 F5/1 A5/1',
    'G5/2 F5/1',
    'F5/1 D5/1 Bb4/1',
    'C5/2 F5/1',
    'D5/1 Bb4/1 G5/1',
    'G5/1 E5/1 C#5/1',
    'D5/1 A5/1.5 F5/.5',
    'Bb5/2 A5/.5 G5/.5',
    'G5/1 Bb5/1 E5/1',
    'A5/2 F5/1',
    'F5/1 D5/1 F5/1',
    'Ab5/2 F5/1',
    'A5/1 G5/1 F5/1',
    'G5/2 E5/1',
  ],
  3,
);
const LETTERS_CHORDS =
  'Dm | A7/C# | Dm/C | G7/B | Bb | F/A | Gm | A7 | Dm | Gm | C7 | F | Bb | Bdim | F/C | C7';

const lower = (notes, by = 12) => notes.map((note) => ({ ...note, midi: note.midi - by }));
const half = (notes) =>
  notes.filter(({ beat }) => beat >= 24).map((n) => ({ ...n, beat: n.beat - 24 }));
const halfOf = (text) => text.split('|').slice(8).join('|');

/** "Chá com a vovó": a slow waltz at the kitchen table. */
export function vovo() {
  const band = openBand({ bpm: 84, beatsInBar: 3, bars: 72, tail: 0.6 });

  const rock = (bar, text, pattern = '0 2 3 4 3 2', vol = 0.21) => {
    const row = chords(text, 3);
    band.play(guitar, picked(row, pattern), { bar, vol, pan: -0.22, room: 0.26, force: 0.4 });
    return row;
  };
  const ground = (bar, text) =>
    band.play(bass, walked(chords(text, 3), [[0, 2.6]]), { bar, vol: 0.14, room: 0.05 });
  const ringOut = (notes, bar, vol = 0.25) =>
    band.play(chime, notes, { bar, vol, pan: 0.25, room: 0.45, force: 0.4 });
  const hum = (notes, bar, vol = 0.23) =>
    band.play(flute, notes, { bar, vol, pan: 0.08, room: 0.45, force: 0.35 });
  const breathe = (bar, text, vol = 0.035) => {
    const held = chords(text, 3).flatMap(([beat, beats, [, , ...fingers]]) =>
      fingers.map((midi) => ({ beat, beats, midi })),
    );
    band.play(reeds, held, { bar, vol, pan: -0.1, room: 0.45, force: 0.2 });
  };

  rock(0, 'F | F/A | Bb | C7');
  ringOut(melody(['-/3', '-/3', '-/3', '-/1 E5/1 G5/1'], 3), 0, 0.12);

  rock(4, TEA_CHORDS);
  ground(4, TEA_CHORDS);
  ringOut(TEA, 4);

  rock(20, LETTERS_CHORDS, '0 - 234 - 23 -', 0.2);
  ground(20, LETTERS_CHORDS);
  breathe(20, LETTERS_CHORDS);
  hum(LETTERS, 20);

  // the guitar tells it again by itself, an octave lower
  rock(36, TEA_CHORDS, '0 - - 2 3 -', 0.18);
  breathe(36, TEA_CHORDS, 0.022);
  band.play(guitar, lower(TEA), { bar: 36, vol: 0.34, pan: 0.1, room: 0.3, force: 0.6, hold: 1.4 });
  ringOut(
    half(TEA).filter((_, i) => i % 3 === 2),
    44,
    0.08,
  );

  rock(52, halfOf(LETTERS_CHORDS));
  ground(52, halfOf(LETTERS_CHORDS));
  breathe(52, halfOf(LETTERS_CHORDS), 0.03);
  hum(half(LETTERS), 52);

  rock(60, halfOf(TEA_CHORDS));
  ground(60, halfOf(TEA_CHORDS));
  breathe(60, halfOf(TEA_CHORDS), 0.025);
  ringOut(half(TEA), 60);
  hum(lower(half(TEA)), 60, 0.1);

  rock(68, 'Bb | Bbm | F | F', '0 2 3 4 - -', 0.22);
  ground(68, 'Bb | Bbm | F | F');
  ringOut(melody(['D5/1 F5/2', 'Db5/1 F5/2', 'C5/1 F5/1 A5/1', 'F5/3'], 3), 68, 0.15);
  return band.finish();
}
