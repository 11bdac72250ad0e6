/**
 * Opens pages in WebKit, the engine of Safari and of all browsers on an iPhone. Playwright drives only its own builds
 * of WebKit, so this runs the system's WebKitGTK over WebDriver, on a virtual screen.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { ViewportSize } from '@playwright/test'
import { freePort } from '../backend/database/cluster.ts'
import { expect } from './road.ts'

export interface WebKitPage {
  goto(url: string): Promise<void>
  /** Runs a function in the page. It sees its arguments, but no variables from outside. */
  evaluate<Given extends unknown[], Result>(
    code: (...given: Given) => Result,
    ...given: Given
  ): Promise<Awaited<Result>>
  /** Presses the button or link with this name as soon as all of it is visible. */
  press(name: string): Promise<void>
  /** Types into the field with this label. */
  type(label: string, text: string): Promise<void>
  screenshot(): Promise<Buffer>
}

/** The Enter key, as part of a typed text. */
export const ENTER = '\uE007'

/** Opens an empty window for as long as it is used. */
export async function inWebKit(
  { width, height }: ViewportSize,
  use: (page: WebKitPage) => Promise<void>,
): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), 'webkit-'))
  // With its usual padding, the browser's toolbar keeps the window wider than a phone.
  await mkdir(join(folder, 'gtk-3.0'))
  await writeFile(join(folder, 'gtk-3.0/gtk.css'), '* { padding: 0; min-width: 0 }')

  const size = `${width}x${height}x24`
  const screen = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', size], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const [display] = await once(screen.stdio[3]!, 'data')
  const port = await freePort()
  const driver = spawn('WebKitWebDriver', [`--port=${port}`], {
    stdio: 'ignore',
    env: {
      ...process.env,
      DISPLAY: `:${String(display).trim()}`,
      GDK_BACKEND: 'x11', // not the developer's own Wayland desktop
      WEBKIT_DISABLE_DMABUF_RENDERER: '1', // quicker without a graphics card
      XDG_CONFIG_HOME: folder,
    },
  })
  const ended = Promise.all([once(driver, 'exit'), once(screen, 'exit')])
  try {
    await use(await openWindow(`http://127.0.0.1:${port}`, { width, height }))
  } finally {
    driver.kill()
    screen.kill() // ends the browser too
    await ended
    await rm(folder, { recursive: true, maxRetries: 5 })
  }
}

async function openWindow(driver: string, size: ViewportSize): Promise<WebKitPage> {
  await expect.poll(() => fetch(`${driver}/status`).catch(() => null), 'WebKitWebDriver').toBeTruthy()
  const { sessionId } = await ask<{ sessionId: string }>(`${driver}/session`, { capabilities: {} })
  const session = `${driver}/session/${sessionId}`
  await ask(`${session}/window/rect`, { x: 0, y: 0, ...size })

  /** A page that is just being left answers with an error, which then counts as "not yet". */
  const attempt = (code: (name: string) => boolean, name: string) =>
    page.evaluate(code, name).catch((error: Error) => error.message)

  const page: WebKitPage = {
    goto: (url) => ask(`${session}/url`, { url }),
    evaluate: (code, ...args) =>
      ask(`${session}/execute/sync`, { script: `return (${code})(...arguments)`, args }),
    async press(name) {
      await expect.poll(() => attempt(pressInView, name), `"${name}" in full view`).toBe(true)
    },
    async type(label, text) {
      await expect.poll(() => attempt(focusField, label), `the field "${label}"`).toBe(true)
      const [element] = Object.values(await ask<object>(`${session}/element/active`))
      await ask(`${session}/element/${element}/value`, { text })
    },
    screenshot: async () => Buffer.from(await ask<string>(`${session}/screenshot`), 'base64'),
  }
  return page
}

async function ask<Answer>(url: string, body?: object): Promise<Answer> {
  const answer = await fetch(url, body && { method: 'POST', body: JSON.stringify(body) })
  const { value } = await answer.json()
  if (!answer.ok) throw new Error(value.message || value.error)
  return value
}

/**
 * Runs in the page. Checks and presses in one step, because a page that is still loading may move in between. While
 * dialogs are open, it searches only the newest one.
 */
function pressInView(name: string): boolean {
  const place = [...document.querySelectorAll('dialog[open]')].at(-1) ?? document
  const buttons = [...place.querySelectorAll<HTMLElement>('button, a')].filter((each) =>
    each.checkVisibility(),
  )
  const nameOf = (each: HTMLElement) => (each.ariaLabel ?? each.textContent!).replace(/\s+/g, ' ').trim()
  const button =
    buttons.find((each) => nameOf(each) === name) ?? buttons.find((each) => nameOf(each).includes(name))
  if (!button) return false
  button.scrollIntoView({ block: 'center', behavior: 'instant' })
  const { left, top, width, height } = button.getBoundingClientRect()
  const isSeen = (y: number) => button.contains(document.elementFromPoint(left + width / 2, y))
  if (![top + 1, top + height / 2, top + height - 1].every(isSeen)) return false
  button.click()
  return true
}

/** Runs in the page. */
function focusField(label: string): boolean {
  const fields = [...document.querySelectorAll('input')]
  const field = fields.find(
    (each) => each.ariaLabel === label || each.labels?.[0]?.textContent?.trim() === label,
  )
  field?.focus()
  return !!field && field === document.activeElement
}
