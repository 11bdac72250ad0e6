/** Remembers on this device whose card is open, so that a reload opens it again. */
import { remember, remembered } from '../device/memory.ts'

const OPEN_CLIENT_KEY = 'zv_open_client'

export const rememberOpenClient = (email: string | null): void => remember(OPEN_CLIENT_KEY, email)
export const rememberedClient = (): string | null => remembered(OPEN_CLIENT_KEY)
