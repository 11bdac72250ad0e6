/*
 * Tests who may store, replace and read files, with the rows of storage.files standing for the
 * uploads. A file belongs to the person whose folder appears in its path, so the pages and the
 * database must derive the same folder name from an address. The tests share one database and
 * build on each other: files stored in the table of cases are the ones that the last test fails to
 * replace.
 */
import { expect, test } from 'vitest'
import { storageWho } from '../domain/storage-folder.ts'
import { whoMay } from '../tests/access.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, owner, studioCoach, trainee } from '../tests/people.ts'

const db = await smallWorld()

const file = (bucket: string, path: string) => ({ bucket, path, size: 1 })

whoMay(db, {
  'storage.files': {
    row: file('body-photos', `${trainee}/1700000000000_0.jpg`),
    change: { size: 2 },
    read: 'trainee coach owner',
    insert: 'trainee coach owner',
    update: 'trainee coach owner',
    delete: 'trainee coach owner',
  },
})

const hebrew = 'דנה@דוגמה.ישראל'

/** Stores a file as a page does. With `overwrite`, it replaces an existing file. */
const store = (who: string, bucket: string, path: string, overwrite = false) =>
  db.as(who, async (sql) => {
    // Tries the update first and inserts only if it changed no row. If a file exists but may not
    // be changed, the update also counts 0, and the insert then fails on the path that is taken.
    const replaced = overwrite
      ? await sql`update storage.files set size = 2 where bucket = ${bucket} and path = ${path}`
      : { count: 0 }
    if (!replaced.count) await sql`insert into storage.files ${sql(file(bucket, path))}`
  })

test('pages and row rules derive the same folder from an address', async () => {
  // Covers what the two implementations could treat differently: plain and Hebrew addresses, mixed
  // ones, an emoji made of several code units, and a very long name.
  const addresses = [
    trainee,
    hebrew,
    'דנה1@דוגמה.il',
    'דנה@דוגמה.il',
    '💪🏽@דוגמה.ישראל',
    `${'שם'.repeat(40)}@דוגמה.ישראל`,
  ]
  // The ordinality keeps the results in the order of the input, so they can be compared one by
  // one.
  const folders = await db.sql`
    select storage.folder_of(address) as folder from unnest(${addresses}::text[]) with ordinality given (address, index)
    order by index`
  expect(folders.map(({ folder }) => folder)).toEqual(addresses.map(storageWho))
})

test('coaches and trainees can store files only in their own folders, and deputies only in chats', async () => {
  const person = {
    email: hebrew,
    coach_email: coach,
    coaching_start: '2026-01-01',
    coaching_end: '2099-01-01',
  }
  await db.sql`insert into clients ${db.sql(person)}`
  await db.sql`insert into coaches (email, role) values ('new@example.test', 'pending')`
  // A Hebrew address is stored under its derived folder, not under the address itself; the second
  // such path is somebody else's folder and must be refused. Deputies get their own chat folder,
  // but not the coach's and not the feed.
  const cases: [who: string, bucket: string, path: string, allowed: boolean][] = [
    [trainee, 'client-files', `messages/${trainee}/1_a.jpg`, true],
    [trainee, 'client-files', `feed/${trainee}/1_a.jpg`, true],
    [trainee, 'client-files', `set-videos/${trainee}/1_0.mp4`, true],
    [trainee, 'client-files', `messages/${coach}/1_a.jpg`, false],
    [trainee, 'client-files', `intake/${trainee}/1.pdf`, false],
    [trainee, 'coach-assets', `${trainee}/logo.png`, false],
    [hebrew, 'client-files', 'messages/cu6m931/1_a.jpg', true],
    [hebrew, 'client-files', 'messages/cdrwoj2/1_a.jpg', false],
    [coach, 'client-files', `messages/${coach}/1_a.jpg`, true],
    [coach, 'coach-assets', `${coach}/logo.png`, true],
    [coach, 'coach-assets', `${otherCoach}/logo.png`, false],
    [coach, 'coach-assets', 'coach-exercises/1_abcde.mp4', true],
    [coach, 'coach-assets', 'exercise-videos/1_abcde.mp4', false],
    [owner, 'coach-assets', 'exercise-videos/1_abcde.mp4', true],
    [deputy, 'client-files', `messages/${deputy}/1_a.jpg`, true],
    [deputy, 'client-files', `messages/${coach}/2_a.jpg`, false],
    [deputy, 'client-files', `feed/${deputy}/1_a.jpg`, false],
    [studioCoach, 'client-files', `messages/${studioCoach}/1_a.jpg`, false],
    ['new@example.test', 'coach-assets', 'new@example.test/logo.png', false],
    ['new@example.test', 'body-photos', 'new@example.test/1_0.jpg', false],
  ]
  for (const [who, bucket, path, allowed] of cases) {
    const stored = await store(who, bucket, path).then(
      () => true,
      (error) => {
        // Only 42501, a lack of privilege, counts as a refusal. Any other error would otherwise
        // pass for a correctly forbidden upload.
        if (error.code !== '42501') throw error
        return false
      },
    )
    expect(stored, `${who} → ${bucket}/${path}`).toBe(allowed)
  }
})

test('a coach can replace brand files, but not a sent file or another coach’s exercise video', async () => {
  // The first call finds no logo and inserts it; the second replaces it.
  await store(otherCoach, 'coach-assets', `${otherCoach}/logo.png`, true)
  await store(otherCoach, 'coach-assets', `${otherCoach}/logo.png`, true)
  // 23505 is a violated unique key: the update was not permitted to touch the existing row, so the
  // insert ran into it.
  const taken = { code: '23505' }
  await expect(store(trainee, 'client-files', `messages/${trainee}/1_a.jpg`, true)).rejects.toMatchObject(
    taken,
  )
  await expect(store(otherCoach, 'coach-assets', 'coach-exercises/1_abcde.mp4', true)).rejects.toMatchObject(
    taken,
  )
})
