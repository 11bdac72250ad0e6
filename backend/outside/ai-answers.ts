/**
 * The AI stand-in's usual answers. They are made up, but from the data in the request and in the format it asks for, so
 * that every screen can be tried without an API key. Each kind of request has a file in `ai/`.
 */
import { foodChat } from './ai/food-chat.ts'
import { injuries } from './ai/injuries.ts'
import { libraryExercises, libraryFoods } from './ai/libraries.ts'
import { correction, menu, secondMenu } from './ai/menu.ts'
import { foodPhoto, otherAnswer, report, winBack } from './ai/others.ts'
import { photoPlan, plan } from './ai/plans.ts'
import { reply } from './ai/reply.ts'
import { type AiRequest, type Kind, readRequest } from './ai/request.ts'
import { SPOILS, type Spoil, textOf } from './ai/spoil.ts'

const kinds = [
  plan,
  menu,
  secondMenu,
  correction,
  photoPlan,
  foodChat,
  foodPhoto,
  injuries,
  report,
  reply,
  winBack,
  libraryExercises,
  libraryFoods,
]

/** Recognises a request by how it begins, never by a word inside it: a trainee may mention anything in a chat. */
const kindOf = ({ system, text }: AiRequest): Kind =>
  kinds.find(({ begins }) => system.startsWith(begins)) ??
  kinds.find(({ begins }) => text.startsWith(begins)) ?? { of: 'other', begins: '', answer: otherAnswer }

/** The names that `of` accepts. */
export const REQUESTS: ReadonlySet<string> = new Set(kinds.map(({ of }) => of))

export const nameOfRequest = (body: Record<string, unknown>): string => kindOf(readRequest(body)).of

export function aiAnswer(body: Record<string, unknown>, spoil?: Spoil): unknown {
  const request = readRequest(body)
  const kind = kindOf(request)
  const why = refusal(request, kind)
  if (why)
    return Response.json(
      { type: 'error', error: { type: 'invalid_request_error', message: why } },
      { status: 400 },
    )
  const usual = kind.answer(request)
  const text = spoil ? SPOILS[spoil](usual, kind, request) : textOf(usual)
  const asked = request.system.length + request.turns.reduce((length, turn) => length + turn.text.length, 0)
  return {
    type: 'message',
    role: 'assistant',
    content: text ? [{ type: 'text', text }] : [],
    stop_reason: spoil === 'cut' || spoil === 'broken' ? 'max_tokens' : 'end_turn',
    usage: { input_tokens: Math.ceil(asked / 3), output_tokens: Math.ceil(text.length / 3) },
  }
}

/** Refuses what the real service may refuse. Otherwise such mistakes would show only with an API key. */
function refusal({ turns }: AiRequest, kind: Kind): string | null {
  if (turns[0]?.role !== 'user') return 'messages: first message must use the "user" role'
  if (turns.at(-1)?.role !== 'user') return 'messages: the conversation must end with a user message'
  const blocks = turns.flatMap((turn) => turn.blocks)
  if (blocks.some(({ text }) => text !== undefined && !text.trim()))
    return 'messages: text content blocks must be non-empty'
  const photos = kind === foodPhoto ? blocks.flatMap(({ source }) => source ?? []) : []
  const areJpegs = photos.every(
    ({ media_type, data }) => media_type === 'image/jpeg' && data?.startsWith('/9j/'),
  )
  return areJpegs
    ? null
    : 'messages.0.content.0.image.source: the image does not match the media type image/jpeg'
}
