/** Photos of his body, from his device into his album: his own uploads, and those of a check-in. */
import { sb } from '../../../backend.ts'
import { within } from '../../../device/line.ts'
import { smaller } from '../../../shared/photos/smaller.ts'
import { app } from '../../state.ts'

/** Of those that he chose, the first ones go up. */
export const MOST_PHOTOS = 6
const LONGEST = 2048
const TEN_MINUTES = 600

interface Uploaded {
  /** How many arrived. */
  count: number
  /** They stand in his album, where his coach sees them too. */
  isStored: boolean
}

/**
 * `patience`, in seconds: what takes longer is not counted. It joins the album by itself once it has arrived, so that
 * one upload that hangs holds back neither the others nor who waits for them.
 */
export async function uploadPhotos(
  photos: readonly File[],
  source: 'client' | 'checkin',
  patience = TEN_MINUTES,
): Promise<Uploaded> {
  const began = Date.now()
  const end = began + patience * 1000
  const uploads: Promise<string | null>[] = []
  for (const [place, photo] of photos.slice(0, MOST_PHOTOS).entries()) {
    const name = `${began}_${source === 'checkin' ? 'ci' : ''}${place}`
    // One after the other: a phone has no memory for six of them at once.
    const small = (await smaller(photo, { longest: LONGEST }).catch(() => null)) ?? photo
    uploads.push(upload(small, `${name}.${endingOf(photo)}`))
  }
  const arrived = await Promise.all(uploads.map((one) => within(Math.max(0, end - Date.now()) / 1000, one)))
  const paths = arrived.filter((path) => path !== null)
  if (paths.length < uploads.length) void storeLate(uploads, paths, source)
  return { count: paths.length, isStored: paths.length > 0 && (await store(paths, source)) }
}

const endingOf = ({ type }: File): string => (type.split('/')[1] || 'jpg').replace('jpeg', 'jpg')

/** Where it lies, or null. The first folder is his address: that is how the bucket knows whose photo it is. */
async function upload(photo: Blob, name: string): Promise<string | null> {
  const path = `${app.currentEmail}/${name}`
  const { error } = await sb.storage('body-photos').upload(path, photo, { overwrite: true })
  return error ? null : path
}

async function storeLate(
  uploads: readonly Promise<string | null>[],
  known: readonly string[],
  source: 'client' | 'checkin',
): Promise<void> {
  const late = (await Promise.all(uploads)).filter((path) => path !== null && !known.includes(path))
  if (late.length) await store(late as string[], source)
}

async function store(photo_paths: string[], source: 'client' | 'checkin'): Promise<boolean> {
  const set = {
    client_email: app.currentEmail,
    coach_email: app.clientData?.coach_email || null,
    photo_paths,
    source,
  }
  const { data } = await sb.from('body_photos').insert(set).returning('id')
  return !!data?.length
}
