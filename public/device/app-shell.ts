/**
 * The phone app's shell, as the pages inside it see it: push notices, the health store and the calendar of the
 * device. In a browser none of them is there, and each question here answers null.
 */

export interface DevicePush {
  start(appId: string): Promise<void>
  /** Asks the person; settles when he has answered. */
  requestPermission(): Promise<boolean>
  subscriptionId(): Promise<string | null>
  onChange(listener: () => void): void
}

/** Answers sums of a day; or, in older shells, single records. */
export type DeviceHealth =
  | {
      isAvailable?(): Promise<boolean>
      requestPermission?(read: ('steps' | 'workouts')[]): Promise<void>
      stepsByDay(from: Date, to: Date): Promise<{ value: number }[]>
    }
  | {
      requestPermission?(read: ('steps' | 'weight' | 'sleep')[]): Promise<void>
      records(kind: 'steps', from: Date, to: Date): Promise<{ count?: number; value?: number }[]>
      /** `at`: milliseconds since 1970. */
      records(kind: 'weight', from: Date, to: Date): Promise<{ kilograms?: number; at?: number }[]>
    }

export interface CalendarEvent {
  /** The same from one sync to the next, so that an event is moved and not doubled. */
  key: string
  title: string
  /** Milliseconds since 1970. */
  start: number
  end: number
  location?: string
  /** The call's address, of a meeting by video. */
  url?: string
  notes: string
  /** Seconds from the start; reminders before it are negative. */
  alarms: number[]
  /** Repeats every week. */
  weekly?: boolean
}

interface DeviceCalendar {
  native: boolean
  status(): Promise<{ status: string }>
  request(): Promise<{ status: 'granted' | 'denied' | 'writeOnly' }>
  /** Brings the device's calendar in line with the whole list. */
  sync(events: CalendarEvent[]): Promise<boolean>
  /** Removes every event that came from here. */
  clear(): Promise<void>
}

interface Shell {
  ZVShell?: { push?: DevicePush; health?: DeviceHealth }
  ZVCalendar?: DeviceCalendar
}

const shell = globalThis as Shell

/** Served under an address scheme of the shell's own, or with its bridge in the page. */
export const inAppShell = (): boolean =>
  !['http:', 'https:', 'file:'].includes(location.protocol) || shell.ZVShell !== undefined

/** May come later than the page: while it is null in the app, ask again. */
export const devicePush = (): DevicePush | null => shell.ZVShell?.push ?? null

export const deviceHealth = (): DeviceHealth | null => shell.ZVShell?.health ?? null

export const deviceCalendar = (): DeviceCalendar | null =>
  shell.ZVCalendar?.native ? shell.ZVCalendar : null
