import { recordsIn, textOf } from '../json.ts'
import { asData, DATA_RULE } from '../prompt-data.ts'

/**
 * Returns the lines that tell the AI of a trainee's injuries when it suggests exercises. Empty if there are none.
 * `stored` may hold anything, because the trainee's app writes it too.
 */
export function injuryLines(stored: unknown): string {
  const notes = recordsIn(stored)
    .map(({ note }) => textOf(note).trim())
    .filter(Boolean)
  return notes.length ? [RULE, DATA_RULE, asData(...notes)].join('\n') : ''
}

const RULE =
  'פציעות ומגבלות של המתאמן, שגוברות על כל כלל אחר: בלי תרגיל שמעמיס על האזור הפגוע. בחר במקומו תרגיל בטוח לאותו שריר.'
