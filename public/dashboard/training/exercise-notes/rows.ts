/** Loads and changes the trainee's own exercise notes. A change counts as stored only when its row comes back. */
import type { Answer, NewRow, Tables } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { app } from '../../state.ts'

export type Note = Tables['exercise_notes']['row']

/** Returns false if nothing was stored, and tells the trainee why. */
const isStored = async (work: PromiseLike<Answer<unknown>>): Promise<boolean> =>
  succeeded(await work, 'ההערה כבר לא קיימת')

export const notesOf = (key: string): PromiseLike<Answer<Note[]>> =>
  sb
    .from('exercise_notes')
    .select()
    .eq('client_email', app.currentEmail)
    .eq('exercise_key', key)
    .order('created_at', 'desc')

export const addNote = (note: Omit<NewRow<'exercise_notes'>, 'client_email'>): Promise<boolean> =>
  isStored(once(sb.from('exercise_notes').insert({ ...note, client_email: app.currentEmail })))

export const changeNote = (id: number, change: Partial<Pick<Note, 'note' | 'done'>>): Promise<boolean> =>
  isStored(
    sb
      .from('exercise_notes')
      .update(change)
      .eq('id', id)
      .eq('client_email', app.currentEmail)
      .returning('id'),
  )

export const removeNote = (id: number): Promise<boolean> =>
  isStored(
    sb.from('exercise_notes').delete().eq('id', id).eq('client_email', app.currentEmail).returning('id'),
  )
