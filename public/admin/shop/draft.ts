/** The state of an editor for a row of the shop: what is stored, what was typed, and how saving goes. */
import type { Answer, NewRow } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { refusal } from '../../rows/answers.ts'
import { newRequestKey } from '../../rows/once.ts'
import { ask } from '../../ui/ask.ts'
import { update } from '../../ui/draw.ts'

interface Draft<Row extends object> {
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
  update(draft, { mistake: '' })
}

/** Returns what was typed. An emptied text becomes null. */
const valuesIn = <Row extends object>({ typed }: Draft<Row>): Partial<Row> =>
  Object.fromEntries(
    Object.entries(typed).map(([name, value]) => [
      name,
      typeof value === 'string' ? value.trim() || null : value,
    ]),
  ) as Partial<Row>

/** Returns only what differs, because the rest may have been changed on another page. */
const changesIn = <Row extends object>(draft: Draft<Row>): Partial<Row> =>
  Object.fromEntries(
    Object.entries(valuesIn(draft)).filter(
      ([name, value]) => value !== (draft.stored[name as keyof Row] ?? null),
    ),
  ) as Partial<Row>

/**
 * Stores what differs, or all that was typed for a new row. Returns whether it is stored. If not, the editor shows the
 * reason.
 */
export async function save<Row extends object>(
  draft: Draft<Row>,
  write: (change: Partial<Row>) => PromiseLike<Answer<unknown>>,
): Promise<boolean> {
  const isNew = !('id' in draft.stored)
  const change = isNew ? valuesIn(draft) : changesIn(draft)
  if (!isNew && !Object.keys(change).length) return true
  update(draft, { isSaving: true })
  const why = refusal(await write(change), 'כבר לא קיים')
  draft.isSaving = false
  refuse(draft, why === null ? '' : `שגיאה: ${why}`)
  return why === null
}

/** Stores a draft's new row. If an earlier press has stored it with other values, corrects them. */
export const add = (
  table: 'presenters' | 'shop_products',
  { stored, entry }: Draft<object>,
  typed: object,
): PromiseLike<Answer<unknown>> =>
  sb
    .from(table as 'presenters') // both tables have the only column named here
    .upsert({ ...stored, ...typed, entry } as NewRow<'presenters'>, ['entry'])
    .returning('id')

export const refuse = (draft: Draft<object>, mistake: string): void => update(draft, { mistake })

export const mayLeave = <Row extends object>(draft: Draft<Row>): boolean | Promise<boolean> =>
  !Object.keys(changesIn(draft)).length || ask('לסגור בלי לשמור?', { yes: 'סגור', danger: true })
