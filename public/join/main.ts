/**
 * Applying for a plan without a coach. Somebody who is signed in also corrects a waiting request here. Visitors can't,
 * and the page doesn't tell them whether an address is known: it would tell who is registered.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { storedAddress } from '../../domain/address.ts'
import { hasLapsed, isOpenRequest } from '../../domain/self-serve.ts'
import { sb } from '../backend.ts'
import { gate } from '../brand/gate.ts'
import { settings } from '../settings.ts'
import { applicationForm, applicationOf } from '../shared/self-serve/application.ts'
import { draw, drawnBy, redraw, update } from '../ui/draw.ts'
import { loading } from '../ui/loading.ts'

const chosenPlan = new URLSearchParams(location.search).get('plan')

const page = {
  step: 'arriving' as 'arriving' | 'form' | 'sent' | 'member',
  /** The address of whoever is signed in. */
  me: '',
  /** Whether they have a request that isn't approved. */
  isCorrection: false,
  /** Whether nobody answered that request in time. */
  hasLapsed: false,
  application: applicationOf({ freelancer_plan: chosenPlan }),
}

const whoIsHere = async (): Promise<string> => (await sb.auth.session())?.email ?? ''

const isOwn = (): boolean => !!page.me && storedAddress(page.application.email) === page.me

const form = (): TemplateResult => html`
  <div class="stack">
    ${
      page.hasLapsed ? html`<p class="quiet">הבקשה למסלול העצמאי לא אושרה בתוך שלושה ימי עסקים.</p>` : nothing
    }
    ${
      page.isCorrection
        ? html`<p class="quiet">אלה הפרטים מהבקשה הקודמת שלך. תקן מה שצריך ושלח שוב.</p>`
        : html`
          <p class="quiet">תוכנית אימונים ותפריט שנבנים לפי הפרטים שלך, בלי מאמן ובקצב שלך.</p>
          <p class="quiet">את המחיר נמסור לך כשנחזור אליך, ומשלמים ישירות לנו, לא דרך האתר.</p>`
    }
    ${applicationForm(page.application, {
      isKnown: page.isCorrection,
      button: 'שליחת בקשה',
      // A session that has ended since counts as a visitor's.
      sent: async () => update(page, { step: 'sent', me: await whoIsHere() }),
    })}
  </div>`

const received = (): TemplateResult => html`
  <div class="stack" role="status">
    <p>נחזור אליך בתוך שלושה ימי עסקים.</p>
    <a class="button tall" href="/dashboard/">לאזור האישי</a>
  </div>`

const sent = (): TemplateResult => html`
  <div class="stack" role="status">
    <p>אם הכתובת חדשה כאן, הבקשה התקבלה. כבר ביקשת או התאמנת כאן? היכנס לחשבון: שם מבקשים ומתקנים.</p>
    <p class="quiet">נכנסים עם המייל שלך: בדף הכניסה מבקשים קישור, והוא מגיע אליך למייל. לא צריך סיסמה.</p>
    <a class="button tall" href="/login/#link">לדף הכניסה</a>
  </div>`

/** For somebody who trains without a coach already, or did. Their plans and data are in the app. */
const member = (): TemplateResult => html`
  <div class="stack">
    <p>כבר יש לך חשבון כאן. מסלול חדש מבקשים באזור האישי.</p>
    <a class="button main tall" href="/dashboard/">לאזור האישי</a>
  </div>`

function view(): TemplateResult {
  if (page.step === 'arriving') return gate('המסלול העצמאי', loading(), '⚡')
  if (page.step === 'member') return gate('המסלול העצמאי', member(), '⚡')
  if (page.step === 'form' && page.hasLapsed) return gate('הבקשה פגה', form(), '⌛')
  if (page.step === 'form') return gate(page.isCorrection ? 'תיקון הבקשה' : 'המסלול העצמאי', form(), '⚡')
  return isOwn() ? gate('הבקשה התקבלה', received(), '✓') : gate('הבקשה נשלחה', sent(), '✓')
}

/** Fills in what is known of somebody who is signed in. Without an answer, the form is empty, as for visitors. */
async function arrive(): Promise<void> {
  const me = await whoIsHere()
  const { data } = me ? await sb.from('clients').select().eq('email', me).maybeOne() : { data: null }
  const isCorrection = !!data && isOpenRequest(data, settings.adminEmail)
  update(page, {
    step: data?.freelancer_since ? 'member' : 'form',
    me,
    isCorrection,
    hasLapsed: isCorrection && hasLapsed(data),
    application: applicationOf({
      ...(data ?? { email: me }),
      ...(chosenPlan && { freelancer_plan: chosenPlan }),
    }),
  })
}

drawnBy(() => draw('page', view()))
redraw()
void arrive()
