/** The trainee's notes on an exercise, as his coach sees them. */

const EX_NOTE_ICON: Readonly<Record<string, string>> = {
  note: '📝',
  target: '🎯',
  pr: '🏆',
  pain: '🩹',
}

export const noteIcon = (kind: string | null | undefined): string => EX_NOTE_ICON[kind ?? ''] ?? '📝'

/** Notes belong to an exercise by its exact name in the plan, without outer blanks. */
export const exerciseKey = (name: string): string => name.trim()
