/** Tells the coach how an AI build ended, whichever screen is open by then. */
import { nameOf } from '../../domain/address.ts'
import { type AiRequestBox, type StatusMessage, showMessageIn } from '../shared/ai/request-box.ts'
import { toast } from '../ui/toast.ts'
import { type Card, openCardOf } from './card.ts'

/** Shows the message on the trainee's card, even if it was reopened. If the original card is closed, adds a toast. */
export function showBuildMessage(
  card: Card,
  boxOf: (card: Card) => AiRequestBox,
  text: string,
  kind: StatusMessage['kind'],
): void {
  const open = openCardOf(card)
  if (open) showMessageIn(boxOf(open), text, kind)
  if (open !== card)
    toast(`${nameOf(card.trainee)}: ${text}`, kind === 'err' ? 'err' : 'info', { seconds: 8 })
}
