/** What others give to an address opens only to a device that came in by its mail. So the person is mailed a link. */
import { sb } from '../backend.ts'
import { toast } from '../ui/toast.ts'

/** The link leads back to this page. */
export async function sendProof(email: string): Promise<void> {
  const { error } = await sb.auth.sendLink(email, location.href.replace(/#.*/, ''))
  if (error) toast('שגיאה בשליחה. בדוק את האימייל ונסה שוב.', 'err')
  else toast('✓ קישור נשלח! בדוק את תיבת הדואר שלך.')
}
