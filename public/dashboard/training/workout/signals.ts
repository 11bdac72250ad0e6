/** A short tone and a vibration, for whoever looks elsewhere while a time runs out. */
let audio: AudioContext | null = null

/** Devices allow sound only after a press, so the first ones prepare it. Without it, the signal is felt alone. */
export function zvAudioUnlock(): void {
  try {
    const { webkitAudioContext } = globalThis as { webkitAudioContext?: typeof AudioContext }
    audio ??= new (globalThis.AudioContext ?? webkitAudioContext)()
    // An iPhone calls it "interrupted" after a phone call.
    if (audio.state !== 'running') audio.resume().catch(() => {})
  } catch {
    audio = null
  }
}

export function zvBeep(count = 1): void {
  navigator.vibrate?.(count > 1 ? [120, 90, 120] : 160)
  try {
    for (let i = 0; i < count; i++) if (audio) tone(audio, audio.currentTime + i * 0.26)
  } catch {
    // It was felt.
  }
}

/** Rises and falls softly: cut off, a tone clicks. */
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
