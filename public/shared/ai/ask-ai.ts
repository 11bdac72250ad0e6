/** Sends requests to the AI and reads its answers. */
import { aiFetch } from '../../session/session.ts'

export interface AiRequest {
  max_tokens: number
  system?: string
  messages: { role: 'user' | 'assistant'; content: string | object[] }[]
}

const MODEL = 'claude-sonnet-4-6'

/** Returns the raw response, for callers with their own message for each kind of failure. */
export const sendToAi = (request: AiRequest, seconds?: number): Promise<Response> =>
  aiFetch('', { body: JSON.stringify({ model: MODEL, ...request }), seconds })

export const textOf = (answer: AiAnswer | null): string | undefined => answer?.content?.[0]?.text

/** Our own server refuses requests to the AI, and says what to do instead of trying again. */
export class AiRefusal extends Error {}

/** Returns what our own server says about a refused request. The AI service's errors are records. */
export const refusalIn = (answer: AiAnswer | null): string | null =>
  typeof answer?.error === 'string' && /[א-ת]/.test(answer.error) ? answer.error : null

/** `isCut`: the answer reached `max_tokens`, so its end is missing. */
export interface AiText {
  text: string
  isCut: boolean
}

/** Throws an error whose message can be shown to the user. */
export async function askAi(request: AiRequest): Promise<AiText> {
  const response = await sendToAi(request).catch(() => null)
  if (!response) throw new Error('אין חיבור לשרת. בדוק את החיבור לאינטרנט ונסה שוב.')
  const answer = (await response.json().catch(() => null)) as AiAnswer | null
  if (!response.ok) {
    const refused = refusalIn(answer)
    if (refused) throw new AiRefusal(refused)
    const reason = typeof answer?.error === 'object' && answer.error.message
    throw new Error(reason && /[א-ת]/.test(reason) ? reason : 'ה-AI עמוס כרגע. נסה שוב בעוד דקה.')
  }
  const text = textOf(answer)?.trim()
  if (!text) throw new Error('לא הגיעה תשובה מה-AI. נסה שוב.')
  return { text, isCut: answer!.stop_reason === 'max_tokens' }
}

/** Answer of the AI service. If our own server function refuses a request, `error` is a plain string. */
export interface AiAnswer {
  content?: { text?: string }[]
  stop_reason?: string
  error?: { message?: string } | string
}
