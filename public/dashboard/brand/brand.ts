/** His coach's branding: the colour of the app, and what this device's early pages show before the next sign-in. */
import { type Brand, brandOf, cacheBrandingForEarlyScreens } from '../../brand/brand.ts'
import { changed } from '../../ui/draw.ts'
import { coachOnceRead } from '../coaching/coach.ts'

/** Null until it was read, and for a trainee without a coach. */
export const branding = { brand: null as Brand | null }

export async function loadCoachBranding(): Promise<void> {
  const coach = await coachOnceRead()
  if (!coach) return
  const brand = brandOf(coach)
  branding.brand = brand
  cacheBrandingForEarlyScreens(coach)
  if (brand.color) document.documentElement.style.setProperty('--accent', brand.color)
  changed()
}
