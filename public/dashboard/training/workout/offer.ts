/** Offers on every screen to resume a workout that was left, or whose page was closed, if there is anything in it. */
import { html, type TemplateResult } from 'lit-html'
import { counted } from '../../../../domain/numbers.ts'
import { filledSets, type WorkoutSession } from '../../../../domain/training/workout-session.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { loadAndOpen } from '../../soon.ts'
import { clearActiveWorkout, getSavedWorkout, mayCancel, whenOtherTabKeeps } from './kept.ts'
import { isWorthKeeping, live, videosOf } from './live.ts'
import './offer.css'

whenOtherTabKeeps(changed)

export function resumeOffer(): TemplateResult | null {
  const kept = live.workout ? null : getSavedWorkout()
  if (!kept || !isWorthKeeping(kept)) return null
  return html`
    <aside id="workout-offer" aria-label="אימון פעיל">
      <p class="grow">
        <b>⏸ אימון פעיל: <bdi>${kept.dayName}</bdi></b>
        <small class="quiet">${contentOf(kept)} · לא נשלח עדיין</small>
      </p>
      <button class="button" @click=${press(cancelActiveWorkout)}>בטל</button>
      <button class="button main" @click=${press(resume)}>המשך ▶</button>
    </aside>`
}

const contentOf = (kept: WorkoutSession): string =>
  filledSets(kept)
    ? counted(filledSets(kept), 'סט אחד מולא', 'סטים מולאו')
    : counted(videosOf(kept), 'סרטון אחד צולם', 'סרטונים צולמו')

/** The workout's code loads right after the home screen, so it may be missing while the page is still starting. */
const resume = loadAndOpen(
  async () => (await import('./open.ts')).resumeWorkout,
  'אין חיבור לשרת. האימון שמור במכשיר',
)

async function cancelActiveWorkout(): Promise<void> {
  if (!(await mayCancel())) return
  clearActiveWorkout()
  changed()
}
