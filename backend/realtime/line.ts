/**
 * The line to one open page: an answer that never ends. It is written to Node's own response, because only there the
 * server can see how much the page has not read yet, and throw it away.
 */
import type { ServerResponse } from 'node:http'
import { KB } from '../body.ts'

const HEARTBEAT = 20_000
const RENEW_BEFORE = 30_000
/** Bytes that may wait for a page. The machine's network buffers hold some megabytes more. */
const MOST_WAITING = 256 * KB

export interface Line {
  send(event: Buffer): void
  end(): void
}

/** Begins the answer and keeps it open until that time. `onEnd` is called however the line ends, maybe twice. */
export function openLine(response: ServerResponse, until: number, onEnd: () => void): Line {
  const now = Date.now()
  const timers = [setInterval(() => send(Buffer.from(':\n\n')), HEARTBEAT), setTimeout(end, until - now)]
  const renewal = until - RENEW_BEFORE - now
  // A page that came with an old token isn't sent back at once: it would only bring the same one again.
  if (renewal > 0) timers.push(setTimeout(() => send(Buffer.from('event: renew\ndata:\n\n')), renewal))
  response.once('close', leave)
  response.writeHead(200, {
    'content-type': 'text/event-stream',
    'cache-control': 'no-store',
    'x-accel-buffering': 'no', // some proxies would otherwise wait for the end
  })
  send(Buffer.from(':\n\n')) // tells the page that the server listens
  return { send, end }

  /** A page that doesn't keep up loses its line. It asks for a new one, and reads what it missed. */
  function send(event: Buffer) {
    if (response.writableLength > MOST_WAITING) response.destroy()
    if (!response.destroyed && !response.writableEnded) response.write(event)
  }
  /** What still waits would keep the connection open until the page reads it, which may be never. */
  function end() {
    leave()
    if (response.writableLength) response.destroy()
    else response.end()
  }
  function leave() {
    for (const timer of timers) clearTimeout(timer)
    onEnd()
  }
}
