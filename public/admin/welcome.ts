/** Tells people that the owner has let them in. */
import { nameOf } from '../../domain/address.ts'
import { mailWelcome } from '../session/session.ts'
import { TELL_THEM } from '../shared/profile/sign-in-help.ts'
import { toast } from '../ui/toast.ts'

export async function welcome(
  as: 'coach' | 'self-serve',
  person: { email: string; name: string | null },
): Promise<void> {
  const { error } = await mailWelcome(as, person.email)
  // The toast is the only sign of a returned error: the promise resolves to nothing either way, so
  // callers can't react to it.
  if (error) toast(`המייל אל ${nameOf(person)} לא נשלח. ${TELL_THEM}`, 'err', { seconds: 8 })
}
