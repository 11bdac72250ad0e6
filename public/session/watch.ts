/**
 * Whose page this is, for as long as it is open. Somebody else signs in on another tab: it becomes his. He signs out, here
 * or on another tab: nothing of him stays. His session was ended from another device, or by a new password: the page is
 * covered, and what he was writing is still there once he has signed in again.
 */
import type { Session } from '../../backend/client/client.ts'
import { sb } from '../backend.ts'
import { goToSignIn, hasLeft, stays } from './sign-out.ts'

/** `me`: his address, which may change. `leave`: what the page does before it goes. */
export function watchSession(me: () => string, leave: (next: Session | null) => unknown = () => {}): void {
  stays()
  const go = async (next: Session | null) => {
    await leave(next)
    if (next) location.reload()
    else goToSignIn()
  }
  // The browser's Back may bring the page as he left it.
  addEventListener('pageshow', ({ persisted }) => persisted && hasLeft() && location.reload())
  sb.auth.onChange((event, session) => {
    if (session ? session.email === me() : event === 'initial') return
    if (session || hasLeft()) return void go(session)
    sb.auth.waitFor(me())
    import('./sign-in-again.ts').then(
      ({ signInAgain }) => signInAgain(me(), () => go(null)),
      () => go(null),
    )
  })
}
