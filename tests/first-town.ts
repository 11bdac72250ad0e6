/**
 * Runs once before all end-to-end tests: makes the installation that each test copies, and names it in `FIRST_TOWN`.
 */
import { currentDay } from '../domain/calendar.ts'
import { install, type Original, remove } from './town.ts'

export default async function setup() {
  const day = currentDay()
  const first = await install()
  const { server, name } = first.database
  const original: Original = { database: { server, name }, folder: first.folder, day }
  process.env.FIRST_TOWN = JSON.stringify(original)
  return () => remove(first)
}
