/** Stores the photos that a plan was built from in the trainee's private album. */
import { sb } from '../../../backend.ts'
import type { Card } from '../../card.ts'
import { panel } from '../../state.ts'
import type { Girths } from './girths.ts'

interface PhotoSet {
  photos: Blob[]
  measurements: Record<keyof Girths, number>
  weakPoints: string[]
}

/** Stores as many photos as possible. Returns false if there are none in the album; the plan is delivered anyway. */
export async function keepInAlbum(
  { email }: Card,
  { photos, measurements, weakPoints }: PhotoSet,
): Promise<boolean> {
  const now = Date.now()
  const bucket = sb.storage('body-photos')
  const uploads = await Promise.all(
    photos.map((photo, index) => {
      const ending = photo.type.split('/')[1]?.replace('jpeg', 'jpg') || 'jpg'
      const contentType = photo.type || 'image/jpeg'
      return bucket.upload(`${email}/${now}_${index}.${ending}`, photo, { contentType, overwrite: true })
    }),
  )
  const paths = uploads.flatMap(({ data }) => data?.path ?? [])
  if (!paths.length) return false
  const { error } = await sb.from('body_photos').insert({
    client_email: email,
    coach_email: panel.coachEmail,
    photo_paths: paths,
    measurements,
    weak_points: weakPoints,
  })
  return !error
}
