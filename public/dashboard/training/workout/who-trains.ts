/** The trainee and his coach, also where a resumed workout ends before his row was read, or after that failed. */
import { sb } from '../../../backend.ts'
import { loadRow } from '../../../rows/load-row.ts'
import { app, type Trainee } from '../../state.ts'

/** Null: it can't be read now. */
export async function whoTrains(): Promise<Pick<Trainee, 'name' | 'coach_email' | 'client_type'> | null> {
  if (app.clientData) return app.clientData
  const own = () =>
    sb.from('clients').select('name,coach_email,client_type').eq('email', app.currentEmail).maybeOne()
  return (await loadRow(own, sb.auth.renew)).data
}
