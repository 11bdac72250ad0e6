/** What the owner may attach to a request to the AI: one file. */
import { areLight, areReadable, type Wanted } from '../shared/ai/attachments.ts'

export const ONE_FILE: Wanted = {
  accept: '.pdf,image/jpeg,image/png,image/webp,image/gif',
  checks: [[areLight, 'הקובץ גדול מ-20MB — יש לדחוס לפני העלאה'], areReadable],
}
