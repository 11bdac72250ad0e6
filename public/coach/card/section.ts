/** What a feature gives to stand on the trainee's card. The order of the sections is in `sections.ts`. */
import type { TemplateResult } from 'lit-html'
import type { Card } from './card.ts'

export interface Section {
  /** Id of the element that `view` gives. */
  id: string
  /** The words of its button in the quick navigation, which jumps to it. */
  jump?: string
  /** It needs what the card reads when it opens, or the libraries: it is painted once these have come. */
  afterReading?: true
  /** Painted with the card, from what is known then; places that `load` fills are slots. Null: nothing to show. */
  view(card: Card): TemplateResult | null
  /** Started once the section is on screen, and not awaited: it fills its own slots, and tells its own failure there. */
  load?(card: Card): unknown
  /** Does something on it wait for its button? Then the coach is asked before he leaves the card. */
  isUnsaved?(): boolean
}
