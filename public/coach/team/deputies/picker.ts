/** The sheet where a senior coach chooses the trainees whom a deputy sees, and the deputy's share of their payments. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { nameOf } from '../../../../domain/address.ts'
import { sb } from '../../../backend.ts'
import { lastChoice } from '../../../rows/last-choice.ts'
import { storeRow } from '../../../rows/latest.ts'
import { mapAnswer, reading } from '../../../rows/reading.ts'
import { changed } from '../../../ui/draw.ts'
import { checkField, numberInput } from '../../../ui/field.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { changeDeputiesOf, deputiesOf, loadDeputyState, teamView } from '../../deputies.ts'
import { accepted, requireEdit } from '../../edit-rights.ts'
import { readSharesOf } from '../../money.ts'
import { type Deputy, ownTrainees, panel, type Trainee } from '../../state.ts'
import { offerToCancel } from './meetings.ts'

type Picker = Pick<Deputy, 'deputy_email'>

/** The deputy's share of each trainee's payments, in percent. If it fails to load, only these fields stay empty. */
const percents = reading(async ({ deputy_email }: Picker) =>
  mapAnswer(
    await sb
      .from('coaching_splits')
      .select('client_email,deputy_pct')
      .eq('senior_email', panel.coachEmail)
      .eq('deputy_email', deputy_email),
    (rows) => new Map(rows.map((row) => [row.client_email, row.deputy_pct])),
  ),
)

/** The split that applies to each trainee's next receipt. If several deputies have a share, only one receives it. */
const nextSplits = reading((_picker: Picker) => sb.rpc('next_splits'))

/** `done` also closes the sheet from which this one was opened. */
export async function openDeputyClients({ deputy_email }: Deputy, done: () => unknown): Promise<void> {
  if (!requireEdit()) return
  const picker = { deputy_email }
  void percents.load(picker)
  void nextSplits.load(picker)
  const sheet = openSheet(
    {
      title: `👤 מתאמנים של ${deputy_email}`,
      note: html`סמן את המתאמנים שהסגן מלווה.<br>מה שלא מסומן — הוא לא רואה כלל.<br>באחוז שלצד כל שם נקבע כמה מגיע לו מההכנסה של אותו מתאמן.`,
      layout: 'side',
    },
    () => [
      teamView(() =>
        ownTrainees.view(panel, 'רשימת המתאמנים לא נטענה', (mine) =>
          view(
            picker,
            mine.filter(({ is_asked }) => !is_asked),
          ),
        ),
      ),
      html`
        <footer class="buttons">
          <button class="button" @click=${() => sheet.close()}>← חזור לסגנים</button>
          <button class="button main" @click=${() => sheet.close().then(done)}>סיום</button>
        </footer>`,
    ],
  )
  await loadDeputyState()
}

function view(picker: Picker, mine: readonly Trainee[]): TemplateResult {
  return mine.length
    ? html`<ul class="list">${mine.map((trainee) => row(picker, trainee))}</ul>`
    : html`<p class="quiet">אין לך מתאמנים להנגיש.</p>`
}

function row(picker: Picker, trainee: Trainee): TemplateResult {
  const { deputy_email: deputy } = picker
  const key = `${deputy} ${trainee.email}`
  const isOn = visibility.shown(key, deputiesOf(trainee.email).includes(deputy))
  const stored = { picker, percent: percents.of(picker)?.get(trainee.email) ?? 0 }
  const { percent } = shares.shown(key, stored)
  const next = nextSplits.of(picker)?.find(({ client_email }) => client_email === trainee.email)
  const goesToAnother = isOn && percent && next && next.deputy_email !== deputy
  return html`
    <li class="item deputy-trainee">
      ${checkField({ label: nameOf(trainee), value: isOn, change: (on) => choose(picker, trainee, on) })}
      <span title="אחוז מההכנסה שמגיע לסגן על המתאמן הזה">${numberInput({
        label: `אחוז מההכנסה שמגיע לסגן על ${nameOf(trainee)}`,
        value: percent || null,
        unit: '%',
        disabled: !isOn,
        change: (typed) => setPercent(picker, trainee, typed ?? 0),
      })}</span>
      ${goesToAnother ? html`<small class="tone warn">החלק מהקבלה הבאה הולך אל <bdi dir="ltr">${next.deputy_email}</bdi></small>` : nothing}
    </li>`
}

async function choose(picker: Picker, trainee: Trainee, isShown: boolean): Promise<void> {
  await visibility.choose(`${picker.deputy_email} ${trainee.email}`, isShown)
  await reload(picker, trainee)
  if (!isShown) await offerToCancel(trainee.email)
}

function setPercent(picker: Picker, trainee: Trainee, typed: number): unknown {
  const percent = Math.round(typed * 100) / 100 // rounded like the stored value
  const isShare = percent >= 0 && percent <= 100
  if (!isShare) toast('אחוז חייב להיות בין 0 ל-100', 'err')
  if (!isShare || !requireEdit()) return changed()
  const chosen = shares.choose(`${picker.deputy_email} ${trainee.email}`, { picker, percent })
  return chosen.then(() => reload(picker, trainee))
}

/** Reloads the shares, and which of them applies to the next receipt, here and on the trainee's open card. */
const reload = (picker: Picker, { email }: Trainee) =>
  Promise.all([percents.load(picker), nextSplits.load(picker), readSharesOf(email)])

/** Shows a trainee to the deputy, or hides them. Hiding also ends the deputy's share in the database. */
const visibility = lastChoice(async function toggleClientDeputy(key, on: boolean) {
  const [deputy, email] = key.split(' ') as [string, string]
  const answer = await sb.rpc('show_to_deputy', { p_client: email, p_deputy: deputy, p_shown: on })
  if (answer.error) return toast(`שגיאה: ${answer.error.message}`, 'err')
  changeDeputiesOf(
    email,
    (answer.data ?? []).map(({ deputy_email }) => deputy_email),
  )
  toast(on ? 'המתאמן הונגש לסגן ✓' : 'ההנגשה הוסרה')
})

interface Share {
  picker: Picker
  percent: number
}

/** Saves a share as soon as it is typed. Saves never overlap, so the last typed percentage wins. */
const shares = lastChoice(async function saveShare(key, { picker, percent }: Share) {
  const { deputy_email } = picker
  const client_email = key.split(' ')[1]!
  const share = { senior_email: panel.coachEmail, deputy_pct: percent, active: percent > 0 }
  const answer = await storeRow('coaching_splits', { client_email, deputy_email }, share, { ifNew: {} })
  if (!accepted(answer)) return
  percents.change(picker, (known) => new Map(known).set(client_email, percent))
  toast(percent ? `נקבע ${percent}% לסגן` : 'החלוקה בוטלה למתאמן הזה')
})
