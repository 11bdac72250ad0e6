/** Opens the trainee's own profile. */
import { html, nothing } from 'lit-html'
import { ownCoachRow } from '../../coach.ts'
import { loadAndOpen } from '../../soon.ts'
import { app } from '../../state.ts'

export const openProfile = loadAndOpen(async () => (await import('./profile.ts')).openProfile)

export const openDeleteAccount = loadAndOpen(
  async () => (await import('./delete-account.ts')).openDeleteAccount,
)

/** For the screens on which the app can't open. Coach accounts are deleted by the platform's owner. */
export const deleteAccountButton = (): unknown =>
  ownCoachRow.of(app)
    ? nothing
    : html`<button class="button bare small" @click=${openDeleteAccount}>🗑 מחיקת החשבון שלי</button>`
