/** No form is sent with another number or date than the one that was typed, nor with a minus where there is none. */
import { readNumber } from './numbers.ts'
import { toast } from './toast.ts'

/** A field that took no notice of what was typed and shows its former value again. Until the next press nobody has seen it. */
let unread: { input: HTMLInputElement; why: string } | null = null

/** Tells the user why the field shows its former value again. The press that leaves the field doesn't send its form. */
export function holdForm(input: HTMLInputElement, why: string): void {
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
    const held = unread?.input.form === form ? unread : belowZero(form)
    if (!held) return
    event.preventDefault()
    event.stopImmediatePropagation()
    held.input.focus()
    toast(held.why, 'err')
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
