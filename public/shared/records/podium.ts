/** Renders a ranking: the first place large and in gold, the others below it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { counted, number } from '../../../domain/numbers.ts'
import { kilosOf, repsOf } from '../../../domain/training/logged-set.ts'
import type { BestSet, HeldSet } from '../../../domain/training/record-boards.ts'
import { date } from '../../ui/dates.ts'
import { empty } from '../../ui/loading.ts'
import './records.css'

/**
 * Indexed by rank from 0, so there is a medal for the first three places only. `rankView` shows a
 * number for the rest: index 3 has no entry here and becomes "#4".
 */
const MEDALS = ['🥇', '🥈', '🥉']

/**
 * The order of `holders` is the ranking: nothing here sorts, so the best set must come first.
 */
export const strengthPodium = (holders: readonly HeldSet[], none: string): TemplateResult =>
  podium(
    holders.map((held) => ({
      name: held.name,
      coach: held.coach,
      line: html`${setText(held)} · ${date(held.log_date)}`,
      value: html`<small>1RM:</small> <b class="num">${held.orm}</b>`,
    })),
    none,
  )

/** Formats a set as "100 ק"ג × 5 חזרות". Ignores anything but numbers in what the trainee typed. */
export const setText = ({ weight, reps }: Pick<BestSet, 'weight' | 'reps'>): string =>
  `${kilosOf(weight)} ק"ג × ${counted(repsOf(reps), 'חזרה אחת', 'חזרות')}`

/**
 * Expects the walkers already sorted and cut to length, as `stepsView` does. Entries carry no
 * coach or line, so `rankView` leaves those parts out.
 */
export const stepsPodium = (
  walkers: readonly { name: string; steps: number }[],
  none: string,
): TemplateResult =>
  podium(
    walkers.map(({ name, steps }) => ({
      name,
      value: html`<b class="num">${number(steps)}</b> <small>צעדים</small>`,
    })),
    none,
  )

interface Ranked {
  name: string
  /**
   * Null, undefined or an empty string leaves out the parentheses after the name.
   */
  coach?: string | null
  line?: unknown
  value: unknown
}

const podium = (ranking: readonly Ranked[], none: string): TemplateResult =>
  ranking.length ? html`<ol class="podium">${ranking.map(rankView)}</ol>` : empty({ text: none })

/**
 * The rank is the position in the list, so two equal values still get different places. Each <bdi>
 * isolates a name, so that one in Latin letters doesn't reorder the Hebrew text and parentheses
 * around it.
 */
const rankView = ({ name, coach, line, value }: Ranked, index: number) => html`
  <li class="card">
    <span class="medal">${MEDALS[index] ?? `#${index + 1}`}</span>
    <div class="holder">
      <b><bdi>${name}</bdi>${coach ? html` <small>(<bdi>${coach}</bdi>)</small>` : nothing}</b>
      ${line ? html`<small>${line}</small>` : nothing}
    </div>
    <span class="value">${value}</span>
  </li>`
