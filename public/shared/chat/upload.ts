/** Files that people send each other lie in the writer's own folder. Whoever has their address may open them. */
import type { Answer } from '../../../backend/client/client.ts'
import { fileStamp, storageWho } from '../../../domain/storage-folder.ts'
import { sb } from '../../backend.ts'
import { smaller } from '../photos/smaller.ts'

/** What the bucket takes. */
export const FILE_CAP = 52_428_800
/** On a slow line this many bytes take a while: then it is said how many. */
export const LARGE = 3 * 1024 * 1024

export const megabytes = ({ size }: Blob): string => `${Math.round(size / 1_048_576)}MB`

/** The public address under which the file lies. A status of 0: no answer came. */
export async function upload(
  me: string,
  file: Blob,
  name: string,
  folder: 'messages' | 'feed' = 'messages',
): Promise<Answer<string>> {
  const bucket = sb.storage('client-files')
  const sent = file.type.startsWith('image/') ? await smallPhoto(file, name) : { file, name }
  const path = `${folder}/${storageWho(me)}/${fileStamp()}_${sent.name.replace(/[^\w.-]/g, '-')}`
  const answer = await bucket.upload(path, sent.file)
  return answer.error ? answer : { data: bucket.publicLink(path), error: null }
}

/** Pixels of its longer side: enough for a full screen. */
const LONGEST = 2048

/** A phone's own kind of photo becomes one that every browser shows, and is named so: by its ending it is known. */
async function smallPhoto(file: Blob, name: string): Promise<{ file: Blob; name: string }> {
  const isForeign = /hei[cf]/.test(file.type)
  const type = isForeign ? 'image/jpeg' : file.type
  const small = await smaller(file, { longest: LONGEST, type }).catch(() => null)
  if (!small) return { file, name }
  return { file: small, name: isForeign ? name.replace(/\.\w+$|$/, '.jpg') : name }
}
