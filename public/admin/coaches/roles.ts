/** Coaches' roles: approving and rejecting a new coach, changing a role, and deleting a coach. */
import { html, type TemplateResult } from 'lit-html'
import { nameOf, shownName } from '../../../domain/address.ts'
import { counted } from '../../../domain/numbers.ts'
import { sb } from '../../backend.ts'
import { isUnanswered, succeeded } from '../../rows/answers.ts'
import { once } from '../../rows/once.ts'
import { together } from '../../rows/reading.ts'
import { mailWelcome } from '../../session/session.ts'
import { TELL_THEM } from '../../shared/profile/sign-in-help.ts'
import { ask, choose } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { update } from '../../ui/draw.ts'
import { recordOf } from '../../ui/sections.ts'
import { choice } from '../../ui/tabs.ts'
import { toast } from '../../ui/toast.ts'
import { type Coach, changeCoach, coaches, coachList, wholePage } from '../people.ts'
import { welcome } from '../welcome.ts'
import { wallets } from './wallet.ts'

export const ROLES = {
  regular: 'מאמן רגיל',
  senior: 'מאמן בכיר',
  studio_owner: '🏢 בעל סטודיו',
  admin: 'אדמין',
} as const

export const roleName = (role: string | null): string =>
  ROLES[role as keyof typeof ROLES] ?? (role === 'pending' ? '⏳ ממתין' : role || '—')
export const roleTone = (role: string | null): string =>
  role === 'admin' ? 'accent' : role === 'senior' || role === 'studio_owner' ? 'gold' : ''

/** What a role includes, shown before the owner confirms it. */
const WITH_ROLE: Readonly<Record<string, string>> = {
  regular: 'צפייה בלבד',
  senior: 'עריכה, וסגנים משלו',
  studio_owner: 'סטודיו, ולפחות 2,500 טוקנים',
  admin: 'עריכה, וגישה לרשימות של מנהל המערכת',
}

/**
 * Asks for the coach's role and approves them with it. The welcome mail follows, and opens the panel with all that the role
 * includes.
 */
export async function approvePendingCoach(coach: Coach): Promise<void> {
  const answers = (['regular', 'studio_owner', 'senior'] as const).map(
    (role) => [role, `${ROLES[role]} · ${WITH_ROLE[role]}`, 'plain'] as const,
  )
  const role = await choose(`איזו דרגה לתת ל־${nameOf(coach)}?`, answers)
  if (!role) return
  const isApproved = role === 'regular' ? await approveViewer(coach) : await changeCoachRole(coach, role)
  if (isApproved) void welcome('coach', coach)
}

/** Whoever referred the coach is rewarded later, when the coach gets a role that works. */
async function approveViewer(coach: Coach): Promise<boolean> {
  const change = sb.from('coaches').update({ role: 'regular' }).eq('id', coach.id).eq('role', 'pending')
  const answer = await once(change)
  if (!succeeded(answer, 'המאמן כבר לא ממתין לאישור. רענן את הרשימה.', 'שגיאה באישור')) {
    if (!isUnanswered(answer)) void coaches.load(wholePage)
    return false
  }
  changeCoach(coach.email, { role: 'regular' })
  toast(`המאמן אושר כמאמן רגיל (צפייה) ✓ · ${TELL_THEM}`, 'ok', { seconds: 8 })
  return true
}

const NAMES_SHOWN = 6

/**
 * Returns the lines that tell what ends with a coach, or with a studio whose owner `staysCoach`. Returns null if that is
 * unknown. Loads it for each question, because the page's list may be old.
 */
async function leftBehind({ email }: Coach, staysCoach = false): Promise<string | null> {
  const { data, error } = await together({
    people: sb
      .from('clients')
      .select('email,name,coach_email,studio_owner_email')
      .any(['coach_email', 'eq', email], ['studio_owner_email', 'eq', email])
      .order('name'),
    meetings: sb
      .from('coach_meetings')
      .select('id')
      .eq('coach_email', email)
      .eq('status', 'scheduled')
      .gte('starts_at', new Date().toISOString()),
    studio: sb.from('studios').select('name').eq('owner_email', email).maybeOne(),
    classes: sb
      .from('studio_slots')
      .select('id')
      .eq('owner_email', email)
      .eq('status', 'scheduled')
      .gte('slot_start', new Date().toISOString()),
  })
  if (error) {
    toast(`שגיאה: ${error.message}`, 'err')
    return null
  }
  const { people, meetings, studio, classes } = data
  const traineeCount = people.filter(({ coach_email }) => coach_email === email).length
  const members = people.filter(({ studio_owner_email }) => studio_owner_email === email).map(shownName)
  const others = members.length - NAMES_SHOWN
  const named = members.slice(0, NAMES_SHOWN).join(', ') + (others > 0 ? ` ועוד ${others}` : '')
  return [
    !staysCoach && traineeCount && `${counted(traineeCount, 'מתאמן אחד יישאר', 'מתאמנים יישארו')} בלי מאמן.`,
    !staysCoach && meetings.length && `${counted(meetings.length, 'פגישה אחת תבוטל', 'פגישות יבוטלו')}.`,
    studio &&
      `🏢 ${studio.name} — הסטודיו ייסגר להזמנות. ${named ? `רשומים בו: ${named}.` : 'אין בו מתאמנים.'}`,
    studio && classes.length && `${counted(classes.length, 'שיעור אחד יבוטל', 'שיעורים יבוטלו')}.`,
  ]
    .filter(Boolean)
    .map((line) => `\n${line}`)
    .join('')
}

