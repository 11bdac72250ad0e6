/**
 * The food library for menus: the user's own foods, followed by the food file. The list is replaced as a whole, never
 * mutated: values derived from it are cached by its identity.
 */
import type { Answer, Tables } from '../../../backend/client/client.ts'
import type { Library } from '../../../domain/nutrition/alternatives.ts'
import { type Foods, fileFoods, withOwnFoods } from '../../../domain/nutrition/foods.ts'
import { sb } from '../../backend.ts'
import { mapAnswer, reading, together } from '../../rows/reading.ts'
import { memoized } from '../../ui/records.ts'
import { orReloadPage, type Person, readFoodFile } from './files.ts'
import type { LateLibrary } from './late.ts'

export type OwnFood = Tables['coach_foods']['row']

/** The user's own foods, sorted by name. */
export const ownFoods = reading(({ email }: Person) =>
  sb.from('coach_foods').select().eq('coach_email', email).order('name'),
)

/** The food file is the same for everybody, so a page reads it once. */
const site = {}
const foodFile = reading(async (_: typeof site) => mapAnswer(await orReloadPage(readFoodFile()), fileFoods))

/** Never fails: without the food file, the library holds only the user's own foods. */
export const loadFoodItems = (person: Person): Promise<unknown> =>
  Promise.all([foodFile.load(site), ownFoods.load(person)])

type Settings = Omit<Library, 'foods' | 'isLoaded'>

/** Shows 25 alternatives at first, and up to 60 when the user searches by name. */
const forCoaches: Settings = { kosher: true, offered: 25, found: 60, counted: true }

const libraryOf = memoized(
  (settings: Settings, file?: Foods, own: readonly OwnFood[] = []): Library => ({
    ...settings,
    foods: withOwnFoods(file ?? [], own),
    isLoaded: !!file,
  }),
)

export const foodLibrary = (person: Person, settings = forCoaches): Library =>
  libraryOf(settings, foodFile.of(site), ownFoods.of(person))

/** Renders what `show` returns once the foods have loaded. Until then says so, or offers a retry. */
export function withFoods(person: Person, show: () => unknown): unknown {
  foodFile.begin(site)
  ownFoods.begin(person)
  return foodFile.view(site, 'מאגר המזון לא נטען', show)
}

/** Returns whose own foods a trainee's menu may contain: the coach's, or those of a trainee without a coach. */
export const menuWriter = ({
  client_type,
  coach_email,
  email,
}: Pick<Tables['clients']['row'], 'client_type' | 'coach_email' | 'email'>): string =>
  (client_type === 'freelancer' ? email : coach_email) ?? ''

/** Waits until the food file and the user's own foods are read. Asks again for what has failed. */
export async function wholeFoods(person: Person): Promise<Answer<Foods>> {
  const { error } = await together({ file: foodFile.answer(site), own: ownFoods.answer(person) })
  return error ? { data: null, error } : { data: foodLibrary(person).foods, error: null }
}

/** The library as the menu editor needs it. */
export const foodSource = (person: Person, settings?: Settings): LateLibrary<Library> => ({
  now: () => foodLibrary(person, settings),
  loaded: () => Promise.all([foodFile.whenKnown(site), ownFoods.whenKnown(person)]),
  load: () => wholeFoods(person),
})
