/** The sheet for contacting a trainee who is missing from a class: phone, WhatsApp and attendance. */

import { html, nothing, type TemplateResult } from 'lit-html'
import { isFrozen } from '../../../../domain/calendar.ts'
import { onFirstUse } from '../../../../domain/on-first-use.ts'
import { chatLink } from '../../../../domain/phone.ts'
import { type AttendanceState, attendanceState } from '../../../../domain/studio/attendance.ts'
import { studioDay } from '../../../../domain/studio/week.ts'
import { sb } from '../../../backend.ts'
import { coachNameOf } from '../../../shared/coach-names.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { requireEdit } from '../../edit-rights.ts'
import { selectClient } from '../../select-client.ts'
import { panel } from '../../state.ts'
import { mayLeaveStudio, placesOf } from '../../trainee/profile/studio.ts'
import { correctBalance } from '../balance.ts'
import { openAssignPackage } from '../packages/assign.ts'
import { isMember, isMine, loadStudioPeople, personOf, studioPersonName } from '../people.ts'
import { whatsAppNumber } from './person.ts'

interface Contact {
  email: string
  /** When the class begins, and whether the trainee was marked as present (true) or absent (false). */
  slotStart: string
  attended: boolean | null
  /** Stores the attendance. Missing for coaches who don't own the studio. */
  mark?(attended: boolean | null): unknown
  /** Called after the owner has removed the trainee from the studio, which also frees their places. */
  left?(): unknown
  /** Closes the class's window behind this sheet. Returns false if the user chose to stay there. */
  leave?(): Promise<unknown>
}

const ATTENDANCE_LABELS: Record<AttendanceState, { label: string; tone: string }> = {
  absent: { label: '🚫 נעדר', tone: 'bad' },
  present: { label: '✅ הגיע', tone: 'good' },
  future: { label: 'טרם התקיים', tone: '' },
}

export function openStudioContact(contact: Contact): void {
  const sheet = openSheet({ title: studioPersonName(contact.email), note: subscription(contact.email) }, () =>
    card(contact, () => sheet.close()),
  )
}

/** Renders the trainee's plan and its end, and the coach's name if it is another coach. */
function subscription(email: string): TemplateResult {
  const { plan_type, coaching_end, coach_email } = personOf(email)
  return html`${plan_type || '—'}${coaching_end ? ` · עד ${date(coaching_end)}` : nothing}
    ${isMine(email) ? nothing : html`<br>מתאמן של ${coach_email ? coachNameOf(coach_email) : 'מאמן אחר'}`}`
}

/** Formats a moment as "יום שלישי 18:00". */
const when = onFirstUse(
  () =>
    new Intl.DateTimeFormat('he-IL', {
      weekday: 'long',
      hour: '2-digit',
      minute: '2-digit',
      hourCycle: 'h23',
      timeZone: 'Asia/Jerusalem',
    }),
)

function card(contact: Contact, close: () => Promise<void>): TemplateResult {
  const { email, slotStart } = contact
  const { phone } = personOf(email)
  const number = whatsAppNumber(phone)
  const text = `היי ${studioPersonName(email)}, רואה שאתה משובץ לשיעור ${when().format(new Date(slotStart))}. הכל בסדר? מגיע?`
  return html`
    <div class="studio-contact stack">
      <p class="phone">${phone ? html`<bdi dir="ltr">${phone}</bdi>` : html`<span class="tone warn">⚠ לא נשמר טלפון</span>`}</p>
      <div class="grid">
        ${contactLink('📞 חיוג', phone && `tel:${phone.replace(/\s/g, '')}`)}
        ${contactLink('💬 וואטסאפ', number && chatLink(number, text.replace(/ +/g, ' ')))}
      </div>
      ${attendance(contact, close)}
      ${isMember(email) && panel.isStudioOwner ? balance(email) : nothing}
      ${
        isMine(email)
          ? html`<button class="button wide" @click=${press(() => openCard(contact, close))}>👤 פתח כרטיס לקוח מלא</button>`
          : panel.isStudioOwner
            ? withoutCard(contact, close)
            : nothing
      }
    </div>`
}

const contactLink = (label: string, address: string | null | undefined) =>
  address
    ? html`<a class="button tall" href=${address} target="_blank" rel="noopener">${label}</a>`
    : html`<button class="button tall" disabled title="לא נשמר טלפון למתאמן">${label}</button>`

function attendance({ slotStart, attended, mark }: Contact, close: () => Promise<void>): TemplateResult {
  const state = attendanceState(slotStart, attended)
  const { label, tone } = ATTENDANCE_LABELS[state]
  const isAbsent = state === 'absent'
  /** Closes the sheet before storing the mark. The list of trainees shows whether it was stored. */
  const choose = async () => {
    await close()
    await mark?.(isAbsent ? null : false)
  }
  return html`
    <p class="row">
      <span class="grow">נוכחות: <b class=${`tone ${tone}`}>${label}</b>${state === 'present' && attended === null ? ' · אוטומטי' : nothing}</span>
      ${
        state === 'future'
          ? nothing
          : mark
            ? html`<button class="button" @click=${press(choose)}>${isAbsent ? '↩ בעצם הגיע' : '🚫 סמן שנעדר'}</button>`
            : html`<small class="quiet">הסימון נעשה ע״י בעל הסטודיו</small>`
      }
    </p>`
}

/** Renders the balance of workouts. The owner can correct it, for example to return one that the rules don't. */
function balance(email: string): TemplateResult {
  const { sessions_remaining: holds, frozen_until } = personOf(email)
  return html`
    <p class="row">
      <span class="grow">
        🎫 ${holds === 1 ? html`נשאר <b>אימון אחד</b>` : html`נשארו <b class="num">${holds ?? 0}</b> אימונים`}
        ${isFrozen(frozen_until, studioDay()) ? html`<small class="tone cold">· ❄️ מוקפא עד ${date(frozen_until!)}</small>` : nothing}
      </span>
      <button class="button" @click=${press(() => correctBalance(email))}>תיקון יתרה</button>
    </p>`
}

/** Renders the owner's actions for trainees who have another coach, and so no card in the owner's panel. */
function withoutCard({ email, left }: Contact, close: () => Promise<void>): TemplateResult {
  const givePackage = async () => {
    await close()
    await openAssignPackage(email)
  }
  const remove = async () => {
    if (!(await removeMember(email))) return
    await close()
    left?.()
  }
  return html`
    <button class="button wide" @click=${press(givePackage)}>🎟️ חבילה / חידוש</button>
    ${isMember(email) ? html`<button class="button bare danger" @click=${press(remove)}>הוצא מהסטודיו</button>` : nothing}`
}

async function removeMember(email: string): Promise<boolean> {
  if (!requireEdit()) return false
  const lost = await placesOf(email, panel.coachEmail)
  const name = studioPersonName(email)
  if (!lost || !(await mayLeaveStudio(name, lost))) return false
  const { data, error } = await sb.rpc('remove_from_studio', { p_client: email })
  if (error) {
    toast(`שגיאה: ${error.message}`, 'err')
    return false
  }
  await loadStudioPeople()
  toast(data ? `${name} הוצא מהסטודיו ✓` : 'המתאמן כבר לא בסטודיו')
  return true
}

async function openCard({ email, leave }: Contact, close: () => Promise<void>): Promise<void> {
  await close()
  if ((await leave?.()) !== false) await selectClient(email)
}
