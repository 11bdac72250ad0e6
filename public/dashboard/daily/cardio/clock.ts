/** The cardio clock. A running clock is stored as its start time, so it goes on while the app is closed. */
import type { Answer } from '../../../../backend/client/client.ts'
import { addDays, currentDay } from '../../../../domain/calendar.ts'
import { type CardioDay, cardioSeconds } from '../../../../domain/cardio.ts'
import { counted } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { ask } from '../../../ui/ask.ts'
import { toast } from '../../../ui/toast.ts'
import { dayRow, type Key, type Outcome } from '../../day-row.ts'
import { dayStore } from '../../day-store.ts'
import { app, type Reading } from '../../state.ts'

type Run = Omit<CardioDay, 'date'>

/** The coach's daily target in minutes, or 0 without one. */
export const cardioTarget = (): number => Number(app.clientData?.cardio_daily_min) || 0

const store = dayStore('daily_cardio')
const row = dayRow<Run>({ empty: { seconds: 0, running_since: null }, read, write: store.write })

/** Also starts the first load: the coach may set the first target while the app is open. */
export const cardioReading = (): Reading => {
  row.begin()
  return row.reading()
}
export const withCardio = row.view

export const loadCardio = async (): Promise<void> => {
  if (cardioTarget() && row.reading() !== 'read') await row.load()
}

const cardioIsRunning = (): boolean => row.values().running_since !== null

function secondsOnClock(): number {
  const date = currentDay()
  return cardioSeconds({ date, ...row.values() }, date, Date.now())
}

/** Returns what the clock shows, on the home screen and on its card. */
export function cardioFigures() {
  const seconds = secondsOnClock()
  const minutes = Math.floor(seconds / 60)
  const target = cardioTarget()
  const isDone = minutes >= target
  const isRunning = cardioIsRunning()
  const two = (part: number) => String(part).padStart(2, '0')
  return {
    minutes,
    target,
    /** The completed part of the target, from 0 to 1. */
    share: Math.min(1, minutes / target),
    isDone,
    isRunning,
    seconds,
    /** For example "75:05": there are no hours. */
    text: `${two(minutes)}:${two(seconds % 60)}`,
    tone: isDone ? 'good' : isRunning ? 'accent' : 'bad',
  }
}

/** Days before today in which a clock may still be running. */
const LOOKS_BACK = 2

async function read({ client_email, date }: Key): Promise<Answer<Run>> {
  const { data, error } = await sb
    .from('daily_cardio')
    .select('date,seconds,running_since,updated_at')
    .eq('client_email', client_email)
    .gte('date', addDays(date, -LOOKS_BACK))
    .order('date', 'desc')
  if (error) return { data: null, error }
  for (const day of [{ date, updated_at: null }, ...data])
    store.noteVersion({ client_email, date: day.date }, day)
  // Closes clocks that nobody stopped on earlier days. If that fails, the next start of the app tries again.
  for (const day of data)
    if (day.date < date && day.running_since) {
      const seconds = cardioSeconds(day, date, Date.now())
      await store.write({ client_email, date: day.date }, { seconds, running_since: null })
    }
  const today = data.find((day) => day.date === date)
  return { data: { seconds: today?.seconds ?? 0, running_since: today?.running_since ?? null }, error: null }
}

export const toggleCardio = (): Promise<void> => (cardioIsRunning() ? stop() : start())

const minutes = (count: number): string => counted(count, 'דקה אחת', 'דקות')

async function start(): Promise<void> {
  const target = cardioTarget()
  await row.refresh()
  const done = Math.floor(secondsOnClock() / 60)
  const lines = ['להתחיל ספירת אירובי?', '', `היעד היום: ${minutes(target)}`]
  if (done) lines.push(`כבר נצברו: ${minutes(done)} (נשארו ${Math.max(0, target - done)})`)
  if (!(await ask(lines.join('\n'), { yes: 'התחל' }))) return
  const outcome = await row.change((run) =>
    run.running_since ? run : { ...run, running_since: new Date().toISOString() },
  )
  if (outcome === 'stored') toast('הספירה החלה — לחץ שוב על השעון לעצירה')
  else tellFailure(outcome)
}

/** Stops the clock. If it ran past midnight, loading the new day has already closed it and counted it. */
async function stop(): Promise<void> {
  const outcome = await row.change((run) =>
    run.running_since ? { seconds: secondsOnClock(), running_since: null } : run,
  )
  if (outcome === 'stored') toast(`אירובי נעצר — ${minutes(Math.floor(secondsOnClock() / 60))} היום`)
  else tellFailure(outcome)
}

const tellFailure = (outcome: Outcome): void =>
  toast(outcome === 'refused' ? 'האירובי לא נשמר — נסה שוב' : 'האירובי לא נשמר — בדוק חיבור', 'err', {
    seconds: 4,
  })
