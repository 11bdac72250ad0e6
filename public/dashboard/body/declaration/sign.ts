/** The form for the health declaration: eight questions, the trainee's name and signature. */
import { html, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { HEALTH_QUESTIONS } from '../../../../domain/health-declaration.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { update } from '../../../ui/draw.ts'
import { textField } from '../../../ui/field.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { app } from '../../state.ts'
import './sign.css'
import { coachOrOwner } from '../../coach.ts'
import { Signature } from './signature.ts'
import { declaration } from './signed.ts'

const ANSWERS = [
  ['כן', 'כן'],
  ['לא', 'לא'],
] as const

interface Paper {
  answers: Record<string, string>
  name: string
  idNumber: string
  signature: Signature
  isSaving: boolean
}

/** Kept when the form is closed, until it is signed. Only the signature has to be drawn again. */
let unsigned: Paper | null = null

const newPaper = (): Paper => ({
  answers: Object.fromEntries(HEALTH_QUESTIONS.map((question) => [question, 'לא'])),
  name: app.clientData?.name ?? '',
  idNumber: '',
  signature: new Signature(),
  isSaving: false,
})

export function openHealthDeclaration(): void {
  unsigned ??= newPaper()
  const paper = unsigned
  const dialog = openSheet(
    {
      title: '📝 הצהרת בריאות',
      note: 'סמן את התשובה הנכונה עבורך על כל שאלה',
      mayClose: () => !paper.signature.isDrawn || ask('לסגור בלי לשמור את החתימה?', { danger: true }),
    },
    () => view(paper, () => dialog),
  )
}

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
  if (!full_name) return toast('נא למלא שם מלא', 'err')
  if (!paper.signature.isDrawn) {
    document.querySelector('#health-decl canvas')?.scrollIntoView({ block: 'center' })
    return toast('נא לחתום במסגרת הלבנה', 'err')
  }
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
  update(paper, { isSaving: true })
  const answer = await once(sb.from('signed_documents').insert(signed).returning('signed_at'))
  update(paper, { isSaving: false })
  if (!succeeded(answer, 'ההצהרה לא נשמרה', 'שגיאה בשמירה')) return
  unsigned = null
  declaration.change(app, () => answer.data)
  await dialog.close()
  toast('הצהרת הבריאות נחתמה ✓')
}
