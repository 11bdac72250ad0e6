/*
 * Tests which attachments PDF_OR_IMAGES refuses and with what message, using fake files that have
 * only a type and a size.
 */
import { expect, test } from 'vitest'
import { PDF_OR_IMAGES } from './plan-files.ts'

const MB = 1024 * 1024
const file = (type: string, size = 1) => ({ type, size }) as File
const pdf = file('application/pdf')
const photo = file('image/jpeg')

test.each<[string, File[], string | undefined]>([
  ['one PDF', [pdf], undefined],
  ['five photos', Array(5).fill(photo), undefined],
  ['a photo of 20 MB', [file('image/png', 20 * MB)], undefined],
  ['a photo one byte over 20 MB', [file('image/png', 20 * MB + 1)], 'כל קובץ חייב להיות קטן מ-20MB'],
  ['six photos', Array(6).fill(photo), 'ניתן לצרף עד 5 תמונות, או קובץ PDF אחד'],
  ['two PDFs', [pdf, pdf], 'ניתן לצרף קובץ PDF אחד בלבד, או עד 5 תמונות'],
  ['a PDF among six photos', [pdf, ...Array(6).fill(photo)], 'ניתן לצרף קובץ PDF אחד בלבד, או עד 5 תמונות'],
  ['a HEIC photo', [file('image/heic', 30 * MB)], 'נתמכים: PDF, JPG, PNG, WEBP, GIF'],
])('%s', (_, files, refusal) => {
  // The first failing check gives the message, so order matters: a PDF with six photos also breaks
  // the limit of five, yet gets the PDF message.
  expect(PDF_OR_IMAGES.checks.find(([passes]) => !passes(files))?.[1]).toBe(refusal)
})
