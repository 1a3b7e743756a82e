/*
 * Builds a 62-bar piece in 4/4 by placing notes and percussion into one mixer, and returns its
 * finished left and right channels. Melodies and chord texts are parsed into beats counted from
 * their own start, and the small play functions move them to a bar of the piece. The
 * accompaniments and second voices use the same chord texts, so these must stay as long as their
 * melodies. The instruments and the mixer draw random numbers as sounds are added, so moving a
 * call also slightly changes the sounds after it.
 */
import { createMixer } from './band.mjs';
import { createBassNotes, createPickedNotes, parseChords } from './chords.mjs';
import {
  accordionSound,
  bassSound,
  countryGuitarSound,
  drumSound,
  fluteSound,
  guitarSound,
  knockSound,
  shakerSound,
} from './instruments.mjs';
import { addSecondVoice, parseMelody } from './notes.mjs';

/** The notes of G major, in semitones above C. */
const G_MAJOR = [7, 9, 11, 0, 2, 4, 6];

/**
 * Each string is one bar, and its lengths must add up to 4 beats: 1 + .5 + .5 + 1.5 + .5 in the
 * first. A wrong sum would shift the later notes against the chords.
 */
const THEME = parseMelody(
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
/**
 * Eight bars, like the melody. Am and D7 share the seventh, so each lasts 2 beats.
 */
const THEME_CHORDS = 'G | C | G/B | D7 | G | C | Am D7 | G';

/** A variation of `THEME`. It is played when the theme comes for the third time. */
const THEME_VARIATION = parseMelody(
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

/** A second melody that fills the rests of `THEME`. */
const FLUTE_ANSWERS = parseMelody(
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

const SECOND_THEME = parseMelody(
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
const SECOND_THEME_CHORDS = 'Em | Bm | C | G | Am | F | G/D | D7';

/** Melody of the quiet middle part, for the country guitar. */
const QUIET_PART = parseMelody(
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
/**
 * The first string of each shape makes the bass step down by semitones, from G to C#, before it
 * rises to D.
 */
const QUIET_CHORDS = 'G | D/F# | F | C/E | Cm/Eb | G/D | A7/C# | D7';
const QUIET_FLUTE_PART = parseMelody(
  ['B4/4', 'A4/4', 'A4/4', 'G4/4', 'G4/4', 'G4/4', 'G4/4', 'F#4/3 -/1'],
  4,
);

/** Composes "Campo de girassóis", a calm piece for the day. */
export function composeSunflowerField() {
  // 62 bars of 4 beats at 90 bpm last about 165.3 seconds. The mixer cuts off whatever rings
  // beyond the extra second, so a longer piece needs a higher `bars`.
  const mixer = createMixer({ bpm: 90, beatsInBar: 4, bars: 62, tailSeconds: 1 });

  const playGuitar = (bar, chordText, pattern, volume = 0.22) =>
    mixer.playNotes(guitarSound, createPickedNotes(parseChords(chordText, 4), pattern), {
      bar,
      volume,
      pan: -0.3,
      reverb: 0.22,
    });
  // Strokes that start after a chord's end are dropped, and long ones are shortened: a chord of 2
  // beats loses the stroke at 3, and the one at 1.5 lasts only 0.5 beats.
  const playBass = (bar, chordText) =>
    mixer.playNotes(
      bassSound,
      createBassNotes(parseChords(chordText, 4), [
        [0, 1.4],
        [1.5, 1.3],
        [3, 0.9],
      ]),
      {
        bar,
        volume: 0.18,
        reverb: 0.04,
      },
    );
  const playFlute = (notes, bar, volume = 0.27) =>
    mixer.playNotes(fluteSound, notes, { bar, volume, pan: 0.12, reverb: 0.42, force: 0.5 });
  const playCountryGuitar = (notes, bar, volume = 0.2) =>
    mixer.playNotes(countryGuitarSound, notes, {
      bar,
      volume,
      pan: 0.36,
      reverb: 0.28,
      holdFactor: 1.3,
    });
  /** Plays each chord's three upper notes as long notes. */
  const playAccordion = (bar, chordText, volume = 0.05) => {
    const heldNotes = parseChords(chordText, 4).flatMap(([beat, beats, [, , ...fingerNotes]]) =>
      fingerNotes.map((midi) => ({ beat, beats, midi })),
    );
    mixer.playNotes(accordionSound, heldNotes, { bar, volume, pan: -0.1, reverb: 0.4, force: 0.3 });
  };
  /** Plays drum, knocks and shaker, in the rhythm of a trotting horse. */
  const playPercussion = (bar, bars, volume = 1) => {
    // `addSound` counts beats from the start of the piece, not from a bar: 8 bars from bar 12 are
    // beats 48 to 79.
    for (let beat = bar * 4; beat < (bar + bars) * 4; beat += 4) {
      for (const [beatInBar, force] of [
        [0, 0.8],
        [1.5, 0.5],
        [3, 0.3],
      ]) {
        mixer.addSound(drumSound(force), beat + beatInBar, {
          volume: 0.2 * volume * (0.5 + force / 2),
          reverb: 0.1,
        });
      }
      mixer.addSound(knockSound(), beat + 2, { volume: 0.07 * volume, pan: -0.3, reverb: 0.3 });
      for (let halfBeat = 0; halfBeat < 8; halfBeat++) {
        // Odd half beats fall between the beats and are accented. Force also scales the volume
        // below: 0.14 against 0.07 at full `volume`.
        const force = halfBeat % 2 ? 0.7 : 0.35;
        mixer.addSound(shakerSound(force), beat + halfBeat / 2, {
          volume: 0.2 * volume * force,
          pan: 0.5,
          reverb: 0.15,
        });
      }
    }
  };

  const CALM_PATTERN = '0 2 3 1 4 3 2 3';
  // Digits written together are plucked at the same time. A chord of 2 beats uses only the first
  // four steps.
  const BUSY_PATTERN = '0 2 34 1 23 4 12 3';

  playGuitar(0, 'G | C | G | D7', CALM_PATTERN);
  playCountryGuitar(
    parseMelody(['-/4', '-/4', '-/2 B4/.5 D5/.5 G5/1', 'F#5/1.5 E5/.5 D5/1 C5/1'], 4),
    0,
    0.15,
  );

  playGuitar(4, THEME_CHORDS, CALM_PATTERN);
  playBass(4, THEME_CHORDS);
  playFlute(THEME, 4);

  playGuitar(12, THEME_CHORDS, BUSY_PATTERN);
  playBass(12, THEME_CHORDS);
  playPercussion(12, 8, 0.8);
  playCountryGuitar(THEME, 12);
  playCountryGuitar(addSecondVoice(THEME, G_MAJOR, parseChords(THEME_CHORDS, 4)), 12, 0.15);
  playFlute(FLUTE_ANSWERS, 12, 0.16);

  playGuitar(20, SECOND_THEME_CHORDS, CALM_PATTERN);
  playBass(20, SECOND_THEME_CHORDS);
  playAccordion(20, SECOND_THEME_CHORDS);
  playPercussion(20, 8, 0.7);
  playFlute(SECOND_THEME, 20);

  playGuitar(28, THEME_CHORDS, BUSY_PATTERN);
  playBass(28, THEME_CHORDS);
  playPercussion(28, 8);
  playFlute(THEME_VARIATION, 28);
  playCountryGuitar(
    addSecondVoice(THEME_VARIATION, G_MAJOR, parseChords(THEME_CHORDS, 4)),
    28,
    0.12,
  );

  playGuitar(36, QUIET_CHORDS, '0 - 3 - 1 - 4 -', 0.2);
  playAccordion(36, QUIET_CHORDS, 0.026);
  playCountryGuitar(QUIET_PART, 36, 0.22);
  // The first four notes fill a bar each, so `slice(4)` leaves them out. The others keep their
  // beats, so the flute enters at bar 40, not 36.
  playFlute(QUIET_FLUTE_PART.slice(4), 36, 0.1);

  playGuitar(44, SECOND_THEME_CHORDS, BUSY_PATTERN);
  playBass(44, SECOND_THEME_CHORDS);
  playAccordion(44, SECOND_THEME_CHORDS, 0.045);
  playPercussion(44, 8, 0.8);
  playCountryGuitar(SECOND_THEME, 44, 0.16);
  // The voices swap roles here: the country guitar has the melody, and the flute the second voice.
  playFlute(addSecondVoice(SECOND_THEME, G_MAJOR, parseChords(SECOND_THEME_CHORDS, 4)), 44, 0.17);

  playGuitar(52, THEME_CHORDS, BUSY_PATTERN);
  playBass(52, THEME_CHORDS);
  playAccordion(52, THEME_CHORDS, 0.03);
  playPercussion(52, 8, 0.9);
  playFlute(THEME, 52);
  playCountryGuitar(addSecondVoice(THEME, G_MAJOR, parseChords(THEME_CHORDS, 4)), 52, 0.14);

  playGuitar(60, 'C | G', '0 2 3 4 - - - -');
  // Written as a melody because `playBass` would strike three times in each bar, while the ending
  // needs one long note.
  mixer.playNotes(bassSound, parseMelody(['C3/4', 'G2/4'], 4), { bar: 60, volume: 0.2 });
  playFlute(parseMelody(['E5/1.5 G5/.5 E5/2', 'D5/4'], 4), 60, 0.16);
  playCountryGuitar(parseMelody(['-/4', 'G4/.5 B4/.5 D5/.5 G5/2.5'], 4), 60, 0.14);
  return mixer.finish();
}
