/** The trainee's hormone cycle: status, goal, start date, protocol and compounds. The trainee can read all of it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { currentDay } from '../../../../domain/calendar.ts'
import {
  type Compound,
  CYCLE_GOALS,
  CYCLE_STATUS,
  compoundsOf,
  cycleGoalWord,
  statusWord,
} from '../../../../domain/cycle.ts'
import { type Draft, draftOf, follow, isTyped } from '../../../../domain/draft.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { changed } from '../../../ui/draw.ts'
import { dateField, numberField, selectField, textArea, textField } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { closeIcon, plusIcon } from '../../../ui/icons.ts'
import { readNumber } from '../../../ui/numbers.ts'
import type { Change } from '../../../ui/records.ts'
import { recordOf, type Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { watchUnsaved } from '../../../ui/unsaved.ts'
import { type Card, cardIsOpen, openCard } from '../../card.ts'
import { mayChange, requireChange, succeeded } from '../../edit-rights.ts'
import './cycle.css'

type Cycle = Tables['cycles']['row']

interface Fields {
  status: string
  goal: string
  start: string
  details: string
  compounds: Compound[]
}

const cycles = reading((card: Card) => sb.from('cycles').select().eq('client_email', card.email).maybeOne())
const editorOf = recordOf((_card: Card) => ({
  draft: draftOf(fieldsOf(null)),
  /** The stored cycle that the draft was last updated from. */
  followed: null as Cycle | null,
}))

const noCompound: Compound = { name: '', dose: '', inj_per_week: '' }

function fieldsOf(cycle: Cycle | null): Fields {
  const compounds = compoundsOf(cycle?.compounds)
  return {
    status: cycle?.status ?? 'natural',
    goal: cycle?.goal || 'general',
    start: cycle?.start_date ?? currentDay(),
    details: cycle?.details ?? '',
    compounds: compounds.length ? compounds : [noCompound, noCompound],
  }
}

/** Returns the form, updated from the stored cycle. What the coach has typed is kept. */
function formOf(card: Card, stored: Cycle | null): Draft<Fields> {
  const editor = editorOf(card)
  if (editor.followed !== stored) follow(editor.draft, fieldsOf(stored))
  editor.followed = stored
  return editor.draft
}

const isUnsaved = (card: Card): boolean => isTyped(editorOf(card).draft)
watchUnsaved({ isUnsaved: () => cardIsOpen() && isUnsaved(openCard()) })

export const cycleSection: Section<Card> = {
  id: 'cycle',
  jump: '🔄 סייקל',
  view(card) {
    return fold({
      id: 'cycle',
      icon: '🔄',
      title: html`הסייקל שלי${isUnsaved(card) ? html` <span class="chip warn">לא נשמר</span>` : nothing}`,
      summary: cycles.gist(
        card,
        (stored) =>
          stored &&
          [statusWord(stored.status), stored.goal && cycleGoalWord(stored.goal)].filter(Boolean).join(' · '),
      ),
      editor: true,
      body: () => cycles.view(card, 'הסייקל לא נטען', (stored) => view(card, stored)),
    })
  },
  load: cycles.load,
}

const statuses = Object.entries(CYCLE_STATUS)
const goals = Object.entries(CYCLE_GOALS)

