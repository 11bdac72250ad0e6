/** A line in a chat, private or of a group, and what its row says about how it is shown. */

export interface Message {
  id: number
  sender_email: string
  content: string | null
  file_url: string | null
  file_name: string | null
  created_at: string
  /** In a group. */
  sender_name?: string | null
  /** In a private chat: written by the automatic reply. */
  is_ai_reply?: boolean
}

export const withMessage = <Row extends Message>(rows: readonly Row[], row: Row): readonly Row[] =>
  rows.some(({ id }) => id === row.id) ? rows : [...rows, row]

export const RECORDS_BOARD = 'טבלת השיאים'

/** Records and summaries that the system tells the group. */
export const isBoard = ({ sender_email, sender_name }: Message): boolean =>
  sender_email === 'system' || sender_name === 'SYSTEM' || sender_name === RECORDS_BOARD

type FileKind = 'image' | 'voice' | 'video' | 'other'

/**
 * What the file is, by the ending of its address. A voice note and a film may have the same one: then the name
 * decides, which has kept the Hebrew letters that the address has lost.
 */
export function fileKind(url: string, name: string | null): FileKind {
  const endsIn = (endings: string) => new RegExp(`\\.(${endings})(\\?|$)`, 'i').test(url)
  if (endsIn('jpe?g|png|gif|webp')) return 'image'
  if (endsIn('webm|m4a|mp3|ogg|wav|mp4') && /voice|הקלטה|audio/i.test(name ?? '')) return 'voice'
  return endsIn('mp4|mov|m4v|webm|avi|3gp|mkv|quicktime') ? 'video' : 'other'
}

/** Words and web addresses by turns. What ends the sentence belongs to no address. */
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

/** A person has the same colour on every page. Only the shift stays within 32 bits. */
export function avatarColor(address: string): string {
  let hash = 0
  for (const letter of address) hash = (hash << 5) - hash + letter.charCodeAt(0)
  return COLORS[Math.abs(hash) % COLORS.length]!
}
