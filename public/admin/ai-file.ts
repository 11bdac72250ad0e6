/** What the owner may attach to an AI request: one file. */
import { areReadable, areSmallEnough, type Wanted } from '../shared/ai/attachments.ts'

export const ONE_FILE: Wanted = {
  accept: '.pdf,image/jpeg,image/png,image/webp,image/gif',
  checks: [[areSmallEnough, 'הקובץ גדול מ-20MB — יש לדחוס לפני העלאה'], areReadable],
}
