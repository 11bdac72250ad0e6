/** Uploads body photos from the device to the trainee's album: single uploads and those of a check-in. */
import type { Answer } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { backOnline, isReachable, within } from '../../../device/connection.ts'
import { isUnanswered } from '../../../rows/answers.ts'
import { repeatable } from '../../../rows/once.ts'
import { shrinkPhoto } from '../../../shared/photos/shrink-photo.ts'
import { app } from '../../state.ts'

/** The maximum number of photos per upload. Further ones are ignored. */
export const MOST_PHOTOS = 6
/** The longest side of an uploaded photo, in pixels. */
const LONGEST = 2048
const TEN_MINUTES = 600
/** How long a lost answer waits for the connection to come back, in seconds. */
const RECONNECTING = 20

type Source = 'client' | 'checkin'

interface Uploaded {
  /** The stored files of the photos that arrived in time. */
  paths: string[]
  /** Why a photo failed to upload, for example because the trainee's storage is full. */
  why: string | null
}

/**
 * Uploads photos. Those that take longer than `patience`, in seconds, aren't returned, and join the album when they
 * arrive. So one hanging upload delays neither the others nor the caller.
 */
export async function uploadPhotos(
  photos: readonly File[],
  source: Source,
  patience = TEN_MINUTES,
): Promise<Uploaded> {
  const began = Date.now()
  const end = began + patience * 1000
  const uploads: Promise<Answer<string>>[] = []
  for (const [index, photo] of photos.slice(0, MOST_PHOTOS).entries()) {
    const name = `${began}_${source === 'checkin' ? 'ci' : ''}${index}`
    // Resize one at a time: a phone's memory can't hold six photos at once.
    const small = (await shrinkPhoto(photo, { longest: LONGEST })) ?? photo
    uploads.push(upload(small, `${name}.${endingOf(photo)}`))
  }
  const arrived = await Promise.all(uploads.map((one) => within(Math.max(0, end - Date.now()) / 1000, one)))
  const paths = arrived.flatMap((answer) => answer?.data ?? [])
  const why = arrived.find((answer) => answer?.error)?.error?.message ?? null
  if (paths.length < uploads.length) void addLate(uploads, paths, source)
  return { paths, why }
}

const endingOf = ({ type }: File): string => (type.split('/')[1] || 'jpg').replace('jpeg', 'jpg')

/** Returns the stored file's path. The bucket's access rules depend on its first folder, the trainee's email. */
async function upload(photo: Blob, name: string): Promise<Answer<string>> {
  const path = `${app.currentEmail}/${name}`
  const answer = await sb.storage('body-photos').upload(path, photo, { overwrite: true })
  return answer.error ? answer : { data: path, error: null }
}

async function addLate(
  uploads: readonly Promise<Answer<string>>[],
  known: readonly string[],
  source: Source,
): Promise<void> {
  const paths = (await Promise.all(uploads)).flatMap(({ data }) => data ?? [])
  const late = paths.filter((path) => !known.includes(path))
  if (late.length) await addToAlbum(late, source)
}

/** The photos as a set in the trainee's album, where the coach sees them too. */
export const photoSet = (photo_paths: string[], source: Source) =>
  sb.from('body_photos').insert({
    client_email: app.currentEmail,
    coach_email: app.clientData?.coach_email || null,
    photo_paths,
    source,
  })

/** Stores uploaded photos as a set, with a second try after a lost answer. Returns whether it was stored. */
export async function addToAlbum(paths: string[], source: Source): Promise<boolean> {
  const add = repeatable(photoSet(paths, source))
  const answer = await add()
  if (!isUnanswered(answer)) return !answer.error
  if (!(await isReachable())) await within(RECONNECTING, backOnline())
  return !(await add()).error
}
