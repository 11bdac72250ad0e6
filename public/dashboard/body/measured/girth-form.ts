/** The form for circumferences: last values, maximum values, and today's. A save changes only what was typed. */
import { html, type TemplateResult } from 'lit-html'
import { number } from '../../../../domain/numbers.ts'
import { succeeded } from '../../../rows/answers.ts'
import { editing } from '../../../rows/editing.ts'
import { hasWrongGirth } from '../../../shared/measuring/doubts.ts'
import { press } from '../../../ui/button.ts'
import { numberInput } from '../../../ui/field.ts'
import { foldCard } from '../../../ui/fold.ts'
import { toast } from '../../../ui/toast.ts'
import { app, dayOfPress, type Today } from '../../state.ts'
import { girthFields } from './girths.ts'
import { everyWeighIn, progress, saveGirths, weighInOn, weighIns } from './weigh-ins.ts'

/** The day's circumferences by their keys. They load again before a save, which stores all of them together. */
const girths = editing(
  {
    // Keeps two cases apart: while the entries aren't read, the empty result of progress.of is
    // passed on; once they are, a day without an entry gives null.
    of: ({ date }: Today) => progress.of(app) && (weighInOn(date) ?? null),
    load: () => progress.load(app),
    lastFailure: () => progress.lastFailure(app),
  },
  (weighedIn): Record<string, number | null> => ({ ...weighedIn?.measurements }),
)

export const girthForm = (today: Today): TemplateResult =>
  foldCard({
    id: 'girths',
    icon: '📏',
    title: 'מדידת היקפים',
    editor: true,
    // The form is drawn only through progress.view, and row counts on that when it takes the draft
    // with `!`.
    body: () => progress.view(app, 'המדידות לא נטענו', () => form(today)),
  })

/**
 * The four header cells match the four that row returns for each field. A column added to one
 * needs a cell in the other.
 */
const form = (today: Today): TemplateResult => html`
  <form class="stack" novalidate @submit=${press(() => saveMeasurements(today))}>
    <div class="girths">
      <small></small><small class="quiet">אחרון</small><small class="quiet">שיא</small><small class="quiet">עדכון</small>
      ${girthFields().map((field) => row(today, field))}
    </div>
    <button class="button main tall save">שמור מדידות</button>
  </form>`

function row(today: Today, [key, label]: readonly [string, string]): TemplateResult {
  const all = everyWeighIn()
  // Missing and zero values drop out, so the first item left is the one shown as last. Waists of
  // 80, none and 84 give [80, 84]: last 80, maximum 84.
  const taken = (all ?? weighIns()).flatMap(({ measurements }) => measurements?.[key] || [])
  const centimetres = (value: number | undefined) => (value ? html`${number(value)} <small>ס"מ</small>` : '—')
  return html`
    <span>${label}</span>
    <b class="num">${centimetres(taken[0])}</b>
    <span class="num quiet">${centimetres(all && taken.length ? Math.max(...taken) : undefined)}</span>
    <span class=${key in girths.changes(today) ? 'edited' : ''}>${numberInput({
      label,
      placeholder: '—',
      value: girths.draft(today)!.typed[key] ?? null,
      input: (value) => girths.type(today, { [key]: value }),
    })}</span>`
}

async function saveMeasurements(today: Today): Promise<void> {
  // A doubtful value stops the save before anything is sent, and what was typed stays in the
  // draft.
  if (hasWrongGirth(girths.changes(today))) return
  const answer = await girths.save(today, (changes) => saveGirths(changes, dayOfPress(today)))
  if (succeeded(answer, 'לא נשמר', 'שגיאה בשמירה')) toast('מדידות נשמרו ✓')
}
