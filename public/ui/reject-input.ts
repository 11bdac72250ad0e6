/**
 * Stops a form from being submitted with a value that its field rejected, or with a negative number where none fits.
 */
import { readNumber } from './numbers.ts'
import { toast } from './toast.ts'

/**
 * A field that rejected the typed text and shows its former value again. The user may not have noticed that before the
 * next press or key.
 */
let unread: { input: HTMLInputElement; why: string } | null = null

/** Tells the user why the field shows its former value again. The press that leaves the field doesn't send its form. */
export function rejectInput(input: HTMLInputElement, why: string): void {
  unread = { input, why }
  toast(why, 'err')
}

const seen = () => {
  unread = null
}
globalThis.addEventListener?.('pointerdown', seen, true)
globalThis.addEventListener?.('keydown', seen, true)

globalThis.addEventListener?.(
  'submit',
  (event) => {
    const form = event.target as HTMLFormElement
    const rejected = unread?.input.form === form ? unread : belowZero(form)
    if (!rejected) return
    event.preventDefault()
    event.stopImmediatePropagation()
    rejected.input.focus()
    toast(rejected.why, 'err')
  },
  true,
)

function belowZero(form: HTMLFormElement): typeof unread {
  const inputs = [...form.querySelectorAll<HTMLInputElement>('[data-least]')]
  const input = inputs.find(
    ({ value, dataset }) => (readNumber(value) ?? 0) < 0 && Number(dataset.least) >= 0,
  )
  return input ? { input, why: `לפחות ${input.dataset.least}` } : null
}
