/** Adds the coaches, one for each role, with their prices. */
import type { ISql as Sql } from 'postgres'
import type { Settings } from '../backend/settings.ts'
import { hoursAgo } from './days.ts'
import { upload } from './files.ts'

/** The senior coach whose panel the example fills. */
export const roni = 'roni@example.test'
/** Roni's deputy. */
export const yael = 'yael@example.test'
/** Owns the studio where some of Roni's trainees take classes. */
export const galit = 'galit@example.test'
/** Teaches at the studio. */
export const amit = 'amit@example.test'
/** A coach who also trains with Roni. */
export const sagi = 'sagi@example.test'

/** Has just signed up and brought a trainee. The owner has not approved her yet. */
export const noa = 'noa@example.test'

/** The studio's icon, logo and cover. */
async function pictures(sql: Sql, settings: Settings) {
  const pictures = { app_icon_url: 'icon', logo_url: 'logo', cover_url: 'cover' }
  const pathOf = (picture: string) => `${galit}/${picture}.webp`
  const uploads = Object.values(pictures).map((picture) => ({
    file: `pictures/studio-${picture}.webp`,
    bucket: 'coach-assets',
    path: pathOf(picture),
    owner_email: galit,
  }))
  await upload(sql, settings, uploads)
  const folder = `${settings.siteUrl}/storage/v1/public/coach-assets`
  return Object.fromEntries(
    Object.entries(pictures).map(([column, picture]) => [
      column,
      `${folder}/${encodeURIComponent(galit)}/${picture}.webp`, // as pages write it: it can follow a new address
    ]),
  )
}

export async function coaches(sql: Sql, settings: Settings) {
  const people = [
    { email: roni, name: 'רוני לביא', role: 'senior', phone: '052-5550101', created_at: hoursAgo(19_000) },
    {
      email: galit,
      name: 'גלית אדלר',
      role: 'studio_owner',
      phone: '054-5550102',
      created_at: hoursAgo(14_000),
    },
    { email: sagi, name: 'שגיא מור', role: 'senior', phone: '050-5550103', created_at: hoursAgo(6_000) },
    { email: amit, name: 'עמית ברק', role: 'regular', phone: '052-5550104', created_at: hoursAgo(5_000) },
    { email: yael, name: 'יעל סגל', role: 'regular', phone: '053-5550105', created_at: hoursAgo(8_000) },
    {
      email: noa,
      name: 'נועה שקד',
      role: 'pending',
      phone: '058-5550106',
      created_at: hoursAgo(20),
    },
  ]
  await sql`insert into coaches ${sql(people)}`

  await sql`update coaches set ${sql({
    plan_prices: sql.json({
      'ליווי חודשי': 800,
      'ליווי 3 חודשים': 2100,
      'ליווי 4 חודשים': 2680,
      'ליווי חצי שנה': 3900,
      'ליווי שנתי': 7200,
    }),
    plans: sql.json({
      bit_link: '',
      plan_1: { price: 800, desc: 'תוכנית אימונים ותפריט אישיים\nצ׳אט פתוח ועדכון שבועי', gender: 'all' },
      plan_3: {
        price: 2100,
        desc: 'כל מה שבליווי החודשי\nפגישת מדידות בכל חודש',
        gender: 'all',
        featured: true,
      },
      plan_6: { price: 3900, desc: 'חצי שנה שלמה של שינוי\nשתי פגישות בחודש', gender: 'all' },
      extra_plans: [{ months: 12, price: 7200, desc: 'למי שזה אורח חיים', gender: 'all' }],
    }),
    biz_type: 'exempt',
    biz_number: '040555012',
    biz_address: 'הרצל 48, רחובות',
    biz_phone: '052-5550101',
    referral_code: 'CO7RLV2',
    referral_enabled: true,
    referral_reward: 'שבועיים מתנה',
    recommended_rank: 1,
    recommended_note: 'ליווי אישי לכוח ולירידה במשקל',
  })} where email = ${roni}`

  await sql`update coaches set ${sql({
    plan_prices: sql.json({ 'ליווי חודשי': 650, 'ליווי 3 חודשים': 1800 }),
    biz_type: 'licensed',
    biz_number: '515550127',
    biz_address: 'האורגים 12, רחובות',
    app_name: 'סטודיו גלית',
    tagline: 'זזות ביחד',
    brand_color: '#a78bfa',
    icon_frame_color: '#6d4bd8',
    ...(await pictures(sql, settings)),
  })} where email = ${galit}`

  await sql`update coaches set referred_by_code = 'CO7RLV2', acq_source = 'friend', acq_ref = ${roni}
    where email = ${noa}`
}
