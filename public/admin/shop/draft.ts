/** The state of an editor for a row of the shop: what is stored, what was typed, and how saving goes. */
import type { Answer } from '../../../backend/client/client.ts'
import { refusal } from '../../rows/answers.ts'
import { newRequestKey } from '../../rows/once.ts'
import { ask } from '../../ui/ask.ts'
import { changed } from '../../ui/draw.ts'

export interface Draft<Row extends object> {
  /** The row as it was when the editor opened. A new row has no id yet. */
  readonly stored: Partial<Row>
  readonly typed: Partial<Row>
  /** A key for this editor's new row, so that a press repeated after a lost answer stores no second one. */
  readonly entry: string
  mistake: string
  isSaving: boolean
}

export const draftOf = <Row extends object>(stored: Partial<Row>): Draft<Row> => ({
  stored,
  typed: {},
  entry: newRequestKey(),
  mistake: '',
  isSaving: false,
})

export const valueIn = <Row extends object, Name extends keyof Row>(
  { stored, typed }: Draft<Row>,
  name: Name,
): Row[Name] | undefined => (name in typed ? typed[name] : stored[name]) as Row[Name] | undefined

export function type<Row extends object>(draft: Draft<Row>, change: Partial<Row>): void {
  Object.assign(draft.typed, change)
  draft.mistake = ''
  changed()
}

/** Returns only what differs, because the rest may have been changed on another page. An emptied text becomes null. */
const changesIn = <Row extends object>({ stored, typed }: Draft<Row>): Partial<Row> =>
  Object.fromEntries(
    Object.entries(typed)
      .map(([name, value]) => [name, typeof value === 'string' ? value.trim() || null : value] as const)
      .filter(([name, value]) => value !== (stored[name as keyof Row] ?? null)),
  ) as Partial<Row>

/** Stores what differs, or all of a new row. Returns whether it is stored. If not, the editor shows the reason. */
export async function save<Row extends object>(
  draft: Draft<Row>,
  write: (change: Partial<Row>) => PromiseLike<Answer<unknown>>,
): Promise<boolean> {
  const change = changesIn(draft)
  if ('id' in draft.stored && !Object.keys(change).length) return true
  draft.isSaving = true
  changed()
  const why = refusal(await write(change), 'כבר לא קיים')
  draft.isSaving = false
  refuse(draft, why === null ? '' : `שגיאה: ${why}`)
  return why === null
}

export function refuse(draft: Draft<object>, mistake: string): void {
  draft.mistake = mistake
  changed()
}

export const mayLeave = <Row extends object>(draft: Draft<Row>): boolean | Promise<boolean> =>
  !Object.keys(changesIn(draft)).length || ask('לסגור בלי לשמור?', { yes: 'סגור', danger: true })
