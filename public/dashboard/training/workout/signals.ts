/** Signals the end of a timer with two short tones and vibrations. */
let audio: AudioContext | null = null

/** Prepares the sound. Call it on a press: devices allow none before. Without it, the signal only vibrates. */
export function unlockSound(): void {
  try {
    audio ??= new AudioContext()
    // Not only "suspended": after a phone call, an iPhone's state is "interrupted".
    if (audio.state !== 'running') audio.resume().catch(() => {})
  } catch {
    audio = null
  }
}

export function beep(): void {
  navigator.vibrate?.([120, 90, 120])
  try {
    if (audio) for (const pause of [0, 0.26]) tone(audio, audio.currentTime + pause)
  } catch {
    // The vibration must do.
  }
}

/** Fades the tone in and out: a tone that is cut off clicks. */
function tone(audio: AudioContext, at: number): void {
  const [source, volume] = [audio.createOscillator(), audio.createGain()]
  source.frequency.value = 880
  volume.gain.setValueAtTime(0.0001, at)
  volume.gain.exponentialRampToValueAtTime(0.35, at + 0.02)
  volume.gain.exponentialRampToValueAtTime(0.0001, at + 0.2)
  source.connect(volume).connect(audio.destination)
  source.start(at)
  source.stop(at + 0.22)
}
