/** Asks before a kept workout is deleted, because the trainee cancels it or starts another one. */
import { ask } from '../../../ui/ask.ts'

export const mayCancel = (): Promise<boolean> =>
  ask('לבטל את האימון הפעיל? כל מה שמילאת יימחק.', { yes: 'בטל אימון', no: 'השאר', danger: true })
