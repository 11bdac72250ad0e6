/*
 * Takes one form through a chain of saves while `row` plays the database, which another device
 * changes too. Each step starts from the draft and the unanswered fields that the one before left
 * behind, so the order matters. The form reads `row` through a real `reading()`; drawing and
 * connection are replaced by empty functions.
 */
import { expect, test, vi } from 'vitest'
import { editing } from './editing.ts'
import { reading } from './reading.ts'

vi.mock('../device/connection.ts', () => ({ whenOnline() {} }))
vi.mock('../ui/draw.ts', () => ({ changed() {}, redraw() {}, drawnWithPage() {} }))

test('a save sends only the edits, beside the newest values of all fields, and keeps what is typed meanwhile', async () => {
  const opening = {}
  let row = { name: 'רוני', phone: '1', city: 'חיפה' }
  const stored = reading(async (_opening: object) => ({ data: row, error: null }))
  const form = editing(stored, (data) => ({ ...data }), {
    asStored: (typed) => ({ ...typed, name: typed.name.trim() }),
  })
  expect(form.draft(opening)).toBeNull()
  await stored.load(opening)
  expect(form.draft(opening)!.typed).toEqual(row)

  form.type(opening, { name: 'רוני ' })
  // `asStored` trims the blank before the comparison, so nothing has changed yet.
  expect(form.isTyped(opening)).toBe(false)
  form.type(opening, { name: 'רונית ' })
  row = { ...row, phone: '2' } // on another device
  const isStored = async (changes: Partial<typeof row>, follows: typeof row, typed: typeof row) => {
    // `save` loads again before it calls `send`, so both already have phone '2', which nobody
    // typed here.
    expect([follows, typed.phone]).toEqual([row, row.phone])
    // Typed while the save is under way: `sent` was cloned before, so this city stays an unsaved
    // change.
    form.type(opening, { city: 'עכו' })
    row = { ...row, ...changes }
    return { data: [changes], error: null }
  }
  await form.save(opening, isStored)
  expect(row).toEqual({ name: 'רונית', phone: '2', city: 'חיפה' })
  expect(form.draft(opening)!.typed).toEqual({ ...row, city: 'עכו' })
  expect(form.isTyped(opening)).toBe(true)

  // No rows: the row rules have refused the change.
  await form.save(opening, async () => ({ data: [], error: null }))
  expect(form.isTyped(opening)).toBe(true)
  await form.save(opening, isStored)
  expect([row.city, form.isTyped(opening)]).toEqual(['עכו', false])

  // Without an answer, the value may be stored. So the old one, typed again, is a change too.
  form.type(opening, { city: 'יפו' })
  const lost = { data: null, error: { code: '', message: '', status: 0 } }
  await form.save(opening, async () => lost)
  form.type(opening, { city: 'עכו' })
  // The stored city is still 'עכו', so a comparison alone would find no change. The unanswered
  // save keeps the field in.
  expect(form.changes(opening)).toEqual({ city: 'עכו' })
  row = { ...row, city: 'יפו' }
  await form.save(opening, isStored)
  expect([row.city, form.isTyped(opening)]).toEqual(['עכו', false])

  form.type(opening, { city: '' })
  form.reset(opening)
  expect(form.draft(opening)!.typed).toEqual(row)
})
