/** Database updates that the owner can run again by hand, newest first. */
import clientRecords from '../../../migrations/client_records.sql?raw'
import people from '../../../migrations/people.sql?raw'
import { replacingPolicies } from '../../../migrations/policies.ts'
import shop from '../../../migrations/shop.sql?raw'
import studioBookings from '../../../migrations/studio_bookings.sql?raw'

/**
 * Order matters: setup.ts uses the position as the choice's value and starts with index 0. The
 * last entry joins two files with a newline, so the end of one can't run into the start of the
 * other.
 */
export const DB_MIGRATIONS: readonly { name: string; sql: string }[] = [
  { name: '🧪 קטלוג החנות (2026-08-14)', sql: replacingPolicies(shop) },
  { name: '🚫 סימון היעדרות ע״י מאמן סטודיו (2026-08-13)', sql: replacingPolicies(studioBookings) },
  { name: '🏷️ מיתוג ואייקון (ישן — כנראה כבר הורץ)', sql: replacingPolicies(`${people}\n${clientRecords}`) },
]
