/** Voice notes. A page has one microphone, so one recording at a time. */
import { sendOnce } from '../../rows/once.ts'
import { ask } from '../../ui/ask.ts'
import { changed } from '../../ui/draw.ts'
import { toast } from '../../ui/toast.ts'
import { stored, type Thread } from './thread.ts'
import { upload } from './upload.ts'

const LONGEST = 180
/** Bytes; less than this is a slip of the finger. */
const LEAST = 800

interface Recording {
  readonly thread: Thread
  seconds: number
  /** Settles when the note has been sent. */
  stop(): Promise<void>
  /** Nobody hears it. */
  drop(): void
}

export const voice = { recording: null as Recording | null, isAsking: false }

/** Begins to record for this thread; what is being recorded already, for whichever, ends and is sent there. */
export async function toggleVoiceRecord(thread: Thread): Promise<void> {
  if (voice.recording) return voice.recording.stop()
  if (voice.isAsking) return
  const { words } = thread
  if (!('MediaRecorder' in window) || !navigator.mediaDevices?.getUserMedia) {
    words.stop(words.noRecorder)
    return
  }
  voice.isAsking = true
  try {
    record(thread, await navigator.mediaDevices.getUserMedia({ audio: true }))
  } catch {
    words.stop(words.noMicrophone)
  } finally {
    voice.isAsking = false
  }
}

/** Whoever has gone on to something else still sees that he is heard, and can end it from there. */
function tellAway(recording: Recording, isTold: boolean): boolean {
  const isAway = () => !isOnScreen(document.querySelector('.chat-composer .recording'))
  if (!isAway()) return false
  if (!isTold) {
    const stands = () => voice.recording === recording && isAway()
    const action = { label: '⏹ שלח', run: () => void recording.stop(), stands }
    toast('🔴 ההקלטה נמשכת', 'info', { action, seconds: LONGEST })
  }
  return true
}

function isOnScreen(element: Element | null): boolean {
  const { top, bottom } = element?.getBoundingClientRect() ?? { top: 0, bottom: 0 }
  return bottom > 0 && top < innerHeight
}

/** Before a conversation is closed: nobody is recorded who sees no sign of it any more. */
export async function mayLeaveRecording(): Promise<boolean> {
  const { recording } = voice
  if (!recording) return true
  const question = 'ההקלטה עוד לא נשלחה.\nלצאת ולמחוק אותה?'
  if (!(await ask(question, { yes: 'מחק וצא', no: 'המשך להקליט', danger: true }))) return false
  recording.drop()
  return true
}

function record(thread: Thread, microphone: MediaStream): void {
  const mimeType = ['audio/webm', 'audio/mp4'].find((type) => MediaRecorder.isTypeSupported(type))
  const recorder = new MediaRecorder(microphone, { mimeType })
  const chunks: Blob[] = []
  const began = Date.now()
  let isDropped = false
  let isTold = false
  const sent = new Promise<void>((done) => {
    recorder.ondataavailable = ({ data }) => chunks.push(data)
    // Also when the microphone was pulled out.
    recorder.onstop = () => {
      clearInterval(timer)
      for (const track of microphone.getTracks()) track.stop()
      voice.recording = null
      changed()
      done(
        isDropped
          ? undefined
          : sendVoiceNote(thread, new Blob(chunks, { type: chunks[0]?.type || 'audio/webm' })),
      )
    }
  })
  const recording: Recording = {
    thread,
    seconds: 0,
    stop() {
      if (recorder.state !== 'inactive') recorder.stop()
      return sent
    },
    drop() {
      isDropped = true
      void recording.stop()
    },
  }
  const timer = setInterval(() => {
    recording.seconds = Math.floor((Date.now() - began) / 1000)
    if (recording.seconds >= LONGEST) void recording.stop()
    isTold = tellAway(recording, isTold)
    changed()
  }, 1000)
  recorder.start()
  voice.recording = recording
  changed()
}

/** `sent`: what of an earlier try stands already. */
async function sendVoiceNote(
  thread: Thread,
  note: Blob,
  sent = { once: sendOnce(), url: '' },
): Promise<void> {
  if (note.size < LEAST) return
  const file_name = `voice-note.${note.type.includes('mp4') ? 'm4a' : 'webm'}`
  sent.url ||= (await upload(thread.me, note, file_name)).data ?? ''
  const line = { content: null, file_url: sent.url, file_name }
  if (sent.url && (await stored(thread, line, sent.once)).row) return
  toast('שגיאה בשליחת ההקלטה', 'err', {
    action: { label: 'נסה שוב', run: () => void sendVoiceNote(thread, note, sent) },
    seconds: 60,
  })
}
