/** Examples of all form fields. */
import { html } from 'lit-html'
import { number } from '../../../domain/numbers.ts'
import { redraw } from '../draw.ts'
import {
  checkField,
  dateField,
  moneyField,
  numberField,
  searchField,
  selectField,
  switchField,
  textArea,
  textField,
  timeField,
} from '../field.ts'
import { endSuggestions, suggest } from '../suggest.ts'
import { choice } from '../tabs.ts'

/**
 * The fields show these values, and `set` writes them back. The casts widen the type: from 72.5
 * alone it would be `number`, and `set('weight')` couldn't take the null that stands for no value.
 */
const record = {
  name: 'נועם פרץ',
  email: 'noam.peretz@example.test',
  weight: 72.5 as number | null,
  rest: 90 as number | null,
  price: 1500 as number | null,
  goal: 'mass',
  start: '2026-12-05',
  at: '18:30',
  note: 'כאב קל בכתף ימין אחרי לחיצות.\nלהחליף לחיצת כתפיים במשקולות.',
  monthly: true,
  terms: false,
  sex: 'female',
  find: '',
  exercise: '',
}

/**
 * Makes the handler for one field. `Key` ties the value's type to the name, so `set('terms')`
 * takes only a boolean and `set('rest')` a number or null.
 */
const set =
  <Key extends keyof typeof record>(key: Key) =>
  (value: (typeof record)[Key]) => {
    // Changes the record in place, before the redraw that reads it.
    record[key] = value
    redraw()
  }

const library = ['לחיצת חזה', 'לחיצת חזה בשיפוע', 'לחיצת כתפיים', 'לחיצת רגליים', 'חתירה בכבל']

/**
 * Stores the typed text without a redraw. Picking a suggestion goes through `set`, which does
 * redraw, so the field then shows the whole name.
 */
function suggestExercises(typed: string): void {
  record.exercise = typed
  // Finds the field by its label, so the text here must change together with the label in
  // `fields`. The `!` hides a missing field from the type checker.
  const input = document.querySelector<HTMLInputElement>('[aria-label="שם תרגיל"]')!
  // Matches anywhere in the name: "לח" finds the first four exercises, "בשיפוע" only the second.
  // Without the check for empty text, a cleared field would match all five.
  const fitting = typed ? library.filter((name) => name.includes(typed)) : []
  suggest(
    input,
    fitting.map((name) => ({ text: name, note: 'חזה › עליון', pick: () => set('exercise')(name) })),
  )
  // Comes after `suggest`, so the list ends when nothing fits or the field was cleared.
  if (!fitting.length) endSuggestions()
}

/**
 * Reads `record` at each draw, which is how the heading follows the name field and the hint under
 * the weight follows its value, with a dash for null. The password field has neither a value nor a
 * handler, so its text never reaches `record`.
 */
export const fields = () => html`
  <div class="page" style="--width: 1080px">
    <section class="card">
      <header class="head"><h2>פרטי מתאמן — ${record.name}</h2></header>
      <div class="grid" style="--min: 220px">
        ${textField({ label: 'שם', value: record.name, input: set('name') })}
        ${textField({ label: 'כתובת אימייל', type: 'email', value: record.email, input: set('email') })}
        ${textField({ label: 'סיסמה', type: 'password', placeholder: 'הכנס סיסמה', error: 'לפחות 6 תווים' })}
        ${numberField({ label: 'משקל הבוקר', unit: 'ק״ג', value: record.weight, input: set('weight'), hint: `נשמר: ${record.weight === null ? '—' : number(record.weight)}` })}
        ${numberField({ label: 'מנוחה בין סטים', whole: true, step: 15, min: 0, max: 300, value: record.rest, input: set('rest') })}
        ${moneyField({ label: 'מחיר לחודש', unit: '₪', value: record.price, input: set('price'), hint: 'כתוב 1,500 או 99,9' })}
        ${selectField({
          label: 'מטרה',
          value: record.goal,
          change: set('goal'),
          choices: [
            ['mass', '💪 מסה'],
            ['cut', '🔥 חיטוב'],
            ['peak_week', '🏆 פייק וויק'],
          ],
        })}
        ${dateField({ label: 'תחילת ליווי', yearless: 'last unless soon', value: record.start, change: set('start') })}
        ${timeField({ label: 'שעת פגישה', value: record.at, change: set('at') })}
        ${textField({ label: 'שם תרגיל', value: record.exercise, input: suggestExercises, hint: 'כתוב "לח"' })}
        ${searchField({ label: 'חיפוש מתאמן', placeholder: 'חיפוש מתאמן...', value: record.find, input: set('find') })}
      </div>
      ${textArea({ label: 'הערות', value: record.note, input: set('note') })}
      ${choice({
        label: 'מין',
        chosen: record.sex,
        choose: set('sex'),
        choices: [
          ['female', '♀ אישה'],
          ['male', '♂ גבר'],
        ],
      })}
      <div class="grid" style="--min: 280px">
        ${switchField({ label: 'חידוש אוטומטי', hint: 'כל חודש ביום התשלום', value: record.monthly, change: set('monthly') })}
        ${checkField({ label: 'קראתי את התקנון ואני מסכים לו', value: record.terms, change: set('terms') })}
      </div>
    </section>
  </div>`
