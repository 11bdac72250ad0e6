/** A window with a chart: the trainee's strength in one exercise over the weeks of the training cycle. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { lineChart } from '../../../ui/chart.ts'
import { update } from '../../../ui/draw.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { knownLogs } from './log.ts'
import { exercisesToFollow, loggedDays, type StrengthWeek, strengthByWeek } from './strength.ts'

/** The last choice. The next opening starts with it if that trainee has logged it too. */
const chosen = { day: '', exercise: '' }

export function openProgress(card: Card): void {
  // `loggedDays` skips logs without a day name, so there has to be at least one named day. The
  // window would have nothing to choose from otherwise.
  if (!loggedDays(knownLogs(card)).length) {
    toast('אין עדיין אימונים מתועדים', 'err')
    return
  }
  // The sheet gets a function rather than a finished template, so that a later drawing can read
  // the logs and `chosen` again.
  openSheet(
    {
      title: '📈 התקדמות לפי תרגיל',
      note: 'משקל משוער למקסימום (e1RM) לפי שבועות המחזור. סטים עובדים בלבד.',
      layout: 'wide',
    },
    () => view(card),
  )
}

/**
 * Returns an empty string for an empty list, which `view` takes as no exercise and then draws no
 * chart. The fallback isn't written to `chosen`.
 */
const listedOrFirst = (names: readonly string[], name: string): string =>
  names.includes(name) ? name : (names[0] ?? '')

/**
 * The day is settled first, because the exercises on offer depend on it. Choosing another day
 * clears the exercise, so the new day starts with its first one. Choosing an exercise stores the
 * day shown as well: that day may be a fallback, while `chosen` still holds one from another
 * trainee.
 */
function view(card: Card): TemplateResult {
  const logs = knownLogs(card)
  const days = loggedDays(logs)
  const day = listedOrFirst(days, chosen.day)
  const { names, leavesOut } = exercisesToFollow(logs, day)
  const exercise = listedOrFirst(names, chosen.exercise)
  return html`
    ${choice({
      label: 'יום אימון',
      chosen: day,
      choices: days.map((name) => [name, name] as const),
      choose: (day) => update(chosen, { day, exercise: '' }),
    })}
    ${
      names.length
        ? choice({
            label: leavesOut ? 'תרגיל · מורכבים בלבד' : 'תרגיל',
            chosen: exercise,
            choices: names.map((name) => [name, name] as const),
            choose: (exercise) => update(chosen, { day, exercise }),
          })
        : html`<p class="quiet">אין תרגילים ביום הזה</p>`
    }
    ${exercise ? curve(exercise, strengthByWeek(card.trainee, logs, day, exercise)) : nothing}`
}

function curve(exercise: string, weeks: readonly StrengthWeek[]): TemplateResult {
  const [first, last] = [weeks[0], weeks.at(-1)]
  // An exercise can be on offer and still have no weeks: the list is made from all logs, but the
  // estimates only from working sets since the cycle started.
  if (!first || !last) return html`<p class="quiet">אין נתונים לתרגיל הזה</p>`
  // In percent, to one decimal. From 120 to 96 kilos: -24 / 120 × 1000 = -200, and a tenth of that
  // is -20%.
  const change = Math.round(((last.kilos - first.kilos) / first.kilos) * 1000) / 10
  const falls = weeks.filter(({ fell }) => fell).length
  // The first week never counts as a fall, so two in a row need three weeks, such as 100, 95, 90.
  // Weeks without this exercise are absent and don't break the row.
  const isTired = weeks.length > 2 && weeks.slice(-2).every(({ fell }) => fell)
  // The chart calls back with an index into `weeks`, so the points and values must keep its order
  // and length.
  return html`
    ${lineChart({
      label: `${exercise}: משקל משוער למקסימום לפי שבועות`,
      points: weeks.map(({ week }) => `ש׳${week}`),
      series: [
        {
          name: '',
          values: weeks.map(({ kilos }) => kilos),
          unit: 'ק״ג משוער',
          filled: true,
          toneAt: (index) => (weeks[index]!.fell ? 'bad' : undefined),
        },
      ],
      note: (index) => {
        const { weight, reps } = weeks[index]!.best
        return html`· הסט הטוב: <bdi dir="ltr">${weight}×${reps}</bdi>`
      },
      height: 230,
    })}
    <div class="figures">
      <div class="tile"><b class="num">${weeks.length}</b><span>שבועות</span></div>
      <div class=${`tile ${change < 0 ? 'bad' : 'good'}`}>
        <b class="num"><bdi dir="ltr">${change < 0 ? '' : '+'}${change}%</bdi></b><span>שינוי כולל</span>
      </div>
      <div class=${`tile ${falls ? 'bad' : ''}`}><b class="num">${falls}</b><span>שבועות ירידה</span></div>
    </div>
    ${isTired ? html`<p class="tone bad">⚠️ שתי ירידות רצופות בתרגיל הזה — סימן מובהק לדילאוד</p>` : nothing}`
}
