import { createRandom } from './notes.mjs';

/** Samples per second. */
export const SAMPLE_RATE = 44100;
const TAU = 2 * Math.PI;
const random = createRandom(7);

/** Creates a sound from a function that returns the sample at a given time, in seconds. */
function createSamples(seconds, sampleAt) {
  const samples = new Float32Array(Math.ceil(seconds * SAMPLE_RATE));
  for (let i = 0; i < samples.length; i++) samples[i] = sampleAt(i / SAMPLE_RATE);
  return samples;
}

const smoothStep = (x) => {
  const clamped = Math.min(1, Math.max(0, x));
  return clamped * clamped * (3 - 2 * clamped);
};

/**
 * Simulates a plucked string. Its shape at the pluck repeats with each vibration, and gets a little smoother each time,
 * so the tone becomes softer. `ringSeconds` is the time until the string is silent. A higher `softness` (0 to 1) makes
 * the whole tone softer.
 */
function pluckString(frequency, seconds, { ringSeconds, softness, pluckPosition, nailStrength }) {
  const samples = new Float32Array(Math.ceil(seconds * SAMPLE_RATE));
  // length of a vibration in samples, without the delay that the smoothing adds. `loop` can only
  // have whole samples, so an all-pass filter adds the missing fraction: otherwise the note would be out of tune.
  const period = SAMPLE_RATE / frequency - softness;
  const loopLength = Math.floor(period - 0.3);
  const sampleFraction = period - loopLength;
  const tuningFactor = (1 - sampleFraction) / (1 + sampleFraction);
  const loop = new Float32Array(loopLength);
  let averageSample = 0;
  for (let i = 0; i < loopLength; i++) {
    const position = i / loopLength;
    const displacement =
      position < pluckPosition ? position / pluckPosition : (1 - position) / (1 - pluckPosition);
    loop[i] =
      displacement * 2 -
      1 +
      (position < pluckPosition
        ? nailStrength
        : -nailStrength * (pluckPosition / (1 - pluckPosition)));
    averageSample += loop[i] / loopLength;
  }
  // a fingertip is wide, so the string has no sharp corner where it is plucked
  for (let round = 0; round < 8; round++) {
    let previousSample = loop[loopLength - 1];
    const firstSample = loop[0];
    for (let i = 0; i < loopLength; i++) {
      const sample = loop[i];
      loop[i] = (previousSample + 2 * sample + (loop[i + 1] ?? firstSample)) / 4;
      previousSample = sample;
    }
  }
  const decayFactor = 10 ** (-3 / (frequency * ringSeconds));
  for (let i = 0; i < loopLength; i++) loop[i] -= averageSample;
  // starts the filter as if the loop had always been running; otherwise there would be a click
  let lastSample = loop[loopLength - 1];
  let filterInput = lastSample;
  let filterOutput = lastSample;
  for (
    let i = 0, loopIndex = 0;
    i < samples.length;
    i++, loopIndex = (loopIndex + 1) % loopLength
  ) {
    const sample = loop[loopIndex];
    const softened = decayFactor * ((1 - softness) * sample + softness * lastSample);
    lastSample = sample;
    filterOutput = tuningFactor * (softened - filterOutput) + filterInput;
    filterInput = softened;
    loop[loopIndex] = filterOutput;
    samples[i] = sample;
  }
  // fades the string in and out, and adds the resonance of the guitar's body
  const dampingLength = 0.08 * SAMPLE_RATE;
  const bodyResonances = [
    createResonance(108, 0.5),
    createResonance(212, 0.35),
    createResonance(405, 0.2),
  ];
  for (let i = 0; i < samples.length; i++) {
    const drySample =
      samples[i] *
      smoothStep(i / (0.004 * SAMPLE_RATE)) *
      smoothStep((samples.length - i) / dampingLength);
    samples[i] =
      drySample +
      bodyResonances[0](drySample) +
      bodyResonances[1](drySample) +
      bodyResonances[2](drySample);
  }
  return samples;
}

/** Returns a filter that resonates at one frequency, like the air in a guitar's body. */
function createResonance(frequency, strength) {
  const damping = 1 - (Math.PI * 28) / SAMPLE_RATE;
  const feedback = 2 * damping * Math.cos((TAU * frequency) / SAMPLE_RATE);
  let previousOutput = 0;
  let olderOutput = 0;
  return (input) => {
    const output =
      feedback * previousOutput -
      damping * damping * olderOutput +
      strength * (1 - damping) * input;
    olderOutput = previousOutput;
    previousOutput = output;
    return output - olderOutput * 0.98;
  };
}

/** Guitar with nylon strings. A higher `force` (0 to 1) makes the tone brighter. */
export const guitarSound = (frequency, seconds, force) =>
  pluckString(frequency, Math.min(seconds + 0.5, 4), {
    ringSeconds: 3.6 * (220 / frequency) ** 0.4,
    softness: 0.34 - 0.14 * force,
    pluckPosition: 0.24 + 0.04 * random(),
    nailStrength: 0.1 + 0.25 * force,
  });

/** Country guitar (viola caipira): each note has two strings that are slightly out of tune. */
export function countryGuitarSound(frequency, seconds, force) {
  const strings = [frequency * 1.0012, frequency * 0.9987].map((stringFrequency) =>
    pluckString(stringFrequency, Math.min(seconds + 0.7, 4), {
      ringSeconds: 4.2 * (330 / frequency) ** 0.4,
      softness: 0.28 - 0.12 * force,
      pluckPosition: 0.16,
      nailStrength: 0.25 + 0.2 * force,
    }),
  );
  const delayLength = Math.round(0.009 * SAMPLE_RATE);
  return strings[0].map(
    (x, i) => 0.6 * x + (i < delayLength ? 0 : 0.5 * strings[1][i - delayLength]),
  );
}

