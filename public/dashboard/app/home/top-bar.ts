/** Renders the bar at the top of every screen: the coach's logo, the trainee's name, and buttons. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { markDark } from '../../../brand/contrast.ts'
import { mark } from '../../../brand/mark.ts'
import { signOut } from '../../../session/sign-out.ts'
import { settings } from '../../../settings.ts'
import { press } from '../../../ui/button.ts'
import { update } from '../../../ui/draw.ts'
import { ownCoachRow } from '../../coach.ts'
import { goHomeScreen, type where } from '../../go.ts'
import { app } from '../../state.ts'
import { chatButton } from '../../talk/chat/button.ts'
import { branding } from '../brand/brand.ts'
import { forceAppUpdate } from '../profile/update.ts'
import './top-bar.css'

/**
 * Draws the bar from its two arguments and from shared state: branding gives the logo and tagline,
 * app the email and the coach row. An image that fails to load sets branding.logo to null, so the
 * next drawing falls back to this mark, which is made once and reused. The chat button needs an
 * open screen and the home button needs the detail screen, while updating and signing out are
 * offered on every screen.
 */
const logo = mark()

/**
 * The caller passes the name and the screen, so the bar can also be drawn above a card that isn't
 * the app. With null, both the chat button and the home button are left out.
 */
interface Bar {
  name: string
  /** Null while the app isn't open: there is nobody to write to. */
  screen: typeof where.screen | null
}

export const topBar = ({ name, screen }: Bar): TemplateResult => html`
  <header class="top-bar" id="trainee-bar">
    <div class="mark">
      ${branding.logo ? html`<img alt="logo" src=${branding.logo} @load=${markDark} @error=${() => update(branding, { logo: null })}>` : logo}
      ${branding.tagline ? html`<small id="coach-tagline" dir="auto">${branding.tagline}</small>` : nothing}
    </div>
    <p class="grow clip"><span class="quiet">שלום,</span> <b><bdi class="clip">${name}</bdi></b></p>
    ${app.currentEmail === settings.adminEmail ? html`<a class="button bare" href="/admin/">פאנל ניהול</a>` : nothing}
    ${ownCoachRow.of(app) ? html`<a class="button small" href="/coach/">מצב מאמן</a>` : nothing}
    ${screen ? chatButton() : nothing}
    ${screen === 'detail' ? html`<button class="button bare icon" title="דף הבית" aria-label="דף הבית" @click=${goHomeScreen}>🏠</button>` : nothing}
    <button class="button bare icon" title="עדכון האפליקציה" aria-label="עדכון האפליקציה" @click=${press(forceAppUpdate)}>🔄</button>
    <button class="button bare" @click=${press(() => signOut())}>יציאה</button>
  </header>`
