/**
 * Watches the session of an open page. If somebody else signs in on another tab, the page reloads for them. If the
 * user signs out, here or on another tab, it goes to the sign-in page. If the session was ended from another device or
 * by a new password, the page is covered, and unsaved input is still there once the user has signed in again.
 */
import type { Session } from '../../backend/client/client.ts'
import { sb } from '../backend.ts'
import { forgetSignOut, goToSignIn, hasSignedOut } from './sign-out.ts'

let deletion: Promise<boolean> | undefined

/**
 * Call when the user deletes their own account. `isDeleted` resolves to true if that succeeded: the page then doesn't ask
 * them to sign in again.
 */
export const expectDeletion = (isDeleted: Promise<boolean>): void => {
  deletion = isDeleted
}

/** `me` returns the user's email address, which may change. `leave` runs before the page reloads or closes. */
export function watchSession(me: () => string, leave: (next: Session | null) => unknown = () => {}): void {
  forgetSignOut()
  const go = async (next: Session | null) => {
    await leave(next)
    if (next) location.reload()
    else goToSignIn()
  }
  // The browser's Back button may restore the page as it was before the user signed out.
  addEventListener('pageshow', ({ persisted }) => persisted && hasSignedOut() && location.reload())
  sb.auth.onChange((event, session) => {
    if (session ? session.email === me() : event === 'initial') return
    if (session || hasSignedOut()) return void go(session)
    if (deletion) void deletion.then((isDeleted) => isDeleted || cover())
    else cover()
  })
  function cover() {
    sb.auth.waitFor(me())
    import('./sign-in-again.ts').then(
      ({ signInAgain }) => signInAgain(me(), () => go(null)),
      () => go(null),
    )
  }
}
