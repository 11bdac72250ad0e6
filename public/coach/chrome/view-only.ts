/** The line above the panel of a coach who may look, but not edit. */
import { html } from 'lit-html'
import { draw } from '../../ui/draw.ts'

export const showViewOnlyBanner = (): void =>
  void draw(
    'notice',
    html`<p class="view-only" role="note">👁 מצב צפייה בלבד — מאמן רגיל אינו יכול לערוך. לעריכה פנה למנהל.</p>`,
  )
