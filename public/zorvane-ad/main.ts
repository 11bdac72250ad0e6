/** Plays a one-minute film about the product in the page itself: scenes, music and a voice on one clock. */
import { duck, hit, startMusic, stopMusic } from './music.ts'

/** In seconds. */
const TOTAL = 60

/** The spoken lines, each with its start in seconds. */
const NARRATION: readonly (readonly [at: number, text: string])[] = [
  [0.6, 'האפליקציה שלך בדיוק כמו שרצת'],
  [5.6, 'ניהול כושר בלי כאב ראש ישן'],
  [14.5, 'תאמר את הפרוטוקול. בינה מלאכותית בונה תוכנית אישית ומדויקת, תוך שניות'],
  [21.5, 'תמיד שם. תמיד מתעדכן. אתה מתמקד'],
  [27.6, 'מתמקד באימון עצמו. כל סט נספר'],
  [34.5, 'שברת שיא? כל הקבוצה רואה'],
  [40.5, 'תוצאות אמיתיות. יותר מסה, פחות שומן'],
  [47.5, 'התחרה. תשפר. תנצח'],
  [52.8, 'Zorvane. הפלטפורמה שמביאה תוצאות אמיתיות. הצטרף עכשיו'],
]

const aiText = 'בנה תוכנית Push / Pull / Legs ל-4 ימים, רמת מתקדם'

const find = (id: string): HTMLElement => document.getElementById(id)!
const stage = find('stage')
const scenes = [...stage.querySelectorAll<HTMLElement>(':scope > section')]

/** What a scene does besides its entrance animation. */
const onEnter = new Map([
  [scenes[2], type],
  [scenes[4], runClock],
])

/** Timeouts and intervals: `clearTimeout` ends both. */
let timers: number[] = []
let now = -1
let frameHandle = 0
/** A new object for each play. Events of an earlier play are ignored. */
let current = {}

const after = (seconds: number, run: () => void) => timers.push(window.setTimeout(run, seconds * 1000))

function play(): void {
  find('start').hidden = find('replay').hidden = true
  stage.classList.add('playing')
  current = {}
  lines = []
  show(-1)
  clearTimers()
  globalThis.speechSynthesis?.cancel()
  startMusic()
  for (const [at, text] of NARRATION) after(at, () => speak(text))
  after(52, () => {
    hit()
    duck(0.6)
  })
  after(TOTAL, stop) // don't rely on frames: a hidden page gets none
  const start = performance.now()
  const frame = () => {
    const t = (performance.now() - start) / 1000
    find('progress').style.transform = `scaleX(${Math.min(t / TOTAL, 1)})`
    const scene = scenes.findIndex(({ dataset }) => Number(dataset.from) <= t && t < Number(dataset.to))
    if (scene !== now) show(scene)
    if (t < TOTAL) frameHandle = requestAnimationFrame(frame)
    else stop()
  }
  cancelAnimationFrame(frameHandle)
  frameHandle = requestAnimationFrame(frame)
}

function show(scene: number): void {
  now = scene
  for (const [index, element] of scenes.entries()) element.classList.toggle('on', index === scene)
  onEnter.get(scenes[scene])?.()
}

function stop(): void {
  current = {}
  cancelAnimationFrame(frameHandle)
  stopMusic()
  globalThis.speechSynthesis?.cancel()
  clearTimers()
  stage.classList.remove('playing')
  find('replay').hidden = false
}

function clearTimers(): void {
  for (const timer of timers) clearTimeout(timer)
  timers = []
}

function type(): void {
  let shown = 0
  find('typed').textContent = ''
  const timer = window.setInterval(() => {
    find('typed').textContent = aiText.slice(0, ++shown)
    if (shown === aiText.length) clearInterval(timer)
  }, 45)
  timers.push(timer)
}

function runClock(): void {
  let seconds = 42
  const draw = () => {
    const parts = [Math.floor(seconds / 60), seconds % 60]
    find('clock').textContent = parts.map((part) => String(part).padStart(2, '0')).join(':')
  }
  draw()
  timers.push(
    window.setInterval(() => {
      seconds += 1
      draw()
    }, 300),
  )
}

let voice: SpeechSynthesisVoice | undefined
/** The lines of this play. A browser may drop an utterance that nothing refers to, and its end event never comes. */
let lines: SpeechSynthesisUtterance[] = []

function chooseVoice(): void {
  voice = speechSynthesis.getVoices().find(({ lang }) => /^(he|iw)/i.test(lang))
}

/** Lowers the music while the line is spoken. */
function speak(text: string): void {
  if (!globalThis.speechSynthesis) return
  const playing = current
  const utterance = new SpeechSynthesisUtterance(text)
  utterance.lang = 'he-IL'
  utterance.rate = 0.98
  if (voice) utterance.voice = voice
  const end = () => {
    if (playing === current) duck()
  }
  utterance.onstart = () => {
    if (playing !== current) return
    duck(0.22)
    utterance.onend = utterance.onerror = end
  }
  lines.push(utterance)
  speechSynthesis.speak(utterance)
}

function fit(): void {
  const { clientWidth, clientHeight } = document.body
  stage.style.setProperty('--scale', String(Math.min(clientWidth / 1080, clientHeight / 1920)))
}

if (globalThis.speechSynthesis) {
  chooseVoice()
  speechSynthesis.addEventListener?.('voiceschanged', chooseVoice)
}
addEventListener('resize', fit)
fit()
find('address').textContent = find('address').textContent!.replace(/^https?:\/\//, '')
find('start').addEventListener('click', play)
find('replay').addEventListener('click', play)
