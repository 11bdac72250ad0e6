import { FunctionError } from '../function.ts'

/**
 * Lets nobody manage accounts on a device that will be signed out soon, because somebody corrected the address. It may
 * belong to another person, who could move the accounts to their own mailbox.
 */
export function refuseEndingDevice(isEnding: boolean): void {
  if (isEnding) throw new FunctionError(403, 'הכתובת שלך תוקנה. כדי לעשות את זה, היכנס בקישור למייל')
}
