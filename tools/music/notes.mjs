// A bar's notes are written as "B4/1.5 D5/.5 -/1": name and length in beats, "-" for a rest.

/** Semitones above C of each note. */
const SEMITONES_ABOVE_C = { C: 0, D: 2, E: 4, F: 5, G: 7, A: 9, B: 11 };

/** Returns the MIDI number of a note such as "F#4". */
export function midiOf(name) {
  const [, letter, accidental, octave] = /^([A-G])([#b]?)(\d)$/.exec(name) ?? [];
  if (!letter) throw new Error(`"${name}" isn't a note: write notes like F#4`);
  return (
    SEMITONES_ABOVE_C[letter] + { '': 0, '#': 1, b: -1 }[accidental] + 12 * (Number(octave) + 1)
  );
}

export const frequencyOf = (midi) => 440 * 2 ** ((midi - 69) / 12);

/** Parses the bars of a melody into [{ beat, beats, midi }]. Throws an error if a bar is too short or too long. */
export function parseMelody(bars, beatsInBar) {
  const notes = [];
  bars.forEach((bar, barIndex) => {
    let beat = barIndex * beatsInBar;
    for (const noteText of bar.trim().split(/\s+/)) {
      const [name, length] = noteText.split('/');
      const beats = Number(length);
      if (name !== '-') notes.push({ beat, beats, midi: midiOf(name) });
      beat += beats;
    }
    if (Math.abs(beat - (barIndex + 1) * beatsInBar) > 1e-6)
      throw new Error(`Bar ${barIndex + 1} doesn't have ${beatsInBar} beats: "${bar}"`);
  });
  return notes;
}

/**
 * Returns a second voice below a melody: mostly a third lower on the scale, and for long notes the nearest lower note
 * of the chord. `chords` comes from `parseChords`.
 */
export function addSecondVoice(notes, scale, chords) {
  const scaleNotes = [];
  for (let midi = 24; midi < 108; midi++) if (scale.includes(midi % 12)) scaleNotes.push(midi);
  return notes.map((note) => {
    const lowerThird = scaleNotes[scaleNotes.findLastIndex((midi) => midi <= note.midi) - 2];
    const chord = chords.findLast(([firstBeat]) => firstBeat <= note.beat)?.[2] ?? [];
    const isInChord = (midi) => chord.some((chordMidi) => chordMidi % 12 === midi % 12);
    const chordNote = [3, 4, 5, 6, 7].map((semitones) => note.midi - semitones).find(isInChord);
    return { ...note, midi: (note.beats >= 1 && chordNote) || lowerThird };
  });
}

/** Returns a random generator that gives the same numbers for the same seed. */
export function createRandom(seed) {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
}
