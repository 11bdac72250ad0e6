/**
 * Puts plans and menus that the AI has built into the trainee's card. If the card was closed in the meantime, they wait
 * until it is opened again.
 */
import { nameOf } from '../../../domain/address.ts'
import { type AiRequestBox, type StatusMessage, showMessageIn } from '../../shared/ai/request-box.ts'
import { toast } from '../../ui/toast.ts'
import { type Card, openCard, traineeRow } from './opening.ts'

interface Delivery<Result> {
  /** Whether the card can take the result now. */
  isReady(card: Card): boolean
  put(card: Card, result: Result): unknown
  boxOf(card: Card): AiRequestBox
}

const openCardOf = ({ email }: Card): Card | null => {
  const open = openCard()
  return open?.email === email ? open : null
}

export function deliveries<Result>({ isReady, put, boxOf }: Delivery<Result>) {
  const waiting = new Map<string, { result: Result; message: string }>()

  /**
   * Shows a message on the trainee's card. If that isn't open, a toast names the trainee and offers to open the card.
   */
  function tell(card: Card, text: string, kind: StatusMessage['kind']): void {
    const open = openCardOf(card)
    if (open) {
      showMessageIn(boxOf(open), text, kind)
      return
    }
    const who = traineeRow.of(card)
    toast(`${who ? nameOf(who) : card.email}: ${text}`, kind === 'err' ? 'err' : 'info', {
      seconds: 12,
      action: { label: 'פתח כרטיס', run: () => void card.open(card.email) },
    })
  }

  /** Puts a waiting result into the card if it can take it now. A section calls this when its data has loaded. */
  function collect(card: Card): void {
    const found = waiting.get(card.email)
    if (!found || !card.isOpen() || !isReady(card)) return
    waiting.delete(card.email)
    put(card, found.result)
    showMessageIn(boxOf(card), found.message, 'ok')
  }

  return {
    tell,
    collect,
    bring(card: Card, result: Result, message: string): void {
      waiting.set(card.email, { result, message })
      const open = openCardOf(card)
      if (open) collect(open)
      else tell(card, message, 'ok')
    },
  }
}
