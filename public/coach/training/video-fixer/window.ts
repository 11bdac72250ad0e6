/** Repairs the video links in all trainees' plans: identical names at once, and the rest as the coach chooses. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Answer } from '../../../../backend/client/client.ts'
import { shownName } from '../../../../domain/address.ts'
import { counted } from '../../../../domain/numbers.ts'
import { backendUrl, sb } from '../../../backend.ts'
import { isTemporary } from '../../../rows/answers.ts'
import { mapAnswer, reading } from '../../../rows/reading.ts'
import { exerciseLibrary, wholeLibrary } from '../../../shared/libraries/exercises.ts'
import { storedPlan } from '../../../shared/plans/stored.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { update } from '../../../ui/draw.ts'
import { selectInput } from '../../../ui/field.ts'
import { empty, loading } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { waitsForItsButton } from '../../../ui/unsaved.ts'
import type { Card } from '../../card.ts'
import { requireEdit } from '../../edit-rights.ts'
import { restIsSaved, showTrainee } from '../../select-client.ts'
import { isDeputyFor, me, traineeOf } from '../../state.ts'
import './video-fixer.css'
import { type BrokenReference, brokenReferences, isAutomatic, isChosen, repairedPlan } from './references.ts'

/** One opening of the window. */
interface VideoFix {
  /** The card from which it was opened. */
  card: Card
  /**
   * Set only after openSheet returns, because the sheet's content already needs this object.
   */
  sheet?: Dialog
}

/**
 * Results are looked up by the VideoFix object. Each opening makes a new one, so it scans again
 * and doesn't show the rows of an earlier opening.
 */
const references = reading(scan)

export async function openVideoFix(card: Card): Promise<void> {
  if (!requireEdit()) return
  const fix: VideoFix = { card }
  // Shows the loading text until there is either a result or a failure; from then on `view` draws
  // whichever it is.
  fix.sheet = openSheet({ title: '🔧 תיקון סרטונים בתוכניות' }, () =>
    references.of(fix) || references.failure(fix)
      ? references.view(fix, 'התוכניות או מאגר התרגילים לא נטענו', (rows) => renderVideoFix(fix, rows))
      : loading('סורק את התוכניות...'),
  )
  // Comes after the sheet is opened, so that the coach sees the loading text during the scan.
  await references.load(fix)
}

/** Needs the whole library: with only part of it, existing exercises would look removed. */
async function scan(_fix: VideoFix): Promise<Answer<BrokenReference[]>> {
  const library = await wholeLibrary(me)
  // The failed answer is passed on as the result of the scan, so no plan is judged without a
  // library.
  if (library.error) return library
  return mapAnswer(await sb.from('active_plans').select(), (plans) => {
    // Deputies can't save these plans: the senior coach repairs them.
    const own = plans.filter(({ client_email }) => !isDeputyFor(client_email))
    // The backend's address serves as the site: a coach's upload stored there counts as working,
    // while the same path on another host is reported.
    return brokenReferences(own as { client_email: string; plan: unknown }[], library.data, backendUrl)
  })
}

/**
 * Splits the rows by whether the name is identical. Even a match of level `high` lands among the
 * questions. The rows to apply are filtered when the button is pressed, so choices made after
 * drawing are included.
 */
function renderVideoFix(fix: VideoFix, rows: readonly BrokenReference[]): TemplateResult {
  const automatic = rows.filter(isAutomatic)
  const others = rows.filter((row) => !isAutomatic(row))
  return html`
    <p>
      המאגר צומצם ל-${exerciseLibrary(me).length} תרגילים. כאן מוחלפות הפניות לסרטונים שהוסרו.
      <b>רק התאמת שם מדויקת מוחלת אוטומטית</b> — כל השאר מחכה לאישורך.
    </p>
    ${rows.length ? nothing : empty({ icon: '✅', text: 'אין הפניות שבורות' })}
    ${
      automatic.length
        ? html`
          <section class="stack video-fixes certain">
            <h3>✅ ${counted(automatic.length, 'התאמה מדויקת אחת', 'התאמות מדויקות')} — בטוח להחיל</h3>
            <p class="quiet" tabindex="0">${automatic.map(({ name }) => name).join(' · ')}</p>
          </section>`
        : nothing
    }
    ${
      others.length
        ? html`
          <section class="stack video-fixes">
            <h3>⚠ ${counted(others.length, 'אחד דורש', 'דורשים')} בחירה שלך</h3>
            <ul class="list">${others.map(question)}</ul>
          </section>`
        : nothing
    }
    ${
      rows.length
        ? html`
          <footer class="buttons">
            <button type="button" class="button" @click=${() => fix.sheet!.close()}>ביטול</button>
            <button type="button" class="button main" @click=${press(() => applyVideoFix(fix, rows.filter(isChosen)))}>
              💾 החל ${[automatic.length && counted(automatic.length, 'אחת אוטומטית', 'אוטומטיות'), others.length && 'את הבחירות'].filter(Boolean).join(' + ')}
            </button>
          </footer>`
        : nothing
    }`
}

