/** Saves an exercise's film to the device, under the exercise's name. */
import { downloadName } from '../../../domain/training/video-address.ts'
import { saveFile } from '../../ui/save-file.ts'
import { toast } from '../../ui/toast.ts'

/** A film that another site does not hand over is opened in a tab of its own. */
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
