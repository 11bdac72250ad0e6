/** Dictation: each press records one phrase. Not every browser supports it, and TypeScript has no types for it. */
interface Recogniser {
  lang: string
  interimResults: boolean
  maxAlternatives: number
  onresult: (event: { results: ArrayLike<ArrayLike<{ transcript: string }>> }) => void
  onerror: () => void
  onend: () => void
  start(): void
  stop(): void
}

interface Listener {
  heard(text: string): void
  failed(): void
  ended(): void
}

const { webkitSpeechRecognition: Speech } = globalThis as { webkitSpeechRecognition?: new () => Recogniser }

/** Starts listening. Returns a function that stops it early, or null if the browser doesn't support dictation. */
export function dictate({ heard, failed, ended }: Listener): (() => void) | null {
  if (!Speech) return null
  const recogniser = new Speech()
  recogniser.lang = 'he-IL'
  recogniser.interimResults = false
  recogniser.maxAlternatives = 1
  recogniser.onresult = ({ results }) => heard(results[0]?.[0]?.transcript ?? '')
  recogniser.onerror = failed
  recogniser.onend = ended
  try {
    recogniser.start()
  } catch {
    ended()
  }
  return () => recogniser.stop()
}
