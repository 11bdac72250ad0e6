/** Finds out who is signed in when the app opens, and keeps the email up to date. */
import type { Session } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { within } from '../../../device/connection.ts'
import { changed } from '../../../ui/draw.ts'
import { app } from '../../state.ts'

/** In seconds. */
const TIMEOUT = 3

/** Returns null if nobody is signed in and nobody signs in within three seconds. */
export async function findSession(): Promise<Session | null> {
  let comes: (session: Session | null) => void
  const coming = new Promise<Session | null>((done) => {
    comes = done
  })
  sb.auth.onChange((event, session) => {
    // This session comes from the device, before its expired token is renewed. Without a connection the renewal never
    // ends.
    if (event === 'initial') return session && setEmailOnPage(session.email)
    comes(session)
  })
  return (await sb.auth.session()) ?? within(TIMEOUT, coming)
}

export function setEmailOnPage(email: string): void {
  app.currentEmail = email
  changed()
}
