/** Files of chats lie in the writer's own folder. Whoever has their address may open them. */
import type { Answer } from '../../../backend/client/client.ts'
import { storageWho } from '../../../domain/storage-folder.ts'
import { sb } from '../../backend.ts'

/** What the bucket takes. */
export const FILE_CAP = 52_428_800
/** On a slow line this many bytes take a while: then it is said how many. */
export const LARGE = 3 * 1024 * 1024

export const megabytes = ({ size }: Blob): string => `${Math.round(size / 1_048_576)}MB`

/** The public address under which the file lies. A status of 0: no answer came. */
export async function upload(me: string, file: Blob, name: string): Promise<Answer<string>> {
  const bucket = sb.storage('client-files')
  const path = `messages/${storageWho(me)}/${Date.now()}_${name.replace(/[^\w.-]/g, '-')}`
  const answer = await bucket.upload(path, file)
  return answer.error ? answer : { data: bucket.publicLink(path), error: null }
}
