/** Covers the training plan once the coaching has ended. */
import { html, type TemplateResult } from 'lit-html'
import type { View } from '../../../ui/sections.ts'
import { noCoach } from '../../coach.ts'
import { contentIsLocked, mayRenew, periodWords } from './period.ts'
import { renewLink } from './renew-card.ts'
import './lock.css'

/** The covered content is `inert`: it takes neither presses nor keyboard focus. */
export const withLock = (content: View): View =>
  contentIsLocked() ? html`<div class="locked-plan"><div inert>${content}</div>${cover()}</div>` : content

const cover = (): TemplateResult => html`
  <div class="cover">
    <span class="num huge" aria-hidden="true">🔒</span>
    <h2>תוכנית נעולה</h2>
    ${
      mayRenew()
        ? html`<p class="quiet">חדש את המנוי כדי לגשת לתוכנית האימונים</p>${renewLink(`🔄 ${periodWords().toRenewal}`, 'button main')}`
        : noCoach()
    }
  </div>`
