/**
 * Applying for a plan without a coach. Somebody who is signed in also corrects a waiting request here, or asks although they have
 * a coach, once the coaching is over. Visitors can't, and the page doesn't tell them whether an address is known: it would tell
 * who is registered.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { storedAddress } from '../../domain/address.ts'
import { currentDay } from '../../domain/calendar.ts'
import { hasAutoRenewal, hasPeriod } from '../../domain/coaching-period.ts'
import { hasLapsed, isOpenRequest } from '../../domain/self-serve.ts'
import { sb } from '../backend.ts'
import { gate } from '../brand/gate.ts'
import { isUnanswered } from '../rows/answers.ts'
import { settings } from '../settings.ts'
import { applicationForm, applicationOf } from '../shared/self-serve/application.ts'
import { draw, drawnBy, redraw, update } from '../ui/draw.ts'
import { loadFailed, loading } from '../ui/loading.ts'

const chosenPlan = new URLSearchParams(location.search).get('plan')

const page = {
  step: 'arriving' as 'arriving' | 'failed' | 'form' | 'sent' | 'member',
  /** The address of whoever is signed in. */
  me: '',
  /** Whether they have a request that isn't approved. */
  isCorrection: false,
  /** Whether nobody answered that request in time. */
  hasLapsed: false,
  isCoached: false,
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
        ? html`<p class="quiet">${page.hasLapsed ? nothing : 'הבקשה ממתינה לאישור. '}אלה הפרטים מהבקשה הקודמת שלך. תקן מה שצריך ושלח שוב.</p>`
        : html`
          <p class="quiet">תוכנית אימונים ותפריט שנבנים לפי הפרטים שלך, בלי מאמן ובקצב שלך.</p>
          <p class="quiet">את המחיר נמסור לך כשנחזור אליך, ומשלמים ישירות לנו, לא דרך האתר.</p>`
    }
    ${page.isCoached ? html`<p>אחרי האישור המאמן שלך כבר לא ילווה אותך.</p>` : nothing}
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
    <p>אם הכתובת חדשה כאן, הבקשה התקבלה. כבר ביקשת או התאמנת כאן? היכנס לחשבון, ואז בקש שוב.</p>
    <p class="quiet">נכנסים עם המייל שלך: בדף הכניסה מבקשים קישור, והוא מגיע אליך למייל. לא צריך סיסמה.</p>
    <a class="button tall" href=${`/login/?join=${page.application.plan}#link`}>לדף הכניסה</a>
  </div>`

/** For somebody without a coach who has a track, or had one. Their plans and data are in the app. */
const member = (): TemplateResult => html`
  <div class="stack">
    <p>כבר יש לך חשבון כאן. מסלול חדש מבקשים באזור האישי.</p>
    <a class="button main tall" href="/dashboard/">לאזור האישי</a>
  </div>`

function view(): TemplateResult {
  if (page.step === 'arriving') return gate('המסלול העצמאי', loading(), '⚡')
  if (page.step === 'failed') return gate('המסלול העצמאי', loadFailed(arrive, 'הפרטים שלך לא נטענו'), '⚡')
  if (page.step === 'member') return gate('המסלול העצמאי', member(), '⚡')
  if (page.step === 'form' && page.hasLapsed) return gate('הבקשה פגה', form(), '⌛')
  if (page.step === 'form') return gate(page.isCorrection ? 'תיקון הבקשה' : 'המסלול העצמאי', form(), '⚡')
  return isOwn() ? gate('הבקשה התקבלה', received(), '✓') : gate('הבקשה נשלחה', sent(), '✓')
}

/** Fills in what is known of somebody who is signed in. If the session has ended, the form is empty, as for visitors. */
async function arrive(): Promise<void> {
  const me = await whoIsHere()
  if (!me) return update(page, { step: 'form' })
  const own = await sb.from('clients').select().eq('email', me).maybeOne()
  const row = own.data
  const coach = await sb
    .from('coaches')
    .select('email')
    .eq('email', row?.coach_email ?? '')
    .maybeOne()
  if (isUnanswered(own) || isUnanswered(coach)) return update(page, { step: 'failed' })

  const isOpen = !!row && isOpenRequest(row, settings.adminEmail)
  // Rows of people without a coach may name one who was removed, or the platform's owner.
  const isNamed = row?.coach_email === settings.adminEmail ? hasPeriod(row) : !!coach.data
  const isCoached = !isOpen && row?.client_type !== 'freelancer' && isNamed
  // If the coaching was renewed after the request, the platform's owner can't approve it.
  const mayWait = !isCoached || (row!.coaching_end <= currentDay() && !hasAutoRenewal(row!))
  update(page, {
    step: row?.freelancer_since && !isCoached ? 'member' : 'form',
    me,
    isCorrection: isOpen || (row?.freelancer_status === 'pending' && !hasLapsed(row) && mayWait),
    hasLapsed: isOpen && hasLapsed(row),
    isCoached,
    application: applicationOf({
      ...(row ?? { email: me }),
      ...(chosenPlan && { freelancer_plan: chosenPlan }),
    }),
  })
}

drawnBy(() => draw('page', view()))
redraw()
void arrive()
