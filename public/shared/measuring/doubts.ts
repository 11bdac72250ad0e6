/** Catches typing mistakes in measurements: a missing decimal point makes 845 cm of 84.5. */
import { farFrom, wrongGirth } from '../../../domain/body.ts'
import { number } from '../../../domain/numbers.ts'
import { ask } from '../../ui/ask.ts'
import { toast } from '../../ui/toast.ts'

type WeighIns = Parameters<typeof farFrom>[0]

/** Asks about a weight that is far from the last one. Returns whether to store it. */
export async function isMeant(weight: number, date: string, weighIns: WeighIns): Promise<boolean> {
  const last = farFrom(weighIns, { date, weight })
  if (last === null) return true
  const question = `לשמור ${number(weight)} ק"ג?\nבשקילה הקודמת: ${number(last)} ק"ג.`
  return ask(question, { yes: 'שמור', no: 'תקן' })
}

/** Returns whether a circumference can't be right, and tells the user which. */
export function hasWrongGirth(girths: object): boolean {
  const wrong = wrongGirth(girths)
  if (wrong === undefined) return false
  toast(`${number(wrong)} ס"מ? היקף הוא בין 1 ל-200 ס"מ`, 'err')
  return true
}