/**
 * The list starts at "don't change", since `pick` is null after the scan, and a row left there is
 * not applied. A score of 0.75 is shown as 75%. A score of 1 can occur here too, when the same
 * words stand in another order, and is shown without a percentage.
 */
const question = (row: BrokenReference): TemplateResult => html`
  <li class="stack tight">
    <b><bdi>${row.name || '—'}</bdi></b>
    <small class="quiet"><bdi>${traineeName(row.email)}</bdi> · ${row.reason}</small>
    ${
      row.match.options.length
        ? selectInput({
            label: `תרגיל במקום ${row.name}`,
            value: row.pick,
            choices: [
              [null, '— אל תשנה —'],
              ...row.match.options.map(({ id, name, score }): [number, string] => [
                id,
                score < 1 ? `${name} (${Math.round(score * 100)}%)` : name,
              ]),
            ],
            change: (pick) => update(row, { pick }),
          })
        : html`<p class="quiet">לא נמצא תרגיל מתאים — יש לבחור ידנית בעורך התוכנית</p>`
    }
  </li>`

const traineeName = (email: string): string => shownName({ name: traineeOf(email)?.name, email })

/**
 * Repairs one plan after another, then closes the sheet, reports the outcome and reopens the card
 * if its trainee was among them. A plan that fails doesn't stop the report on the others.
 */
async function applyVideoFix(fix: VideoFix, rows: readonly BrokenReference[]): Promise<void> {
  // Returns before the sheet is closed, so the coach can still choose.
  if (!rows.length) return toast('לא נבחר דבר', 'err')
  const { email: open } = fix.card
  const touchesOpen = rows.some(({ email }) => email === open)
  // Must come before the first repair: if the coach declines, no plan has been changed and the
  // sheet stays open with its choices.
  if (touchesOpen && !(await mayReloadCard())) return

  let count = 0
  let isOnline = true
  const failed: string[] = []
  // The set holds each trainee once, so all repairs in a plan go into a single read and save.
  for (const email of new Set(rows.map((row) => row.email))) {
    const chosen = rows.filter((row) => row.email === email)
    // Without a connection, don't wait for each plan's timeout.
    const { data, error } = isOnline ? await repair(email, chosen) : NOT_SAVED
    if (error) failed.push(traineeName(email))
    else count += data
    // Never turns back to true within this run. If the third of five plans fails this way, the
    // fourth and fifth are not tried but are named as unsaved too, and the repairs in the first
    // two still count.
    if (error && isTemporary(error)) isOnline = false
  }
  await fix.sheet!.close()
  const done = counted(count, 'הפניה אחת תוקנה', 'הפניות תוקנו')
  if (failed.length) toast(`${done}. לא נשמרו התוכניות של: ${failed.join(', ')}`, 'err', { seconds: 8 })
  else toast(`${done} ✓`)
  // Asks again whether the card is open, because the coach may have closed it during the repairs.
  if (touchesOpen && fix.card.isOpen()) showTrainee(open)
}

/** Asks before the open card reloads. It has to: its editor would later save the old links again. */
async function mayReloadCard(): Promise<boolean> {
  const question = 'יש עריכה שטרם נשמרה בכרטיס הפתוח\nהכרטיס ייפתח מחדש עם הסרטונים המתוקנים, והעריכה תאבד.'
  const isSure =
    !waitsForItsButton() || (await ask(question, { yes: 'תקן בלי לשמור', no: 'חזור לעריכה', danger: true }))
  // If the coach declines, restIsSaved isn't called. Otherwise its answer decides whether the
  // repairs may start.
  return isSure && restIsSaved()
}

/**
 * Stands for a plan that wasn't saved and has no error of its own: one skipped without a
 * connection, or one whose save ended neither as saved nor with an error.
 */
const NOT_SAVED: Answer<never> = { data: null, error: { code: '', status: 409, message: 'לא נשמר' } }

/** Repairs a trainee's plan. Returns the number of repaired references. */
async function repair(email: string, rows: readonly BrokenReference[]): Promise<Answer<number>> {
  // Reads the plan afresh rather than using the scanned one, so that edits made since then are
  // kept. repairedPlan then skips exercises whose name no longer fits their row.
  const document = storedPlan('training_plans', { email, name: traineeName(email) })
  const { data, error } = await document.read()
  if (error) return { data: null, error }
  const { plan, count } = repairedPlan(data?.plan, rows, exerciseLibrary(me))
  // With no repairs left to make, nothing is written, and the answer is 0 without an error.
  const saved = count ? await document.save({ plan }) : null
  if (!saved || saved.how === 'saved') return { data: count, error: null }
  return saved.how === 'failed' && saved.error ? { data: null, error: saved.error } : NOT_SAVED
}
