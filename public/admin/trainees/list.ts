/** Every trainee of every coach. A few letters of a name, address, phone or coach find anybody, coaches too. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { ref } from 'lit-html/directives/ref.js'
import { nameOf } from '../../../domain/address.ts'
import { number } from '../../../domain/numbers.ts'
import { onBack } from '../../ui/back.ts'
import { press } from '../../ui/button.ts'
import { changed, untilShown } from '../../ui/draw.ts'
import { searchField } from '../../ui/field.ts'
import { empty, skeleton } from '../../ui/loading.ts'
import { whenNear } from '../../ui/when-near.ts'
import { coachNamed, findCoaches, findTrainees, withoutCoach } from '../find.ts'
import { listFailed } from '../list-failed.ts'
import { openCoach } from '../navigation.ts'
import { type Coach, coaches, coachList, type Trainee, traineeList, trainees, wholePage } from '../people.ts'
import { shown } from '../screen.ts'
import { openAdd, openTrainee } from './open.ts'

/** Trainees shown at most. The others can be found by searching. */
const MOST = 100
/** Coaches shown at most, before the trainees. */
const MOST_COACHES = 5

let find = ''
let isScrolled = false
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

export const traineeSidebar = (): TemplateResult => html`
  <header class="head"><h2>לקוחות</h2><button class="button small" @click=${press(add)}>+ הוסף</button></header>
  ${searchField({
    label: 'חיפוש לקוח',
    placeholder: 'שם, מייל, טלפון או מאמן',
    value: find,
    input: search,
  })}
  ${list()}`

function list(): unknown {
  const failure = trainees.failure(wholePage)
  if (failure) return listFailed(failure, () => trainees.load(wholePage))
  if (!trainees.of(wholePage)) return skeleton(6)
  // Typing on the card beside the list must not search the list again.
  return guard([find, isScrolled, traineeList(), coachList(), shown.screen?.id], matching)
}

function matching(): unknown {
  const coachesFound = find.trim() ? findCoaches(find).slice(0, MOST_COACHES) : []
  const most = isScrolled ? Number.POSITIVE_INFINITY : inSight() - coachesFound.length
  const found = findTrainees(find, most)
  if (!found.length && !coachesFound.length)
    return empty({ text: find.trim() ? 'לא נמצאו לקוחות' : 'אין לקוחות עדיין' })
  const left = found.length - MOST
  return html`
    <ul class="list">${[...coachesFound.map(coachLine), ...found.slice(0, MOST).map(traineeLine)]}</ul>
    ${found.length === most ? html`<p ${ref(drawRest)}></p>` : left > 0 ? html`<p class="quiet">ועוד ${number(left)} — חפש כדי למצוא</p>` : nothing}`
}

/** How many lines fit on this screen below the search field. */
const inSight = (): number => Math.max(MOST_COACHES + 1, Math.ceil((innerHeight - 120) / 57))

/** Renders the remaining lines when somebody scrolls to them, so that typing changes only visible lines. */
function drawRest(end?: Element): void {
  if (end && !isScrolled)
    whenNear(end, () => {
      isScrolled = true
      changed()
    })
}

function search(text: string): void {
  find = text
  isScrolled = false
  changed()
}

/** Shows the trainees found by a text. On a phone, the list opens. */
export function openSearch(text: string): void {
  search(text)
  if (!isOpen && matchMedia('(max-width: 768px)').matches) toggleList()
}

/** One template for coaches and trainees, so that typing changes texts but neither adds nor removes elements. */
const line = (
  { name, email }: Pick<Trainee, 'name' | 'email'>,
  [mark, whose]: [mark: string, whose: string],
  choose: (email: string) => unknown,
): TemplateResult => html`
  <li><button class="item pick" aria-current=${choose === chooseTrainee && shown.screen?.id === email} @click=${press(() => choose(email))}>
    <span class="text"><b class="row"><bdi class="clip">${nameOf({ name, email })}</bdi></b>
      <small class="whose"><span class="clip">${mark} <bdi>${whose}</bdi></span> · <bdi class="clip" dir="ltr">${email}</bdi></small></span>
  </button></li>`

const coachLine = (coach: Coach): TemplateResult => line(coach, ['🎓', 'מאמן'], chooseCoach)

function traineeLine(trainee: Trainee): TemplateResult {
  const coach = coachNamed(trainee.coach_email)
  return line(
    trainee,
    coach ? ['👤', coach] : ['', coaches.of(wholePage) ? withoutCoach(trainee) : '—'],
    chooseTrainee,
  )
}

const add = () => openAdd()

function chooseTrainee(email: string): void {
  closeList()
  openTrainee(email)
}

async function chooseCoach(email: string): Promise<void> {
  closeList()
  if (await openCoach(email))
    (await untilShown(() => document.querySelector('#coaches .wallet')))?.scrollIntoView({ block: 'center' })
}
