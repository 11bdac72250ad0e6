/** Suggests trainees' names after an "@" in the group chat. A mention is plain text and notifies nobody. */
import { shownName } from '../../../../domain/address.ts'
import { draftOf, type Thread } from '../../../shared/chat/thread.ts'
import { redraw } from '../../../ui/draw.ts'
import { endSuggestions, suggest } from '../../../ui/suggest.ts'
import { groupMembers } from './members.ts'

const MOST = 8

/** Returns the text between the last "@" and the cursor. Null without an "@", or if there is a space after it. */
const mentioned = (text: string, caret: number): string | null =>
  text.slice(0, caret).match(/(?:^|\s)@(\S*)$/)?.[1] ?? null

export function offerNames(thread: Thread, field: HTMLTextAreaElement): void {
  const caret = field.selectionStart
  const typed = mentioned(field.value, caret)?.toLowerCase()
  if (typed === undefined) {
    endSuggestions()
    return
  }
  const found = groupMembers().filter(
    ({ name, email }) => name?.toLowerCase().includes(typed) || email.toLowerCase().includes(typed),
  )
  const names = found.slice(0, MOST).map((trainee) => shownName(trainee))
  const pick = (name: string) => () => {
    const before = `${field.value.slice(0, caret - typed.length - 1)}@${name} `
    draftOf(thread).text = before + field.value.slice(caret)
    redraw()
    field.setSelectionRange(before.length, before.length)
  }
  suggest(
    field,
    names.map((name) => ({ text: `@${name}`, pick: pick(name) })),
    undefined,
    field.form!,
  )
}
