import { dice } from './notes.mjs';

/** Samples per second of everything here. */
export const RATE = 44100;
const TAU = 2 * Math.PI;
const chance = dice(7);

/** One note of a length in seconds; `at` gives the sample at a time. */
function note(seconds, at) {
  const out = new Float32Array(Math.ceil(seconds * RATE));
  for (let i = 0; i < out.length; i++) out[i] = at(i / RATE);
  return out;
}

const smooth = (x) => {
  const t = Math.min(1, Math.max(0, x));
  return t * t * (3 - 2 * t);
};

/**
 * A string that is pulled aside and let go: its shape runs around a loop and loses its edges.
 * `ring` is the time in seconds until it is gone, `soft` (0 to 1) the roundness of the tone.
 */
function string(freq, seconds, { ring, soft, pick, nail }) {
  const out = new Float32Array(Math.ceil(seconds * RATE));
  // the softening delays the loop by `soft` samples, the rest of the pitch comes from an all-pass
  const period = RATE / freq - soft;
  const size = Math.floor(period - 0.3);
  const rest = period - size;
  const tune = (1 - rest) / (1 + rest);
  const loop = new Float32Array(size);
  let mean = 0;
  for (let i = 0; i < size; i++) {
    const x = i / size;
    const pulled = x < pick ? x / pick : (1 - x) / (1 - pick);
    loop[i] = pulled * 2 - 1 + (x < pick ? nail : -nail * (pick / (1 - pick)));
    mean += loop[i] / size;
  }
  // a fingertip is wide: it pulls no sharp corner
  for (let round = 0; round < 8; round++) {
    let before = loop[size - 1];
    const first = loop[0];
    for (let i = 0; i < size; i++) {
      const x = loop[i];
      loop[i] = (before + 2 * x + (loop[i + 1] ?? first)) / 4;
      before = x;
    }
  }
  const keep = 10 ** (-3 / (freq * ring));
  for (let i = 0; i < size; i++) loop[i] -= mean;
  // begins as if it had always gone round: anything else would click
  let last = loop[size - 1];
  let passIn = last;
  let passOut = last;
  for (let i = 0, n = 0; i < out.length; i++, n = (n + 1) % size) {
    const x = loop[n];
    const mild = keep * ((1 - soft) * x + soft * last);
    last = x;
    passOut = tune * (mild - passOut) + passIn;
    passIn = mild;
    loop[n] = passOut;
    out[i] = x;
  }
  // a finger lets go of it gently and damps it at the end
  const damp = 0.08 * RATE;
  const wood = [body(108, 0.5), body(212, 0.35), body(405, 0.2)];
  for (let i = 0; i < out.length; i++) {
    const x = out[i] * smooth(i / (0.004 * RATE)) * smooth((out.length - i) / damp);
    out[i] = x + wood[0](x) + wood[1](x) + wood[2](x);
  }
  return out;
}

/** The air in the wooden body, which hums along at a few pitches of its own. */
function body(freq, share) {
  const near = 1 - (Math.PI * 28) / RATE;
  const turn = 2 * near * Math.cos((TAU * freq) / RATE);
  let a = 0;
  let b = 0;
  return (x) => {
    const now = turn * a - near * near * b + share * (1 - near) * x;
    b = a;
    a = now;
    return now - b * 0.98;
  };
}

/** Guitar with nylon strings; force 0 to 1 makes it louder and a little brighter. */
export const guitar = (freq, seconds, force) =>
  string(freq, Math.min(seconds + 0.5, 4), {
    ring: 3.6 * (220 / freq) ** 0.4,
    soft: 0.34 - 0.14 * force,
    pick: 0.24 + 0.04 * chance(),
    nail: 0.1 + 0.25 * force,
  });

/** Country guitar: each string has a twin a hair's breadth out of tune. */
export function viola(freq, seconds, force) {
  const pair = [freq * 1.0012, freq * 0.9987].map((f) =>
    string(f, Math.min(seconds + 0.7, 4), {
      ring: 4.2 * (330 / freq) ** 0.4,
      soft: 0.28 - 0.12 * force,
      pick: 0.16,
      nail: 0.25 + 0.2 * force,
    }),
  );
  const late = Math.round(0.009 * RATE);
  return pair[0].map((x, i) => 0.6 * x + (i < late ? 0 : 0.5 * pair[1][i - late]));
}

