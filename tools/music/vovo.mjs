import { createMixer } from './band.mjs';
import { createBassNotes, createPickedNotes, parseChords } from './chords.mjs';
import { accordionSound, bassSound, chimeSound, fluteSound, guitarSound } from './instruments.mjs';
import { parseMelody } from './notes.mjs';

const THEME = parseMelody(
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
const THEME_CHORDS =
  'F | F/A | Bb | C7 | F | Dm | Gm | C7 | F | F7/A | Bb | Bbm | F/C | D7 | Gm C7 | F';

const SECOND_THEME = parseMelody(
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
const SECOND_THEME_CHORDS =
  'Dm | A7/C# | Dm/C | G7/B | Bb | F/A | Gm | A7 | Dm | Gm | C7 | F | Bb | Bdim | F/C | C7';

const transposeDown = (notes, semitones = 12) =>
  notes.map((note) => ({ ...note, midi: note.midi - semitones }));
const secondHalfOfNotes = (notes) =>
  notes.filter(({ beat }) => beat >= 24).map((note) => ({ ...note, beat: note.beat - 24 }));
const secondHalfOfChords = (chordText) => chordText.split('|').slice(8).join('|');

/** Composes "Chá com a vovó", a slow waltz. */
export function composeTeaWaltz() {
  const mixer = createMixer({ bpm: 84, beatsInBar: 3, bars: 72, tailSeconds: 0.6 });

  const playGuitar = (bar, chordText, pattern = '0 2 3 4 3 2', volume = 0.21) => {
    const chords = parseChords(chordText, 3);
    mixer.playNotes(guitarSound, createPickedNotes(chords, pattern), {
      bar,
      volume,
      pan: -0.22,
      reverb: 0.26,
      force: 0.4,
    });
    return chords;
  };
  const playBass = (bar, chordText) =>
    mixer.playNotes(bassSound, createBassNotes(parseChords(chordText, 3), [[0, 2.6]]), {
      bar,
      volume: 0.14,
      reverb: 0.05,
    });
  const playChime = (notes, bar, volume = 0.25) =>
    mixer.playNotes(chimeSound, notes, { bar, volume, pan: 0.25, reverb: 0.45, force: 0.4 });
  const playFlute = (notes, bar, volume = 0.23) =>
    mixer.playNotes(fluteSound, notes, { bar, volume, pan: 0.08, reverb: 0.45, force: 0.35 });
  const playAccordion = (bar, chordText, volume = 0.035) => {
    const heldNotes = parseChords(chordText, 3).flatMap(([beat, beats, [, , ...fingerNotes]]) =>
      fingerNotes.map((midi) => ({ beat, beats, midi })),
    );
    mixer.playNotes(accordionSound, heldNotes, {
      bar,
      volume,
      pan: -0.1,
      reverb: 0.45,
      force: 0.2,
    });
  };

  playGuitar(0, 'F | F/A | Bb | C7');
  playChime(parseMelody(['-/3', '-/3', '-/3', '-/1 E5/1 G5/1'], 3), 0, 0.12);

  playGuitar(4, THEME_CHORDS);
  playBass(4, THEME_CHORDS);
  playChime(THEME, 4);

  playGuitar(20, SECOND_THEME_CHORDS, '0 - 234 - 23 -', 0.2);
  playBass(20, SECOND_THEME_CHORDS);
  playAccordion(20, SECOND_THEME_CHORDS);
  playFlute(SECOND_THEME, 20);

  // the guitar repeats the melody, an octave lower
  playGuitar(36, THEME_CHORDS, '0 - - 2 3 -', 0.18);
  playAccordion(36, THEME_CHORDS, 0.022);
  mixer.playNotes(guitarSound, transposeDown(THEME), {
    bar: 36,
    volume: 0.34,
    pan: 0.1,
    reverb: 0.3,
    force: 0.6,
    holdFactor: 1.4,
  });
  playChime(
    secondHalfOfNotes(THEME).filter((_, i) => i % 3 === 2),
    44,
    0.08,
  );

  playGuitar(52, secondHalfOfChords(SECOND_THEME_CHORDS));
  playBass(52, secondHalfOfChords(SECOND_THEME_CHORDS));
  playAccordion(52, secondHalfOfChords(SECOND_THEME_CHORDS), 0.03);
  playFlute(secondHalfOfNotes(SECOND_THEME), 52);

  playGuitar(60, secondHalfOfChords(THEME_CHORDS));
  playBass(60, secondHalfOfChords(THEME_CHORDS));
  playAccordion(60, secondHalfOfChords(THEME_CHORDS), 0.025);
  playChime(secondHalfOfNotes(THEME), 60);
  playFlute(transposeDown(secondHalfOfNotes(THEME)), 60, 0.1);

  playGuitar(68, 'Bb | Bbm | F | F', '0 2 3 4 - -', 0.22);
  playBass(68, 'Bb | Bbm | F | F');
  playChime(parseMelody(['D5/1 F5/2', 'Db5/1 F5/2', 'C5/1 F5/1 A5/1', 'F5/3'], 3), 68, 0.15);
  return mixer.finish();
}
