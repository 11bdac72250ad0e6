/**
 * Builds a training plan from photos and measurements of a trainee's body. Stores and charges nothing: the page charges
 * the credits once it has the plan.
 */
import { numberOf, numbersIn } from '../../domain/json.ts'
import { injuryLines } from '../../domain/training/injuries.ts'
import { type Call, FunctionError, type ServerFunction, text } from '../function.ts'
import { askAi } from '../jobs/ai.ts'
import { countAiRequest } from '../jobs/ai-use.ts'
import { declaredBy } from '../jobs/declared.ts'
import { read } from '../jobs/read.ts'
import { traineeFor } from '../jobs/trainee.ts'
import { readPlan } from './answer.ts'
import { analyze, splitSkeleton } from './body.ts'
import { ORDER, photoPlanRules } from './prompt.ts'

const MOST_PHOTOS = 4
/** Six days take up to 8,500 tokens, because each set is a record. */
const MOST_TOKENS = 12_000
const UNMEASURED = { waist: 0, leg: 0, shoulders: 0, arm: 0, iliac: 0 }

export default {
  admits: 'signed-in',
  megabytes: 110, // four photos of 20 MB, a third larger as base64
  async answer(call) {
    const { body, sb } = call
    const photos = body.images
    if (!Array.isArray(photos) || !photos.length) throw new FunctionError(400, 'no images')
    const trainee = await traineeFor(call, body.client_email)
    const declared = await declaredBy(sb, trainee)
    const library = await exercisesOf(sb)
    await countAiRequest(call)

    const isWoman = body.gender === 'female'
    const findings = analyze({ ...UNMEASURED, ...numbersIn(body.measurements) }, isWoman)
    const system = photoPlanRules({
      isWoman,
      goal: text(body.goal) || 'recomp',
      days: splitSkeleton(numberOf(body.days), isWoman),
      health: [injuryLines(trainee.injuries), declared].filter(Boolean).join('\n\n'),
      findings,
      library: [...library.values()],
    })
    const content = [...photos.slice(0, MOST_PHOTOS).map(photoBlock), { type: 'text', text: ORDER }]
    const answer = await askAi(call, {
      model: 'claude-sonnet-4-6',
      max_tokens: MOST_TOKENS,
      system,
      messages: [{ role: 'user', content }],
    })
    return {
      plan: readPlan(answer.text, new Set(library.keys())),
      weak_points: findings.weak,
      notes: findings.notes,
      tokens: answer.inputTokens + answer.outputTokens,
    }
  },
} satisfies ServerFunction

/** Maps each exercise that the AI may use to its line in the request. Without any, the AI could only invent names. */
async function exercisesOf(sb: Call['sb']): Promise<Map<string, string>> {
  const rows = await read(sb.from('exercises').select('name,muscle_group,sub_muscle_group').order('id'))
  const lines = rows.map(({ name, muscle_group, sub_muscle_group }) => {
    const muscles = [muscle_group, sub_muscle_group].filter(Boolean).join('/')
    return [name.trim(), `${name.trim()} [${muscles}]`] as const
  })
  if (!lines.length)
    throw new FunctionError(500, 'מאגר התרגילים ריק, ואין ממה לבנות תוכנית. פנה למנהל המערכת.')
  return new Map(lines)
}

function photoBlock(photo: unknown): object {
  const { media_type, data } = (photo ?? {}) as Record<string, unknown>
  return {
    type: 'image',
    source: { type: 'base64', media_type: text(media_type) || 'image/jpeg', data: text(data) },
  }
}
