/** The sign-in page: by password or by a link sent by mail, then on to the page where the person belongs. */
import { sb } from '../backend.ts'
import { mayRemember } from '../device/memory.ts'
import { readAhead } from '../device/read-ahead.ts'
import { registerServiceWorker } from '../device/service-worker.ts'
import { isRefusal, signInError } from '../session/entering.ts'
import { cameByLink, linkProblem } from '../session/link.ts'
import { draw, drawnBy, redraw } from '../ui/draw.ts'
import { lastRoute, redirect } from './route.ts'
import { type Mode, type SignIn, signIn } from './view.ts'

const page: SignIn = {
  mode: 'password',
  stage: 'open',
  error: null,
  isRefused: false,
  done: null,
  remember: true,
  setMode,
  setRemember: (remember) => show({ remember }),
  submit: () => void handleSubmit(),
  sendInstead() {
    setMode('magic')
    void handleSubmit()
  },
}

drawnBy(() => draw('entry', signIn(page)))

const show = (change: Partial<SignIn>) => {
  Object.assign(page, change)
  redraw()
}

function setMode(mode: Mode): void {
  show(page.stage === 'open' ? { mode, error: null, done: null, isRefused: false } : {})
}

/** People who have just signed up have no password, so pages lead them to `#link`. */
function followHash(): void {
  if (location.hash === '#link') setMode('magic')
}
addEventListener('hashchange', followHash)
followHash()

/** Enter, the button and a phone's "go" key may all fire at once, also during a request. Only the first counts. */
async function handleSubmit(): Promise<void> {
  if (page.stage !== 'open') return
  await (page.mode === 'password' ? loginWithPassword() : sendLink())
  if (page.error) field(page.mode === 'password' && field('email').value ? 'password' : 'email').select()
}

async function loginWithPassword(): Promise<void> {
  const email = field('email').value.trim()
  const password = field('password').value
  // Most people who leave the password empty have none: their coach only gave them the address.
  if (!email || !password) return show({ error: 'יש למלא אימייל וסיסמה', isRefused: !!email })
  show({ stage: 'busy', error: null, isRefused: false })
  const { error } = await sb.auth.signIn(email, password, page.remember)
  // After a success there is nothing to do: the listener below is already leading the person on.
  if (error)
    show({ stage: 'open', error: signInError(error, 'אימייל או סיסמה שגויים'), isRefused: isRefusal(error) })
}

async function sendLink(): Promise<void> {
  const email = field('email').value.trim()
  if (!email) return show({ error: 'יש להזין כתובת אימייל', done: null })
  show({ stage: 'busy', error: null, done: null })
  const { error } = await sb.auth.sendLink(email, location.href.replace(/#.*/, ''))
  if (error) show({ stage: 'open', error: signInError(error, 'שגיאה בשליחה. בדוק את האימייל ונסה שוב.') })
  else show({ stage: 'sent', done: '✓ קישור נשלח! בדוק את תיבת הדואר שלך.' })
}

const field = (name: string) => document.querySelector<HTMLInputElement>(`#entry [name=${name}]`)!

/**
 * Enter works anywhere on the page, except on links and buttons, which it presses, and in the form, which handles it.
 */
document.addEventListener('keydown', (event) => {
  const isElsewhere = !(event.target as Element).closest('a, button, form')
  if (event.key === 'Enter' && !event.repeat && isElsewhere) void handleSubmit()
})

// The browser's Back would restore the page as it was left, already on its way out.
addEventListener('pageshow', ({ persisted }) => persisted && location.reload())

if (cameByLink) show({ stage: 'leaving' })

const BLOCKED = mayRemember()
  ? null
  : 'הדפדפן חוסם שמירת נתונים באתר הזה, ולכן אי אפשר להישאר מחובר. הרשה לאתר לשמור נתונים (Cookies) בהגדרות הדפדפן, ורענן את הדף.'

/** Who is being led on. A sign-in by link is reported twice: as a sign-in, and as the session found on opening. */
let enteringEmail: string | null = null

sb.auth.onChange((event, session) => {
  if (BLOCKED) return show({ stage: 'open', error: BLOCKED })
  if (session) {
    if (session.email === enteringEmail) return
    enteringEmail = session.email
    show({ stage: 'leaving' })
    return void redirect(session.email)
  }
  enteringEmail = null
  show({ stage: 'open' })
  if (event === 'initial' && cameByLink) show({ mode: 'magic', error: linkProblem() })
  field('email').focus()
  void readAhead(lastRoute())
})

registerServiceWorker()
