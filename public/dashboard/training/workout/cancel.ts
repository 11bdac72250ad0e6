/** Asked before a kept workout goes: by his own wish, or because he starts another one. */
import { ask } from '../../../ui/ask.ts'

export const mayCancel = (): Promise<boolean> =>
  ask('לבטל את האימון הפעיל? כל מה שמילאת יימחק.', { yes: 'בטל אימון', no: 'השאר', danger: true })
