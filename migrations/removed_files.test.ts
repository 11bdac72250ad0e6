/*
 * Checks which stored files the database gives up when rows that link to them change or disappear.
 * Files are just rows in storage.files here: store adds them, link builds the address that other
 * rows carry, and remainingFiles runs the removal and lists what is left. A file goes with its
 * last link, provided its owner wrote the linking row. The tests share one database, and the first
 * clears its files for the next.
 */
import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, otherCoach, trainee } from '../tests/people.ts'

const db = await smallWorld()

const locationOf = (path: string) => ({
  bucket: path.split('/')[0]!,
  path: path.split('/').slice(1).join('/'),
})
/**
 * Encodes each part but keeps the slashes. The @ of an address in a path becomes %40, so the
 * database has to decode a link before it can find the file.
 */
const link = (path: string) =>
  `http://localhost:3000/storage/v1/public/${path.split('/').map(encodeURIComponent).join('/')}`

const store = (owner_email: string, ...paths: string[]) =>
  db.sql`insert into storage.files ${db.sql(paths.map((path) => ({ ...locationOf(path), size: 1, owner_email })))}`
/**
 * Not a plain read: each call first removes what is due for removal, so where it stands in a test
 * matters.
 */
const remainingFiles = async () => {
  await db.sql`select storage.remove_unnamed()`
  return (await db.sql`select bucket || '/' || path as name from storage.files order by 1`).map(
    ({ name }) => name,
  )
}

test('a file is deleted with the last row that links to it, but only if its owner wrote that row', async () => {
  const [sent, received] = [
    `client-files/messages/${trainee}/1_a.jpg`,
    `client-files/messages/${coach}/2_b.jpg`,
  ]
  await store(trainee, sent)
  await store(coach, received)
  const thread = { coach_email: coach, client_email: trainee, sender_email: trainee }
  const sendFile = (file: string) =>
    db.sql`insert into messages ${db.sql({ ...thread, file_url: link(file) })}`
  await sendFile(sent)
  await sendFile(received) // anybody can link to somebody else's file
  await db.sql`insert into group_messages ${db.sql({ coach_email: coach, sender_email: trainee, file_url: link(sent) })}`
  await db.as(coach, (sql) => sql`delete from messages where client_email = ${trainee}`)
  // Both messages are gone. The group message still links to the trainee's file.
  expect(await remainingFiles()).toEqual([received, sent])
  await db.sql`delete from group_messages`
  // No row links to the coach's file either, but the one that did was written by the trainee, so
  // its deletion doesn't count.
  expect(await remainingFiles()).toEqual([received])
  await db.sql`delete from storage.files`
})

test('an exercise video is kept while a plan, its archive or a template links to it', async () => {
  const film = 'coach-assets/coach-exercises/1_abcde.mp4'
  await store(coach, film)
  const as = (work: Parameters<typeof db.as>[1]) => db.as(coach, work)
  const day = { day: 'A', exercises: [{ name: 'סקוואט', video_url: link(film) }] }
  const exercise = { coach_email: coach, name: 'סקוואט', video_url: link(film) }
  const template = { coach_email: coach, kind: 'training', name: 'כוח', plan: [day] }
  const write = (plan: object) => {
    const row = { client_email: trainee, plan }
    // A trainee has one plan, so each write replaces the whole of it, including the archive.
    return as(
      (sql) => sql`insert into training_plans ${sql(row as never)}
        on conflict (client_email) do update set plan = excluded.plan`,
    )
  }
  await as((sql) => sql`insert into coach_exercises ${sql(exercise)}`)
  await as((sql) => sql`insert into plan_templates ${sql(template as never)}`)
  await write({ active: [day], archive: [] })

  // The exercise now points elsewhere, which leaves the active plan and the template.
  await as((sql) => sql`update coach_exercises set video_url = ${link('coach-assets/coach-exercises/2.mp4')}`)
  expect(await remainingFiles()).toEqual([film])
  // Moves the day from the active plan to the archive, which is the last place with the link once
  // the template is deleted.
  await write({ active: [], archive: [{ label: 'ינואר', plan: [day] }] })
  await as((sql) => sql`delete from plan_templates`)
  expect(await remainingFiles()).toEqual([film])
  await write({ active: [], archive: [] })
  expect(await remainingFiles()).toEqual([])
})

test('a logo saved again is kept, and a coach can’t delete another coach’s file by linking to it', async () => {
  const [logo, other] = [`coach-assets/${coach}/logo.png`, `coach-assets/${otherCoach}/logo.png`]
  await store(coach, logo)
  await store(otherCoach, other)
  // Null stays null and clears the logo. Otherwise a version is appended, so saving again changes
  // the address but not the file it names.
  const save = (file: string | null, version = 1) =>
    db.as(
      coach,
      (sql) =>
        sql`update coaches set logo_url = ${file && `${link(file)}?v=${version}`} where email = ${coach}`,
    )
  await save(logo)
  await save(logo, 2)
  expect(await remainingFiles()).toEqual([logo, other])
  // Replacing the logo drops the last link to the coach's own file, which goes. Clearing it then
  // drops a link to a file of the other coach, which stays.
  await save(other)
  await save(null)
  expect(await remainingFiles()).toEqual([other])
})
