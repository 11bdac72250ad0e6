/** Syncs meetings, classes and the weekly update to the phone's own calendar. Only inside the phone app. */
import { deviceCalendar } from '../../../device/app-shell.ts'
import { remember, remembered } from '../../../device/memory.ts'
import { ask } from '../../../ui/ask.ts'
import { changed, update } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { app } from '../../state.ts'
import { collectEvents } from './events.ts'
import { meetings } from './meetings.ts'

const [ON, DISMISSED] = ['zv_cal_sync', 'zv_cal_dismiss']
/** The shortest time between two syncs, in ms. */
const INTERVAL = 60_000

export const calendar = {
  isOn: () => remembered(ON) === '1',
  isDismissed: () => remembered(DISMISSED) === '1',
  /** Whether the device allows access to the calendar, according to its last answer. */
  isGranted: false,
}

let lastSync = 0
let running: Promise<boolean | null> | null = null
let isWantedAgain = false

/** Runs at the start and when the trainee returns, so that the coach's changes arrive without a press. */
export async function initTrainee(): Promise<void> {
  if (!app.currentEmail) return
  await Promise.all([meetings.load(app), askStatus()])
  changed()
  void syncCalendar()
}

export const reloadMeetings = (): unknown => Date.now() - lastSync > INTERVAL && initTrainee()

/** Loads the coach's changes while the page stays open. Syncs the phone's calendar only if there are any. */
export async function checkMeetings(): Promise<void> {
  const known = JSON.stringify(meetings.of(app))
  const now = await meetings.load(app)
  if (now && JSON.stringify(now) !== known) void syncCalendar()
}

async function askStatus(): Promise<boolean> {
  const answer = await deviceCalendar()
    ?.status()
    .catch(() => null)
  calendar.isGranted = answer?.status === 'granted'
  return calendar.isGranted
}

/** Runs one sync at a time, and one more for all calls during it. Null means that nothing was synced yet. */
export function syncCalendar(): Promise<boolean | null> {
  if (running) {
    isWantedAgain = true
    return Promise.resolve(null)
  }
  running = sync()
    .catch(() => null)
    .finally(() => {
      running = null
      if (!isWantedAgain) return
      isWantedAgain = false
      void syncCalendar()
    })
  return running
}

async function sync(): Promise<boolean | null> {
  const device = deviceCalendar()
  if (!device || !calendar.isOn() || !(await askStatus())) return null
  const events = await collectEvents()
  if (!events || !calendar.isOn()) return null // the trainee may have switched it off in the meantime
  const isDone = await device.sync(events)
  lastSync = Date.now()
  if (!calendar.isOn()) await device.clear()
  return isDone
}

export async function enableCalendar(): Promise<void> {
  const { status } = (await deviceCalendar()
    ?.request()
    .catch(() => null)) ?? { status: 'denied' }
  if (status === 'writeOnly')
    return toast('צריך גישה מלאה ליומן כדי לעדכן פגישות — הגדרות ← Zorvane ← יומנים', 'err', { seconds: 6 })
  if (status !== 'granted')
    return toast('אין גישה ליומן. אפשר לאשר ב: הגדרות ← Zorvane ← יומנים', 'err', { seconds: 6 })
  remember(ON, '1')
  update(calendar, { isGranted: true })
  const isDone = await syncCalendar()
  toast(isDone ? 'נוסף ליומן ✓ תקבל תזכורת יום לפני' : 'הסנכרון ליומן הופעל')
}

export async function disableCalendar(): Promise<void> {
  const question = 'להפסיק את הסנכרון ולמחוק מהיומן את האירועים שנוספו מכאן?'
  if (!(await ask(question, { yes: 'הפסק', no: 'המשך לסנכרן' }))) return
  remember(ON, null)
  remember(DISMISSED, '1')
  await running
  await deviceCalendar()
    ?.clear()
    .catch(() => {})
  changed()
  toast('הסנכרון הופסק')
}

export function dismissCalendar(): void {
  remember(DISMISSED, '1')
  changed()
}
