/** The trainee's body over time: weight, body fat, and the day of their highest lean mass. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { isBodyFat, latestWeighed, leanMass } from '../../../../domain/body.ts'
import { storeRow } from '../../../rows/latest.ts'
import { askNumber, tell } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { lineChart } from '../../../ui/chart.ts'
import { date, dayMonth } from '../../../ui/dates.ts'
import { fold } from '../../../ui/fold.ts'
import { number } from '../../../ui/numbers.ts'
import type { Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { trend } from '../../../ui/trend.ts'
import type { Card } from '../../card.ts'
import { mayChange, requireChange, succeeded } from '../../edit-rights.ts'
import {
  bestCondition,
  type Entry,
  type EntryType,
  holdEntry,
  progress,
  TYPE_WORDS,
  typeOn,
} from './entries.ts'
import { entryForm } from './entry-form.ts'
import './progress.css'

const IN_CHART = 12
const IN_TABLE = 20

export const progressSection: Section<Card> = {
  id: 'progress',
  jump: '📈 התקדמות',
  view(card) {
    const entries = progress.of(card) ?? []
    const latest = latestWeighed(entries)
    return fold({
      id: 'progress',
      icon: '📈',
      title: 'מעקב התקדמות',
      summary: progress.gist(card, () =>
        latest ? html`<b class="num">${number(latest.weight!)}</b> ק"ג` : nothing,
      ),
      trend: trend(weighed(entries).map(({ weight }) => weight!)),
      editor: true,
      body: () => progress.view(card, 'השקילות לא נטענו', (entries) => view(card, entries)),
    })
  },
  load: progress.load,
  follows: true,
}

/** The last weigh-ins, oldest first. */
const weighed = (entries: readonly Entry[]): Entry[] =>
  entries
    .filter(({ weight }) => weight)
    .slice(0, IN_CHART)
    .reverse()

const view = (card: Card, entries: readonly Entry[]): unknown => [
  tiles(entries),
  chart(weighed(entries)),
  html`<div class="entry-ways">${mayChange(card.email) ? entryForm(card) : nothing}${reportButton(card, !!entries.length)}</div>`,
  entries.length ? table(card, entries.slice(0, IN_TABLE)) : nothing,
]

const reportButton = (card: Card, hasEntries: boolean): TemplateResult => html`
  <button
    class="button" ?disabled=${!hasEntries} title=${hasEntries ? nothing : 'אין שקילות עדיין'}
    @click=${press(async () => (await import('./report.ts')).openWeighReport(card))}
  >📄 דוח שקילות</button>`

function tiles(entries: readonly Entry[]): TemplateResult {
  const [newest] = entries
  const best = bestCondition(entries)
  const kilograms = (value: number | null | undefined) =>
    value ? html`${number(value)} <small>ק"ג</small>` : '—'
  return html`
    <div class="figures body-figures">
      <div class="tile"><b class="num huge">${kilograms(newest?.weight)}</b><span>משקל נוכחי</span></div>
      <div class="tile"><b class="num">${newest?.body_fat_pct ? `${number(newest.body_fat_pct)}%` : '—'}</b><span>% שומן נוכחי</span></div>
      <div class="tile">
        <b class="num">${kilograms(best && leanMass(best))}</b>
        <span>בסט קונדישן${best ? html`<br>${date(best.date)}` : nothing}</span>
      </div>
    </div>`
}

function chart(points: readonly Entry[]): unknown {
  if (!points.length) return nothing
  const fat = points.map(({ body_fat_pct }) => body_fat_pct || null)
  return lineChart({
    label: 'משקל',
    points: points.map((entry) => dayMonth(entry.date)),
    series: [
      { name: 'משקל', values: points.map(({ weight }) => weight), filled: true },
      ...(fat.some(Boolean)
        ? [
            { name: '% שומן', values: fat, tone: 'good', second: true },
            { name: 'מסה רזה', values: points.map(leanMass), tone: 'warn', dashed: true },
          ]
        : []),
    ],
  })
}

const table = (card: Card, entries: readonly Entry[]): TemplateResult => html`
  <div class="table weigh-ins">
    <table>
      <thead><tr><th>תאריך</th><th>סוג</th><th>משקל</th><th>% שומן</th><th>מסה רזה</th></tr></thead>
      <tbody>${entries.map((entry) => row(card, entry))}</tbody>
    </table>
  </div>`

function row(card: Card, entry: Entry): TemplateResult {
  const type = typeOn(card, entry)
  const lean = leanMass(entry)
  const [icon, ...word] = TYPE_WORDS[type].split(' ')
  return html`
    <tr>
      <td class="num">${date(entry.date)}</td>
      <td>
        <span class=${`chip ${type === 'meeting' ? 'accent' : ''}`} title=${TYPE_WORDS[type]}>
          ${icon}<span class="word">${word.join(' ')}</span>
        </span>
      </td>
      <td>${entry.weight ? html`<b class="num">${number(entry.weight)}</b> ק"ג` : '—'}</td>
      <td>${bodyFat(card, entry, type)}</td>
      <td>${lean ? number(lean) : '—'}</td>
    </tr>`
}

/** Offers to add a missing value in its own cell: at the end of the row, a phone wouldn't show the button. */
function bodyFat(card: Card, entry: Entry, type: EntryType): unknown {
  if (entry.body_fat_pct)
    return html`${number(entry.body_fat_pct)}%${type === 'home' ? html` <small class="quiet">משוער</small>` : nothing}`
  return mayChange(card.email)
    ? html`<button class="button small" @click=${press(() => quickAddBF(card, entry))}>+ %שומן</button>`
    : '—'
}

async function quickAddBF(card: Card, entry: Entry): Promise<void> {
  if (!requireChange(card.email)) return
  const weight = entry.weight ? ` (משקל: ${number(entry.weight)} ק"ג)` : ''
  const fat = await askNumber(`הזן % שומן לתאריך ${date(entry.date)}:${weight}`, { unit: '%' })
  if (fat === null) return
  if (!isBodyFat(fat)) return tell('% שומן לא תקין')
  const change = { body_fat_pct: fat }
  const answer = await storeRow('progress_entries', { id: entry.id }, change, {
    follows: entry,
    newer: (now) => holdEntry(card, now),
  })
  if (!succeeded(answer)) return
  holdEntry(card, answer.data[0]!)
  toast('% שומן נשמר ✓')
}
