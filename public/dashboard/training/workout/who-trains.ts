/** Finds the trainee's name and coach, even if a workout ends before the trainee's row has loaded. */
import { sb } from '../../../backend.ts'
import { loadRow } from '../../../rows/load-row.ts'
import { app, type Trainee } from '../../state.ts'

/** Returns null if the row can't be loaded now. */
export async function whoTrains(): Promise<Pick<Trainee, 'name' | 'coach_email' | 'client_type'> | null> {
  if (app.clientData) return app.clientData
  const own = () =>
    sb.from('clients').select('name,coach_email,client_type').eq('email', app.currentEmail).maybeOne()
  return (await loadRow(own, sb.auth.renew)).data
}
