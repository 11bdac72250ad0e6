/** The button that opens the journal of an exercise. A mark shows that there is an open target, or any note. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { press } from '../../../ui/button.ts'
import { openExerciseNotes } from './journal.ts'
import { hasNotes, openTargets } from './marks.ts'
import './button.css'

/** `context`: a suggested text for a new note. */
export function exerciseNoteButton(name: string, context = ''): TemplateResult {
  const mark = openTargets(name).length ? 'יש יעד לפעם הבאה' : hasNotes(name) ? 'יש הערות' : ''
  const title = 'יומן הערות אישי'
  return html`
    <button
      class="button icon own-notes" title=${title} aria-label=${mark ? `${title}: ${mark}` : title}
      @click=${press(() => openExerciseNotes(name, context))}
    >📝${openTargets(name).length ? html`<i>🎯</i>` : mark ? html`<i class="dot accent"></i>` : nothing}</button>`
}
