/** The files that a coach may attach when asking the AI for a plan or a menu: one PDF, or up to five images. */
import { areReadable, areSmallEnough, READABLE, type Wanted } from './attachments.ts'

const MOST_IMAGES = 5

export const PDF_OR_IMAGES: Wanted = {
  accept: READABLE,
  several: true,
  checks: [
    areReadable,
    [
      (files) => files.length === 1 || files.every(({ type }) => type !== 'application/pdf'),
      'ניתן לצרף קובץ PDF אחד בלבד, או עד 5 תמונות',
    ],
    [(files) => files.length <= MOST_IMAGES, 'ניתן לצרף עד 5 תמונות, או קובץ PDF אחד'],
    [areSmallEnough, 'כל קובץ חייב להיות קטן מ-20MB'],
  ],
}
