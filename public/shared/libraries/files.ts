/** Reads the exercise file, the food file, and the platform's additions to the exercises. */
import type { Answer } from '../../../backend/client/client.ts'
import type { FoodFileRecord } from '../../../domain/nutrition/foods.ts'
import type { CustomExerciseRow, ExerciseFileRecord } from '../../../domain/training/exercise-library.ts'
import { sb } from '../../backend.ts'
import { selfHealSW } from '../../device/self-heal.ts'

/** The user whose own videos and foods are added to the libraries: a coach, or a trainee without a coach. */
export interface Person {
  readonly email: string
}

export const readFoodFile = () => readFile<FoodFileRecord>('/data/food_all.json')

export const readExerciseFile = () => readFile<ExerciseFileRecord>('/data/strength_exercises.json')

/** Timeout for reading a file, in ms. */
const TIMEOUT = 30_000

/** Error code of a file that timed out: the connection is slow, and nothing is wrong with the file. */
const TIMED_OUT = 'TimeoutError'

async function readFile<Row>(address: string): Promise<Answer<Row[]>> {
  try {
    const answer = await fetch(address, { signal: AbortSignal.timeout(TIMEOUT) })
    const records: unknown = answer.ok && (await answer.json())
    if (Array.isArray(records)) return { data: records, error: null }
    return {
      data: null,
      error: { code: '', status: answer.status, message: 'הרשימה לא הגיעה מהשרת. נסה שוב בעוד רגע.' },
    }
  } catch (failure) {
    const message = 'אין חיבור לשרת. בדוק את החיבור לאינטרנט.'
    return { data: null, error: { code: (failure as Error).name, status: 0, message } }
  }
}

/** If a data file can't be read, a stuck service worker may be the cause. Then this reloads the page, but only once. */
export async function orReloadPage<Data>(reading: Promise<Answer<Data>>): Promise<Answer<Data>> {
  const answer = await reading
  // The answer counts only if the user keeps the page because of unsaved work.
  if (answer.error && answer.error.code !== TIMED_OUT && (await selfHealSW()))
    await new Promise((done) => setTimeout(done, 10_000))
  return answer
}

/** Reads the exercises that the platform has added to those in the file. */
export const readAdditions = async (): Promise<Answer<CustomExerciseRow[]>> =>
  sb.from('custom_exercises').select('id,name,muscle_group,video_url,cues').order('id')

/** Reads a user's own videos, oldest first: if two names differ only in letter case, the library keeps the newer one. */
export const readOwnVideos = (email: string) =>
  sb
    .from('coach_exercises')
    .select('id,name,muscle_group,video_url,thumb_url,cues')
    .eq('coach_email', email)
    .order('updated_at')
