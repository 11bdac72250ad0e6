/**
 * Mails a sign-in link to people who must prove that an email address is theirs. What others share with an address
 * opens only on a device that signed in through such a link.
 */
import { sb } from '../backend.ts'
import { toast } from '../ui/toast.ts'

/** The link leads back to this page. */
export async function sendProof(email: string): Promise<void> {
  const { error } = await sb.auth.sendLink(email, location.href.replace(/#.*/, ''))
  if (error) toast('שגיאה בשליחה. בדוק את האימייל ונסה שוב.', 'err')
  else toast('✓ קישור נשלח! בדוק את תיבת הדואר שלך.')
}