function view(card: Card, stored: Cycle | null): TemplateResult {
  const form = formOf(card, stored)
  const { typed } = form
  const isLocked = !mayChange(card.email)
  const type = (change: Partial<Fields>) => {
    form.typed = { ...form.typed, ...change }
    changed()
  }
  return html`
    <form class="stack" novalidate @submit=${press(() => saveCycleForClient(card))}>
      <fieldset class="stack cycle-fields" ?disabled=${isLocked}>
        <div class="grid">
          ${selectField({ label: 'סטטוס', value: typed.status, choices: statuses, change: (status) => type({ status }) })}
          ${selectField({ label: 'מטרה', value: typed.goal, choices: goals, change: (goal) => type({ goal }) })}
          ${dateField({ label: 'תאריך התחלה', value: typed.start, change: (start) => type({ start }) })}
        </div>
        ${textArea({
          label: 'פרוטוקול / פרטים (גלויים גם למתאמן)',
          placeholder: 'הערות כלליות על הסייקל...',
          value: typed.details,
          input: (details) => type({ details }),
        })}
        ${typed.status === 'natural' ? nothing : compoundRows(typed.compounds, isLocked, (change) => type({ compounds: change(form.typed.compounds) }))}
      </fieldset>
      ${
        isLocked
          ? nothing
          : html`
        <div class="buttons">
          ${stored ? html`<button type="button" class="button" @click=${press(() => endCycleForClient(card))}>סיים & העבר להיסטוריה</button>` : nothing}
          <button class=${`button ${isUnsaved(card) ? 'main' : ''}`}>שמור סייקל</button>
        </div>`
      }
      ${stored ? html`<small class="quiet">עודכן: ${date((stored.updated_at ?? stored.created_at)!)}</small>` : nothing}
    </form>`
}

function compoundRows(
  compounds: readonly Compound[],
  isLocked: boolean,
  change: (next: Change<Compound[]>) => void,
): TemplateResult {
  const row = (compound: Compound, index: number) => {
    const type = (part: Partial<Compound>) => change((now) => now.with(index, { ...now[index]!, ...part }))
    const injections = readNumber(compound.inj_per_week)
    return html`
      <li>
        ${textField({ label: 'שם החומר', placeholder: 'טסטוסטרון E...', value: compound.name, input: (name) => type({ name }) })}
        ${textField({ label: 'מינון', placeholder: '250mg', value: compound.dose, input: (dose) => type({ dose }) })}
        ${numberField({
          label: 'זריקות/שבוע',
          placeholder: '2',
          value: Number.isNaN(injections) ? null : injections,
          input: (count) => type({ inj_per_week: String(count ?? '') }),
        })}
        ${
          compounds.length > 1 && !isLocked
            ? html`<button type="button" class="button bare icon" title="הסר" aria-label="הסר" @click=${() => change((now) => now.toSpliced(index, 1))}>${closeIcon}</button>`
            : nothing
        }
      </li>`
  }
  return html`
    <div class="head">
      <h3>טבלת חומרים</h3>
      ${
        isLocked
          ? nothing
          : html`
        <button
          type="button" class="button" aria-label="＋ הוסף חומר" @click=${() => change((now) => [...now, noCompound])}
        >${plusIcon} הוסף חומר</button>`
      }
    </div>
    <ul class="compounds">${compounds.map(row)}</ul>`
}

/** Saves the cycle. With the status "natural" the compounds are hidden, but still saved. */
async function saveCycleForClient(card: Card): Promise<void> {
  if (!requireChange(card.email)) return
  // Reload first: another device may have changed fields that are untouched here.
  await cycles.load(card)
  const trouble = cycles.lastFailure(card)
  if (trouble) return toast(`שגיאה: ${trouble.message}`, 'err')
  const form = formOf(card, cycles.of(card) ?? null)
  const sent = form.typed
  const answer = await sb.rpc('save_cycle', {
    p_client: card.email,
    p_status: sent.status,
    p_goal: sent.goal,
    p_details: sent.details.trim(),
    p_start: sent.start || currentDay(),
    p_compounds: compoundsOf(sent.compounds).filter(
      ({ name, dose, inj_per_week }) => name || dose || inj_per_week,
    ),
  })
  if (!succeeded(answer)) return
  form.opened = sent // what was typed since is still unsaved
  cycles.change(card, () => answer.data[0]!)
  toast('סייקל נשמר ✓')
}

async function endCycleForClient(card: Card): Promise<void> {
  if (!requireChange(card.email)) return
  if (!(await ask('לסיים את הסייקל הנוכחי ולהעביר להיסטוריה?', { yes: 'סיים' }))) return
  if (!succeeded(await sb.rpc('end_cycle', { p_client: card.email }))) return
  Object.assign(editorOf(card), { draft: draftOf(fieldsOf(null)), followed: null })
  cycles.change(card, () => null)
  toast('סייקל הועבר להיסטוריה ✓')
}
