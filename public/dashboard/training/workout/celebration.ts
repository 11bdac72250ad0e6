/** Celebrates new personal records on the whole screen. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { chatLink } from '../../../../domain/phone.ts'
import {
  type PersonalRecord,
  recordsToShare,
  strongestFirst,
} from '../../../../domain/training/workout-log.ts'
import { press } from '../../../ui/button.ts'
import { openDialog } from '../../../ui/dialog.ts'
import './celebration.css'

/**
 * Builds the card once and draws it twice: first with confetti, then without. The card's close
 * function reads `dialog` only when it is clicked, so the card can be made before the dialog
 * exists.
 */
export function celebrateRecords(records: readonly PersonalRecord[]): void {
  const content = card(records, () => dialog.close())
  const dialog = openDialog({ label: 'שיא אישי חדש!', kind: 'whole-screen celebration' }, [
    confetti(),
    content,
  ])
  // The slowest scrap starts after 0.6 s and falls for 3.4 s, so by 4 s all have finished and can
  // go. `nothing` takes the place of the confetti, which leaves the card second in the list as
  // before.
  setTimeout(() => dialog.draw([nothing, content]), 4000)
  // Buzzes for 40 ms, pauses for 60 and buzzes for 120. Some browsers have no `vibrate`, hence the
  // optional call.
  navigator.vibrate?.([40, 60, 120])
}

const card = (records: readonly PersonalRecord[], close: () => unknown): TemplateResult => html`
  <div class="beside" @click=${close}></div>
  <section class=${records.length > 1 ? 'several' : ''}>
    <span class="emoji" aria-hidden="true">🏆</span>
    <h2>שיא אישי חדש!</h2>
    <ul>${strongestFirst(records).map(
      ({ exercise, orm }) => html`
        <li><b dir="auto">${exercise}</b><span><b class="num">${Math.round(orm)}</b> ק״ג · 1RM משוער</span></li>`,
    )}</ul>
    <button class="button main tall" @click=${press(() => shareRecords(recordsToShare(records)))}>📲 שתף את השיא</button>
    <button class="button bare tall" @click=${close}>סגור</button>
  </section>`

/**
 * Uses the device's own share sheet where there is one, otherwise opens a chat link with the text
 * in a new tab. Closing the sheet rejects the promise, which is no error here.
 */
async function shareRecords(text: string): Promise<void> {
  if (!navigator.share) window.open(chatLink('', text), '_blank', 'noopener')
  else await navigator.share({ text }).catch(() => {}) // cancelled
}

const COLOURS = ['accent', 'gold', 'good', 'cold', 'plum', 'bad']

/**
 * Makes 70 scraps with random place, size and timing. Colours follow the index instead: scrap 6
 * starts again with the first of the six.
 */
function confetti(): TemplateResult {
  const between = (from: number, to: number) => from + Math.random() * (to - from)
  const scrap = (_: unknown, at: number) => {
    const size = between(6, 14)
    const style = `inset-inline-start: ${between(0, 100)}%; inline-size: ${size}px; block-size: ${size}px;
      animation-delay: ${between(0, 0.6)}s; animation-duration: ${between(1.8, 3.4)}s`
    return html`<i class=${`scrap ${COLOURS[at % COLOURS.length]}`} style=${style}></i>`
  }
  return html`<div aria-hidden="true">${Array.from({ length: 70 }, scrap)}</div>`
}
