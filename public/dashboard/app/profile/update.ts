/** Fetches the app anew, for whoever has an old copy of it that got stuck. */
import { isReachable } from '../../../device/line.ts'
import { toast } from '../../../ui/toast.ts'

/** Without a line nothing would come in the place of this page. */
export async function forceAppUpdate(): Promise<void> {
  toast('🔄 מעדכן...', 'info')
  if (!(await isReachable())) return toast('אין חיבור לאינטרנט. האפליקציה לא עודכנה', 'err')
  try {
    for (const name of await caches.keys()) await caches.delete(name)
    for (const worker of await navigator.serviceWorker.getRegistrations()) await worker.unregister()
  } catch (error) {
    console.warn(error) // a browser without one of them
  }
  location.reload()
}
