/** The trainee's new post for the community. The draft stays until the post is stored. */
import { sb } from '../../../backend.ts'
import { refusal } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { upload } from '../../../shared/chat/upload.ts'
import { chooseFiles } from '../../../ui/choose-file.ts'
import { redraw, update } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { coachFreezeBlockedAsync } from '../../coach.ts'
import { app } from '../../state.ts'
import { feed } from './feed.ts'

interface Photo {
  file: File
  /** The photo's address once it is uploaded, so that a retry doesn't upload it again. */
  url: string | null
}

export const draft = { isOpen: false, text: '', photo: null as Photo | null }

export function openDraft(): void {
  draft.isOpen = true
  redraw()
  document.querySelector<HTMLElement>('#community-card textarea')?.focus()
}

export async function attachFeedPhoto(): Promise<void> {
  const [file] = await chooseFiles({ accept: 'image/*' })
  if (file) setPhoto({ file, url: null })
}

export const setPhoto = (photo: Photo | null): void => update(draft, { photo })

/** Publishes the post, without its photo if that can't be uploaded. A photo without text waits for the next try. */
export async function submitPost(): Promise<void> {
  if (await coachFreezeBlockedAsync()) return
  const { text, photo } = draft
  const content = text.trim() || null
  if (!content && !photo) return toast('כתוב משהו או צרף תמונה', 'err')
  const me = app.currentEmail
  let why = ''
  if (photo && !photo.url) {
    const { data, error } = await upload(me, photo.file, photo.file.name, 'feed')
    photo.url = data
    why = error?.message ?? ''
  }
  if (!content && !photo?.url) return toast(`התמונה לא הועלתה: ${why}`, 'err', { seconds: 5 })

  const answer = await once(
    sb
      .from('feed_posts')
      .insert({
        coach_email: app.clientData!.coach_email!,
        author_email: me,
        content,
        image_url: photo?.url ?? null,
      })
      .returning(),
  )
  if (refusal(answer, '') !== null) return toast('שגיאה בפרסום', 'err')
  const post = { ...answer.data![0]!, likedBy: [] }
  if (draft.text.startsWith(text)) draft.text = draft.text.slice(text.length) // the trainee may have typed more
  if (draft.photo === photo) draft.photo = null
  draft.isOpen = !!draft.text || !!draft.photo
  feed.change(app, (posts) => [post, ...posts.filter(({ id }) => id !== post.id)])
  if (photo && !post.image_url) toast(`הפוסט פורסם בלי התמונה: ${why}`, 'err', { seconds: 5 })
  else toast('פורסם לקהילה 🌐')
}
