/** Previews a proposed plan or menu, and marks what is new, changed or removed. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { newlyAvoided } from '../../../../domain/nutrition/menu-avoided.ts'
import { type ProposedLine, type ProposedPart, proposedParts } from '../../../../domain/proposal.ts'
import { backendUrl, sb } from '../../../backend.ts'
import { reading, together } from '../../../rows/reading.ts'
import { withRanges } from '../../../ui/range.ts'
import { openSheet } from '../../../ui/sheet.ts'
import type { Proposal } from '../../state.ts'
import { avoidedFoods, avoidedIn, currentPlan, decisions, isOvertaken, overtaken } from './decide.ts'

/**
 * Reads the proposal's content, what it would replace and the avoided foods together. The foods
 * need their own read, because they are in `nutrition_plans`, while the current plan of a training
 * proposal comes from `training_plans`.
 */
const compared = reading((proposal: Proposal) =>
  together({
    proposed: sb.from('pending_changes').select('payload,avoid').eq('id', proposal.id).one(),
    current: currentPlan(proposal),
    avoided: avoidedFoods(proposal),
  }),
)

/**
 * Starts the load without waiting for it, so the sheet opens at once. The same copy must go to
 * `load`, `view` and `of`, since it ties them to this opening.
 */
export function previewChange(proposal: Proposal): void {
  const of = { ...proposal } // a copy, so that each opening loads again: the plan may have changed
  void compared.load(of)
  // The buttons to approve or reject are drawn once `compared.of` has a result for this opening,
  // so the coach isn't offered a decision here before the comparison. Either button then closes
  // the sheet through `decided`.
  const sheet = openSheet({ title: '👁 תצוגה מקדימה', note: proposal.summary, layout: 'side' }, () => [
    compared.view(of, 'ההצעה לא נטענה', ({ proposed, current, avoided }) => [
      isOvertaken(proposal, current) ? html`<p class="tone warn">⚠️ ${overtaken(proposal)}.</p>` : nothing,
      [avoidedIn(proposal, proposed, { current, avoided })]
        .filter(Boolean)
        .map((warning) => html`<p class="tone warn lines">${warning}</p>`),
      [newlyAvoided(avoided?.avoid ?? [], proposed.avoid)]
        .filter(Boolean)
        .map((words) => html`<p>🚫 יירשם שהמתאמן לא אוכל: <b>${words}</b></p>`),
      partsView(proposedParts(proposal.kind, proposed.payload, current?.plan, backendUrl)),
    ]),
    html`
      <footer class="buttons">
        <button class="button bare" @click=${() => sheet.close()}>← חזרה</button>
        ${compared.of(of) ? decisions(proposal, { isMain: true, decided: () => sheet.close() }) : nothing}
      </footer>`,
  ])
}

/**
 * `is` does two jobs: it is the section's CSS class and picks the chip in `mark`. A part without
 * it gets neither, a part without a title shows a dash, and a proposal without parts shows one
 * line that says it is empty.
 */
const partsView = (parts: readonly ProposedPart[]): unknown =>
  parts.length
    ? parts.map(
        ({ title, lines, is, also }) => html`
        <section class=${`proposed ${is ?? ''}`}>
          <h3>${title || '—'}${is ? mark(is) : nothing}${also ? otherChanges(also) : nothing}</h3>
          <ul>${lines.map((line) => lineView(line))}</ul>
        </section>`,
      )
    : html`<p class="quiet">ריק</p>`

/**
 * `words` and `tones` must have the same keys, because `mark` looks up its one argument in both.
 */
const words = { new: 'חדש', changed: 'השתנה', gone: 'יוסר' }
const tones = { new: 'good', changed: 'warn', gone: 'bad' }

const mark = (is: keyof typeof words): TemplateResult =>
  html` <span class=${`chip ${tones[is]}`}>${words[is]}</span>`

const otherChanges = (also: readonly string[]): TemplateResult =>
  html` <small class="quiet"><bdi>${withRanges(also.join(', '))}</bdi></small>`

/**
 * `was` has three cases. Undefined draws no old amount, an empty text draws the word for "none"
 * struck through, and other text is struck through as it stands. A test for truth alone would lose
 * the line that had no amount before.
 */
const lineView = ({ name, amount, is, was, also }: ProposedLine): TemplateResult => html`
  <li class=${is ?? ''}>
    · <bdi>${name}</bdi>${amount ? html` — <bdi dir="auto">${amount}</bdi>` : nothing}
    ${was === undefined ? nothing : html`<del class="quiet"><bdi dir="auto">${was || 'ללא'}</bdi></del>`}${is ? mark(is) : nothing}
    ${also ? otherChanges(also) : nothing}
  </li>`
