/** The trainee whose card is open, kept on this device: a reload opens him again. */
import { remember, remembered } from '../device/memory.ts'

const OPEN_CLIENT_KEY = 'zv_open_client'

export const rememberOpenClient = (email: string | null): void => remember(OPEN_CLIENT_KEY, email)
export const rememberedClient = (): string | null => remembered(OPEN_CLIENT_KEY)
