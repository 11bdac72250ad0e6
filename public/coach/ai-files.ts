/** What a coach may attach when he asks the AI for a plan or a menu: one PDF, or up to five images. */
import type { Wanted } from '../shared/ai/attachments.ts'

const KINDS = ['application/pdf', 'image/jpeg', 'image/png', 'image/webp', 'image/gif']
const MOST_IMAGES = 5
const MOST_BYTES = 20 * 1024 * 1024

export const PDF_OR_IMAGES: Wanted = {
  accept: KINDS.join(','),
  several: true,
  checks: [
    [(files) => files.every(({ type }) => KINDS.includes(type)), 'נתמכים: PDF, JPG, PNG, WEBP, GIF'],
    [
      (files) => files.length === 1 || files.every(({ type }) => type !== KINDS[0]),
      'ניתן לצרף קובץ PDF אחד בלבד, או עד 5 תמונות',
    ],
    [(files) => files.length <= MOST_IMAGES, 'ניתן לצרף עד 5 תמונות, או קובץ PDF אחד'],
    [(files) => files.every(({ size }) => size <= MOST_BYTES), 'כל קובץ חייב להיות קטן מ-20MB'],
  ],
}