/** Soft bass, with enough overtones for a phone's small speaker. */
export const bassSound = (frequency, seconds) =>
  createSamples(seconds + 0.15, (time) => {
    const phase = TAU * frequency * time;
    const overtones = Math.exp(-time * 3.5);
    const tone =
      Math.sin(phase) +
      (0.25 + 0.3 * overtones) * Math.sin(2 * phase) +
      0.22 * overtones * Math.sin(3 * phase);
    return (
      0.7 *
      tone *
      smoothStep(time / 0.012) *
      Math.exp(-time * 0.9) *
      smoothStep((seconds + 0.15 - time) / 0.15)
    );
  });

/** Wooden flute, with a slow attack, a late vibrato and some breath noise. */
export function fluteSound(frequency, seconds, force) {
  const totalSeconds = seconds + 0.12;
  const vibratoRate = 4.7 + 0.5 * random();
  let phase = 0;
  let smoothNoise = 0;
  let breathNoise = 0;
  return createSamples(totalSeconds, (time) => {
    const envelope = smoothStep(time / 0.075) * smoothStep((totalSeconds - time) / 0.14);
    const vibratoDepth = smoothStep((time - 0.22) / 0.5);
    const pitchRise = 1 - 0.012 * Math.exp(-time * 28);
    phase +=
      (TAU *
        frequency *
        pitchRise *
        (1 + 0.0045 * vibratoDepth * Math.sin(TAU * vibratoRate * time))) /
      SAMPLE_RATE;
    smoothNoise += 0.25 * (2 * random() - 1 - smoothNoise);
    breathNoise += 0.3 * (smoothNoise - breathNoise);
    const toneStrength =
      envelope *
      (0.86 +
        0.14 * smoothStep(time / 0.35) +
        0.07 * vibratoDepth * Math.sin(TAU * vibratoRate * time));
    const tone =
      Math.sin(phase) +
      (0.2 + 0.16 * force) * toneStrength * Math.sin(2 * phase) +
      0.13 * toneStrength * toneStrength * Math.sin(3 * phase) +
      0.03 * Math.sin(4 * phase);
    return toneStrength * (0.5 * tone + (0.1 + 0.25 * Math.exp(-time * 22)) * breathNoise);
  });
}

/** Soft accordion: two reeds that are slightly out of tune. */
export function accordionSound(frequency, seconds, force) {
  const totalSeconds = seconds + 0.3;
  const swellStart = 0.3 * random();
  return createSamples(totalSeconds, (time) => {
    let tone = 0;
    for (let overtone = 1; overtone <= 6; overtone++) {
      const overtoneVolume = 1 / overtone ** (2.1 - 0.4 * force);
      tone +=
        overtoneVolume *
        (Math.sin(TAU * frequency * 1.0016 * overtone * time) +
          Math.sin(TAU * frequency * 0.9988 * overtone * time + overtone));
    }
    const swell = 0.8 + 0.2 * Math.sin(Math.PI * Math.min(1, time / totalSeconds + swellStart));
    return 0.25 * tone * swell * smoothStep(time / 0.22) * smoothStep((totalSeconds - time) / 0.35);
  });
}

/** Chime that sounds like an old music box. */
export const chimeSound = (frequency, seconds, force) =>
  createSamples(Math.min(seconds + 1.4, 3.5), (time) => {
    const phase = TAU * frequency * time;
    const decay = Math.exp(-time * 2.1 * (frequency / 700) ** 0.5);
    const strikeDecay = Math.exp(-time * 26);
    return (
      0.6 *
      smoothStep(time / 0.003) *
      (decay * Math.sin(phase) +
        0.16 * decay ** 2 * Math.sin(2.005 * phase) +
        (0.05 + 0.12 * force) * strikeDecay * Math.sin(4.1 * phase))
    );
  });

/** Shaker, without high frequencies so that it doesn't hiss. */
export function shakerSound(force) {
  let smoothNoise = 0;
  let smootherNoise = 0;
  let rumble = 0;
  const totalSeconds = 0.07 + 0.04 * force;
  return createSamples(totalSeconds, (time) => {
    smoothNoise += 0.42 * (2 * random() - 1 - smoothNoise);
    smootherNoise += 0.42 * (smoothNoise - smootherNoise);
    rumble += 0.12 * (smootherNoise - rumble);
    return (
      1.4 *
      (smootherNoise - rumble) *
      smoothStep(time / 0.02) *
      smoothStep((totalSeconds - time) / (totalSeconds * 0.8))
    );
  });
}

/** Large drum, played with the flat hand. */
export function drumSound(force) {
  let dullNoise = 0;
  return createSamples(0.5, (time) => {
    dullNoise += 0.06 * (2 * random() - 1 - dullNoise);
    const drumTone = Math.sin(TAU * (62 * time - (34 / 30) * Math.exp(-time * 30)));
    return (
      smoothStep(time / 0.004) *
      (drumTone * Math.exp(-time * 9) + 1.2 * force * dullNoise * Math.exp(-time * 45))
    );
  });
}

/** Knock on a guitar's body. */
export function knockSound() {
  let dullNoise = 0;
  return createSamples(0.12, (time) => {
    dullNoise += 0.2 * (2 * random() - 1 - dullNoise);
    const bodyResonances = Math.sin(TAU * 310 * time) + 0.6 * Math.sin(TAU * 455 * time);
    return (
      smoothStep(time / 0.002) *
      (0.5 * bodyResonances * Math.exp(-time * 55) + dullNoise * Math.exp(-time * 80))
    );
  });
}
