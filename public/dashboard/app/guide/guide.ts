/** What one can do in the app, told by what one wants to do. One subject is open at a time. */
import { html, type TemplateResult } from 'lit-html'
import type { Dialog } from '../../../ui/dialog.ts'
import { fold } from '../../../ui/fold.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { GUIDE } from './answers.ts'
import './guide.css'

export function openGuide(): void {
  const sheet: Dialog = openSheet(
    { title: '📖 איך זה עובד', note: 'כל מה שאפשר לעשות באפליקציה, לפי מה שרצית לעשות.' },
    view(0, show),
  )
  function show(open: number | null): void {
    sheet.draw(view(open, show))
  }
}

const view = (open: number | null, show: (place: number | null) => void): TemplateResult => html`
  <div id="guide">
    ${GUIDE.map(([icon, title, entries], place) =>
      fold({
        id: `guide-${place}`,
        icon,
        title,
        level: 3,
        held: { isOpen: place === open, toggle: () => show(place === open ? null : place) },
        body: () => html`
          <dl>${entries.map(([question, answer]) => html`<dt>${question}</dt><dd>${answer}</dd>`)}</dl>`,
      }),
    )}
    <p class="quiet">לא מצאת תשובה? שאל את המאמן בצ׳אט — הוא רואה הכול.</p>
  </div>`
