/** Sends notices to people's devices, or a chat message to a trainee whose device can't be reached. */
import type { Tables } from '../../backend/client/client.ts'
import type { Delivery } from '../../backend/outside/push.ts'
import type { Call } from '../function.ts'
import { read } from './read.ts'

type Tools = Pick<Call, 'sb' | 'outside' | 'settings'>

interface Notice {
  title: string
  /** For devices that are not set to Hebrew, if it differs. */
  englishTitle?: string
  body: string
  /** The page to open, such as "dashboard/?go=checkin". */
  page?: string
}

/**
 * Returns for how many devices the push services accepted the notice. Each person has one device, the latest. Throws
 * only if the lookup fails.
 */
export async function pushNotice(tools: Tools, to: string[], notice: Notice): Promise<number> {
  const devices = await read(tools.sb.rpc('devices_of', { p_people: to }))
  return (await pushTo(tools, devices, notice)).taken.length
}

/** Sends a notice to devices, and forgets those that no longer exist. */
export async function pushTo(
  { sb, outside, settings }: Tools,
  ids: string[],
  { title, englishTitle = title, body, page }: Notice,
): Promise<Delivery> {
  if (!ids.length) return { taken: [], gone: [], waiting: [] }
  const delivery = await outside.push({
    include_subscription_ids: ids,
    headings: { he: title, en: englishTitle },
    contents: { he: body, en: body },
    ...(page !== undefined && { web_url: `${settings.siteUrl}/${page}` }),
  })
  const { gone } = delivery
  if (gone.length) await sb.from('push_tokens').delete().in('onesignal_player_id', gone)
  return delivery
}

/**
 * Reaches a trainee with a push notice or, if that fails, with a chat message in their coach's name. Throws if the message
 * wasn't stored either, so that the trainee isn't marked as told.
 */
export async function notifyTrainee(
  tools: Tools,
  { email, coach_email: coach }: Pick<Tables['clients']['row'], 'email' | 'coach_email'>,
  notice: Notice,
  message: string,
): Promise<'push' | 'chat'> {
  const devices = await pushNotice(tools, [email], notice).catch(() => 0)
  if (devices) return 'push'
  if (!coach) throw new Error('התראות כבויות אצלו, ואין לו מאמן שאפשר לכתוב לו בשמו')
  await writeForCoach(tools, coach, email, message)
  return 'chat'
}

/** Stores a chat message to a trainee in their coach's name. */
export const writeForCoach = (
  { sb }: Pick<Call, 'sb'>,
  coach: string,
  trainee: string,
  content: string,
): Promise<unknown> =>
  read(
    sb.from('messages').insert({
      coach_email: coach,
      client_email: trainee,
      sender_email: coach,
      content,
      is_automatic: true,
    }),
  )
