/** Prints a questionnaire from its stored answers, so it works even if the form's own PDF is missing. */
import { html, nothing } from 'lit-html'
import { sb } from '../../../backend.ts'
import { toast } from '../../../ui/toast.ts'
import { openPrintable, printButton } from '../../printable.ts'
import { answersOf, arrivedAt, factsOf } from './questionnaire.ts'

/**
 * Takes an id and reads the whole row itself, because the rows of the lobby's list carry no
 * answers to print.
 */
export async function printIntake(id: number): Promise<void> {
  const { data: form } = await sb.from('intake_forms').select().eq('id', id).maybeOne()
  // A failed request and a missing row end here alike, with the same message and no print view.
  if (!form) return toast('לא ניתן לטעון את השאלון', 'err')
  const facts = factsOf(form).map(([name, value]) => html`${name}: <bdi>${value}</bdi>`)
  // The facts share one line. Index 0 gets an empty separator and later ones a dot, so three facts
  // have two dots between them, and without facts the paragraph is left out.
  const content = html`
    <header>
      <div><h1>שאלון קליטה — ליווי אישי</h1><p class="name">${form.full_name}</p></div>
      <time>${arrivedAt(form)}</time>
    </header>
    ${facts.length ? html`<p>${facts.map((fact, index) => [index ? ' · ' : '', fact])}</p>` : nothing}
    <table>${answersOf(form).map(
      ([question, answer], index) =>
        html`<tr><th>${index + 1}. ${question}</th><td><bdi>${answer}</bdi></td></tr>`,
    )}</table>
    ${printButton('🖨 הדפס / שמור כ-PDF')}`
  openPrintable({ title: `שאלון קליטה — ${form.full_name}`, content }, 'שאלון קליטה')
}
