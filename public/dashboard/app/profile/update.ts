/** Reloads the app without its caches, for trainees whose device is stuck on an old version. */
import { isReachable } from '../../../device/connection.ts'
import { toast } from '../../../ui/toast.ts'

/** Checks the connection first: offline, the reload would leave an empty page. */
export async function forceAppUpdate(): Promise<void> {
  toast('🔄 מעדכן...', 'info')
  if (!(await isReachable())) return toast('אין חיבור לאינטרנט. האפליקציה לא עודכנה', 'err')
  try {
    for (const name of await caches.keys()) await caches.delete(name)
    for (const worker of await navigator.serviceWorker.getRegistrations()) await worker.unregister()
  } catch (error) {
    console.warn(error) // some browsers block one of the two
  }
  location.reload()
}
