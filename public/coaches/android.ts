/** Whoever reads this inside the phone app has it already: its installer for Android is not offered there. */
import { inAppShell } from '../device/app-shell.ts'

if (inAppShell()) for (const part of document.querySelectorAll('[data-android]')) part.remove()
