/**
 * The film's music, generated in the browser. Each sound is scheduled ahead on the audio clock, so that the beat holds
 * even if a timer is late.
 */

const BPM = 126
/** The length of a sixteenth note, in seconds. */
const STEP = 60 / BPM / 4
const AHEAD = 0.12
/** Bass notes in Hz, by the sixteenth of the bar. */
const BASS: Readonly<Record<number, number>> = { 0: 55, 4: 82.41, 8: 55, 12: 73.42 }

const FULL = 0.55
/** How long the music takes to fade in, in seconds. */
const COMES_IN = 1.6
/** Inaudible. An exponential curve can't start at 0. */
const NONE = 0.001

/** Created at the first press, because a browser plays no sound before one. */
let studio: { audio: AudioContext; master: GainNode; noise: AudioBuffer } | null = null
let beat = 0
/** When this play began, by the audio clock. */
let begun = 0

function prepared() {
  if (studio) return studio
  const audio = new AudioContext()
  const master = new GainNode(audio, { gain: 0 })
  master.connect(audio.destination)
  const noise = new AudioBuffer({ length: audio.sampleRate, sampleRate: audio.sampleRate })
  const samples = noise.getChannelData(0)
  for (let i = 0; i < samples.length; i++) samples[i] = Math.random() * 2 - 1
  studio = { audio, master, noise }
  pad()
  return studio
}

export function startMusic(): void {
  const { audio, master } = prepared()
  void audio.resume()
  begun = audio.currentTime
  master.gain.cancelScheduledValues(begun)
  master.gain.setValueAtTime(0.0001, begun)
  master.gain.linearRampToValueAtTime(FULL, begun + COMES_IN)
  impact(begun + 0.05)

  let next = begun + 0.05
  let step = 0
  clearInterval(beat)
  beat = window.setInterval(() => {
    const now = audio.currentTime
    // Skips the steps that a late timer has missed.
    for (; next < now + AHEAD; next += STEP, step++) if (next >= now) play(step % 16, next)
  }, 25)
}

/** Fades out within a second, and stays silent. */
export function stopMusic(): void {
  clearInterval(beat)
  if (!studio) return
  const now = turnTo(0, 0.25)
  studio.master.gain.setValueAtTime(0, now + 1)
}

/** Lowers the music while the voice speaks. Without a level, restores it. */
export const duck = (level = FULL): void => void (studio && turnTo(level, 0.12))

/** Starts from the current level. Otherwise a fade-in still under way would override any other level at its end. */
function turnTo(level: number, pace: number): number {
  const { audio, master } = studio!
  const now = audio.currentTime
  master.gain.cancelScheduledValues(now)
  const come = (now - begun) / COMES_IN
  if (come < 1) master.gain.setValueAtTime(FULL * come, now)
  master.gain.setTargetAtTime(level, now, pace)
  return now
}

export const hit = (): void => void (studio && impact(studio.audio.currentTime))

function play(step: number, at: number): void {
  if (step % 4 === 0) drum(at, { from: 150, to: 45, within: 0.12, gain: 0.9, fades: 0.18, ends: 0.2 })
  if (step === 4 || step === 12)
    rustle(at, { type: 'bandpass', frequency: 1800, Q: 1.2 }, { gain: 0.5, fades: 0.16, ends: 0.18 })
  const gain = step % 4 === 2 ? 0.18 : 0.08
  rustle(at, { type: 'highpass', frequency: 7000 }, { gain, fades: 0.05, ends: 0.06 })
  const note = BASS[step]
  if (note) bass(at, note)
}

function impact(at: number): void {
  drum(at, { from: 120, to: 35, within: 0.9, gain: 1, fades: 1.4, ends: 1.5 })
  rustle(at, { type: 'lowpass', frequency: 2500 }, { gain: 0.6, fades: 0.5, ends: 0.6 })
}

interface Fading {
  gain: number
  /** Seconds until the sound is inaudible, and until its source stops. */
  fades: number
  ends: number
}

function drum(at: number, sound: Fading & { from: number; to: number; within: number }): void {
  const source = new OscillatorNode(studio!.audio)
  source.frequency.setValueAtTime(sound.from, at)
  source.frequency.exponentialRampToValueAtTime(sound.to, at + sound.within)
  source.connect(fading(at, sound))
  source.start(at)
  source.stop(at + sound.ends)
}

function rustle(at: number, shape: BiquadFilterOptions, sound: Fading): void {
  const { audio, noise } = studio!
  const source = new AudioBufferSourceNode(audio, { buffer: noise })
  source.connect(new BiquadFilterNode(audio, shape)).connect(fading(at, sound))
  source.start(at)
  source.stop(at + sound.ends)
}

function fading(at: number, { gain, fades }: Fading): GainNode {
  const { audio, master } = studio!
  const volume = new GainNode(audio)
  volume.gain.setValueAtTime(gain, at)
  volume.gain.exponentialRampToValueAtTime(NONE, at + fades)
  volume.connect(master)
  return volume
}

function bass(at: number, frequency: number): void {
  const { audio, master } = studio!
  const source = new OscillatorNode(audio, { type: 'triangle', frequency })
  const volume = new GainNode(audio)
  volume.gain.setValueAtTime(0.0001, at)
  volume.gain.linearRampToValueAtTime(0.32, at + 0.02)
  volume.gain.exponentialRampToValueAtTime(NONE, at + 1.4 * STEP)
  source.connect(volume).connect(master)
  source.start(at)
  source.stop(at + 1.6 * STEP)
}

/** A quiet background chord that starts with the first play and never stops. Between plays, the master volume is 0. */
function pad(): void {
  const { audio, master } = studio!
  const now = audio.currentTime
  const filter = new BiquadFilterNode(audio, { type: 'lowpass', Q: 6, frequency: 360 })
  filter.frequency.setValueAtTime(360, now)
  filter.frequency.linearRampToValueAtTime(1100, now + 34)
  const volume = new GainNode(audio, { gain: 0.05 })
  for (const [frequency, detune] of [
    [110, -7],
    [164.81, 0],
    [220, 7],
  ]) {
    const source = new OscillatorNode(audio, { type: 'sawtooth', frequency, detune })
    source.connect(volume)
    source.start(now)
  }
  volume.connect(filter).connect(master)
}
