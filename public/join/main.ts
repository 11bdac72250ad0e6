/** Applying for a plan without a coach: the plan, its terms, and the visitor's details. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { isAddress, storedAddress } from '../../domain/address.ts'
import { phoneDigits } from '../../domain/phone.ts'
import { selfServePlan, selfServeTermsVersion } from '../../domain/self-serve.ts'
import { sb } from '../backend.ts'
import { gate } from '../brand/gate.ts'
import { errorText } from '../rows/answers.ts'
import { MUST_AGREE, termsField, trackField } from '../shared/self-serve/track.ts'
import { press } from '../ui/button.ts'
import { draw, drawnBy, redraw, update } from '../ui/draw.ts'
import { bindInput, textField } from '../ui/field.ts'

const asked = {
  plan: selfServePlan(new URLSearchParams(location.search).get('plan')).key as string,
  name: '',
  email: '',
  phone: '',
  agrees: false,
  mistake: null as string | null,
  isSent: false,
}

const type = (change: Partial<typeof asked>): void => update(asked, { mistake: null, ...change })

const form = (): TemplateResult => html`
  <form class="stack" novalidate @submit=${press(join)}>
    <p class="quiet">תוכנית אימונים ותפריט שנבנים לפי הפרטים שלך, בלי מאמן ובקצב שלך.</p>
    <p class="quiet">את המחיר נמסור לך כשנחזור אליך, ומשלמים ישירות לנו, לא דרך האתר.</p>
    ${trackField(asked, type)}
    ${textField({ label: 'שם מלא', autocomplete: 'name', maxLength: 80, ...bindInput(asked, 'name', type) })}
    ${textField({
      label: 'מייל',
      type: 'email',
      autocomplete: 'email',
      maxLength: 200,
      ...bindInput(asked, 'email', type),
    })}
    ${textField({
      label: 'טלפון',
      type: 'tel',
      autocomplete: 'tel',
      maxLength: 30,
      ...bindInput(asked, 'phone', type),
    })}
    ${termsField(asked, type)}
    ${asked.mistake ? html`<p class="tone bad" role="alert">${asked.mistake}</p>` : nothing}
    <button class="button main tall">שליחת בקשה</button>
  </form>`

const nextSteps = (): TemplateResult => html`
  <div class="stack" role="status">
    <p>נחזור אליך בתוך שלושה ימי עסקים.</p>
    <p class="quiet">אחרי האישור נכנסים עם המייל שלך: בדף הכניסה מבקשים קישור, והוא מגיע אליך למייל. לא צריך סיסמה.</p>
    <p class="quiet">כבר נרשמת כאן בעבר? היכנס עם המייל שלך, ובקש שוב משם.</p>
    <a class="button tall" href="/login/#link">לדף הכניסה</a>
  </div>`

async function join(): Promise<void> {
  const { name, phone, agrees, plan } = asked
  const email = storedAddress(asked.email)
  const mistake = !name.trim()
    ? 'יש למלא שם'
    : !isAddress(email)
      ? 'כתובת המייל אינה תקינה'
      : phoneDigits(phone).length < 9
        ? 'מספר הטלפון אינו תקין'
        : !agrees && MUST_AGREE
  if (mistake) return type({ mistake })
  const { error } = await sb.rpc('request_freelancer', {
    p_name: name.trim(),
    p_email: email,
    p_phone: phone.trim(),
    p_waiver_version: selfServeTermsVersion(plan),
    p_plan: plan,
  })
  if (error) return type({ mistake: errorText(error) })
  type({ isSent: true })
}

drawnBy(() =>
  draw('page', asked.isSent ? gate('הבקשה התקבלה', nextSteps(), '✓') : gate('המסלול העצמאי', form(), '⚡')),
)
redraw()
