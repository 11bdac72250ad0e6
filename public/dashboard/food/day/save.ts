/** Saves and deletes logged foods. A row gets its key with the press, so sending it again stores it only once. */
import type { Answer, Failure, Tables } from '../../../../backend/client/client.ts'
import { PLAN_PREFIX } from '../../../../domain/nutrition/eaten.ts'
import { sb } from '../../../backend.ts'
import { whenOnline, within } from '../../../device/connection.ts'
import { refusal } from '../../../rows/answers.ts'
import { newRequestKey } from '../../../rows/once.ts'
import { toast } from '../../../ui/toast.ts'
import { realDay, wrongDate } from '../../real-day.ts'
import { asTrainee } from '../../state.ts'
import { allRows, changeRows, type FoodRow, isSameRow, type NewFood, setRows, storedRow } from './rows.ts'
import { onDay } from './tiles.ts'

/** `later`: without an answer, the page keeps trying. `refused`: the row was removed, and a toast said why. */
type Outcome = 'stored' | 'later' | 'refused'

/** Adds foods to the day at once, then stores them. Refuses them while the device has a wrong date. */
export function addFood(foods: readonly NewFood[]): Promise<Outcome> {
  const wrong = wrongDate()
  if (wrong) {
    toast(`${wrong} תקן אותו בהגדרות ונסה שוב.`, 'err', { seconds: 8 })
    return Promise.resolve('refused')
  }
  const rows = foods.map((food): FoodRow => ({ entry: newRequestKey(), ...food, state: 'sending' }))
  replaceRows([], rows)
  return send(rows)
}

/** Also replaces rows with the same keys: a menu meal that is unmarked and marked again has those. */
function replaceRows(before: readonly FoodRow[], now: readonly FoodRow[]): void {
  const others = allRows().filter((row) => !before.includes(row) && !now.some((one) => isSameRow(row, one)))
  setRows([...others, ...now])
}

/** Returns null after two seconds: on a slow connection, the trainee can then type the next food. */
export const outcomeSoon = (adding: Promise<Outcome>): Promise<Outcome | null> => within(2, adding)

const send = async (rows: readonly FoodRow[]): Promise<Outcome> => settle(rows, await store(rows))

type Stored = Tables['food_logs']['row']

const store = (rows: readonly FoodRow[]): Promise<Answer<Stored[]>> =>
  inTurn(rows[0]!, () =>
    asTrainee((client_email) =>
      sb
        .from('food_logs')
        .insert(rows.map(({ id, state, isGone, ...row }) => ({ client_email, ...row })))
        .returning(),
    ),
  )

const turns = new Map<string, Promise<unknown>>()

/** Runs changes to the same menu meal one after another, so that they are stored in the order of the presses. */
function inTurn<T>({ log_date, meal_type }: Meal, work: () => Promise<T>): Promise<T> {
  if (!meal_type.startsWith(PLAN_PREFIX)) return work()
  const meal = `${log_date} ${meal_type}`
  const turn = (turns.get(meal) ?? Promise.resolve()).then(work, work)
  turns.set(meal, turn)
  return turn
}

type Meal = Pick<NewFood, 'log_date' | 'meal_type'>

function settle(rows: readonly FoodRow[], answer: Answer<Stored[]>): Outcome {
  if (answer.error && mayWorkLater(answer.error)) return retryWhenOnline(rows)
  const why = refusal(answer, 'לא נשמר')
  if (why === null) {
    // Another device may have marked the meal first, with other choices. Its stored rows count.
    const stored = new Map(answer.data?.map((row) => [row.entry, storedRow(row)]))
    changeRows(rows, (row) => ({ ...row, ...stored.get(row.entry) }))
    const takenBack = allRows().filter((row) => row.isGone && stored.has(row.entry))
    if (takenBack.length) void remove(takenBack)
    return 'stored'
  }
  setRows(allRows().filter((row) => row.state === 'stored' || !rows.some((sent) => isSameRow(row, sent))))
  toast(`שגיאה: ${why}`, 'err', { seconds: 4 })
  return 'refused'
}

/** 401 means that the trainee was signed out. The device keeps the rows and sends them after the next sign-in. */
const mayWorkLater = ({ status }: Failure): boolean => !status || status === 401 || status >= 500

let callOff: (() => void) | undefined

function retryWhenOnline(rows: readonly FoodRow[]): Outcome {
  changeRows(rows, (row) => (row.state === 'stored' ? row : { ...row, state: 'unsaved' }))
  callOff?.()
  callOff = whenOnline(sendUnsaved)
  return 'later'
}

/**
 * Sends each meal separately, so that a refused one doesn't affect the others. Foods that were logged without a
 * connection, while the device had a wrong date, move to the real day.
 */
export async function sendUnsaved(): Promise<unknown> {
  const isUnsaved = ({ state, isGone }: FoodRow) => state === 'unsaved' && !isGone
  if (!allRows().some(isUnsaved)) return
  // After a start without a connection, the first answer tells whether the device's date is right.
  await asTrainee((email) => sb.from('food_logs').select('id').eq('client_email', email).limit(1))
  const moved = allRows().filter((row) => isUnsaved(row) && row.log_date !== realDay(row.log_date))
  if (moved.length) {
    replaceRows(
      moved,
      moved.map((row) => onDay(row, realDay(row.log_date))),
    )
    toast('התאריך במכשיר היה שגוי. מה שרשמת בלי חיבור נשמר בתאריך הנכון.', 'info', { seconds: 8 })
  }
  const meals = new Map<string, FoodRow[]>()
  for (const row of allRows()) {
    if (!isUnsaved(row)) continue
    const meal = `${row.log_date} ${row.meal_type}`
    meals.set(meal, [...(meals.get(meal) ?? []), row])
  }
  const rows = [...meals.values()]
  changeRows(rows.flat(), (row) => ({ ...row, state: 'sending' }))
  return Promise.all(rows.map(send))
}

/**
 * Deletes rows. They disappear at once, and come back with a message if that fails. Unconfirmed rows are deleted on the
 * server too, because they may have been stored. With `meal`, everything stored for that meal is deleted, even rows
 * that this page doesn't know.
 */
export async function removeFoods(rows: readonly FoodRow[], meal?: Meal): Promise<boolean> {
  changeRows(rows, (row) => ({ ...row, isGone: true }))
  const { error } = await (meal ? removeMeal(meal) : remove(rows))
  if (!error) return true
  changeRows(rows, (row) => ({ ...row, isGone: false }))
  if (allRows().some(({ state }) => state !== 'stored')) retryWhenOnline(rows)
  toast(`לא נמחק: ${error.message}`, 'err', { seconds: 4 })
  return false
}

const deletion = (email: string) => sb.from('food_logs').delete().eq('client_email', email)

const remove = (rows: readonly FoodRow[]): Promise<Answer<null>> =>
  asTrainee((email) =>
    deletion(email).any(
      ['entry', 'in', rows.flatMap(({ entry }) => entry ?? [])],
      ['id', 'in', rows.flatMap(({ id }) => id ?? [])],
    ),
  )

const removeMeal = (meal: Meal): Promise<Answer<null>> =>
  inTurn(meal, () =>
    asTrainee((email) => deletion(email).eq('log_date', meal.log_date).eq('meal_type', meal.meal_type)),
  )
