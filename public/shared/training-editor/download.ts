/** Saves an exercise's film to the device, under the exercise's name. */
import { downloadName } from '../../../domain/training/video-address.ts'
import { toast } from '../../ui/toast.ts'

/** A film that another site does not hand over is opened in a tab of its own. */
export async function downloadDemoVideo(address: string, exerciseName: string): Promise<void> {
  if (!address) return toast('אין סרטון להורדה', 'err')
  toast('מוריד סרטון...')
  try {
    const answer = await fetch(address)
    if (!answer.ok) throw new Error(answer.statusText)
    const file = URL.createObjectURL(await answer.blob())
    follow({ href: file, download: downloadName(exerciseName) })
    setTimeout(() => URL.revokeObjectURL(file), 5000)
  } catch {
    follow({ href: address, target: '_blank', rel: 'noopener' })
  }
}

const follow = (link: Partial<HTMLAnchorElement>): void =>
  Object.assign(document.createElement('a'), link).click()
