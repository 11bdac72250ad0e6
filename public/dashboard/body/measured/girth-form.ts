/**
 * The form for circumferences: last values, maximum values, and today's. Each save replaces all of today's
 * circumferences.
 */
import { html, type TemplateResult } from 'lit-html'
import { number } from '../../../../domain/numbers.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { numberInput } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { toast } from '../../../ui/toast.ts'
import { app } from '../../state.ts'
import { girthFields } from './girths.ts'
import { everyWeighIn, type Girths, progress, saveWeighIn, weighIns } from './weigh-ins.ts'

/** The fields that the trainee has changed. The others show the newest weigh-in's values, and are saved as today's. */
let typed: Record<string, number | null> = {}

export const girthForm = (): TemplateResult => html`
  <div class="surface">${fold({ id: 'girths', icon: '📏', title: 'מדידת היקפים', editor: true, body })}</div>`

/**
 * Shows the form only after the measurements have loaded: otherwise a single new value would replace all others of the
 * day.
 */
const body = () => progress.view(app, 'המדידות לא נטענו', form)

const form = (): TemplateResult => html`
  <form class="stack" novalidate @submit=${press(saveMeasurements)}>
    <div class="girths">
      <small></small><small class="quiet">אחרון</small><small class="quiet">שיא</small><small class="quiet">עדכון</small>
      ${girthFields().map(row)}
    </div>
    <button class="button main tall save">שמור מדידות</button>
  </form>`

function row([key, label]: readonly [string, string]): TemplateResult {
  const all = everyWeighIn()
  const taken = (all ?? weighIns()).flatMap(({ measurements }) => measurements?.[key] || [])
  const centimetres = (value: number | undefined) => (value ? html`${number(value)} <small>ס"מ</small>` : '—')
  return html`
    <span>${label}</span>
    <b class="num">${centimetres(taken[0])}</b>
    <span class="num quiet">${centimetres(all && taken.length ? Math.max(...taken) : undefined)}</span>
    <span class=${key in typed ? 'edited' : ''}>${numberInput({
      label,
      placeholder: '—',
      value: inField(key),
      input: (value) => {
        typed = { ...typed, [key]: value }
        changed()
      },
    })}</span>`
}

const inField = (key: string): number | null =>
  key in typed ? typed[key]! : (weighIns()[0]?.measurements?.[key] ?? null)

async function saveMeasurements(): Promise<void> {
  const measurements: Girths = {}
  for (const [key] of girthFields()) {
    const value = inField(key)
    if (value && value > 0) measurements[key] = value
  }
  const sent = typed
  const problem = await saveWeighIn({ measurements })
  if (problem !== null) return toast(`שגיאה בשמירה: ${problem}`, 'err')
  if (typed === sent) typed = {}
  changed()
  toast('מדידות נשמרו ✓', 'ok')
}
