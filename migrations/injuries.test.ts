/*
 * Checks add_injury and remove_injury, which change the list of injuries in a client's row and
 * answer with the new list. The tests build on each other: the second needs the three injuries
 * that the first one stores, and the third needs what the second leaves.
 */
import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, trainee } from '../tests/people.ts'

const db = await smallWorld()

interface Injury {
  note: string
  by: string
  at: string
}
/**
 * Somebody without permission gets no row at all, not a row with an empty list.
 */
type Lists = [{ injuries: Injury[] }] | []

const add = (who: string, note: string) =>
  db.as(who, (sql) => sql<Lists>`select add_injury(${trainee}, ${note}) as injuries`)
const remove = (who: string, injury: Injury) =>
  db.as(who, (sql) => sql<Lists>`select remove_injury(${trainee}, ${sql.json({ ...injury })}) as injuries`)
/**
 * Reads past the functions and leaves out the time, which a test can't predict.
 */
const stored = async () => {
  const [row] = await db.sql`select injuries from clients where email = ${trainee}`
  return (row!.injuries as Injury[]).map(({ note, by }) => `${note} (${by})`)
}

test('injuries that a coach and a trainee add at the same time are all stored', async () => {
  await Promise.all([add(coach, ' כאב בכתף שמאל '), add(trainee, 'ברך'), add(coach, 'גב תחתון')])
  // Sorted, because the three calls may finish in any order. The spaces around the first note are
  // gone.
  expect((await stored()).sort()).toEqual(['ברך (client)', 'גב תחתון (coach)', 'כאב בכתף שמאל (coach)'])
})

test('an injury is removed wherever it is in the list by now; removing it again changes nothing', async () => {
  const [row] = await add(trainee, 'קרסול')
  const ankle = row!.injuries.find(({ note }) => note === 'קרסול')!
  // Removing the first injury moves the ankle to another place. Of four injuries, two are then
  // left.
  await remove(coach, row!.injuries[0]!)
  const [left] = await remove(coach, ankle)
  expect(left!.injuries).toHaveLength(2)
  expect(await stored()).not.toContain('קרסול (client)')
  const [again] = await remove(coach, ankle)
  expect(again!.injuries).toEqual(left!.injuries)
})

test('a deputy and another coach change nothing and get an empty answer', async () => {
  const before = await stored()
  const [row] = await db.sql`select injuries from clients where email = ${trainee}`
  for (const who of [deputy, otherCoach]) {
    expect(await add(who, 'מרפק')).toHaveLength(0)
    // Sends an injury that is really stored, so that only the missing permission can keep it in
    // the list.
    expect(await remove(who, row!.injuries[0])).toHaveLength(0)
  }
  expect(await stored()).toEqual(before)
})
