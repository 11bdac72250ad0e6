/** Every trainee of every coach. Three letters find anybody: by name, address, phone, or coach. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { onBack } from '../../ui/back.ts'
import { press } from '../../ui/button.ts'
import { changed } from '../../ui/draw.ts'
import { searchField } from '../../ui/field.ts'
import { empty, skeleton } from '../../ui/loading.ts'
import { listFailed } from '../list-failed.ts'
import { coachList, desk, nameOf, type Trainee, traineeList, trainees } from '../people.ts'
import { shown } from '../screen.ts'
import { openAdd, openTrainee } from './open.ts'

const MOST = 100

let find = ''
let isOpen = false
let release: (() => unknown) | null = null

export const listIsOpen = (): boolean => isOpen

export function toggleList(): void {
  isOpen = !isOpen
  if (isOpen) release = onBack(closeList)
  else void release?.()
  changed()
}

export function closeList(): void {
  if (isOpen) toggleList()
}

/** What each of them is found by, made once for each state of the lists. */
const index = { trainees: null as unknown, coaches: null as unknown, entries: [] as [Trainee, string][] }

function entries(): readonly [Trainee, string][] {
  const [all, known] = [traineeList(), coachList()]
  if (index.trainees !== all || index.coaches !== known) {
    const coachNames = new Map(known.map((coach) => [coach.email, nameOf(coach)]))
    const made = all.map((trainee): [Trainee, string] => {
      const coach = coachNames.get(trainee.coach_email ?? '') ?? 'ללא מאמן'
      const text = [trainee.name, trainee.email, trainee.phone, trainee.phone?.replace(/\D/g, ''), coach]
      return [trainee, text.filter(Boolean).join('\n').toLowerCase()]
    })
    Object.assign(index, { trainees: all, coaches: known, entries: made })
  }
  return index.entries
}

export const traineeSidebar = (): TemplateResult => html`
  <header class="head"><h2>לקוחות</h2><button class="button small" @click=${press(add)}>+ הוסף</button></header>
  ${searchField({
    label: 'חיפוש לקוח',
    placeholder: 'שם, מייל, טלפון או מאמן',
    value: find,
    input(text) {
      find = text
      changed()
    },
  })}
  ${list()}`

function list(): unknown {
  const failure = trainees.failure(desk)
  if (failure) return listFailed(failure, () => trainees.load(desk))
  if (!trainees.of(desk)) return skeleton(6)
  // Whoever types on a card beside it does not search it with each letter.
  return guard([find, traineeList(), coachList(), shown.screen?.id], matching)
}

function matching(): unknown {
  const words = find.trim().toLowerCase()
  const found: Trainee[] = []
  let count = 0
  for (const [trainee, text] of entries()) {
    if (words && !text.includes(words)) continue
    count++
    if (found.length < MOST) found.push(trainee)
  }
  if (!count) return empty({ text: words ? 'לא נמצאו לקוחות' : 'אין לקוחות עדיין' })
  return html`
    <ul class="list">${found.map(row)}</ul>
    ${count > found.length ? html`<p class="quiet">ועוד ${count - found.length} — חפש כדי למצוא</p>` : nothing}`
}

function row(trainee: Trainee): TemplateResult {
  const { email, coach_email } = trainee
  const coach = coachList().find(({ email }) => email === coach_email)
  return html`
    <li><button class="item pick" aria-current=${shown.screen?.id === email} @click=${() => choose(email)}>
      <span class="text"><b class="clip"><bdi>${nameOf(trainee)}</bdi></b>
        <small class="clip">${coach ? html`👤 <bdi>${nameOf(coach)}</bdi>` : 'ללא מאמן'} · <bdi dir="ltr">${email}</bdi></small></span>
    </button></li>`
}

const add = () => openAdd()

function choose(email: string): void {
  closeList()
  openTrainee(email)
}
