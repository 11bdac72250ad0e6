/** One request to the AI: its answer's text, or an error whose message a person can read. */
import { aiFetch } from '../../session/session.ts'

export interface AiRequest {
  model?: string
  max_tokens: number
  system?: string
  messages: { role: 'user' | 'assistant'; content: string | object[] }[]
}

const MODEL = 'claude-sonnet-4-6'

export async function askAi(request: AiRequest): Promise<string> {
  const response = await aiFetch('', { body: JSON.stringify({ model: MODEL, ...request }) }).catch(() => null)
  if (!response) throw new Error('אין חיבור לשרת. בדוק את החיבור לאינטרנט ונסה שוב.')
  const answer = (await response.json().catch(() => null)) as Answer | null
  if (!response.ok) {
    const told = answer?.error
    throw new Error((typeof told === 'string' ? told : told?.message) || `HTTP ${response.status}`)
  }
  const text = answer?.content?.[0]?.text?.trim()
  if (!text) throw new Error('ה-AI לא החזיר תשובה')
  return text
}

/** As the AI service sends it. Our own server function tells its refusals in a plain text. */
interface Answer {
  content?: { text?: string }[]
  error?: { message?: string } | string
}
