/** Today's steps: the stored number plus what walking mode has counted since. */
import { sb } from '../../../backend.ts'
import { mapAnswer } from '../../../rows/reading.ts'
import { dayRow, type Outcome } from '../../day-row.ts'
import { dayStore } from '../../day-store.ts'

/** The daily goal, the same for all trainees. */
export const STEPS_GOAL = 10_000

interface Steps {
  steps: number
  /** `sensor`, `health` or `manual`. A typed number stays `manual` when walking mode adds to it. */
  source: string
}

/** Steps counted by walking mode that aren't being sent yet. */
let live = 0

const store = dayStore('daily_steps')

const row = dayRow<Steps>({
  empty: { steps: 0, source: 'sensor' },
  async read(key) {
    const query = sb
      .from('daily_steps')
      .select('steps,source,updated_at')
      .eq('client_email', key.client_email)
    return mapAnswer(await query.eq('date', key.date).maybeOne(), (row): Steps => {
      store.noteVersion(key, row)
      return { steps: row?.steps ?? 0, source: row?.source ?? 'sensor' }
    })
  },
  write: store.write,
  resends: true,
  atDayEnd: withLive,
})

export const loadStepsToday = row.load
export const stepsReading = row.reading
export const withSteps = row.view
export const stepsToday = (): number => row.values().steps + live

/** Call for each step that the sensor detects. The first step after midnight starts the new day. */
export function countStep(): void {
  row.begin()
  live += 1
}

function withLive(stored: Steps): Steps {
  if (!live) return stored
  const { steps, source } = stored
  const counted = steps + live
  live = 0
  return { steps: counted, source: source === 'manual' ? source : 'sensor' }
}

/** Saves the counted steps. If they are refused, they are sent together with the next ones. */
export async function saveSteps(): Promise<Outcome> {
  let sent = 0
  if (live) await row.refresh()
  const outcome = await row.change((stored) => {
    sent = live
    return withLive(stored)
  })
  if (isUnsaved(outcome)) live += sent
  return outcome
}

/** Replaces today's number and what walking mode has counted. `keepsTyped` keeps a higher one that was typed. */
export async function setSteps(
  steps: number,
  source: 'health' | 'manual',
  { keepsTyped = false } = {},
): Promise<Outcome> {
  let dropped = 0
  const outcome = await row.change((stored) => {
    if (keepsTyped && stored.source === 'manual' && stored.steps + live >= steps) return stored
    dropped = live
    live = 0
    return { steps, source }
  })
  if (isUnsaved(outcome)) live += dropped
  return outcome
}

/** After a lost answer, the row still has the new total and sends it again. */
const isUnsaved = (outcome: Outcome): boolean => outcome === 'refused' || outcome === 'unread'
