/**
 * The form for the health declaration: eight questions, the trainee's name and signature. To report a change, the trainee
 * signs again, and begins with the last answers.
 */
import { html, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { HEALTH_QUESTIONS } from '../../../../domain/health-declaration.ts'
import { recordIn } from '../../../../domain/json.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed, update } from '../../../ui/draw.ts'
import { textField } from '../../../ui/field.ts'
import { skeleton } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { app } from '../../state.ts'
import './sign.css'
import { coachOrOwner } from '../../coach.ts'
import { Signature } from './signature.ts'
import { declaration } from './signed.ts'

/**
 * Both halves of a pair are the same word, so what the trainee reads is also what is stored.
 * newPaper compares old answers with this exact word, so a changed wording here would make earlier
 * answers unrecognised there.
 */
const ANSWERS = [
  ['כן', 'כן'],
  ['לא', 'לא'],
] as const

type Signed = NonNullable<ReturnType<typeof declaration.of>>[number]

/**
 * The draft behind the form. The inputs write straight into it, and submitHealthDeclaration reads
 * it.
 */
interface Paper {
  /** When the declaration was signed whose answers the form began with. */
  follows?: string
  answers: Record<string, string>
  name: string
  idNumber: string
  signature: Signature
  isSaving: boolean
}

/** Kept when the form is closed, until it is signed. Only the signature has to be drawn again. */
let unsigned: Paper | null = null

/**
 * Gives each question an answer from the start. Only a stored 'כן' is carried over; a missing or
 * different value becomes 'לא'. If the last declaration has 'כן' for one question and nothing for
 * the others, the form begins with one 'כן' and the rest 'לא'. The name on the trainee's own row
 * goes before the name last signed with.
 */
function newPaper(last?: Signed): Paper {
  const before = recordIn(last?.answers)
  return {
    follows: last?.signed_at,
    answers: Object.fromEntries(
      HEALTH_QUESTIONS.map((question) => [question, before[question] === 'כן' ? 'כן' : 'לא']),
    ),
    name: app.clientData?.name || last?.full_name || '',
    idNumber: last?.id_number ?? '',
    signature: new Signature(),
    isSaving: false,
  }
}

/** Returns the form as it was left, unless the trainee has signed on another device since. */
function paperAfter([last]: readonly Signed[]): Paper {
  // A draft begun from the declaration signed at A is dropped when the newest one is now from B,
  // because its answers are out of date. Before the first signature both sides are undefined, so
  // the draft survives closing and reopening.
  if (unsigned?.follows !== last?.signed_at) unsigned = null
  unsigned ??= newPaper(last)
  return unsigned
}

/**
 * Shows a skeleton until the load has settled, then lets declaration.view draw the form or the
 * failure.
 */
export function openHealthDeclaration(): void {
  let paper: Paper | undefined
  // Another device may have changed the answers since the app was opened.
  let isChecked = false
  void declaration.load(app).then(() => {
    isChecked = true
    changed()
  })
  const form = (signed: readonly Signed[]) => {
    // The paper is chosen at the first render and then held. Saving resets unsigned and changes
    // the declaration while the sheet is still open; without the `??=`, a render at that moment
    // would swap in a new, empty paper.
    paper ??= paperAfter(signed)
    // Passed as a function, because dialog is declared further down and is needed only at submit.
    return view(paper, () => dialog)
  }
  const dialog = openSheet(
    {
      title: '📝 הצהרת בריאות',
      note: 'סמן את התשובה הנכונה עבורך על כל שאלה',
      // Asks only about a drawn signature, since the other fields survive in unsigned. Before the
      // paper is chosen, there is nothing to lose and the sheet may close.
      mayClose: () => !paper?.signature.isDrawn || ask('לסגור בלי לשמור את החתימה?', { danger: true }),
    },
    () => (isChecked ? declaration.view(app, 'ההצהרה הקודמת לא נטענה', form) : skeleton(8)),
  )
}

/**
 * The ref callback is a new function at each render, so lit calls it again each time, also without
 * an element, which `canvas &&` skips. The drawing survives because attach ignores a canvas it
 * already has. A reopened form brings a new canvas, which attach clears, setting isDrawn back to
 * false.
 */
const view = (paper: Paper, dialog: () => Dialog): TemplateResult => html`
  <form id="health-decl" class="stack" novalidate @submit=${press(() => submitHealthDeclaration(paper, dialog()))}>
    <fieldset class="stack" ?disabled=${paper.isSaving}>
      ${HEALTH_QUESTIONS.map((question) =>
        choice({
          label: question,
          chosen: paper.answers[question],
          choices: ANSWERS,
          choose: (answer) => {
            paper.answers[question] = answer
          },
        }),
      )}
      ${textField({
        label: 'שם מלא *',
        autocomplete: 'name',
        value: paper.name,
        input: (name) => {
          paper.name = name
        },
      })}
      <label class="field">
        <span class="label">תעודת זהות</span>
        <input class="input" inputmode="numeric" dir="ltr" autocomplete="off" .value=${paper.idNumber} @input=${(
          event: Event,
        ) => {
          paper.idNumber = (event.currentTarget as HTMLInputElement).value
        }}>
      </label>
    </fieldset>
    <div class="stack tight">
      <div class="row">
        <span class="label grow" id="hd-sign">חתימה (צייר באצבע/עכבר) *</span>
        <button type="button" class="button small" @click=${() => paper.signature.clear()}>🗑 נקה חתימה</button>
      </div>
      <canvas aria-labelledby="hd-sign" ${ref((canvas) => canvas && paper.signature.attach(canvas as HTMLCanvasElement))}></canvas>
    </div>
    <p class="quiet">
      אני מצהיר/ה כי כל התשובות שמסרתי נכונות, כי אני כשיר/ה לפעילות גופנית, וכי אעדכן את ${coachOrOwner().the} על כל שינוי במצבי הבריאותי. חתימתי מהווה הסכמה ל<a href="/coaching-terms/" target="_blank">תקנון הליווי</a>.
    </p>
    <footer><button class="button main wide">${paper.isSaving ? 'שומר...' : '✍️ אשר וחתום'}</button></footer>
  </form>`

async function submitHealthDeclaration(paper: Paper, dialog: Dialog): Promise<void> {
  const full_name = paper.name.trim()
  // The form has novalidate, so the required fields are checked here. A name of spaces only is
  // empty after the trim.
  if (!full_name) return toast('נא למלא שם מלא', 'err')
  if (!paper.signature.isDrawn) {
    document.querySelector('#health-decl canvas')?.scrollIntoView({ block: 'center' })
    return toast('נא לחתום במסגרת הלבנה', 'err')
  }
  // An ID number left blank is stored as null, not as empty text.
  const signed = {
    client_email: app.currentEmail,
    coach_email: app.clientData?.coach_email || null,
    doc_type: 'health_declaration',
    full_name,
    id_number: paper.idNumber.trim() || null,
    answers: paper.answers,
    signature_data: paper.signature.picture(),
    user_agent: navigator.userAgent.slice(0, 200),
  }
  // Disables the fields and changes the button's label during the request. It is reset before the
  // answer is examined, so that after a failure the trainee can correct the form and send it
  // again.
  update(paper, { isSaving: true })
  const answer = await once(
    sb.from('signed_documents').insert(signed).returning('signed_at,answers,full_name,id_number'),
  )
  update(paper, { isSaving: false })
  if (!succeeded(answer, 'ההצהרה לא נשמרה', 'שגיאה בשמירה')) return
  // Reached only after a successful save: a failed one returns above and keeps the draft for
  // another try.
  unsigned = null
  // The returned row, with its signed_at, replaces the known list, so isUnsigned now judges the
  // new signature.
  declaration.change(app, () => answer.data)
  await dialog.close()
  toast('הצהרת הבריאות נחתמה ✓')
}
