/** The trainee's training plan on his card: a line that says how large it is, and opens as its editor. */
import { html, nothing } from 'lit-html'
import { fold } from '../../../ui/fold.ts'
import { loadFailed, skeleton } from '../../../ui/loading.ts'
import type { Section } from '../../../ui/sections.ts'
import { watchUnsaved } from '../../../ui/unsaved.ts'
import type { Card } from '../../card.ts'
import { mayEdit } from '../../edit-rights.ts'
import { loadCoachExNoteKeys } from '../exercises/notes.ts'
import { planBuilder } from '../plan-builder/box.ts'
import { editor, editorTools } from './editor.ts'
import { forgetPlan, hasUnsavedTraining, training } from './plan.ts'
import { mayTakeDays, readingFailed, readTraining } from './reading.ts'

export const trainingSection: Section<Card> = {
  id: 'training',
  jump: 'אימון',
  view(card) {
    const isRead = training.card === card
    const hasFailed = readingFailed(card)
    const { active } = training.plan
    return fold({
      id: 'training',
      icon: '🏋️',
      title: 'תוכנית אימונים',
      summary: isRead ? size() : hasFailed ? 'לא נטענה' : nothing,
      editor: true,
      // Without a plan the next step is to make one.
      asks: isRead && !active.length && mayEdit(),
      tools: isRead ? editorTools() : nothing,
      // Not an empty editor after a failed read: saving that would wipe the plan that could not be read.
      body() {
        if (isRead) return editor(mayTakeDays(card) ? planBuilder(card) : nothing)
        return hasFailed ? loadFailed(() => readTraining(card), 'התוכנית לא נטענה') : skeleton(4)
      },
    })
  },
  load(card) {
    forgetPlan()
    return Promise.all([readTraining(card), loadCoachExNoteKeys(card)])
  },
}
watchUnsaved({ isUnsaved: () => !!training.card?.isOpen() && hasUnsavedTraining() })

function size() {
  const { active } = training.plan
  const exercises = active.reduce((sum, day) => sum + day.exercises.length, 0)
  if (!active.length) return 'אין תוכנית'
  return html`<b class="num">${active.length}</b> ימים · <b class="num">${exercises}</b> תרגילים`
}
