/** Loads the posts of the coach's community, without those of people whom the trainee has blocked. */
import { sb } from '../../../backend.ts'
import { isThereAlready, succeeded } from '../../../rows/answers.ts'
import { parts, reading } from '../../../rows/reading.ts'
import { newestPosts, type Post, withLikes } from '../../../shared/community/posts.ts'
import { ask } from '../../../ui/ask.ts'
import { toast } from '../../../ui/toast.ts'
import { app, asTrainee } from '../../state.ts'

const NEWEST = 40

/** Kept for the whole app, not per day. If the list of blocked people fails to load, nobody counts as blocked. */
export const feed = reading((_app: typeof app) =>
  asTrainee(async (me) => {
    const [posts, blocks] = await Promise.all([
      newestPosts(app.clientData!.coach_email!, NEWEST),
      sb.from('user_blocks').select('blocked_email').eq('user_email', me),
    ])
    if (posts.error) return posts
    const known = parts()
    const blocked = new Set(known.part('מי חסום', blocks)?.map(({ blocked_email }) => blocked_email))
    return withLikes(
      posts.data.filter(({ author_email }) => !blocked.has(author_email)),
      known,
    )
  }),
)

export const loadFeed = () => feed.load(app)

/** Call when the trainee returns to the community: others may have posted. */
export const reloadFeed = (): unknown => feed.of(app) && loadFeed()

/** Adds or removes a like. It shows at once, and is undone if the request fails. */
export async function toggleLike({ id, likedBy }: Post): Promise<void> {
  const me = app.currentEmail
  const isLiked = !likedBy.includes(me)
  showLike(id, me, isLiked)
  const likes = sb.from('feed_likes')
  const { error } = isLiked
    ? await likes.insert({ post_id: id, user_email: me })
    : await likes.delete().eq('post_id', id).eq('user_email', me)
  if (!error || isThereAlready(error)) return
  showLike(id, me, !isLiked)
  toast('הלייק לא נשמר — נסה שוב', 'err')
}

const showLike = (id: number, me: string, isLiked: boolean): void =>
  feed.change(app, (posts) =>
    posts.map((post) => {
      if (post.id !== id) return post
      const others = post.likedBy.filter((one) => one !== me)
      return { ...post, likedBy: isLiked ? [...others, me] : others }
    }),
  )

export async function deletePost({ id }: Post): Promise<void> {
  if (!(await ask('למחוק את הפוסט?', { yes: 'מחק', danger: true }))) return
  const query = sb.from('feed_posts').delete().eq('id', id).eq('author_email', app.currentEmail)
  if (!succeeded(await query)) return
  feed.change(app, (posts) => posts.filter((post) => post.id !== id))
}
