/** Who is signed in, and the way out. */
import { html, type TemplateResult } from 'lit-html'
import { sb } from '../backend.ts'
import { press } from '../ui/button.ts'

export const account = (email: string): TemplateResult => html`
  <div class="row wrap">
    <p class="grow"><small class="quiet">החשבון המחובר</small><br><bdi dir="ltr">${email}</bdi></p>
    <button type="button" class="button" @click=${press(logout)}>יציאה</button>
  </div>`

async function logout(): Promise<void> {
  await sb.auth.signOut()
  location.replace('/login/')
}
