/** What the owner may attach to a request to the AI: one file. */
import type { Wanted } from '../shared/ai/attachments.ts'

const KINDS = ['application/pdf', 'image/jpeg', 'image/png', 'image/webp', 'image/gif']
const MOST_BYTES = 20 * 1024 * 1024

export const ONE_FILE: Wanted = {
  accept: '.pdf,image/jpeg,image/png,image/webp,image/gif',
  checks: [
    [(files) => files.every(({ size }) => size <= MOST_BYTES), 'הקובץ גדול מ-20MB — יש לדחוס לפני העלאה'],
    [(files) => files.every(({ type }) => KINDS.includes(type)), 'נתמכים: PDF, JPG, PNG, WEBP, GIF'],
  ],
}
