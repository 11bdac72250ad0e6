/** A chat message, private or in a group, and the rules that derive its look from its database row. */

export interface Message {
  id: number
  sender_email: string
  content: string | null
  file_url: string | null
  file_name: string | null
  created_at: string
  /** Only in group chats. */
  sender_name?: string | null
  /** Only in private chats: the AI wrote this message in the coach's name. */
  is_ai_reply?: boolean
}

export const withMessage = <Row extends Message>(rows: readonly Row[], row: Row): readonly Row[] =>
  rows.some(({ id }) => id === row.id) ? rows : [...rows, row]

export const RECORDS_BOARD = 'טבלת השיאים'

/** Whether the system posted the message: a new record, or a summary for the group. */
export const isBoard = ({ sender_email, sender_name }: Message): boolean =>
  sender_email === 'system' || sender_name === 'SYSTEM' || sender_name === RECORDS_BOARD

type FileKind = 'image' | 'voice' | 'video' | 'other'

/**
 * Tells the kind of a file by the extension in its address. Voice notes and videos can share an extension; then the
 * file's name decides. Only the name still has its Hebrew letters: uploading replaces them in the address.
 */
export function fileKind(url: string, name: string | null): FileKind {
  const endsIn = (endings: string) => new RegExp(`\\.(${endings})(\\?|$)`, 'i').test(url)
  if (endsIn('jpe?g|png|gif|webp')) return 'image'
  if (endsIn('webm|m4a|mp3|ogg|wav|mp4') && /voice|הקלטה|audio/i.test(name ?? '')) return 'voice'
  return endsIn('mp4|mov|m4v|webm|avi|3gp|mkv|quicktime') ? 'video' : 'other'
}

/**
 * Returns the length of a voice note in seconds, or 0 if it is unknown. It is part of the file's address, because a chat
 * loads no recording before it is played.
 */
export const noteSeconds = (url: string): number => Number(/_(\d+)s_voice-note\.\w+$/.exec(url)?.[1] ?? 0)

/** Splits a text: even indexes hold plain text, odd ones web addresses without the punctuation that follows them. */
export const partsOf = (text: string): string[] => text.split(/(https?:\/\/\S*[^\s.,;:!?'")\]}׳״])/i)

const COLORS = [
  '#FF6B00',
  '#3B82F6',
  '#10B981',
  '#8B5CF6',
  '#F59E0B',
  '#EF4444',
  '#06B6D4',
  '#EC4899',
  '#84CC16',
  '#F97316',
]

/**
 * Returns a person's colour, the same on every page. Don't truncate the hash to 32 bits: only the shift does that, and
 * a different sum would change people's colours.
 */
export function avatarColor(address: string): string {
  let hash = 0
  for (const letter of address) hash = (hash << 5) - hash + letter.charCodeAt(0)
  return COLORS[Math.abs(hash) % COLORS.length]!
}
