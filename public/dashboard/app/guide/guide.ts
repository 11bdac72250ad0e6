/** The guide to the app, sorted by what the trainee wants to do. One subject is open at a time. */
import { html, type TemplateResult } from 'lit-html'
import type { Dialog } from '../../../ui/dialog.ts'
import { fold } from '../../../ui/fold.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { coachOrOwner, hasCoach, noCoach } from '../../coach.ts'
import { guide } from './answers.ts'
import './guide.css'

/**
 * Opens with the first subject unfolded. `show` is handed over before `sheet` has a value, which
 * works because it runs only on a later press.
 */
export function openGuide(): void {
  const sheet: Dialog = openSheet(
    { title: '📖 איך זה עובד', note: 'כל מה שאפשר לעשות באפליקציה, לפי מה שרצית לעשות.' },
    view(0, show),
  )
  // Keeps no state of its own: the open index lives in the drawn view, and each press draws the
  // whole guide anew.
  function show(open: number | null): void {
    sheet.draw(view(open, show))
  }
}

/**
 * One index for all folds keeps at most one open. With subject 2 open, pressing 2 passes `null`
 * and closes it, while pressing 4 moves the index there.
 */
const view = (open: number | null, show: (index: number | null) => void): TemplateResult => html`
  <div id="guide">
    ${guide().map(([icon, title, answers], index) =>
      fold({
        id: `guide-${index}`,
        icon,
        title,
        level: 3,
        held: { isOpen: index === open, toggle: () => show(index === open ? null : index) },
        body: () => html`
          <dl class="stack tight">${Object.entries(answers).map(([question, answer]) => html`<dt>${question}</dt><dd>${answer}</dd>`)}</dl>`,
      }),
    )}
    ${
      hasCoach()
        ? html`<p class="quiet">לא מצאת תשובה? שאל את ${coachOrOwner().the} בצ׳אט — הוא רואה הכול.</p>`
        : html`<div class="row wrap quiet">${noCoach()}</div>`
    }
  </div>`
