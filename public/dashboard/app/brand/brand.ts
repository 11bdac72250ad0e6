/**
 * His coach's branding: colour, logo, cover and words of the app, the name and icon under which it installs, and
 * what this device's early pages show before the next sign-in.
 */
import {
  type Brand,
  brandOf,
  cacheBrandingForEarlyScreens,
  cachedBrand,
  webAddress,
} from '../../../brand/brand.ts'
import { applyPwaBranding } from '../../../brand/install.ts'
import { within } from '../../../device/line.ts'
import { changed } from '../../../ui/draw.ts'
import { app, type Coach } from '../../state.ts'
import { coachRow } from '../coaching/coach.ts'

export const branding = {
  brand: null as Brand | null,
  /** In the top bar. */
  logo: null as string | null,
  /** Behind the whole page. */
  cover: null as string | null,
  /** Under the logo. */
  tagline: '',
}

// What this device knew last, so that the app doesn't change its colour under his eyes at each start.
wear(cachedBrand())
branding.logo = branding.brand?.icon ?? null

/** The start waits for it a moment, and not for a line that is dead. */
export const loadCoachBranding = (): Promise<unknown> =>
  within(
    3,
    coachRow.whenKnown(app).then((coach) => {
      if (coach) applyBranding(coach)
      else if (coach === null) wear(null)
      changed()
    }),
  )

function applyBranding(coach: Coach): void {
  cacheBrandingForEarlyScreens(coach)
  wear(brandOf(coach))
  branding.logo = webAddress(coach.logo_url)
  branding.cover = webAddress(coach.cover_url)
  branding.tagline = coach.tagline?.trim() ?? ''
  applyPwaBranding(coach)
}

function wear(brand: Brand | null): void {
  Object.assign(branding, { brand, logo: null, cover: null, tagline: '' })
  const { style } = document.documentElement
  if (brand?.color) style.setProperty('--accent', brand.color)
  else style.removeProperty('--accent')
}
