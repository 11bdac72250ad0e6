/** The report after a workout: the total volume as one large number, and a comment on it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { number } from '../../../../domain/numbers.ts'
import { type Pace, paceText } from '../../../../domain/training/volume.ts'
import { wordmark } from '../../../brand/wordmark.ts'
import { press } from '../../../ui/button.ts'
import { openDialog } from '../../../ui/dialog.ts'
import { update } from '../../../ui/draw.ts'
import { closeIcon } from '../../../ui/icons.ts'
import { shareStory } from '../../app/stories/share.ts'
import { renderWorkoutShareImage, type WorkoutSummary } from '../../app/stories/workout-picture.ts'
import { comparedWith, motivation, volumeMilestone } from './words.ts'
import './report.css'

/**
 * What the caller supplies. The omitted fields are worked out in `showVolumeModal`, from the
 * volume and from `volumes`.
 */
interface Reported extends Omit<WorkoutSummary, 'emoji' | 'milestone' | 'trend' | 'trendPercent'> {
  /** See `comparedWith`. */
  volumes: Parameters<typeof comparedWith>[0]
  /**
   * Null leaves out the line about the pace.
   */
  pace: Pace | null
}

/**
 * The state of one open report. The counter and the sharing both change this object, and `view`
 * draws all of it each time, so neither loses what the other has set.
 */
interface Report {
  summary: WorkoutSummary
  pace: Pace | null
  /** An encouraging sentence, or empty. */
  line: string
  /** The number shown at this moment, while it counts up to the volume. */
  counted: number
  /**
   * True while the picture is being prepared, which changes the label of the share button.
   */
  isSharing: boolean
  close(): unknown
}

/**
 * Completes the summary, opens the dialog with the number at 0, and then starts the counter.
 */
export function showVolumeModal({ volumes, pace, ...workout }: Reported): void {
  const { emoji, text: milestone } = volumeMilestone(workout.volume)
  const summary: WorkoutSummary = { ...workout, emoji, milestone, ...comparedWith(volumes) }
  // A function, because `dialog` is declared only below. It is read when the user closes the
  // report, and by then it is set.
  const close = () => dialog.close()
  const report: Report = { summary, pace, line: motivation(summary), counted: 0, isSharing: false, close }
  const dialog = openDialog({ label: 'דוח אימון', kind: 'whole-screen volume-report' }, () => view(report))
  // Stores the number before drawing, so that a redraw for another reason, such as sharing, shows
  // the same number.
  const show = (counted: number) => {
    report.counted = counted
    dialog.draw(view(report))
  }
  // `setTimeout` passes the further arguments on: after 200 ms, the counter starts and runs for
  // 1800 ms.
  setTimeout(animateCounter, 200, workout.volume, 1800, show)
}

/** Counts up, at first quickly, then slower. If the user prefers reduced motion, the final number shows at once. */
function animateCounter(to: number, duration: number, show: (counted: number) => void): void {
  const start = performance.now()
  const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches
  const step = (now: number) => {
    // The share of the time that has passed, from 0 to 1. A frame's timestamp can be slightly
    // earlier than `start`, and without the lower limit the number would begin below zero. The
    // upper limit makes the last step end exactly at the volume.
    const t = isStill ? 1 : Math.min(1, Math.max(0, now - start) / duration)
    // After half the time, t is 0.5 and 1 - 0.5³ is 0.875, so a volume of 8000 already shows 7000.
    show(Math.round(to * (1 - (1 - t) ** 3)))
    // With reduced motion, t is 1 in the first frame, so no second one is requested.
    if (t < 1) requestAnimationFrame(step)
  }
  requestAnimationFrame(step)
}

const view = (report: Report): TemplateResult => {
  const { summary, pace, line, counted, isSharing, close } = report
  return html`
  <button class="button bare icon close" aria-label="סגור" @click=${close}>${closeIcon}</button>
  <section>
    <header>${wordmark()}<small class="quiet">ד ו ח&nbsp;&nbsp;א י מ ו ן</small></header>
    <span class="emoji" aria-hidden="true">${summary.emoji}</span>
    <p class="volume">
      <span class="quiet">נפח אימון כולל</span>
      <b class="num">${number(counted)} <span>ק"ג</span></b>
    </p>
    <h2>${summary.milestone}</h2>
    ${badge(summary)}
    ${line ? html`<b class="tone gold">${line}</b>` : nothing}
    ${pace ? html`<p class=${`pace ${pace.ok ? 'good' : 'bad'}`}>${paceText(pace)}</p>` : nothing}
    <div class="figures">${figure(summary.totalSets, 'סטים')}${figure(summary.exerciseCount, 'תרגילים')}${figure(summary.minutes, 'דקות')}</div>
    <button class="button tall wide" @click=${press(() => shareWorkoutSummary(report))}>${isSharing ? 'מכין תמונה...' : '📤 שתף לאינסטגרם'}</button>
    <button class="button main tall wide" @click=${close}>🔥 המשך כך!</button>
  </section>`
}

const figure = (count: number, name: string) =>
  html`<div class="tile"><b class="num">${count}</b><span>${name}</span></div>`

/**
 * `trendPercent` is used only for a rise or a fall. A summary with no trend, or with another one,
 * gets no badge.
 */
function badge({ trend, trendPercent }: WorkoutSummary): TemplateResult | typeof nothing {
  switch (trend) {
    case 'up':
      return html`<b class="chip good">📈 התקדמות ב-${trendPercent}% מאימון שעבר</b>`
    case 'down':
      return html`<b class="chip bad">↓ ${trendPercent}% מאימון שעבר</b>`
    case 'same':
      return html`<b class="chip">⟷ זהה לאימון שעבר</b>`
    case 'first':
      return html`<b class="chip gold">⭐ האימון הראשון שלך ביום הזה!</b>`
    default:
      return nothing
  }
}

async function shareWorkoutSummary(report: Report): Promise<void> {
  const { summary } = report
  update(report, { isSharing: true })
  // Gets a function that renders the picture, not a finished picture, so the rendering is part of
  // the wait that the button's label shows.
  await shareStory(() => renderWorkoutShareImage(summary), {
    fileName: 'workout-summary.png',
    title: 'נפח אימון',
    text: `סיימתי אימון ${summary.dayName} 💪 `,
  })
  update(report, { isSharing: false })
}
