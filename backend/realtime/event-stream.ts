/**
 * The event stream to one open page: a response that stays open. Written to Node's own response, because only that
 * shows how much the page has not read yet, and lets the server discard it.
 */
import type { ServerResponse } from 'node:http'
import { KB } from '../body.ts'

/** Interval of empty events in ms. They keep proxies from closing a quiet connection. */
const HEARTBEAT = 20_000
/** How long before the token expires the page is told to reconnect with a new one, in ms. */
const RENEW_BEFORE = 30_000
/** How many unread bytes a page may have. The system's network buffers hold some megabytes more. */
const MOST_WAITING = 256 * KB

export interface EventStream {
  send(event: Buffer): void
  end(): void
}

/** Starts the response and keeps it open until `until`, in ms. Calls `onEnd` once it has ended, perhaps twice. */
export function openStream(response: ServerResponse, until: number, onEnd: () => void): EventStream {
  const now = Date.now()
  const timers = [setInterval(() => send(Buffer.from(':\n\n')), HEARTBEAT), setTimeout(end, until - now)]
  const renewal = until - RENEW_BEFORE - now
  // Doesn't ask for a renewal if the token is about to expire already: the page would reconnect with the same token.
  if (renewal > 0) timers.push(setTimeout(() => send(Buffer.from('event: renew\ndata:\n\n')), renewal))
  response.once('close', leave)
  response.writeHead(200, {
    'content-type': 'text/event-stream',
    'cache-control': 'no-store',
    'x-accel-buffering': 'no', // keeps proxies from buffering the whole response
  })
  send(Buffer.from(':\n\n')) // tells the page that the stream is open
  return { send, end }

  /** Sends an event. Disconnects a page that reads too slowly: it then reconnects and reads what it missed. */
  function send(event: Buffer) {
    if (response.writableLength > MOST_WAITING) response.destroy()
    if (!response.destroyed && !response.writableEnded) response.write(event)
  }
  /** Ends the stream. Discards unread bytes, which could keep the connection open forever. */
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
