/** Hands a story picture to the apps of the phone, or to its downloads where there is no way to them. */
import { settings } from '../../../settings.ts'
import { copyText } from '../../../ui/copy.ts'
import { saveFile } from '../../../ui/save-file.ts'
import { type ToastKind, toast } from '../../../ui/toast.ts'

interface Shared {
  /** "workout-summary.png" */
  fileName: string
  title: string
  /** The maker's handle follows it. */
  text: string
}

/** From the drawing to the notice of what came of it. It shows its own failure. */
export async function shareStory(
  draw: () => Promise<Blob>,
  { fileName, title, text }: Shared,
): Promise<void> {
  const { zvTag } = settings
  try {
    const file = new File([await draw()], fileName, { type: 'image/png' })
    // No story app lets another one tag an account: he pastes the handle himself.
    const isCopied = await copyTagHandle()
    const outcome = await shareSheet({ files: [file], title, text: `${text}${zvTag}`.trim() })
    if (outcome === 'none') {
      saveFile(file, fileName)
      say(
        isCopied
          ? `✓ התמונה נשמרה · 📋 ${zvTag} הועתק — הדבק בסטורי ותייג אותנו 🎁`
          : 'התמונה נשמרה — אפשר לשתף אותה באינסטגרם',
      )
    } else if (outcome === 'shared' && isCopied) {
      say(`📋 ${zvTag} הועתק — הדבק בסטורי כדי לתייג אותנו 🎁`)
    }
  } catch (error) {
    console.error(error)
    say('שגיאה ביצירת התמונה לשיתוף', 'err')
  }
}

const say = (text: string, kind?: ToastKind) => toast(text, kind, { seconds: 4 })

/**
 * `none`: this device can't share it. Drawing may also have outlasted the tap that allowed it, which the browser
 * then tells as a refusal.
 */
async function shareSheet(content: ShareData): Promise<'shared' | 'cancelled' | 'none'> {
  if (!navigator.canShare?.(content)) return 'none'
  try {
    await navigator.share(content)
    return 'shared'
  } catch (error) {
    const { name } = error as DOMException
    if (name === 'AbortError') return 'cancelled'
    if (name === 'NotAllowedError') return 'none'
    throw error
  }
}

/** The maker's handle, ready to be pasted. False when it was not copied, or there is none. */
const copyTagHandle = async (): Promise<boolean> => !!settings.zvTag && copyText(settings.zvTag)
