/** Once for a run of the roads: the installation that each of them copies. They find it in their environment. */
import { todayStr } from '../domain/calendar.ts'
import { install, type Original, remove } from './town.ts'

export default async function setup() {
  const day = todayStr()
  const first = await install()
  const { server, name } = first.database
  const original: Original = { database: { server, name }, folder: first.folder, day }
  process.env.FIRST_TOWN = JSON.stringify(original)
  return () => remove(first)
}
