/** The bar on top of the panel: whose panel it is, what waits, and on a desk the ways to everything. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { switchField } from '../../../ui/field.ts'
import { menuButton } from '../../../ui/menu.ts'
import { countMark } from '../../../ui/nav.ts'
import { tokensBadge } from '../../money/credits/credits.ts'
import { panel } from '../../state.ts'
import { bellButton } from '../bell/bell.ts'
import { type ChromeItem, inTopBar, inTopMenu, onMark } from './items.ts'
import { openOwnApp } from './leave.ts'

export const topBar = (): TemplateResult => html`
  <div class="title">
    <h1 class="clip"><span class="brand">ZV</span> ${panel.coachName ? html`— <bdi>${panel.coachName}</bdi>` : 'Coach'}</h1>
    <div class="row quiet"><span class="only-desk">${panel.isStudioOwner ? '🏢 בעל סטודיו' : 'פאנל מאמן'} ·</span>${tokensBadge()}</div>
  </div>
  <nav class="only-desk" aria-label="ניהול">${repeat(inTopBar(), (item) => item, button)}${menuButton('ניהול', inTopMenu, html`<span><i>⚙️</i> ניהול</span>`)}</nav>
  ${panel.isAlsoTrainee ? coachSwitch() : nothing}
  ${bellButton()}`

/** Switched off, it leads to his own app; should he stay after all, it is on again. */
const coachSwitch = () =>
  switchField({
    label: 'מצב מאמן',
    value: true,
    change: async () => {
      await openOwnApp()
      changed()
    },
  })

/** Some ways are known later than others. One that comes takes no other's place under a finger. */
const button = ({ icon, label, hint, run, count, on }: ChromeItem) => html`
  <button class="button bare" title=${hint ?? nothing} @click=${press(run)}>
    <span><i>${icon}</i> ${label}</span> ${countMark(count?.())}${onMark(on?.())}
  </button>`
