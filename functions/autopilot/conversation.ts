/** Converts a chat to the AI's format: alternating turns of the trainee and of whoever answered them. */
import type { Tables } from '../../backend/client/client.ts'

type Line = Pick<Tables['messages']['row'], 'sender_email' | 'content' | 'file_url' | 'file_name'>

interface Turn {
  role: 'user' | 'assistant'
  content: string
}

/** Placeholders for what the AI can't see or hear. The queue in the database uses the same ones. */
const VOICE = '[הודעה קולית]'
const FILE = '[קובץ]'

export const holdsFile = (text: string): boolean => text.includes(VOICE) || text.includes(FILE)

const textOfLine = ({ content, file_url, file_name }: Line): string =>
  [content?.trim(), file_url && (/voice|audio|הקלטה/i.test(file_name ?? '') ? VOICE : FILE)]
    .filter(Boolean)
    .join(' ')

/** Takes `lines` oldest first. The conversation starts with the trainee and ends with `asked`, the text to answer. */
export function conversationOf(lines: readonly Line[], trainee: string, asked: string): Turn[] {
  const turns: Turn[] = []
  const say = (role: Turn['role'], content: string) => {
    const last = turns.at(-1)
    if (last?.role === role) last.content += `\n${content}`
    else if (last || role === 'user') turns.push({ role, content })
  }
  for (const line of lines) {
    const content = textOfLine(line)
    if (content) say(line.sender_email === trainee ? 'user' : 'assistant', content)
  }
  const last = turns.at(-1)
  if (last?.role !== 'user' || !last.content.endsWith(asked)) say('user', asked)
  return turns
}
