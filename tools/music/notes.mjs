/** A bar's notes are written as "B4/1.5 D5/.5 -/1": name, length in beats, "-" for a rest. */

const STEPS = { C: 0, D: 2, E: 4, F: 5, G: 7, A: 9, B: 11 };

/** "F#4" as a MIDI number. */
export function pitch(name) {
  const [, letter, sign, octave] = /^([A-G])([#b]?)(\d)$/.exec(name) ?? [];
  if (!letter) throw new Error(`"${name}" is no note: write it like F#4`);
  return STEPS[letter] + { '': 0, '#': 1, b: -1 }[sign] + 12 * (Number(octave) + 1);
}

export const hertz = (midi) => 440 * 2 ** ((midi - 69) / 12);

/** A melody, bar by bar, as [{ beat, beats, midi }]; every bar must come out even. */
export function melody(bars, beatsInBar) {
  const notes = [];
  bars.forEach((bar, n) => {
    let beat = n * beatsInBar;
    for (const word of bar.trim().split(/\s+/)) {
      const [name, length] = word.split('/');
      const beats = Number(length);
      if (name !== '-') notes.push({ beat, beats, midi: pitch(name) });
      beat += beats;
    }
    if (Math.abs(beat - (n + 1) * beatsInBar) > 1e-6) throw new Error(`Bar ${n + 1}: "${bar}"`);
  });
  return notes;
}

/**
 * The second voice of a country duo: mostly a third lower on the scale, and where a note stays, the
 * nearest string of the chord below it. `row` are the chords, as `chords` lists them.
 */
export function below(notes, scale, row) {
  const ladder = [];
  for (let midi = 24; midi < 108; midi++) if (scale.includes(midi % 12)) ladder.push(midi);
  return notes.map((note) => {
    const third = ladder[ladder.findLastIndex((midi) => midi <= note.midi) - 2];
    const chord = row.findLast(([from]) => from <= note.beat)?.[2] ?? [];
    const fits = (midi) => chord.some((string) => string % 12 === midi % 12);
    const near = [3, 4, 5, 6, 7].map((down) => note.midi - down).find(fits);
    return { ...note, midi: (note.beats >= 1 && near) || third };
  });
}

/** Chances that are the same at every run. */
export function dice(seed) {
  let s = seed;
  return () => {
    s = (s + 0x6d2b79f5) | 0;
    let t = Math.imul(s ^ (s >>> 15), 1 | s);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 4294967296;
  };
}
