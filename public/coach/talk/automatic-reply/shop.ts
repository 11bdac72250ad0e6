/** The sheet where coaches buy hours of automatic replies with AI credits. */
import { html, nothing, type TemplateResult } from 'lit-html'
import {
  AUTOPILOT_ACTIVATION,
  AUTOPILOT_MOST_HOURS,
  AUTOPILOT_RATE,
  autopilotCost,
  creditsText,
} from '../../../../domain/credits.ts'
import { number } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once, storedBefore } from '../../../rows/once.ts'
import { lacksCredits, openTokenShop, setBalance, wallet } from '../../../shared/credits/wallet.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { update } from '../../../ui/draw.ts'
import { numberField } from '../../../ui/field.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { requireEdit } from '../../edit-rights.ts'
import { autopilotHoursLeft, forHours, hoursLeftText, updateAutopilot } from './hours.ts'
import './automatic-reply.css'

interface Opening {
  /** The number as typed: "2.7" buys two hours. */
  hours: number | null
  close(): Promise<unknown>
}

const QUICK_PICKS = [1, 3, 6, 9, 24]

export function openAutopilotShop(): void {
  // The sheet starts at 3 hours, which is also one of the quick picks. `close` may name `sheet`
  // before its declaration because the arrow reads it only when called, after the next line has
  // run.
  const opening: Opening = { hours: 3, close: () => sheet.close() }
  // The sheet gets a function, not a finished view, so each redraw reads the current hours from
  // `opening`.
  const sheet = openSheet({ title: '🤖 הפעלת מאמן אוטומטי' }, () => shopView(opening))
}

/**
 * Turns the typed number into the one that is priced and bought, so the cost on the sheet and the
 * purchase can't differ. An empty field gives 0, and so does -4; `buyAutopilotHours` then turns
 * both down.
 */
const wholeHours = ({ hours }: Opening): number => Math.max(0, Math.trunc(hours ?? 0))

function shopView(opening: Opening): TemplateResult {
  // The number field and the quick picks both write here, so a typed 6 is also the chosen value of
  // the picks.
  const pick = (hours: number | null) => update(opening, { hours })
  return html`<form class="stack" novalidate @submit=${press(() => buyAutopilotHours(opening))}>
    <p>בזמן שהמנוי פעיל — ה-AI עונה ללקוחות בצ'אט שלהם תוך כמה דקות, כהודעה שנראית ממך. כל התשובות כלולות במחיר.</p>
    <p>
      יתרה נוכחית: <b>${wallet.balance === null ? '—' : creditsText(wallet.balance)}</b>${
        autopilotHoursLeft() ? ` · פעיל עוד ${hoursLeftText()} (רכישה תאריך אותו)` : nothing
      }
    </p>
    <p class="quiet">
      ${AUTOPILOT_RATE} טוקנים לשעה + ${AUTOPILOT_ACTIVATION} עמלת הפעלה · כל התשובות כלולות.
      הבוט עונה ללקוח בצ'אט שלו (כהודעה ממך), וסיכום מגיע להתראות + ליומן.
    </p>
    <div class="automatic-reply-hours">
      ${numberField({
        label: 'כמה שעות תרצה?',
        value: opening.hours,
        whole: true,
        min: 1,
        max: AUTOPILOT_MOST_HOURS,
        input: pick,
      })}
      <p role="status">
        עלות: <b class="num huge">${number(autopilotCost(wholeHours(opening)))}</b> טוקנים
        <small class="quiet">(כולל עמלת הפעלה)</small>
      </p>
    </div>
    ${choice({
      label: 'שעות',
      unseen: true,
      chosen: opening.hours,
      choices: QUICK_PICKS.map((hours) => [hours, hours] as const),
      choose: pick,
    })}
    <footer class="buttons">
      <button class="button main">💳 שלם והפעל</button>
    </footer>
  </form>`
}

interface Bought {
  ok: boolean
  balance: number
  until: string
}

async function buyAutopilotHours(opening: Opening): Promise<void> {
  if (!requireEdit()) return
  const hours = wholeHours(opening)
  if (hours < 1) return toast('הזן מספר שעות תקין', 'err')
  if (hours > AUTOPILOT_MOST_HOURS) return toast('מקסימום 720 שעות (30 יום) בכל רכישה', 'err')
  // Spares a request when the credits are known to be short. It doesn't replace the check of `ok`
  // below: the server decides again when it charges.
  if (await lacksCredits(autopilotCost(hours))) return offerCredits(opening, hours)

  const answer = await once(sb.rpc('buy_autopilot_hours', { p_hours: hours }))
  // If the answer carries no data, the result is taken from `storedBefore`, and it stays undefined
  // if there is none there either.
  const bought = (answer.data ?? storedBefore(answer)) as Bought | undefined
  // This comes before the checks for failure, so a refused purchase updates the balance too, and
  // `offerCredits` then shows that newer amount.
  if (bought) setBalance(bought.balance)
  // The end time comes from the server and isn't worked out here, because a purchase may extend
  // hours that are still running.
  if (bought?.ok) updateAutopilot({ autopilot_active: true, autopilot_until: bought.until })
  if (!succeeded(answer, undefined, 'שגיאה בחיוב')) return
  // The request itself worked, but the server didn't sell the hours. That is handled as a lack of
  // credits.
  if (!bought?.ok) return offerCredits(opening, hours)
  await opening.close()
  toast(`🤖 מאמן אוטומטי הופעל ${forHours(hours)} — יענה ללקוחות תוך כמה דקות`)
}

async function offerCredits(opening: Opening, hours: number): Promise<void> {
  await opening.close()
  // A balance that hasn't loaded counts as 0 here, while the sheet shows a dash for it.
  const [cost, left] = [autopilotCost(hours), wallet.balance ?? 0].map((amount) => number(amount))
  if (await ask(`אין מספיק טוקנים ${forHours(hours)}.\nנדרש: ${cost} | נותר: ${left}\n\nלרכוש טוקנים?`))
    openTokenShop()
}
