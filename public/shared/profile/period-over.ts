/** Says that the dates in a form are those of a past period, and offers the one that runs today. */
import { html, nothing } from 'lit-html'
import { runningPeriod } from '../../../domain/coaching-period.ts'
import { press } from '../../ui/button.ts'
import { date } from '../../ui/dates.ts'
import { dateRange } from '../../ui/range.ts'

interface Period {
  start: string
  end: string
  plan: string | null
}

/** `take` puts the offered period into the form. */
export function periodOver(
  period: Period,
  take: (running: { start: string; end: string }) => unknown,
): unknown {
  const running = runningPeriod(period)
  if (!running) return nothing
  return html`
    <p class="row wrap period-over" role="status">
      <span class="grow tone warn">⚠️ התקופה הזו הסתיימה ב-${date(period.end)}</span>
      <button type="button" class="button small" @click=${press(() => take(running))}>
        לתקופה הנוכחית: ${dateRange(date(running.start), date(running.end))}
      </button>
    </p>`
}
