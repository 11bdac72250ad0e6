/** Shown when a list of people can't be read: says that the data is safe, why it is missing, and what to do. */
import { html, type TemplateResult } from 'lit-html'
import type { Failure } from '../../backend/client/client.ts'
import { errorLine, isTokenError } from '../rows/load-row.ts'
import { describeToken } from '../session/session.ts'
import { restartSignIn } from '../session/sign-out.ts'
import { press } from '../ui/button.ts'
import { update } from '../ui/draw.ts'
import { recordOf } from '../ui/sections.ts'

/** Describes this page's token in one line, which the owner can send to support. */
const tokenLineOf = recordOf((_failure: Failure) => {
  const line = { text: '' }
  void describeToken().then((text) => update(line, { text }))
  return line
})

export function listFailed(failure: Failure, retry: () => unknown): TemplateResult {
  const isEarly = failure.code === 'PGRST303' // the token seems to be issued in the future
  const isSpent = !isEarly && isTokenError(failure)
  const why = isEarly
    ? 'שעון השרת מפגר מול חותמת הזמן של ההזדהות. הנתונים במקום — נסה שוב בעוד רגע.'
    : isSpent
      ? 'ההזדהות פגה — התחברות מחדש תפתור. הנתונים במקום.'
      : 'זו תקלת קריאה — הנתונים במקום.'
  return html`
    <div class="state" role="alert">
      <span class="emblem bad">⚠️</span>
      <p><b>הרשימה לא נטענה</b><small class="quiet">${why}</small></p>
      ${
        isSpent
          ? html`<button type="button" class="button" @click=${press(restartSignIn)}>התחבר מחדש</button>`
          : html`<button type="button" class="button" @click=${press(retry)}>נסה שוב</button>`
      }
      <small class="quiet"><bdi>${errorLine(failure)}</bdi><br><bdi dir="ltr">${tokenLineOf(failure).text}</bdi></small>
    </div>`
}
