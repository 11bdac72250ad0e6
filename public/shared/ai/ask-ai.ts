/** One request to the AI: its answer's text, or an error whose message a person can read. */
import { sb } from '../../backend.ts'

export interface AiRequest {
  max_tokens: number
  system?: string
  messages: { role: 'user' | 'assistant'; content: string | object[] }[]
}

const MODEL = 'claude-sonnet-4-6'
/** A menu of a whole week is long in the writing. */
const FIVE_MINUTES = 300

export async function askAi(request: AiRequest, seconds = FIVE_MINUTES): Promise<string> {
  const { data, error } = await sb.call<Answer>('ai', { model: MODEL, ...request }, seconds)
  if (error) throw new Error(error.message)
  const text = data.content?.[0]?.text?.trim()
  if (!text) throw new Error('ה-AI לא החזיר תשובה')
  return text
}

/** As the AI service sends it. */
interface Answer {
  content?: { text?: string }[]
}
