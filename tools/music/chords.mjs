import { midiOf } from './notes.mjs';

/** Notes of each guitar chord: two strings played by the thumb, then three by the fingers. */
const CHORD_SHAPES = {
  G: 'G2 D3 G3 B3 D4',
  'G/B': 'B2 D3 G3 B3 D4',
  'G/D': 'D3 B2 G3 B3 D4',
  C: 'C3 G2 G3 C4 E4',
  'C/E': 'E2 C3 G3 C4 E4',
  'Cm/Eb': 'Eb3 C3 G3 C4 Eb4',
  D: 'D3 A2 A3 D4 F#4',
  'D/F#': 'F#2 D3 A3 D4 F#4',
  D7: 'D3 A2 A3 C4 F#4',
  Em: 'E2 B2 G3 B3 E4',
  Bm: 'B2 F#3 B3 D4 F#4',
  Am: 'A2 E3 A3 C4 E4',
  'A7/C#': 'C#3 A2 G3 A3 E4',
  A7: 'A2 E3 G3 C#4 E4',
  F: 'F2 C3 A3 C4 F4',
  'F/A': 'A2 C3 A3 C4 F4',
  'F/C': 'C3 A2 A3 C4 F4',
  'F7/A': 'A2 C3 A3 C4 Eb4',
  Bb: 'Bb2 F3 Bb3 D4 F4',
  Bbm: 'Bb2 F3 Bb3 Db4 F4',
  C7: 'C3 G2 Bb3 C4 E4',
  Dm: 'D3 A2 A3 D4 F4',
  'Dm/C': 'C3 A2 A3 D4 F4',
  'G7/B': 'B2 G2 G3 D4 F4',
  Gm: 'G2 D3 Bb3 D4 G4',
  Bdim: 'B2 F3 Ab3 D4 F4',
};

/** Parses "G | Am D7 | C" into a list of [first beat, length in beats, notes]. The chords of a bar are equally long. */
export function parseChords(chordText, beatsInBar) {
  return chordText.split('|').flatMap((bar, barIndex) => {
    const chordNames = bar.trim().split(/\s+/);
    const beats = beatsInBar / chordNames.length;
    return chordNames.map((name, chordIndex) => {
      if (!CHORD_SHAPES[name]) throw new Error(`Unknown chord "${name}"`);
      return [
        barIndex * beatsInBar + chordIndex * beats,
        beats,
        CHORD_SHAPES[name].split(' ').map(midiOf),
      ];
    });
  });
}

/**
 * Returns the notes of a picked guitar. `pattern` lists which strings are plucked on each half beat, such as "0 2 3 4":
 * 0 and 1 with the thumb, 2 to 4 with the fingers, "-" for none.
 */
export function createPickedNotes(chords, pattern) {
  const patternSteps = pattern.split(' ');
  return chords.flatMap(([firstBeat, beats, strings]) => {
    const notes = [];
    for (let halfBeat = 0; halfBeat < beats * 2; halfBeat++) {
      // the pattern starts again with each chord, so that the thumb always comes first
      for (const guitarString of patternSteps[halfBeat % patternSteps.length]) {
        if (guitarString === '-') continue;
        const isThumb = Number(guitarString) < 2;
        notes.push({
          beat: firstBeat + halfBeat / 2,
          beats: Math.min(2.5, beats - halfBeat / 2 + 0.5),
          midi: strings[guitarString],
          force: isThumb ? 1 : 0.72,
        });
      }
    }
    return notes;
  });
}

/**
 * Returns the bass notes. `strokesInBar` lists the strokes for each chord: [beats after the chord's start, length in
 * beats]. The second stroke plays the chord's fifth, the others its root.
 */
export function createBassNotes(chords, strokesInBar) {
  const toBassOctave = (midi) => (midi > 47 ? midi - 12 : midi);
  return chords.flatMap(([firstBeat, beats, [root, fifth]]) =>
    strokesInBar
      .filter(([strokeBeat]) => strokeBeat < beats)
      .map(([strokeBeat, strokeLength], strokeIndex) => ({
        beat: firstBeat + strokeBeat,
        beats: Math.min(strokeLength, beats - strokeBeat),
        midi: toBassOctave(strokeIndex === 1 ? fifth : root),
      })),
  );
}
