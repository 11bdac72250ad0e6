/** Lines that the app itself writes to his coach: he sent his check-in, he is back, a set to look at. */
import type { NewRow } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { app } from '../../state.ts'

type Line = Pick<NewRow<'messages'>, 'content' | 'file_url' | 'file_name' | 'entry'>

export const writeToCoach = (coach_email: string, line: Line) =>
  sb
    .from('messages')
    .insert({ coach_email, client_email: app.currentEmail, sender_email: app.currentEmail, ...line })
