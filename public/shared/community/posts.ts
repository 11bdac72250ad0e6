/** Reads the posts of a coach's community, and who likes them. */
import type { Tables } from '../../../backend/client/client.ts'
import { localPart } from '../../../domain/address.ts'
import { sb } from '../../backend.ts'
import { type Incomplete, parts } from '../../rows/reading.ts'

type Row = Tables['feed_posts']['row']
export type Post = Row & { readonly likedBy: readonly string[] }

/** Reads the latest `count` posts, newest first. */
export const newestPosts = (coach: string, count: number) =>
  sb.from('feed_posts').select().eq('coach_email', coach).order('created_at', 'desc').limit(count)

/** Adds the likes to the posts, with one request for all of them. */
export async function withLikes(
  posts: readonly Row[],
  { part, gathered } = parts(),
): Promise<Incomplete<readonly Post[]>> {
  const likedBy = new Map(posts.map(({ id }) => [id, [] as string[]]))
  if (posts.length) {
    const likes = await sb
      .from('feed_likes')
      .select('post_id,user_email')
      .in('post_id', [...likedBy.keys()])
    for (const { post_id, user_email } of part('הלייקים', likes) ?? []) likedBy.get(post_id)?.push(user_email)
  }
  return gathered(posts.map((post) => ({ ...post, likedBy: likedBy.get(post.id)! })))
}

export const authorOf = ({ author_name, author_email }: Row): string => author_name || localPart(author_email)
