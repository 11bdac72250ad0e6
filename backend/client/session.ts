/**
 * Manages the session of the person signed in on this device. It is kept in local storage, which all tabs and pages
 * share. An expiring token is renewed the next time it is needed.
 */
import type { Answer, Failure, RequestOptions } from './request.ts'

export interface Session {
  access_token: string
  email: string
  /** The person's recent addresses when they signed in. The device may still keep data under them. */
  was?: string[]
}

interface StoredSession extends Session {
  renewal_token: string
  /** By this device's clock, in ms. */
  expires_at: number
  /** Set if "Stay signed in" was not ticked. */
  until_browser_ends?: boolean
}

interface SessionAnswer extends Session {
  renewal_token: string
  expires_in: number
}

/** `device_note` proves at later sign-ins that the device is known, so that strangers' guesses don't lock it out. */
interface Entrance extends SessionAnswer {
  device_note: string
}

export type SessionEvent = 'initial' | 'signed-in' | 'signed-out'
export type SessionListener = (event: SessionEvent, session: Session | null) => void
export type AddressListener = (old: string, current: string) => void
export type Store = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>

const KEY = 'sb-session'
/** The device notes of people who signed in here, newest first. They don't contain the email address. */
const NOTES = 'sb-device-notes'
const MOST_NOTES = 5
/** The name of the cookie and of the session storage item that exist until the browser closes. */
const OPEN = 'sb-open'
const LINK = /[#&]sb-link=([\w-]+)/
/** A token that expires within this many ms is renewed first. */
const RENEW_BEFORE = 60_000
/** How long calls share one renewal, in ms. */
const SHARED_FOR = 10_000

export class Sessions {
  private readonly listeners = new Set<SessionListener>()
  private readonly addressListeners = new Set<AddressListener>()
  private known: StoredSession | null
  private renewing: Promise<Answer<Session>> | undefined
  /** Resolves once a one-time link has been exchanged. Until then, no page may conclude that nobody is signed in. */
  private ready: Promise<void>
  private isArriving = true
  /** Set by `waitFor`. Resolves when that person has signed in again. */
  signingInAgain: Promise<void> | null = null
  /** Whether the last person here had not ticked "Stay signed in". */
  private wasBrief = false

  constructor(
    private readonly ask: <T>(path: string, options: RequestOptions) => Promise<Answer<T>>,
    private readonly store: Store,
    /** Asks whether a link may replace the signed-in person with somebody else. */
    private readonly mayReplace: (here: string, coming: string) => Promise<boolean>,
  ) {
    this.forgetWithBrowser()
    this.known = this.read()
    globalThis.window?.addEventListener('storage', (change) => {
      if (change.key === KEY || change.key === null) this.notify()
    })
    // The back button can restore a page from the browser's cache. It has missed all sign-ins and sign-outs since.
    globalThis.window?.addEventListener('pageshow', ({ persisted }) => persisted && this.notify())
    this.ready = this.arriveByLink().finally(() => {
      this.isArriving = false
    })
  }

  /** Returns the session with a valid token, or null. */
  async current(): Promise<Session | null> {
    return withoutRenewalToken(await this.validSession())
  }

  /** Returns the stored session. Waits while somebody is signing in here, and renews a token that is about to expire. */
  async validSession(): Promise<StoredSession | null> {
    await this.ready
    const stored = this.read()
    if (stored && stored.expires_at - Date.now() < RENEW_BEFORE) await this.renew()
    return this.read()
  }

  onChange(listener: SessionListener): () => void {
    this.listeners.add(listener)
    void this.ready.then(() => {
      if (this.listeners.has(listener)) listener('initial', withoutRenewalToken(this.read()))
    })
    return () => this.listeners.delete(listener)
  }

  onNewAddress(listener: AddressListener): () => void {
    this.addressListeners.add(listener)
    return () => this.addressListeners.delete(listener)
  }

  signIn(email: string, password: string, remember = !this.wasBrief): Promise<Answer<Session>> {
    return this.enter('sign-in', { email, password, device_notes: this.notes() }, remember)
  }

  /**
   * Renews the token. Simultaneous calls share one request, and being offline doesn't end the session. After
   * `SHARED_FOR`, new calls send a new request, so that they don't wait for one that hangs on a dead connection.
   */
  renew(): Promise<Answer<Session>> {
    if (this.renewing) return this.renewing
    const end = () => {
      clearTimeout(timer)
      if (this.renewing === renewing) this.renewing = undefined
    }
    const renewing = this.askForRenewal().finally(end)
    const timer = setTimeout(end, SHARED_FOR)
    this.renewing = renewing
    return renewing
  }

  /** Returns the session with a new token after one was refused, or null if it has ended or somebody else signed in. */
  async renewRefused(refused: StoredSession): Promise<Session | null> {
    const stored = this.read()
    if (stored?.renewal_token !== refused.renewal_token) return null
    const isNewer = stored.access_token !== refused.access_token // another request was quicker
    return isNewer ? stored : (await this.renew()).data
  }

  /**
   * Makes all requests wait until this person has signed in again. Pages call it when a session was ended from
   * elsewhere, because requests sent as a guest would return nothing.
   */
  waitFor(email: string): void {
    this.signingInAgain = new Promise((done) => {
      const end = this.onChange((_event, session) => {
        if (session?.email !== email) return
        end()
        this.signingInAgain = null
        done()
      })
    })
    this.ready = this.signingInAgain
  }

  /** Returns the person's new session, after waiting for it if `waitFor` was called. Null if they haven't come back. */
  async sessionAfterReturn(ended: StoredSession): Promise<Session | null> {
    await this.ready
    const stored = this.read()
    const isBack = stored?.email === ended.email && stored.renewal_token !== ended.renewal_token
    return isBack ? stored : null
  }

  /** Signs out. The session on this device ends even if the server can't be reached. */
  async signOut({ thisDevice = false } = {}): Promise<{ error: Failure | null }> {
    const stored = this.read()
    this.write(null)
    if (!stored) return { error: null }
    return this.post('sign-out', { renewal_token: stored.renewal_token, everywhere: !thisDevice })
  }

  private async askForRenewal(): Promise<Answer<Session>> {
    const stored = this.read()
    if (!stored)
      return { data: null, error: { code: 'PGRST302', message: 'Nobody is signed in', status: 401 } }
    const { renewal_token } = stored
    const { data, error } = await this.post<SessionAnswer>('renew', { renewal_token })
    const isCurrent = this.read()?.renewal_token === renewal_token
    if (error) {
      if (error.status === 401 && isCurrent) this.write(null)
      return { data: null, error }
    }
    if (isCurrent) this.write({ ...stored, ...withExpiry(data) })
    return { data: withoutRenewalToken(data)!, error: null }
  }

  private async enter(path: string, body: object, remember: boolean): Promise<Answer<Session>> {
    const { data, error } = await this.postToEnter(path, body)
    if (error) return { data: null, error }
    if (!remember) mark()
    this.write({ ...withExpiry(data), until_browser_ends: !remember || undefined })
    return { data: withoutRenewalToken(data)!, error: null }
  }

  /**
   * Signs in with the token at the end of a one-time link, and removes it from the address bar once the server answers.
   * If somebody else is signed in here, asks them first: an attacker could mail people a link to the attacker's own
   * account, and then read what they write there.
   */
  private async arriveByLink(): Promise<void> {
    const page = globalThis.location
    const token = page?.hash?.match(LINK)?.[1]
    if (!token) return
    const { data, error } = await this.postToEnter('arrive', { token })
    if (error && (!error.status || error.status >= 500)) return // not answered: reloading the page tries again
    history.replaceState(history.state, '', page.pathname + page.search + page.hash.replace(LINK, ''))
    if (!data) return
    const here = this.read()?.email
    if (!here || here === data.email || (await this.mayReplace(here, data.email)))
      this.write(withExpiry(data))
    else await this.post('sign-out', { renewal_token: data.renewal_token })
  }

  private forgetWithBrowser() {
    const stored = this.read()
    if (!stored?.until_browser_ends) return
    if (isMarked()) mark()
    else void this.signOut({ thisDevice: true })
  }

  private async postToEnter(path: string, body: object): Promise<Answer<SessionAnswer>> {
    const answer = await this.post<Entrance>(path, body)
    if (answer.error) return answer
    const { device_note, ...data } = answer.data
    this.store.setItem(NOTES, [device_note, ...this.notes()].slice(0, MOST_NOTES).join(' '))
    return { data, error: null }
  }

  private notes(): string[] {
    return this.store.getItem(NOTES)?.split(' ') ?? []
  }

  private post<T>(path: string, body: object): Promise<Answer<T>> {
    return this.ask(`/auth/v1/${path}`, { body, keepalive: true })
  }

  private read(): StoredSession | null {
    try {
      return JSON.parse(this.store.getItem(KEY) ?? 'null')
    } catch {
      return null
    }
  }

  private write(session: StoredSession | null) {
    if (session) this.store.setItem(KEY, JSON.stringify(session))
    else this.store.removeItem(KEY)
    this.notify()
  }

  /** Calls the listeners if the person or their address changed. Ignores renewals, which keep the renewal token. */
  private notify() {
    const session = this.read()
    if (!session && this.isArriving) return
    const former = this.known
    this.known = session
    if (former) this.wasBrief = !!former.until_browser_ends
    if (session?.renewal_token === former?.renewal_token) {
      if (session && former && session.email !== former.email) {
        for (const listener of [...this.addressListeners]) listener(former.email, session.email)
      }
      return
    }
    for (const listener of [...this.listeners])
      listener(session ? 'signed-in' : 'signed-out', withoutRenewalToken(session))
  }
}

const withoutRenewalToken = (session: Session | null): Session | null =>
  session && { access_token: session.access_token, email: session.email, was: session.was }

const withExpiry = ({ expires_in, ...session }: SessionAnswer): StoredSession => ({
  ...session,
  expires_at: Date.now() + expires_in * 1000,
})

/** Sets a mark that lasts until the browser closes: a cookie, and session storage where pages can't set cookies. */
function mark() {
  if (!globalThis.document) return
  // biome-ignore lint/suspicious/noDocumentCookie: the cookie store is missing in half of the browsers
  document.cookie = `${OPEN}=1; path=/; samesite=lax`
  try {
    sessionStorage.setItem(OPEN, '1')
  } catch {
    // If the browser forbids storage, the session ends with this page anyway.
  }
}

const isMarked = () =>
  !globalThis.document || document.cookie.includes(`${OPEN}=`) || sessionStorage.getItem(OPEN) !== null
