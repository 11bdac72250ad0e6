/** What is pressed stays under the thumb, though something above it opens or closes. */
import { redraw } from '../../ui/draw.ts'
import { idOf } from './menu.ts'

/** `of`: what stays where it is, or the record that it is drawn from. */
export function inPlace(of: object, change: () => void): void {
  const top = () => (of instanceof Element ? of : placeOf(of))?.getBoundingClientRect().top ?? 0
  const before = top()
  change()
  redraw()
  scrollBy({ top: top() - before, behavior: 'instant' })
}

export const placeOf = (record: object): HTMLElement | null => document.getElementById(idOf(record))
