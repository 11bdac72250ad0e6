/**
 * What the phone app's shell offers to the pages inside it: push notifications, health data and the device's calendar.
 * In a browser all three are missing, and their functions here return null.
 */

export interface DevicePush {
  start(appId: string): Promise<void>
  /** Asks the user, and resolves once they have answered. */
  requestPermission(): Promise<boolean>
  subscriptionId(): Promise<string | null>
  onChange(listener: () => void): void
}

/** Newer shells return daily totals, older ones single records. */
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
  /** Must stay the same between syncs, so that a changed event is moved and not duplicated. */
  key: string
  title: string
  /** Milliseconds since 1970. */
  start: number
  end: number
  location?: string
  /** The link to a video meeting. */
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
  /** Makes the device's calendar match `events`, which must be the complete list. */
  sync(events: CalendarEvent[]): Promise<boolean>
  /** Removes every event that `sync` created. */
  clear(): Promise<void>
}

interface Shell {
  ZVShell?: { push?: DevicePush; health?: DeviceHealth }
  ZVCalendar?: DeviceCalendar
}

const shell = globalThis as Shell

/** True inside the phone app: its shell uses a URL scheme of its own, or adds its bridge object to the page. */
export const inAppShell = (): boolean =>
  !['http:', 'https:', 'file:'].includes(location.protocol) || shell.ZVShell !== undefined

/** The shell may provide it only after the page has loaded: while this is null in the app, ask again. */
export const devicePush = (): DevicePush | null => shell.ZVShell?.push ?? null

export const deviceHealth = (): DeviceHealth | null => shell.ZVShell?.health ?? null

export const deviceCalendar = (): DeviceCalendar | null =>
  shell.ZVCalendar?.native ? shell.ZVCalendar : null
