/** The home screen's line for weighing in: today's weight, and the change since the last time. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { difference, latestWeighed } from '../../../../domain/body.ts'
import { currentDay } from '../../../../domain/calendar.ts'
import { number } from '../../../../domain/numbers.ts'
import { press } from '../../../ui/button.ts'
import { changed, redraw } from '../../../ui/draw.ts'
import { numberInput } from '../../../ui/field.ts'
import { closeIcon } from '../../../ui/icons.ts'
import { recordOf } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { homeLine } from '../../home-line.ts'
import type { AppSection } from '../../parts.ts'
import { app, type Today } from '../../state.ts'
import { progress, todayWeight, weighIn, weighIns } from './weigh-ins.ts'
import './strip.css'

export const weighStrip: AppSection = {
  id: 'hl-weigh',
  view: (today) => (formOf(today).isOpen ? open(today) : closedLine(today)),
}

/** The form closes when its day ends: the number in it would be saved for the new day. */
const formOf = recordOf((_today: Today) => ({
  isOpen: false,
  typed: null as number | null,
  /** True after text that isn't a number. The field then restores its former value, which must not be saved. */
  isUnread: false,
}))

function closedLine(today: Today): TemplateResult {
  const weight = todayWeight()
  return homeLine({
    id: 'hl-weigh',
    icon: '⚖️',
    value: weight ? number(weight) : '—',
    unit: 'ק"ג',
    note: weight
      ? html`<span class="tone good">✓ נשקלת היום</span>${sinceLastTime(weight)}`
      : progress.failure(app)
        ? 'השקילות לא נטענו'
        : 'שקילה יומית',
    end: weight ? 'עדכן' : 'הזן',
    go: () => openWeighIn(today),
  })
}

function sinceLastTime(weight: number): TemplateResult | typeof nothing {
  const last = latestWeighed(weighIns().filter(({ date }) => date < currentDay()))
  const change = last ? difference(last.weight!, weight) : 0
  if (!change) return nothing
  return html`<b class=${`tone ${change > 0 ? 'warn' : 'good'}`}>${change > 0 ? '▲' : '▼'} ${Math.abs(change)}</b>`
}

const open = (today: Today): TemplateResult => html`
  <form
    id="hl-weigh" class="stack" novalidate @submit=${press(() => saveWeighIn(today))}
    @input=${(event: Event) => {
      formOf(today).isUnread = (event.target as HTMLInputElement).validity.customError
    }}
  >
    <div class="row">
      <span aria-hidden="true">⚖️</span>
      <div class="grow">${numberInput({
        label: 'משקל היום',
        placeholder: 'משקל היום',
        unit: 'ק"ג',
        value: formOf(today).typed,
        input: (weight) => {
          formOf(today).typed = weight
        },
      })}</div>
      <button type="button" class="button bare icon" aria-label="ביטול" @click=${() => closeWeighIn(today)}>${closeIcon}</button>
    </div>
    <button class="button main tall">שמור</button>
  </form>`

/** Opens the form and focuses its field, which selects the field's text. */
function openWeighIn(today: Today): void {
  Object.assign(formOf(today), { isOpen: true, typed: todayWeight(), isUnread: false })
  redraw()
  document.querySelector<HTMLInputElement>('#hl-weigh input')?.focus()
}

function closeWeighIn(today: Today): void {
  formOf(today).isOpen = false
  changed()
}

async function saveWeighIn(today: Today): Promise<void> {
  const form = formOf(today)
  const { typed, isUnread } = form
  form.isUnread = false
  if (!(await weighIn(isUnread ? null : typed))) return
  // Stays open if the trainee has typed another weight since.
  if (form.typed === typed && !form.isUnread) closeWeighIn(today)
  toast(`נשמר ✓ ${number(typed!)} ק"ג`, 'ok')
}
