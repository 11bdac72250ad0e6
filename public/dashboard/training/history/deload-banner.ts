/** Suggests a lighter week when the volume of a plan day keeps falling, unless the trainee is in one. */
import { html, nothing } from 'lit-html'
import { deloadState } from '../../../../domain/training/cycle-weeks.ts'
import { detectDeload } from '../../../../domain/training/decline.ts'
import { fold } from '../../../ui/fold.ts'
import { range } from '../../../ui/range.ts'
import type { AppSection } from '../../parts.ts'
import { workoutLogs } from '../../read.ts'
import { app } from '../../state.ts'
import './deload-banner.css'
import { isCoached } from '../../coach.ts'

export const deloadBanner: AppSection = {
  id: 'deload-banner',
  // Has no state of its own: each draw decides again from the logs and the client's data whether
  // the banner shows.
  view() {
    // The same result decides whether to show the banner and supplies the day and the percentage
    // in its text.
    const decline = detectDeload(workoutLogs())
    // A falling volume is expected in a lighter week, so a current deload hides the advice. While
    // there is no client data, `deloadState` gets undefined.
    if (!decline || deloadState(app.clientData?.deload)) return nothing
    return html`
      <div class="surface deload-hint">
        ${fold({
          id: 'deload-banner',
          icon: '🔋',
          title: html`<b>אולי הגיע הזמן לשבוע הקלה (Deload)</b>`,
          level: 2, // a warning, not a section: without a level, its closed title would look quiet
          body: () => html`
            <p>
              הנפח ב"<bdi>${decline.day}</bdi>" ירד ${decline.drop}% ב-3 האימונים האחרונים — סימן אפשרי לעייפות מצטברת. שקול/י
              שבוע קליל יותר (משקלים ${range(40, '60%')}, פחות סטים) כדי להתאושש ולחזור חזק יותר.${isCoached() ? ' כדאי להתייעץ עם המאמן.' : nothing}
            </p>`,
        })}
      </div>`
  },
}
