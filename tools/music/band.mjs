import { RATE } from './instruments.mjs';
import { dice, hertz } from './notes.mjs';

/** A table to lay a piece on: sounds side by side, left and right, and the room that they ring in. */
export function openBand({ bpm, beatsInBar, bars, tail }) {
  const beat = 60 / bpm;
  const length = Math.ceil((bars * beatsInBar * beat + tail) * RATE);
  const [left, right, hall] = [0, 0, 0].map(() => new Float32Array(length));
  const chance = dice(bars);

  /** Puts one sound at a beat; people are never quite on it. */
  function put(sound, atBeat, { vol, pan = 0, room = 0.2 }) {
    const late = (chance() - 0.4) * 0.011;
    const from = Math.max(0, Math.round((atBeat * beat + late) * RATE));
    const l = vol * Math.cos(((pan + 1) * Math.PI) / 4);
    const r = vol * Math.sin(((pan + 1) * Math.PI) / 4);
    const end = Math.min(sound.length, length - from);
    for (let i = 0; i < end; i++) {
      left[from + i] += l * sound[i];
      right[from + i] += r * sound[i];
      hall[from + i] += vol * room * sound[i];
    }
  }

  /** Plays notes from a bar on; the first beat of a bar and high notes get a little more. */
  function play(instrument, notes, { bar = 0, force = 0.5, hold = 1, ...place }) {
    const high = Math.max(...notes.map((note) => note.midi));
    for (const { beat: at, beats, midi, force: own = 1 } of notes) {
      const lean = at % beatsInBar === 0 ? 0.08 : 0;
      const push = force * own * (0.9 + lean + 0.12 * chance() - 0.008 * (high - midi));
      const sound = instrument(hertz(midi), beats * beat * hold, push);
      put(sound, bar * beatsInBar + at, { ...place, vol: place.vol * (0.55 + 0.9 * push) });
    }
  }

  return { put, play, finish: () => finish(left, right, hall) };
}

/** A wooden room: eight echoes that feed themselves, blurred by four more, for each ear. */
function ring(input, spread) {
  const out = new Float32Array(input.length);
  for (const size of [1557, 1617, 1491, 1422, 1277, 1356, 1188, 1116]) {
    const line = new Float32Array(size + spread);
    let dull = 0;
    for (let i = 0, n = 0; i < input.length; i++, n = (n + 1) % line.length) {
      const back = line[n];
      dull = back * 0.62 + dull * 0.38;
      line[n] = input[i] + dull * 0.83;
      out[i] += back * 0.06;
    }
  }
  for (const size of [556, 441, 341, 225]) {
    const line = new Float32Array(size + spread);
    for (let i = 0, n = 0; i < out.length; i++, n = (n + 1) % line.length) {
      const back = line[n];
      line[n] = out[i] + back * 0.5;
      out[i] = back - out[i];
    }
  }
  return out;
}

/** Dry sound and room together, without rumble, with the piece's first and last moments faded. */
function finish(left, right, hall) {
  const soft = 1.5 * RATE;
  return [left, right].map((side, ear) => {
    const wet = ring(hall, ear * 23);
    let slow = 0;
    return side.map((x, i) => {
      const both = x + wet[i];
      slow += 0.005 * (both - slow);
      const edge = Math.min(1, i / 400, (side.length - 1 - i) / soft);
      return (both - slow) * edge;
    });
  });
}
