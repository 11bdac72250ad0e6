/**
 * Stores what he logged, and takes it back. Each row has a name of its own from the press on, so that one whose answer
 * got lost is the same row when it is sent again.
 */
import type { Answer, Failure, Tables } from '../../../../backend/client/client.ts'
import { PLAN_PREFIX } from '../../../../domain/nutrition/eaten.ts'
import { sb } from '../../../backend.ts'
import { whenLineIsBack, within } from '../../../device/line.ts'
import { refusal } from '../../../rows/answers.ts'
import { newEntry } from '../../../rows/once.ts'
import { toast } from '../../../ui/toast.ts'
import { asHim } from '../../state.ts'
import { changeRows, type FoodRow, heldRows, hold, isSameRow, type NewFood, storedRow } from './rows.ts'

/** `later`: no answer came, and the page goes on trying. `refused`: he was told why, and the row is gone. */
type Outcome = 'stored' | 'later' | 'refused'

/** Counts at once, whatever becomes of it. */
export function addFood(foods: readonly NewFood[]): Promise<Outcome> {
  const rows = foods.map((food): FoodRow => ({ entry: newEntry(), ...food, state: 'sending' }))
  // A meal that was taken back, and is marked again, is the same rows.
  const others = heldRows().filter((row) => !rows.some((one) => isSameRow(row, one)))
  hold([...others, ...rows])
  return send(rows)
}

/** What became of it, for a form that is about to be emptied. On a slow line the next food can be typed meanwhile. */
export const soon = (adding: Promise<Outcome>): Promise<Outcome | null> => within(2, adding)

const send = async (rows: readonly FoodRow[]): Promise<Outcome> => settle(rows, await store(rows))

type Stored = Tables['food_logs']['row']

const store = (rows: readonly FoodRow[]): Promise<Answer<Stored[]>> =>
  inTurn(rows[0]!, () =>
    asHim((client_email) =>
      sb
        .from('food_logs')
        .insert(rows.map(({ id, state, isGone, ...row }) => ({ client_email, ...row })))
        .returning(),
    ),
  )

const turns = new Map<string, Promise<unknown>>()

/** A meal that is marked, taken back and marked again reaches the database in this order. */
function inTurn<T>({ log_date, meal_type }: Meal, work: () => Promise<T>): Promise<T> {
  if (!meal_type.startsWith(PLAN_PREFIX)) return work()
  const meal = `${log_date} ${meal_type}`
  const turn = (turns.get(meal) ?? Promise.resolve()).then(work, work)
  turns.set(meal, turn)
  return turn
}

type Meal = Pick<NewFood, 'log_date' | 'meal_type'>

function settle(rows: readonly FoodRow[], answer: Answer<Stored[]>): Outcome {
  if (answer.error && mayWorkLater(answer.error)) return waitForLine(rows)
  const why = refusal(answer, 'לא נשמר')
  if (why === null) {
    // Another device may have stored the meal before, as he ate it there.
    const stored = new Map(answer.data?.map((row) => [row.entry, storedRow(row)]))
    changeRows(rows, (row) => ({ ...row, ...stored.get(row.entry) }))
    const takenBack = heldRows().filter((row) => row.isGone && stored.has(row.entry))
    if (takenBack.length) void remove(takenBack)
    return 'stored'
  }
  hold(heldRows().filter((row) => row.state === 'stored' || !rows.some((sent) => isSameRow(row, sent))))
  toast(`שגיאה: ${why}`, 'err', { seconds: 4 })
  return 'refused'
}

/** 401: he was signed out meanwhile. What the device keeps is sent when he is back. */
const mayWorkLater = ({ status }: Failure): boolean => !status || status === 401 || status >= 500

let callOff: (() => void) | undefined

function waitForLine(rows: readonly FoodRow[]): Outcome {
  changeRows(rows, (row) => (row.state === 'stored' ? row : { ...row, state: 'unsaved' }))
  callOff?.()
  callOff = whenLineIsBack(sendUnsaved)
  return 'later'
}

/** Each meal of its own, so that one that is refused takes no other along. */
export function sendUnsaved(): Promise<unknown> {
  const meals = new Map<string, FoodRow[]>()
  for (const row of heldRows()) {
    if (row.state !== 'unsaved' || row.isGone) continue
    const meal = `${row.log_date} ${row.meal_type}`
    meals.set(meal, [...(meals.get(meal) ?? []), row])
  }
  const rows = [...meals.values()]
  changeRows(rows.flat(), (row) => ({ ...row, state: 'sending' }))
  return Promise.all(rows.map(send))
}

/**
 * Gone at once, and back again, with a word, when it could not be deleted. One that was never stored, as far as is
 * known, may have been. `meal`: all that is stored of it goes, whatever this page knows.
 */
export async function takeBack(rows: readonly FoodRow[], meal?: Meal): Promise<boolean> {
  changeRows(rows, (row) => ({ ...row, isGone: true }))
  const { error } = await (meal ? removeMeal(meal) : remove(rows))
  if (!error) return true
  changeRows(rows, (row) => ({ ...row, isGone: false }))
  if (heldRows().some(({ state }) => state !== 'stored')) waitForLine(rows)
  toast(`לא נמחק: ${error.message}`, 'err', { seconds: 4 })
  return false
}

const remove = (rows: readonly FoodRow[]): Promise<Answer<null>> =>
  asHim((email) =>
    sb
      .from('food_logs')
      .delete()
      .eq('client_email', email)
      .any(
        ['entry', 'in', rows.flatMap(({ entry }) => entry ?? [])],
        ['id', 'in', rows.flatMap(({ id }) => id ?? [])],
      ),
  )

const removeMeal = (meal: Meal): Promise<Answer<null>> =>
  inTurn(meal, () =>
    asHim((email) =>
      sb
        .from('food_logs')
        .delete()
        .eq('client_email', email)
        .eq('log_date', meal.log_date)
        .eq('meal_type', meal.meal_type),
    ),
  )
