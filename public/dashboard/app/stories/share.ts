/** Shares a story picture with the phone's apps, or saves it as a file if the browser can't share. */
import { settings } from '../../../settings.ts'
import { copyText } from '../../../ui/copy.ts'
import { saveFile } from '../../../ui/save-file.ts'
import { type ToastKind, toast } from '../../../ui/toast.ts'

interface Shared {
  /** For example "workout-summary.png". */
  fileName: string
  title: string
  /** The product's social media handle is appended. */
  text: string
}

/** Draws, shares and reports the result, including failures. */
export async function shareStory(
  draw: () => Promise<Blob>,
  { fileName, title, text }: Shared,
): Promise<void> {
  const { zvTag } = settings
  try {
    const file = new File([await draw()], fileName, { type: 'image/png' })
    // Other apps can't tag an account in a story, so the trainee pastes the handle.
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
    console.error('Story picture not shared:', error)
    say('שגיאה ביצירת התמונה לשיתוף', 'err')
  }
}

const say = (text: string, kind?: ToastKind) => toast(text, kind, { seconds: 4 })

/** Returns `none` if this device can't share. Browsers also refuse if drawing took too long after the tap. */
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

/** Copies the product's social media handle. Returns false if that failed or there is no handle. */
const copyTagHandle = async (): Promise<boolean> => !!settings.zvTag && copyText(settings.zvTag)
