/** Which exercises he wrote about, and the targets that he has set himself for the next time. */
import { exerciseKey } from '../../../../domain/training/exercise-notes.ts'
import { sb } from '../../../backend.ts'
import { whenLineIsBack } from '../../../device/line.ts'
import { changed } from '../../../ui/draw.ts'
import { app } from '../../state.ts'

interface Target {
  id: number
  note: string
}

const marks = { noted: new Set<string>(), targets: new Map<string, Target[]>() }

export const hasNotes = (name: string): boolean => marks.noted.has(exerciseKey(name))
export const openTargets = (name: string): readonly Target[] => marks.targets.get(exerciseKey(name)) ?? []

let asked = 0

/** Without an answer those known stay: in the middle of a workout they are wanted most. */
export async function loadExNoteKeys(): Promise<void> {
  asked += 1
  const mine = asked
  const own = sb.from('exercise_notes').select('id,exercise_key,kind,done,note')
  const { data } = await own.eq('client_email', app.currentEmail)
  if (mine !== asked) return // asked again since
  if (!data) return void whenLineIsBack(() => mine === asked && loadExNoteKeys())
  marks.noted = new Set(data.map((row) => row.exercise_key))
  marks.targets = new Map()
  for (const { exercise_key: key, kind, done, id, note } of data)
    if (kind === 'target' && !done) marks.targets.set(key, [...(marks.targets.get(key) ?? []), { id, note }])
  changed()
}

/** At once, before the marks are read again. */
export function forgetTarget(id: number): void {
  for (const [key, targets] of marks.targets)
    marks.targets.set(
      key,
      targets.filter((target) => target.id !== id),
    )
  changed()
}