/** Deletes only a coach who is still waiting: an old page must not delete one who was approved since. */
export async function rejectCoach(coach: Coach): Promise<void> {
  const left = await leftBehind(coach)
  if (left === null) return
  const question = `למחוק את ${nameOf(coach)} לגמרי מהמערכת?${left}`
  if (!(await ask(question, { yes: 'מחק', no: 'השאר', danger: true }))) return
  const gone = sb.from('coaches').delete().eq('id', coach.id).eq('role', 'pending')
  if (succeeded(await gone.returning('email'), 'המאמן כבר לא ממתין לאישור. רענן את הרשימה.')) {
    const { error } = await mailWelcome('refused', coach.email)
    toast(error ? `נמחק. המייל אל ${nameOf(coach)} לא נשלח.` : 'נמחק', error ? 'err' : 'ok')
  }
  await coaches.load(wholePage)
}

export async function deleteCoach(coach: Coach): Promise<void> {
  const left = await leftBehind(coach)
  if (left === null) return
  const question = `למחוק את ${nameOf(coach)}? המתאמנים שלו לא יימחקו.${left}`
  if (!(await ask(question, { yes: 'מחק', no: 'השאר', danger: true }))) return
  const answer = await sb.from('coaches').delete().eq('id', coach.id).returning('email')
  if (succeeded(answer, 'לא נמחק')) toast('מאמן נמחק')
  await coaches.load(wholePage)
}

const chosenOn = recordOf((_opening: object) => ({ role: null as string | null }))

/**
 * Saves a role only when its button is pressed, because credits and a studio come with it, and whoever brought the
 * coach gets a reward. The current role can be saved again: that pays a reward still due, and gives a studio the
 * coach's current name.
 */
export function roleEditor(coach: Coach, opening: object): TemplateResult {
  const draft = chosenOn(opening)
  const role = draft.role ?? coach.role
  const brings = [WITH_ROLE[role ?? '']]
  // The code may be mistyped, or its coach may have left.
  const hasReferrer = coachList().some(
    ({ email, referral_code }) =>
      referral_code && referral_code === coach.referred_by_code && email !== coach.email,
  )
  if (hasReferrer && !coach.referral_rewarded) brings.push('מי שהפנה אותו יקבל 500 טוקנים')
  return html`
    <div class="stack">
      ${choice({
        label: 'דרגה:',
        chosen: role,
        choices: [
          ...(coach.role === 'pending' ? [['pending', '⏳ ממתין'] as const] : []),
          ...Object.entries(ROLES),
        ],
        choose: (role) => update(draft, { role }),
      })}
      <p class="quiet">${brings.filter(Boolean).join(' · ')}</p>
      <button class="button" ?disabled=${!role || role === 'pending'} @click=${press(() => saveRole(coach, role!, draft))}>עדכן דרגה</button>
    </div>`
}

async function saveRole(coach: Coach, role: string, draft: { role: string | null }): Promise<void> {
  const wasPending = coach.role === 'pending'
  if (!(await changeCoachRole(coach, role))) return
  draft.role = null
  if (wasPending) void welcome('coach', coach)
}

/** Returns whether the coach has the role now. */
async function changeCoachRole(coach: Coach, role: string): Promise<boolean> {
  if (coach.role === 'studio_owner' && role !== coach.role) {
    const left = await leftBehind(coach, true)
    if (left === null) return false
    const question = `לשנות את הדרגה של ${nameOf(coach)} ל"${roleName(role)}"?${left}`
    if (!(await ask(question, { yes: 'שנה דרגה', no: 'השאר', danger: true }))) return false
  }
  const change = { p_coach: coach.email, p_role: role, p_shown: coach.role }
  const answer = await once(sb.rpc('set_coach_role', change))
  if (!succeeded(answer, undefined, 'שגיאה בעדכון דרגה')) return false
  const { data } = answer
  if (!data?.done) {
    toast('הדרגה השתנתה בינתיים — הרשימה עודכנה', 'err')
    void coaches.load(wholePage)
    return false
  }
  changeCoach(coach.email, { role, referral_rewarded: coach.referral_rewarded || !!data.rewarded })
  const isApproval = coach.role === 'pending'
  const success =
    role === 'studio_owner'
      ? 'הפך לבעל סטודיו · סטודיו + 2,500 טוקנים הופעלו ✓'
      : isApproval
        ? `המאמן אושר כ${roleName(role)} ✓`
        : 'דרגה עודכנה ✓'
  const parts = [
    success,
    isApproval && TELL_THEM,
    data.rewarded && `🤝 ${data.rewarded} קיבל 500 טוקנים על ההפניה`,
  ]
  toast(parts.filter(Boolean).join(' · '), 'ok', isApproval ? { seconds: 8 } : {})
  if (data.credited || data.rewarded) void wallets.load(wholePage)
  return true
}
