/** The home screen's line for weighing in: today's weight, and the change since the last time. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { difference, isWeight, latestWeighed } from '../../../../domain/body.ts'
import { currentDay } from '../../../../domain/calendar.ts'
import { number } from '../../../../domain/numbers.ts'
import { press } from '../../../ui/button.ts'
import { changed, redraw } from '../../../ui/draw.ts'
import { numberInput } from '../../../ui/field.ts'
import { closeIcon } from '../../../ui/icons.ts'
import { toast } from '../../../ui/toast.ts'
import { homeLine } from '../../home-line.ts'
import type { AppSection } from '../../parts.ts'
import { app } from '../../state.ts'
import { progress, todayWeight, weighIn, weighIns } from './weigh-ins.ts'
import './strip.css'

export const weighStrip: AppSection = { id: 'hl-weigh', view: () => (strip.isOpen ? open() : closedLine()) }

const strip = {
  isOpen: false,
  typed: null as number | null,
  /** True after text that isn't a number. The field then restores its former value, which must not be saved. */
  isUnread: false,
}

function closedLine(): TemplateResult {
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
    go: openWeighIn,
  })
}

function sinceLastTime(weight: number): TemplateResult | typeof nothing {
  const last = latestWeighed(weighIns().filter(({ date }) => date < currentDay()))
  const change = last ? difference(last.weight!, weight) : 0
  if (!change) return nothing
  return html`<b class=${`tone ${change > 0 ? 'warn' : 'good'}`}>${change > 0 ? '▲' : '▼'} ${Math.abs(change)}</b>`
}

const open = (): TemplateResult => html`
  <form
    id="hl-weigh" class="stack" novalidate @submit=${press(saveWeighIn)}
    @input=${(event: Event) => {
      strip.isUnread = (event.target as HTMLInputElement).validity.customError
    }}
  >
    <div class="row">
      <span aria-hidden="true">⚖️</span>
      <div class="grow">${numberInput({
        label: 'משקל היום',
        placeholder: 'משקל היום',
        unit: 'ק"ג',
        value: strip.typed,
        input: (weight) => {
          strip.typed = weight
        },
      })}</div>
      <button type="button" class="button bare icon" aria-label="ביטול" @click=${closeWeighIn}>${closeIcon}</button>
    </div>
    <button class="button main tall">שמור</button>
  </form>`

/** Opens the form and focuses its field, which selects the field's text. */
function openWeighIn(): void {
  Object.assign(strip, { isOpen: true, typed: todayWeight(), isUnread: false })
  redraw()
  document.querySelector<HTMLInputElement>('#hl-weigh input')?.focus()
}

function closeWeighIn(): void {
  strip.isOpen = false
  changed()
}

async function saveWeighIn(): Promise<void> {
  const { typed, isUnread } = strip
  strip.isUnread = false
  if (isUnread || typed === null || !isWeight(typed)) return toast('משקל לא תקין', 'err')
  const problem = await weighIn(typed)
  if (problem !== null) return toast(`שגיאה בשמירה: ${problem}`, 'err')
  // Stays open if the trainee has typed another weight since.
  if (strip.typed === typed && !strip.isUnread) closeWeighIn()
  toast(`נשמר ✓ ${number(typed)} ק"ג`, 'ok')
}
