/** Who is signed in, when the app opens and for as long as it stays open. */
import type { Session } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { within } from '../../../device/line.ts'
import { changed } from '../../../ui/draw.ts'
import { app } from '../../state.ts'

const PATIENCE = 3

/** Null: nobody is, and nobody signs in within three seconds. */
export async function findSession(): Promise<Session | null> {
  let comes: (session: Session | null) => void
  const coming = new Promise<Session | null>((done) => {
    comes = done
  })
  sb.auth.onChange((event, session) => {
    // Read from this device, before a spent token is renewed: on a dead line that takes for ever.
    if (event === 'initial') return session && know(session.email)
    comes(session)
  })
  return (await sb.auth.session()) ?? within(PATIENCE, coming)
}

export function know(email: string): void {
  app.currentEmail = email
  changed()
}
