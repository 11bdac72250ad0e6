/** Which exercises he wrote about, and the targets that he has set himself for the next time. */
import { exerciseKey } from '../../../../domain/training/exercise-notes.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { type App, app, asHim } from '../../state.ts'

/** Without an answer those known stay: in the middle of a workout they are wanted most. */
const notes = reading((_: App) =>
  asHim((email) =>
    sb.from('exercise_notes').select('id,exercise_key,kind,done,note').eq('client_email', email),
  ),
)

export const loadExNoteKeys = (): Promise<unknown> => notes.load(app)

const notesOn = (name: string) =>
  notes.of(app)?.filter(({ exercise_key }) => exercise_key === exerciseKey(name)) ?? []

export const hasNotes = (name: string): boolean => notesOn(name).length > 0
export const openTargets = (name: string) =>
  notesOn(name).filter(({ kind, done }) => kind === 'target' && !done)

/** At once, before the marks are read again. */
export const forgetTarget = (id: number): void =>
  notes.change(app, (all) => all.map((note) => (note.id === id ? { ...note, done: true } : note)))
