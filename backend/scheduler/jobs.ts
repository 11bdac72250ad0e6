/** Defines what each job in the timetable runs. */
import type { Backend } from '../backend.ts'
import { trimLog } from '../database/cluster.ts'
import { afterMove, retryDeadlock } from '../database/transaction.ts'
import { functionRoutes, isFunction } from '../functions/routes.ts'
import { clearAbandoned } from '../storage/disk.ts'
import { clearRemoved } from '../storage/removed.ts'
import { functionJobs, procedureJobs, type Times } from './timetable.ts'

interface Job {
  times: Times
  run(): Promise<unknown>
}

export function jobsOf(backend: Backend): Record<string, Job> {
  const jobs: Record<string, Job> = {
    housekeeping: { times: { minute: 30 }, run: () => keepHouse(backend) },
  }
  for (const [name, { procedure, ...times }] of Object.entries(procedureJobs)) {
    jobs[name] = { times, run: () => runWithoutLimits(backend, procedure) }
  }
  const { serverKey } = backend.settings
  if (serverKey) {
    const functions = functionRoutes(backend)
    for (const [name, times] of Object.entries(functionJobs).filter(([name]) => isFunction(name))) {
      jobs[name] = { times, run: () => callFunction(functions, name, serverKey) }
    }
  }
  return jobs
}

/**
 * Runs a procedure without time limits: it runs only now and then, and may have to wait for locked rows. A procedure that
 * changes many people's rows returns those for whom it `failed`. This throws only after the commit: the changes for everybody
 * else stay, and the job is retried.
 */
async function runWithoutLimits({ sql }: Backend, procedure: string): Promise<void> {
  const [result] = await afterMove(() =>
    retryDeadlock(() =>
      sql.begin(async (sql) => {
        await sql`set local lock_timeout = 0`
        await sql`set local statement_timeout = 0`
        return sql`select * from ${sql(procedure)}()`
      }),
    ),
  )
  if (result?.failed?.length) throw new Error(`${procedure} failed for ${result.failed.join('; ')}`)
}

async function callFunction(functions: ReturnType<typeof functionRoutes>, name: string, serverKey: string) {
  const headers = { authorization: `Bearer ${serverKey}` }
  const answer = await functions.request(`/functions/v1/${name}`, { method: 'POST', headers })
  if (!answer.ok) throw new Error(`${answer.status} ${await answer.text()}`)
}

/** One failed task doesn't hold up the others. */
async function keepHouse(backend: Backend) {
  const { sql, settings } = backend
  const tasks = [
    () => sql`delete from scheduler.runs where due_at < now() - interval '7 days'`,
    () => runWithoutLimits(backend, 'private.clear_old'),
    () => runWithoutLimits(backend, 'storage.remove_unnamed'),
    () => clearRemoved(backend),
    () => clearAbandoned(settings.dataDir),
    () => trimLog(settings.dataDir),
  ]
  const errors: unknown[] = []
  for (const task of tasks) await task().catch((error) => errors.push(error))
  if (errors.length) throw new AggregateError(errors, `${errors.length} tasks failed`)
}
