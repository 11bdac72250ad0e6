/** Adds posts to the community of Roni's trainees. One breaks the rules and has been reported. */
import type { ISql as Sql } from 'postgres'
import type { Settings } from '../backend/settings.ts'
import { roni } from './coaches.ts'
import { at, hoursAgo } from './days.ts'
import { upload } from './files.ts'
import { address, nameOf, periods, type Trainee } from './trainees.ts'

/**
 * The table runs from the oldest post to the newest, and rows are inserted in that order. A
 * picture counts only together with `who`: without an author it is neither uploaded nor linked.
 */
interface Post {
  /** The coach wrote the post if this is missing. */
  who?: Trainee
  /**
   * Goes into `created_at` as it is, in either form from `days.ts`: a day and time in Israel, or
   * an ISO time from `hoursAgo`.
   */
  when: string
  text: string | null
  picture?: 'first-run' | 'lunch'
  likes: readonly Trainee[]
  reported?: { by: Trainee; reason: string }
}

// biome-ignore format: a table reads best with a post on each line
const posts: readonly Post[] = [
  { when: at(-9, '08:00'), text: 'ברוכים הבאים לקהילה 👋 כאן חוגגים, שואלים ומתלוננים על בולגריות. רק דבר אחד אסור: לוותר בשקט.', likes: ['dana', 'noam', 'shira', 'uri', 'hila'] },
  { who: 'shira', when: at(-5, '13:20'), text: 'ארוחת הצהריים מהתפריט, גרסת המשרד. שלושה אנשים כבר שאלו מאיפה הזמנתי 😌', picture: 'lunch', likes: ['rotem', 'adi', 'dana'] },
  { who: 'tomer', when: at(-3, '22:41'), text: 'מוכר אבקת חלבון בחצי מחיר, כמויות, רק במזומן. תכתבו לי בפרטי', likes: [], reported: { by: 'hila', reason: 'ספאם או פרסומת' } },
  { who: 'noam', when: at(-2, '19:05'), text: '120 בלחיצת חזה!! שנה וחצי חיכיתי לזה', likes: ['uri', 'guy', 'ido', 'dana', 'karin', 'itamar'] },
  { who: 'noga', when: at(-1, '06:48'), text: 'ריצה ראשונה של 10 ק"מ. מי היה מאמין 🙏', picture: 'first-run', likes: ['uri', 'dana', 'shira', 'rotem', 'adi', 'hila', 'zehava', 'michal'] },
  { when: hoursAgo(5), text: 'אתגר סוף השנה: 10,000 צעדים, 7 ימים ברצף.\nמי איתי? כתבו כאן כל ערב.', likes: ['svetlana', 'noga', 'zehava', 'karin'] },
]

export async function community(sql: Sql, settings: Settings) {
  // The upload and the post's `image_url` both take their path from here, so that the link leads
  // to the stored file. Shira's lunch gives `feed/`, her address, then `/lunch.webp`.
  const pathOf = (picture: string, who: Trainee) => `feed/${address(who)}/${picture}.webp`
  await upload(
    sql,
    settings,
    posts.flatMap(({ picture, who }) =>
      picture && who
        ? {
            file: `pictures/${picture}.webp`,
            bucket: 'client-files',
            path: pathOf(picture, who),
            owner_email: address(who),
          }
        : [],
    ),
  )
  // Posts go in one at a time, because likes and reports need the id that the database gives their
  // post.
  for (const { who, when, text, picture, likes, reported } of posts) {
    const author = who ? address(who) : roni
    const row = {
      coach_email: roni,
      author_email: author,
      author_name: who ? nameOfTrainee(who) : 'רוני לביא',
      content: text,
      image_url:
        picture && who ? `${settings.siteUrl}/storage/v1/public/client-files/${pathOf(picture, who)}` : null,
      created_at: when,
    }
    const [post] = await sql`insert into feed_posts ${sql(row)} returning id`
    const liked = likes.map((one) => ({ post_id: post!.id, user_email: address(one) }))
    // Tomer's post has no likes, and the insert helper can't take its columns from an empty list.
    if (liked.length) await sql`insert into feed_likes ${sql(liked)}`
    if (reported) {
      const report = { post_id: post!.id, reporter_email: address(reported.by), reason: reported.reason }
      // The report carries the post's author as well as the reporter: here Hila reports Tomer.
      await sql`insert into feed_reports ${sql({ ...report, post_author: author, coach_email: roni })}`
    }
  }
}

/**
 * Throws if the trainee has no entry in `periods`. In `fillExample` that rolls back the whole
 * transaction.
 */
const nameOfTrainee = (who: Trainee) => nameOf(periods.find(({ trainee }) => trainee === who)!.trainee)
