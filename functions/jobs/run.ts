/** How a scheduled run tells what it did. */
import type { IsraelDay } from '../../domain/israel-day.ts'
import type { Call } from '../function.ts'

/** `?dry=1`: everything is worked out, nothing sent and nothing written. */
export const isDry = ({ query }: Pick<Call, 'query'>): boolean => query.get('dry') === '1'

/** What a dry run answers. `plan` has one record for each trainee who was considered. */
export const dryRun = ({ ymd }: IsraelDay, summary: string, plan: object[]): Response =>
  indented({ dry: true, today: ymd, summary, plan })

export const indented = (record: object): Response =>
  new Response(JSON.stringify(record, null, 2), { headers: { 'content-type': 'application/json' } })

/** The summary of a run that pushes: it says so when phones are out of reach. */
export const withPushMark = ({ outside }: Pick<Call, 'outside'>, summary: string): string =>
  outside.has('push') ? summary : `${summary} (ONESIGNAL_REST_KEY is empty)`
