/** What the pages ask the AI, and how its answers are read. */
import { aiFetch } from '../../session/session.ts'

export interface AiRequest {
  max_tokens: number
  system?: string
  messages: { role: 'user' | 'assistant'; content: string | object[] }[]
}

const MODEL = 'claude-sonnet-4-6'

/** For who has his own words for each way to fail. */
export const sendToAi = (request: AiRequest, seconds?: number): Promise<Response> =>
  aiFetch('', { body: JSON.stringify({ model: MODEL, ...request }), seconds })

export const textOf = (answer: AiAnswer | null): string | undefined => answer?.content?.[0]?.text

/** The answer's text, or an error whose message a person can read. */
export async function askAi(request: AiRequest): Promise<string> {
  const response = await sendToAi(request).catch(() => null)
  if (!response) throw new Error('אין חיבור לשרת. בדוק את החיבור לאינטרנט ונסה שוב.')
  const answer = (await response.json().catch(() => null)) as AiAnswer | null
  if (!response.ok) {
    const told = typeof answer?.error === 'string' ? answer.error : answer?.error?.message
    throw new Error(told && /[א-ת]/.test(told) ? told : 'ה-AI עמוס כרגע. נסה שוב בעוד דקה.')
  }
  const text = textOf(answer)?.trim()
  if (!text) throw new Error('לא הגיעה תשובה מה-AI. נסה שוב.')
  return text
}

/** As the AI service sends it. Our own server function tells its refusals in a plain text. */
export interface AiAnswer {
  content?: { text?: string }[]
  error?: { message?: string } | string
}