/** Round bass; its overtones carry it on a phone's small speaker. */
export const bass = (freq, seconds) =>
  note(seconds + 0.15, (t) => {
    const turn = TAU * freq * t;
    const over = Math.exp(-t * 3.5);
    const tone =
      Math.sin(turn) + (0.25 + 0.3 * over) * Math.sin(2 * turn) + 0.22 * over * Math.sin(3 * turn);
    return (
      0.7 * tone * smooth(t / 0.012) * Math.exp(-t * 0.9) * smooth((seconds + 0.15 - t) / 0.15)
    );
  });

/** Wooden flute: the tone opens slowly, trembles late, and has breath in it. */
export function flute(freq, seconds, force) {
  const long = seconds + 0.12;
  const beat = 4.7 + 0.5 * chance();
  let phase = 0;
  let air = 0;
  let breath = 0;
  return note(long, (t) => {
    const open = smooth(t / 0.075) * smooth((long - t) / 0.14);
    const settled = smooth((t - 0.22) / 0.5);
    const scoop = 1 - 0.012 * Math.exp(-t * 28);
    phase += (TAU * freq * scoop * (1 + 0.0045 * settled * Math.sin(TAU * beat * t))) / RATE;
    air += 0.25 * (2 * chance() - 1 - air);
    breath += 0.3 * (air - breath);
    const full =
      open * (0.86 + 0.14 * smooth(t / 0.35) + 0.07 * settled * Math.sin(TAU * beat * t));
    const tone =
      Math.sin(phase) +
      (0.2 + 0.16 * force) * full * Math.sin(2 * phase) +
      0.13 * full * full * Math.sin(3 * phase) +
      0.03 * Math.sin(4 * phase);
    return full * (0.5 * tone + (0.1 + 0.25 * Math.exp(-t * 22)) * breath);
  });
}

/** Accordion played softly: two reeds that beat against each other. */
export function reeds(freq, seconds, force) {
  const long = seconds + 0.3;
  const pull = 0.3 * chance();
  return note(long, (t) => {
    let tone = 0;
    for (let k = 1; k <= 6; k++) {
      const loud = 1 / k ** (2.1 - 0.4 * force);
      tone +=
        loud * (Math.sin(TAU * freq * 1.0016 * k * t) + Math.sin(TAU * freq * 0.9988 * k * t + k));
    }
    const swell = 0.8 + 0.2 * Math.sin(Math.PI * Math.min(1, t / long + pull));
    return 0.25 * tone * swell * smooth(t / 0.22) * smooth((long - t) / 0.35);
  });
}

/** Small keys of wood and metal, like an old music box in the next room. */
export const chime = (freq, seconds, force) =>
  note(Math.min(seconds + 1.4, 3.5), (t) => {
    const turn = TAU * freq * t;
    const fade = Math.exp(-t * 2.1 * (freq / 700) ** 0.5);
    const strike = Math.exp(-t * 26);
    return (
      0.6 *
      smooth(t / 0.003) *
      (fade * Math.sin(turn) +
        0.16 * fade ** 2 * Math.sin(2.005 * turn) +
        (0.05 + 0.12 * force) * strike * Math.sin(4.1 * turn))
    );
  });

/** Seeds in a gourd, kept dull so that they never hiss. */
export function seeds(force) {
  let low = 0;
  let lower = 0;
  let rumble = 0;
  const long = 0.07 + 0.04 * force;
  return note(long, (t) => {
    low += 0.42 * (2 * chance() - 1 - low);
    lower += 0.42 * (low - lower);
    rumble += 0.12 * (lower - rumble);
    return 1.4 * (lower - rumble) * smooth(t / 0.02) * smooth((long - t) / (long * 0.8));
  });
}

/** A big drum touched with the flat hand. */
export function drum(force) {
  let dull = 0;
  return note(0.5, (t) => {
    dull += 0.06 * (2 * chance() - 1 - dull);
    const skin = Math.sin(TAU * (62 * t - (34 / 30) * Math.exp(-t * 30)));
    return smooth(t / 0.004) * (skin * Math.exp(-t * 9) + 1.2 * force * dull * Math.exp(-t * 45));
  });
}

/** Knuckles on the guitar's wood. */
export function knock() {
  let dull = 0;
  return note(0.12, (t) => {
    dull += 0.2 * (2 * chance() - 1 - dull);
    const wood = Math.sin(TAU * 310 * t) + 0.6 * Math.sin(TAU * 455 * t);
    return smooth(t / 0.002) * (0.5 * wood * Math.exp(-t * 55) + dull * Math.exp(-t * 80));
  });
}
