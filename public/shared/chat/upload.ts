/** Uploads files for chats and the feed to the sender's own folder. They are public to anyone who has the link. */
import type { Answer } from '../../../backend/client/client.ts'
import { fileStamp, storageWho } from '../../../domain/storage-folder.ts'
import { sb } from '../../backend.ts'
import { shrinkPhoto } from '../photos/shrink-photo.ts'

/** The largest file that the storage bucket accepts, in bytes. */
export const FILE_CAP = 52_428_800
/** From this size on, in bytes, the upload shows the file's size: it can take a while on a slow connection. */
export const LARGE = 3 * 1024 * 1024

export const megabytes = ({ size }: Blob): string => `${Math.round(size / 1_048_576)}MB`

/** Uploads a file and returns its public address. An error with status 0 means that the server didn't answer. */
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

/** Longer side of an uploaded photo, in pixels: enough for a full screen. */
const LONGEST = 2048

/**
 * Shrinks a photo. Converts HEIC, which few browsers can show, to JPEG, and renames the file to match: `fileKind` goes
 * by the extension.
 */
async function smallPhoto(file: Blob, name: string): Promise<{ file: Blob; name: string }> {
  const isForeign = /hei[cf]/.test(file.type)
  const type = isForeign ? 'image/jpeg' : file.type
  const small = await shrinkPhoto(file, { longest: LONGEST, type })
  if (!small) return { file, name }
  return { file: small, name: isForeign ? name.replace(/\.\w+$|$/, '.jpg') : name }
}
