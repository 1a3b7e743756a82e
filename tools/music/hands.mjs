import { pitch } from './notes.mjs';

/** Chord shapes: the thumb's two strings, then those of the three fingers. */
const SHAPES = {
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

/** "G | Am D7 | C" as one list of [beat, beats, strings]; chords share their bar evenly. */
export function chords(text, beatsInBar) {
  return text.split('|').flatMap((bar, n) => {
    const names = bar.trim().split(/\s+/);
    const beats = beatsInBar / names.length;
    return names.map((name, i) => {
      if (!SHAPES[name]) throw new Error(`No hand knows the chord "${name}"`);
      return [n * beatsInBar + i * beats, beats, SHAPES[name].split(' ').map(pitch)];
    });
  });
}

/**
 * What the right hand plays over them: for each half beat the strings, 0 and 1 for the thumb, 2 to 4
 * for the fingers, "-" for none. Strings ring on for two beats.
 */
export function picked(row, pattern) {
  const steps = pattern.split(' ');
  return row.flatMap(([from, beats, strings]) => {
    const notes = [];
    for (let half = 0; half < beats * 2; half++) {
      // a chord that begins in mid-bar begins with its thumb too
      for (const string of steps[half % steps.length]) {
        if (string === '-') continue;
        const thumb = Number(string) < 2;
        notes.push({
          beat: from + half / 2,
          beats: Math.min(2.5, beats - half / 2 + 0.5),
          midi: strings[string],
          force: thumb ? 1 : 0.72,
        });
      }
    }
    return notes;
  });
}

/** The bass under them: [beat, beats] of each stroke in a bar, the second one on the fifth. */
export function walked(row, strokes) {
  const low = (midi) => (midi > 47 ? midi - 12 : midi);
  return row.flatMap(([from, beats, [root, fifth]]) =>
    strokes
      .filter(([at]) => at < beats)
      .map(([at, long], i) => ({
        beat: from + at,
        beats: Math.min(long, beats - at),
        midi: low(i === 1 ? fifth : root),
      })),
  );
}
