/** Adds the trainees' photo albums. The pictures are drawings, not photos of real people. */
import type { ISql as Sql } from 'postgres'
import type { Settings } from '../backend/settings.ts'
import { roni } from './coaches.ts'
import { at } from './days.ts'
import { upload } from './files.ts'
import { addRows } from './rows.ts'
import { address, type Trainee } from './trainees.ts'

/**
 * A figure and a pose together make the file name of a drawing, such as
 * `pictures/man-1-side.webp`, so a new figure needs a drawing for each of the three poses.
 */
type Figure = 'man-1' | 'man-2' | 'woman-1' | 'woman-2'

interface PhotoSet {
  trainee: Trainee
  /**
   * Counted from today and negative for the past. `pathOf` flips the sign to build the file name.
   */
  day: number
  figure: Figure
  /** Set if the trainee sent the photos. Otherwise the coach took them, and also measured. */
  source?: 'client' | 'checkin'
  /**
   * Any girth may be left out, as iliac is for Dana. A set without measurements stores null, not
   * an empty object.
   */
  measurements?: Partial<Record<'waist' | 'shoulders' | 'arm' | 'leg' | 'iliac', number>>
  weak?: string[]
}

const sets: PhotoSet[] = [
  {
    trainee: 'uri',
    day: -160,
    figure: 'man-1',
    measurements: { waist: 84, shoulders: 118, arm: 37, leg: 57, iliac: 94 },
    weak: ['יד קדמית', 'יד אחורית', 'ישבן'],
  },
  { trainee: 'uri', day: -62, figure: 'man-1', source: 'checkin' },
  {
    trainee: 'uri',
    day: -13,
    figure: 'man-2',
    measurements: { waist: 84, shoulders: 123.5, arm: 40, leg: 60.5, iliac: 97 },
    weak: ['ישבן'],
  },
  {
    trainee: 'dana',
    day: -170,
    figure: 'woman-1',
    measurements: { waist: 84, shoulders: 104, arm: 31, leg: 60 },
    weak: ['כתפיים'],
  },
  { trainee: 'dana', day: -9, figure: 'woman-2', source: 'client' },
  { trainee: 'shira', day: -205, figure: 'woman-1', source: 'client' },
  { trainee: 'shira', day: -31, figure: 'woman-2', source: 'client' },
  { trainee: 'hila', day: -5, figure: 'woman-2', source: 'checkin' },
]

/**
 * The position in this list becomes the number in the stored path: 0 is front, 1 is side and 2 is
 * back. Both the upload and `photo_paths` go by it.
 */
const poses = ['front', 'side', 'back']

export async function bodyPhotos(sql: Sql, settings: Settings) {
  // Each set gets its own copy of the drawings even where two sets share a figure, so the eight
  // sets make 24 uploads.
  const pictures = sets.flatMap(({ trainee, day, figure }) =>
    poses.map((pose, index) => ({
      file: `pictures/${figure}-${pose}.webp`,
      bucket: 'body-photos',
      path: pathOf(trainee, day, index),
    })),
  )
  // Awaited before the rows are added, so that if the upload throws, no album is left pointing to
  // pictures that aren't there.
  await upload(sql, settings, pictures)
  await addRows(
    sql,
    'body_photos',
    sets.map(({ trainee, day, source, measurements, weak }) => ({
      client_email: address(trainee),
      coach_email: roni,
      photo_paths: poses.map((_, index) => pathOf(trainee, day, index)),
      source: source ?? null,
      measurements: measurements ?? null,
      weak_points: weak ?? null,
      uploaded_at: at(day, '09:30'),
    })),
  )
}

/**
 * The upload and the rows both take their paths from here, which keeps them the same. Uri's side
 * view from day -62 ends in `/62_1.webp`. Two sets of one trainee on the same day would share
 * their paths.
 */
const pathOf = (trainee: Trainee, day: number, index: number) => `${address(trainee)}/${-day}_${index}.webp`
