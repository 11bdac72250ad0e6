/** Sends requests to the AI and reads its answers. */
import { declaredLines } from '../../../domain/declared-health.ts'
import type { AiText } from '../../../domain/read-json.ts'
import { sb } from '../../backend.ts'
import { aiFetch } from '../../session/session.ts'

export interface AiRequest {
  /**
   * The email of the trainee whom the answer is for, or null if it is for nobody. The AI is told what they have declared
   * about their health.
   */
  about: string | null
  max_tokens: number
  system?: string
  messages: { role: 'user' | 'assistant'; content: string | object[] }[]
}

const MODEL = 'claude-sonnet-4-6'

/**
 * Returns the raw response, for callers with their own message for each kind of failure. Throws if there is none, or if
 * the trainee's health declaration failed to load: advice that doesn't consider it may harm them.
 */
export async function sendToAi({ about, ...request }: AiRequest, seconds?: number): Promise<Response> {
  const health = about ? await healthOf(about) : ''
  return aiFetch('', {
    body: JSON.stringify({ model: MODEL, ...(health ? withLastWord(request, health) : request) }),
    seconds,
  })
}

/** Returns the health declaration that a trainee has signed last, if there is one. */
export const newestDeclaration = (email: string) =>
  sb
    .from('signed_documents')
    .select('answers,signed_at')
    .eq('client_email', email)
    .eq('doc_type', 'health_declaration')
    .order('signed_at', 'desc')
    .limit(1)

/** Loaded for each request, because the trainee may have signed again since the page was opened. */
async function healthOf(email: string): Promise<string> {
  const { data, error } = await newestDeclaration(email)
  if (error) throw new Error(error.message)
  return declaredLines(data[0]?.answers)
}

/** Adds a text at the end of the instructions: they are the system text, or else the last message. */
function withLastWord(request: Omit<AiRequest, 'about'>, text: string): Omit<AiRequest, 'about'> {
  const { system, messages } = request
  if (system) return { ...request, system: `${system}\n\n${text}` }
  const { role, content } = messages.at(-1)!
  const longer = typeof content === 'string' ? `${content}\n\n${text}` : [...content, { type: 'text', text }]
  return { ...request, messages: [...messages.slice(0, -1), { role, content: longer }] }
}

const textOf = (answer: AiAnswer | null): string | undefined => answer?.content?.[0]?.text

/** Our own server refuses requests to the AI, and says what to do instead of trying again. */
export class AiRefusal extends Error {}

/** Returns what our own server says about a refused request. The AI service's errors are records. */
export const refusalIn = (answer: AiAnswer | null): string | null =>
  typeof answer?.error === 'string' && /[א-ת]/.test(answer.error) ? answer.error : null

/** Returns the text without its last line if the answer ended in the middle of it. Cuts a single line by sentences. */
export function withoutHalfLine({ text, isCut }: AiText): string {
  const whole = isCut && (/^(.*)\n/s.exec(text)?.[1]?.trimEnd() || /^.*[.!?](?= )/.exec(text)?.[0])
  return whole || text
}

/** Returns the answer's text, or an empty one if it has none. */
export const readText = (answer: AiAnswer | null): AiText => ({
  text: textOf(answer)?.trim() ?? '',
  isCut: answer?.stop_reason === 'max_tokens',
})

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
  const read = readText(answer)
  if (!read.text) throw new Error('לא הגיעה תשובה מה-AI. נסה שוב.')
  return read
}

/** Answer of the AI service. If our own server function refuses a request, `error` is a plain string. */
export interface AiAnswer {
  content?: { text?: string }[]
  stop_reason?: string
  error?: { message?: string } | string
}
