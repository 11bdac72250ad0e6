/** The trainee's own page: his coach at hand, and his account. */
import { sb } from '../backend.ts'
import { brandOf, cacheBrandingForEarlyScreens } from '../brand/brand.ts'
import { draw } from '../ui/draw.ts'
import { hideLoader } from '../ui/loading.ts'
import { failed, home } from './view.ts'

const COACH = 'name,phone,whatsapp_number,logo_url,brand_color,app_name,app_icon_url,icon_frame_color'

async function open(): Promise<void> {
  const session = await sb.auth.session()
  if (!session) return location.replace('/login/')
  const { email } = session
  const [trainee, coachRow] = await Promise.all([
    sb.from('clients').select('name,coach_email').eq('email', email).maybeOne(),
    sb.from('coaches').select('email').eq('email', email).maybeOne(),
  ])
  const error = trainee.error ?? coachRow.error
  if (error) return show(failed(email, open, error.message))
  void sb.rpc('update_own_last_seen')
  const isCoach = !!coachRow.data
  const coach = await coachOf(trainee.data?.coach_email)
  const brand = coach && brandOf(coach)
  if (brand?.color) document.documentElement.style.setProperty('--accent', brand.color)
  show(home({ email, name: trainee.data?.name, isTrainee: !!trainee.data, isCoach, coach, brand }))
}

/** His branding also stands on the pages that open before the next sign-in. */
async function coachOf(email: string | null | undefined) {
  if (!email) return null
  const { data: coach } = await sb.from('coaches').select(COACH).eq('email', email).maybeOne()
  if (coach) cacheBrandingForEarlyScreens(coach)
  return coach
}

function show(view: unknown): void {
  draw('page', view)
  hideLoader()
}

void open()
