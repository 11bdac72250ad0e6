/** Walking mode: counts steps with the phone's motion sensor while the page is open. */
import { changed } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { stepDetector } from './step-detector.ts'
import { countStep, saveSteps } from './steps.ts'

/** In ms. */
const SAVE_EVERY = 60_000

let saving: ReturnType<typeof setInterval> | undefined

export const walkingIsOn = (): boolean => saving !== undefined

const isStep = stepDetector()

function onMotion({ accelerationIncludingGravity }: DeviceMotionEvent): void {
  if (!accelerationIncludingGravity || !isStep(accelerationIncludingGravity, Date.now())) return
  countStep()
  changed()
}

export const togglePedometer = (): Promise<void> => (walkingIsOn() ? stop() : start())

async function start(): Promise<void> {
  if (!(await mayFeelMotion())) return toast('אין הרשאה לחיישן התנועה', 'err')
  addEventListener('devicemotion', onMotion)
  saving ??= setInterval(saveSteps, SAVE_EVERY)
  changed()
  toast('מצב הליכה פעיל — השאר את האפליקציה פתוחה 🚶', 'info', { seconds: 4 })
}

async function stop(): Promise<void> {
  removeEventListener('devicemotion', onMotion)
  clearInterval(saving)
  saving = undefined
  changed()
  if ((await saveSteps()) === 'stored') toast('הצעדים נשמרו ✓')
  else toast('שגיאה בשמירה', 'err')
}

interface Asking {
  requestPermission?(): Promise<string>
}

/** Returns whether the page may read the motion sensor. iPhones ask the user, and only right after a press. */
async function mayFeelMotion(): Promise<boolean> {
  const asking = (globalThis as { DeviceMotionEvent?: Asking }).DeviceMotionEvent
  if (!asking?.requestPermission) return true
  return asking.requestPermission().then(
    (answer) => answer === 'granted',
    () => false,
  )
}
