/** Knows which exercises have notes or open targets. */
import { exerciseKey } from '../../../../domain/training/exercise-notes.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { type App, app, asTrainee } from '../../state.ts'

/** If a reload fails, the loaded notes stay: the trainee needs them most in the middle of a workout. */
export const exerciseNotes = reading((_: App) =>
  asTrainee((email) =>
    sb.from('exercise_notes').select('id,exercise_key,kind,done,note,created_at').eq('client_email', email),
  ),
)

export const loadExerciseNotes = (): Promise<unknown> => exerciseNotes.load(app)

const notesOn = (name: string) =>
  exerciseNotes.of(app)?.filter(({ exercise_key }) => exercise_key === exerciseKey(name)) ?? []

export const hasNotes = (name: string): boolean => notesOn(name).length > 0
export const openTargets = (name: string) =>
  notesOn(name).filter(({ kind, done }) => kind === 'target' && !done)

/** Hides a target at once, before the notes have reloaded. */
export const forgetTarget = (id: number): void =>
  exerciseNotes.change(app, (all) => all.map((note) => (note.id === id ? { ...note, done: true } : note)))
