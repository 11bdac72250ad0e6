/** Shows who is signed in, with a sign-out button. */
import { html, type TemplateResult } from 'lit-html'
import { press } from '../ui/button.ts'
import { signOut } from './sign-out.ts'

export const account = (email: string): TemplateResult => html`
  <div class="row wrap">
    <p class="grow"><small class="quiet">החשבון המחובר</small><br><bdi dir="ltr">${email}</bdi></p>
    <button type="button" class="button" @click=${press(() => signOut())}>יציאה</button>
  </div>`
