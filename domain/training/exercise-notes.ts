/** A trainee's notes on exercises, shown to the coach. */

const NOTE_ICONS: Readonly<Record<string, string>> = {
  note: '📝',
  target: '🎯',
  pr: '🏆',
  pain: '🩹',
}

export const noteIcon = (kind: string | null | undefined): string => NOTE_ICONS[kind ?? ''] ?? '📝'

/** Returns the key under which an exercise's notes are stored: its exact name in the plan, trimmed. */
export const exerciseKey = (name: string): string => name.trim()
