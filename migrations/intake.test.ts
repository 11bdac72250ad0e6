/*
 * Runs intake.sql on files and forms with old names, then calls private.fill_on until nothing is
 * left to do. Halfway, it clears the stored progress, so that rows already handled come up again.
 */
import { readFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'

const db = await smallWorld()

test('old questionnaires get names that can’t be guessed, and their rows follow, even after an interruption', async () => {
  const link = (path: string) => `https://coaching.example/storage/v1/public/client-files/${path}`
  // The first name differs from the third by one digit, so a loose match would mix up their forms.
  // The last has the same file name outside intake/ and must keep it.
  const paths = [
    'intake/1_17.pdf',
    'intake/proof_1_18.svg+xml',
    'intake/11_17.pdf',
    'messages/dana@example.test/1_17.pdf',
  ]
  const files = paths.map((path) => ({
    id: crypto.randomUUID(),
    bucket: 'client-files',
    path,
    content_type: 'x',
    size: 1,
  }))
  await db.sql`insert into storage.files ${db.sql(files)}`
  // The link to the proof has its plus sign encoded as %2B, while the stored path has a plain one.
  // Both must be recognised as the same file.
  const forms = [
    { full_name: 'דנה', pdf_url: link(paths[0]!), payment_proof_url: link(paths[1]!).replace('+', '%2B') },
    { full_name: 'אורי', pdf_url: link(paths[2]!), payment_proof_url: null },
    { full_name: 'נועה', pdf_url: null, payment_proof_url: null },
  ]
  await db.sql`insert into intake_forms ${db.sql(forms)}`

  await db.sql`delete from private.happened where what like 'questionnaires %'`
  await db.sql.unsafe(await readFile(`${import.meta.dirname}/intake.sql`, 'utf8'))
  const fillOn = async () => (await db.sql`select private.fill_on(1) as what`)[0]!.what
  // Each call handles a portion of size 1, so the work is still under way when the progress is
  // lost.
  for (let portion = 0; portion < 2; portion++) await fillOn()
  await db.sql`update private.fillings set reached = null` // as after a restored backup
  while (await fillOn());

  const stored = (await db.sql`select path from storage.files order by path`).map(({ path }) => path)
  const chance = '[0-9a-f]{32}'
  // The patterns are anchored and allow one random part, so a file renamed twice would fail.
  expect(stored).toEqual([
    expect.stringMatching(`^intake/11_17_${chance}\\.pdf$`),
    expect.stringMatching(`^intake/1_17_${chance}\\.pdf$`),
    expect.stringMatching(`^intake/proof_1_18_${chance}\\.svg\\+xml$`),
    paths[3],
  ])
  const named = await db.sql`select pdf_url, payment_proof_url from intake_forms order by id`
  expect(named.map((form) => Object.values(form))).toEqual([
    [link(stored[1]), link(stored[2])],
    [link(stored[0]), null],
    [null, null],
  ])
})
