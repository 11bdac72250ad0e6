/**
 * Applies the coach's branding: the app's colour, logo, cover picture and tagline, and the name and icon of the
 * installed app. The device remembers it for the screens before the next sign-in.
 */
import {
  type Brand,
  brandOf,
  cacheBrandingForEarlyScreens,
  cachedBrand,
  uploadedFile,
} from '../../../brand/brand.ts'
import { applyPwaBranding } from '../../../brand/install.ts'
import { within } from '../../../device/connection.ts'
import { remember, remembered } from '../../../device/memory.ts'
import { changed } from '../../../ui/draw.ts'
import { coachRow } from '../../coach.ts'
import { app, type Coach } from '../../state.ts'

export const branding = {
  brand: null as Brand | null,
  /** Shown in the top bar. */
  logo: null as string | null,
  /** Shown behind the whole page. */
  cover: null as string | null,
  /** Shown under the logo. */
  tagline: '',
}

/** The logo's address. The remembered brand has only the app's icon if there is one. */
const LOGO = 'zv_brand_logo'

// Starts with the branding that this device remembers, so that neither colour nor logo change while it loads.
wear(cachedBrand())
branding.logo = uploadedFile(remembered(LOGO))

/** The app's start waits for this, but no longer than 3 seconds. */
export const loadCoachBranding = (): Promise<unknown> =>
  within(
    3,
    coachRow.whenKnown(app).then((coach) => {
      if (coach) applyBranding(coach)
      else if (coach === null) wear(null)
      if (coach !== undefined) remember(LOGO, branding.logo)
      changed()
    }),
  )

function applyBranding(coach: Coach): void {
  cacheBrandingForEarlyScreens(coach)
  wear(brandOf(coach))
  branding.logo = uploadedFile(coach.logo_url)
  branding.cover = uploadedFile(coach.cover_url)
  branding.tagline = coach.tagline?.trim() ?? ''
  applyPwaBranding(coach)
}

function wear(brand: Brand | null): void {
  Object.assign(branding, { brand, logo: null, cover: null, tagline: '' })
  const { style } = document.documentElement
  if (brand?.color) style.setProperty('--accent', brand.color)
  else style.removeProperty('--accent')
}
