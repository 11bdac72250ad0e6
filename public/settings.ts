/** The settings that every page carries; the server, or the app build, writes them into the page's head. */
export interface PageSettings {
  /** Address of the backend; empty when it serves this page itself. */
  backendUrl: string
  key: string
  adminEmail: string
  /** International digits, for a click-to-chat link; may be empty. */
  supportPhone: string
  /** Address of a page on getting help; may be empty. */
  supportPage: string
  /** The maker's handle on story pictures; may be empty. */
  zvTag: string
  siteUrl: string
  /** The product's own site, where people read about it; may be empty. */
  homePage: string
  /** The chat bot that takes orders; may be empty. */
  shopBot: string
  pushAppId: string
  /** What a browser is told when it subscribes to notices: only this installation may send them. */
  webPushKey: string
}

export const settings: PageSettings = JSON.parse(document.getElementById('settings')?.textContent ?? '{}')
