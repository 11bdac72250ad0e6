/** The trainee's cycle: status, goal, since when, the protocol and what it is made of. He reads all of it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { todayStr } from '../../../../domain/calendar.ts'
import {
  type Compound,
  CYCLE_GOALS,
  CYCLE_STATUS,
  compoundsOf,
  cycleGoalWord,
  statusWord,
} from '../../../../domain/cycle.ts'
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
import { recordOf, type Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { watchUnsaved } from '../../../ui/unsaved.ts'
import { type Card, cardIsOpen, openCard } from '../../card.ts'
import { mayChange, requireChange, succeeded } from '../../edit-rights.ts'
import './cycle.css'

type Cycle = Tables['cycles']['row']

/** What the editor shows, saved or not. */
interface Draft {
  status: string
  goal: string
  start: string
  details: string
  compounds: Compound[]
}

/** Until something is typed the editor shows what is stored. */
interface Editor {
  draft: Draft | null
  isUnsaved: boolean
}

const cycles = reading((card: Card) => sb.from('cycles').select().eq('client_email', card.email).maybeOne())
const editorOf = recordOf((_card: Card): Editor => ({ draft: null, isUnsaved: false }))

const noCompound: Compound = { name: '', dose: '', inj_per_week: '' }

function draftOf(cycle: Cycle | null, emptyRows = 2): Draft {
  const compounds = compoundsOf(cycle?.compounds)
  return {
    status: cycle?.status ?? 'natural',
    goal: cycle?.goal || 'general',
    start: cycle?.start_date ?? todayStr(),
    details: cycle?.details ?? '',
    compounds: compounds.length ? compounds : Array(emptyRows).fill(noCompound),
  }
}

watchUnsaved({ isUnsaved: () => cardIsOpen() && editorOf(openCard()).isUnsaved })

export const cycleSection: Section<Card> = {
  id: 'cycle',
  jump: '🔄 סייקל',
  view(card) {
    const { isUnsaved } = editorOf(card)
    return fold({
      id: 'cycle',
      icon: '🔄',
      title: html`הסייקל שלי${isUnsaved ? html` <span class="chip warn">לא נשמר</span>` : nothing}`,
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
  const editor = editorOf(card)
  editor.draft ??= draftOf(stored)
  const { draft } = editor
  const isLocked = !mayChange(card.email)
  const type = (change: Partial<Draft>) => {
    editor.draft = { ...editor.draft!, ...change }
    editor.isUnsaved = true
    changed()
  }
  return html`
    <form class="stack" novalidate @submit=${press(() => saveCycleForClient(card, draft))}>
      <fieldset class="stack cycle-fields" ?disabled=${isLocked}>
        <div class="grid">
          ${selectField({ label: 'סטטוס', value: draft.status, choices: statuses, change: (status) => type({ status }) })}
          ${selectField({ label: 'מטרה', value: draft.goal, choices: goals, change: (goal) => type({ goal }) })}
          ${dateField({ label: 'תאריך התחלה', value: draft.start, input: (start) => type({ start }) })}
        </div>
        ${textArea({
          label: 'פרוטוקול / פרטים (גלויים גם למתאמן)',
          placeholder: 'הערות כלליות על הסייקל...',
          value: draft.details,
          input: (details) => type({ details }),
        })}
        ${draft.status === 'natural' ? nothing : compoundRows(draft.compounds, isLocked, (compounds) => type({ compounds }))}
      </fieldset>
      ${
        isLocked
          ? nothing
          : html`
        <div class="buttons">
          ${stored ? html`<button type="button" class="button" @click=${press(() => endCycleForClient(card))}>סיים & העבר להיסטוריה</button>` : nothing}
          <button class=${`button ${editor.isUnsaved ? 'main' : ''}`}>שמור סייקל</button>
        </div>`
      }
      ${stored ? html`<small class="quiet">עודכן: ${date((stored.updated_at ?? stored.created_at)!)}</small>` : nothing}
    </form>`
}

function compoundRows(
  compounds: readonly Compound[],
  isLocked: boolean,
  type: (compounds: Compound[]) => void,
): TemplateResult {
  const row = (compound: Compound, place: number) => {
    const change = (part: Partial<Compound>) => type(compounds.with(place, { ...compound, ...part }))
    const injections = readNumber(compound.inj_per_week)
    return html`
      <li>
        ${textField({ label: 'שם החומר', placeholder: 'טסטוסטרון E...', value: compound.name, input: (name) => change({ name }) })}
        ${textField({ label: 'מינון', placeholder: '250mg', value: compound.dose, input: (dose) => change({ dose }) })}
        ${numberField({
          label: 'זריקות/שבוע',
          placeholder: '2',
          value: Number.isNaN(injections) ? null : injections,
          input: (count) => change({ inj_per_week: String(count ?? '') }),
        })}
        ${
          compounds.length > 1 && !isLocked
            ? html`<button type="button" class="button bare icon" title="הסר" aria-label="הסר" @click=${() => type(compounds.toSpliced(place, 1))}>${closeIcon}</button>`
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
          type="button" class="button" aria-label="＋ הוסף חומר" @click=${() => type([...compounds, noCompound])}
        >${plusIcon} הוסף חומר</button>`
      }
    </div>
    <ul class="compounds">${compounds.map(row)}</ul>`
}

/** A natural time keeps the compounds that it doesn't show. */
async function saveCycleForClient(card: Card, draft: Draft): Promise<void> {
  if (!requireChange(card.email)) return
  const answer = await sb.rpc('save_cycle', {
    p_client: card.email,
    p_status: draft.status,
    p_goal: draft.goal,
    p_details: draft.details.trim(),
    p_start: draft.start || todayStr(),
    p_compounds: compoundsOf(draft.compounds).filter(
      ({ name, dose, inj_per_week }) => name || dose || inj_per_week,
    ),
  })
  if (!succeeded(answer)) return
  const stored = answer.data[0]!
  const editor = editorOf(card)
  // What he typed while it was being saved waits for the next press.
  if (editor.draft === draft) Object.assign(editor, { draft: draftOf(stored, 1), isUnsaved: false })
  cycles.change(card, () => stored)
  toast('סייקל נשמר ✓')
}

async function endCycleForClient(card: Card): Promise<void> {
  if (!requireChange(card.email)) return
  if (!(await ask('לסיים את הסייקל הנוכחי ולהעביר להיסטוריה?', { yes: 'סיים' }))) return
  if (!succeeded(await sb.rpc('end_cycle', { p_client: card.email }))) return
  Object.assign(editorOf(card), { draft: null, isUnsaved: false })
  cycles.change(card, () => null)
  toast('סייקל הועבר להיסטוריה ✓')
}
