/** The panel's top bar: the coach's name and credits, the bell, and on desktop screens the main buttons. */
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

/** Switching it off opens the coach's own trainee app. If the coach decides to stay, it switches on again. */
const coachSwitch = () =>
  switchField({
    label: 'מצב מאמן',
    value: true,
    change: async () => {
      await openOwnApp()
      changed()
    },
  })

/** Buttons may appear late. They are keyed, so that a new one can't take the press that was meant for its neighbour. */
const button = ({ icon, label, hint, run, count, on }: ChromeItem) => html`
  <button class="button bare" title=${hint ?? nothing} @click=${press(run)}>
    <span><i>${icon}</i> ${label}</span> ${countMark(count?.())}${onMark(on?.())}
  </button>`
