/** Sends the coach a message that the app writes for the trainee, for instance about a sent check-in. */
import type { NewRow } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { app } from '../../state.ts'

type Line = Pick<NewRow<'messages'>, 'content' | 'file_url' | 'file_name' | 'is_automatic' | 'entry'>

export const writeToCoach = (coach_email: string, line: Line) =>
  sb
    .from('messages')
    .insert({ coach_email, client_email: app.currentEmail, sender_email: app.currentEmail, ...line })
