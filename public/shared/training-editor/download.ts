/** Saves an exercise's demo video to the device, named after the exercise. */
import { downloadName } from '../../../domain/training/video-address.ts'
import { saveFile } from '../../ui/save-file.ts'
import { toast } from '../../ui/toast.ts'

/** Downloads the video. If its site doesn't allow that, opens it in a new tab instead. */
export async function downloadDemoVideo(address: string, exerciseName: string): Promise<void> {
  if (!address) return toast('אין סרטון להורדה', 'err')
  toast('מוריד סרטון...')
  try {
    const answer = await fetch(address)
    if (!answer.ok) throw new Error(answer.statusText)
    saveFile(await answer.blob(), downloadName(exerciseName))
  } catch {
    const link = { href: address, target: '_blank', rel: 'noopener' }
    Object.assign(document.createElement('a'), link).click()
  }
}
