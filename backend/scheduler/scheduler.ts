/**
 * Checks the timetable every minute and starts the jobs that are due. Several servers may share one database: the first
 * to insert a run's row runs the job. A job missed while no server was up still runs if it is less than an hour late.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Sql } from 'postgres'
import type { Backend } from '../backend.ts'
import { logOf } from '../log.ts'
import { jobsOf } from './jobs.ts'
import { lastDue, type Times } from './timetable.ts'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
/** How long a stopping server waits for running jobs, in ms. */
const TIMEOUT = 5000

export function startScheduler(backend: Backend): () => Promise<void> {
  const jobs = jobsOf(backend)
  const log = logOf(backend)
  const running = new Set<Promise<void>>()
  const stopping = new AbortController()

  async function keepLooking() {
    while (!stopping.signal.aborted) {
      const due = await claim(backend.sql, jobs, new Date()).catch((error) => {
        log('The timetable', error)
        return []
      })
      for (const name of due) start(name)
      await wait(MINUTE - (Date.now() % MINUTE), null, { signal: stopping.signal }).catch(() => {})
    }
  }

  function start(name: string) {
    const run = jobs[name]!.run().then(
      () => {},
      (error) => log(name, error),
    )
    running.add(run)
    run.then(() => running.delete(run))
  }

  const looking = keepLooking()
  return async () => {
    stopping.abort()
    await looking
    await Promise.race([Promise.all(running), wait(TIMEOUT, null, { ref: false })])
  }
}

/** Inserts a row for each job that is due, and returns the names of those that no other server had claimed. */
export async function claim(sql: Sql, jobs: Record<string, { times: Times }>, now: Date): Promise<string[]> {
  const due = Object.entries(jobs)
    .map(([job, { times }]) => ({ job, due_at: lastDue(times, now).toISOString() }))
    .filter(({ due_at }) => now.getTime() - Date.parse(due_at) < HOUR)
  // A new database has missed no jobs, so there only those of the current minute are due.
  const thisMinute = new Date(now.getTime() - MINUTE)
  const claimed = await sql<{ job: string }[]>`
    insert into scheduler.runs (job, due_at)
    select job, due_at from json_to_recordset(${JSON.stringify(due)}::text::json) as due (job text, due_at timestamptz)
    where due_at > ${thisMinute} or exists (select from scheduler.runs earlier where earlier.due_at < due.due_at)
    on conflict do nothing
    returning job`
  return claimed.map(({ job }) => job)
}
