/** Hides the offer to install the Android app from people who read this page in the app. */
import { inAppShell } from '../device/app-shell.ts'

if (inAppShell()) for (const part of document.querySelectorAll('[data-android]')) part.remove()
