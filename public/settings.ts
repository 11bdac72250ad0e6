/** The settings that every page carries; the server, or the app build, writes them into the page's head. */
export interface PageSettings {
  /** Address of the backend; empty when it serves this page itself. */
  backendUrl: string
  key: string
  adminEmail: string
  /** International digits, for a click-to-chat link; may be empty. */
  supportPhone: string
  siteUrl: string
  pushAppId: string
}

export const settings: PageSettings = JSON.parse(document.getElementById('settings')?.textContent ?? '{}')
