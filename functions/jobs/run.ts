/** Reports what a scheduled run did. */
import type { IsraelDay } from '../../domain/israel-day.ts'
import type { Call } from '../function.ts'

/** With `?dry=1`, a run works everything out but sends and writes nothing. */
export const isDryRun = ({ query }: Pick<Call, 'query'>): boolean => query.get('dry') === '1'

/** The answer of a dry run. `plan` has one record per trainee considered. */
export const dryRunAnswer = ({ ymd }: IsraelDay, summary: string, plan: object[]): Response =>
  indentedJson({ dry: true, today: ymd, summary, plan })

export const indentedJson = (record: object): Response =>
  new Response(JSON.stringify(record, null, 2), { headers: { 'content-type': 'application/json' } })

/** Adds to the summary if push notices are not set up. */
export const withPushMark = ({ outside }: Pick<Call, 'outside'>, summary: string): string =>
  outside.has('push') ? summary : `${summary} (ONESIGNAL_REST_KEY is empty)`
