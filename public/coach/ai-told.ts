/** How a build ended is told to the coach where he asked for it, wherever he works by then. */
import { nameOf } from '../../domain/address.ts'
import { type AiRequestBox, type Told, tellIn } from '../shared/ai/request-box.ts'
import { toast } from '../ui/toast.ts'
import { type Card, openCardOf } from './card.ts'

/** On the trainee's card, also when it was opened anew. Whoever left the one he asked on hears it in a notice, too. */
export function tellAbout(
  card: Card,
  boxOf: (card: Card) => AiRequestBox,
  text: string,
  kind: Told['kind'],
): void {
  const open = openCardOf(card)
  if (open) tellIn(boxOf(open), text, kind)
  if (open !== card)
    toast(`${nameOf(card.trainee)}: ${text}`, kind === 'err' ? 'err' : 'info', { seconds: 8 })
}
