/** Records and sends voice notes. A page has one microphone, so only one recording runs at a time. */
import type { Failure } from '../../../backend/client/client.ts'
import { whenOnline } from '../../device/connection.ts'
import { isTemporary } from '../../rows/answers.ts'
import { newRequestKey } from '../../rows/once.ts'
import { ask } from '../../ui/ask.ts'
import { changed, update } from '../../ui/draw.ts'
import { toast } from '../../ui/toast.ts'
import { draftOf, storeMessage, type Thread, type VoiceNote } from './thread.ts'
import { upload } from './upload.ts'

/** Seconds after which a recording ends and is sent. */
const LONGEST = 180
/** Smallest recording that is sent, in bytes. Anything smaller was an accidental press. */
const LEAST = 800
/**
 * Recording formats by preference. AAC plays on every phone. iPhones before iOS 17.4 play neither WebM nor an MP4 with
 * Opus, which Chrome records unless AAC is named.
 */
const FORMATS = ['audio/mp4;codecs=mp4a.40.2', 'audio/webm', 'audio/mp4']

interface Recording {
  readonly thread: Thread
  seconds: number
  /** Ends the recording and sends it. Resolves after the attempt to send. */
  stop(): Promise<void>
  /** Ends the recording without sending it. */
  drop(): void
}

export const voice = { recording: null as Recording | null, isAsking: false }

/** Starts a recording for this thread. If one is running, in any thread, ends it and sends it to its own thread. */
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

/**
 * Shows a notice with a "send" button while the recording's own button is off the screen, so that users always know
 * they are being recorded. Returns whether the notice has been shown.
 */
function tellAway(recording: Recording, isTold: boolean): boolean {
  const isAway = () => !isOnScreen(document.querySelector('.chat-composer .recording'))
  if (!isAway()) return false
  if (!isTold) {
    const stillApplies = () => voice.recording === recording && isAway()
    const action = { label: '⏹ שלח', run: () => void recording.stop(), stillApplies }
    toast('🔴 ההקלטה נמשכת', 'info', { action, seconds: LONGEST })
  }
  return true
}

function isOnScreen(element: Element | null): boolean {
  const { top, bottom } = element?.getBoundingClientRect() ?? { top: 0, bottom: 0 }
  return bottom > 0 && top < innerHeight
}

/**
 * Asks whether to discard a running recording before a chat closes: nobody may be recorded without seeing it. Returns
 * false if the user stays.
 */
export async function mayLeaveRecording(): Promise<boolean> {
  const { recording } = voice
  if (!recording) return true
  const question = 'ההקלטה עוד לא נשלחה.\nלצאת ולמחוק אותה?'
  if (!(await ask(question, { yes: 'מחק וצא', no: 'המשך להקליט', danger: true }))) return false
  recording.drop()
  return true
}

function record(thread: Thread, microphone: MediaStream): void {
  const mimeType = FORMATS.find((type) => MediaRecorder.isTypeSupported(type))
  const recorder = new MediaRecorder(microphone, { mimeType })
  const chunks: Blob[] = []
  const began = Date.now()
  let isDropped = false
  let isTold = false
  const sent = new Promise<void>((done) => {
    recorder.ondataavailable = ({ data }) => chunks.push(data)
    // Also runs when the microphone is unplugged.
    recorder.onstop = () => {
      clearInterval(timer)
      const seconds = Math.max(1, Math.round((Date.now() - began) / 1000))
      for (const track of microphone.getTracks()) track.stop()
      update(voice, { recording: null })
      done(
        isDropped
          ? undefined
          : sendVoiceNote(thread, new Blob(chunks, { type: chunks[0]?.type || 'audio/webm' }), seconds),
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
  update(voice, { recording })
}

function sendVoiceNote(thread: Thread, sound: Blob, seconds: number): Promise<void> | undefined {
  if (sound.size < LEAST) return
  const draft = draftOf(thread)
  draft.notes = [...draft.notes, { sound, seconds, url: '', id: newRequestKey() }]
  return sendNotes(thread)
}

/** Sends a thread's voice notes, oldest first. Without a connection they wait and are sent when it is back. */
export async function sendNotes(thread: Thread): Promise<void> {
  const draft = draftOf(thread)
  if (draft.sendingNotes === 'busy') return
  update(draft, { sendingNotes: 'busy' })
  let failure: Failure | null = null
  while (draft.notes.length && !failure) {
    const note = draft.notes[0]!
    failure = await sendNote(thread, note)
    if (!failure) dropNote(thread, note)
  }
  draft.sendingNotes = failure && (isTemporary(failure) ? 'waiting' : 'refused')
  if (draft.sendingNotes === 'refused')
    toast(`שגיאה בשליחת ההקלטה: ${failure!.message}`, 'err', { seconds: 5 })
  if (draft.sendingNotes === 'waiting') whenOnline(() => sendNotes(thread))
  changed()
}

export function dropNote(thread: Thread, note: VoiceNote): void {
  const draft = draftOf(thread)
  update(draft, { notes: draft.notes.filter((other) => other !== note) })
}

/** Uploads and stores one voice note. Returns the failure, or null when it was sent. */
async function sendNote(thread: Thread, note: VoiceNote): Promise<Failure | null> {
  const file_name = `voice-note.${note.sound.type.includes('mp4') ? 'm4a' : 'webm'}`
  if (!note.url) {
    const { data, error } = await upload(thread.me, note.sound, `${note.seconds}s_${file_name}`)
    if (error) return error
    note.url = data
  }
  return (await storeMessage(thread, { content: null, file_url: note.url, file_name }, note.id)).failure
}
