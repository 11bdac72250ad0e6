/**
 * Checks the timetable every minute and starts the jobs that are due. Several servers may share one database: the first
 * to insert a run's row runs the job. A daily job that was missed, failed or was cut off is made up on the same day, so
 * every job must skip what an earlier run has done.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Sql } from 'postgres'
import type { Backend } from '../backend.ts'
import { logOf } from '../log.ts'
import { jobsOf } from './jobs.ts'
import { lastDue, type Times } from './timetable.ts'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
/** How late a job may start, in ms. Half a day, because nobody wants a reminder at night. */
const LATEST = 12 * HOUR
/** How long a stopping server waits for running jobs, in ms. */
const TIMEOUT = 5000

export function startScheduler(backend: Backend): () => Promise<void> {
  const jobs = jobsOf(backend)
  const log = logOf(backend)
  const running = new Set<Promise<void>>()
  /** Daily jobs that run here or wait for their turn. */
  const unfinished = new Set<string>()
  const stopping = new AbortController()

  async function keepLooking() {
    while (!stopping.signal.aborted) {
      // Computed before the claim. If a timer fires just before the minute and the claim ends after it, the minute would be missed.
      const nextMinute = MINUTE * (Math.floor(Date.now() / MINUTE) + 1)
      const due = await claimNext().catch((error) => {
        log('The timetable', error)
        return []
      })
      const daily = due.filter((name) => jobs[name]!.times.hour !== undefined)
      for (const name of daily) unfinished.add(name)
      for (const name of due) if (!daily.includes(name)) start([name])
      start(daily) // if several were missed, in their order: renewal-nudge tells about the renewals
      await wait(Math.max(1, nextMinute - Date.now()), null, { signal: stopping.signal }).catch(() => {})
    }
  }

  async function claimNext(): Promise<string[]> {
    const now = new Date()
    await keepClaims(backend.sql, [...unfinished], now)
    return claim(backend.sql, jobs, now)
  }

  /** Runs the jobs one after another. A stopping server starts no more of them. */
  function start(names: string[]) {
    const run = (async () => {
      for (const name of names)
        if (!stopping.signal.aborted) await runJob(name).catch((error) => log(name, error))
    })()
    running.add(run)
    run.then(() => running.delete(run))
  }

  async function runJob(name: string) {
    try {
      await jobs[name]!.run()
      await markDone(backend.sql, name)
    } finally {
      unfinished.delete(name)
    }
  }

  const looking = keepLooking()
  return async () => {
    stopping.abort()
    await looking
    await Promise.race([Promise.all(running), wait(TIMEOUT, null, { ref: false })])
  }
}

/** Keeps other servers from claiming these jobs for another hour. Call it while the jobs run. */
export const keepClaims = (sql: Sql, jobs: string[], now: Date) =>
  sql`update scheduler.runs set started_at = ${now} where job = any(${jobs}) and not is_done`

/**
 * Inserts a row for each job that is due, and returns the names of those that no other server had claimed. A job that
 * failed or was cut off is claimed again after an hour.
 */
export async function claim(sql: Sql, jobs: Record<string, { times: Times }>, now: Date): Promise<string[]> {
  const due = Object.entries(jobs)
    .map(([job, { times }]) => ({ job, due_at: lastDue(times, now).toISOString() }))
    .filter(({ due_at }) => now.getTime() - Date.parse(due_at) < LATEST)
  // A new database has missed no jobs, so there only those of the current minute are due.
  const thisMinute = new Date(now.getTime() - MINUTE)
  const claimed = await sql<{ job: string }[]>`
    insert into scheduler.runs as run (job, due_at, started_at)
    select job, due_at, ${now}
    from json_to_recordset(${JSON.stringify(due)}::text::json) as due (job text, due_at timestamptz)
    where due_at > ${thisMinute} or exists (select from scheduler.runs earlier where earlier.due_at < due.due_at)
    on conflict (job, due_at) do update set started_at = excluded.started_at
    where not run.is_done and run.started_at <= excluded.started_at - interval '1 hour'
    returning job`
  return Object.keys(jobs).filter((name) => claimed.some(({ job }) => job === name))
}

export const markDone = (sql: Sql, job: string) =>
  sql`update scheduler.runs set is_done = true where job = ${job} and not is_done`
