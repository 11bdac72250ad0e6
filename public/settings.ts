/** The settings for pages. The server, or the build of the phone app, writes them into each page's head. */
export interface PageSettings {
  /** The backend's address. Empty if the backend serves this page itself. */
  backendUrl: string
  key: string
  adminEmail: string
  /** The phone number for links to a chat, as international digits. May be empty. */
  supportPhone: string
  /** The address of a help page. May be empty. */
  supportPage: string
  /** The platform's handle, shown on pictures for stories. May be empty. */
  zvTag: string
  siteUrl: string
  /** The product's own site. May be empty. */
  homePage: string
  /** The name of the chat bot that takes orders. May be empty. */
  shopBot: string
  pushAppId: string
  /** The public key for push subscriptions: only this installation can send notices to them. */
  webPushKey: string
}

export const settings: PageSettings = JSON.parse(document.getElementById('settings')?.textContent ?? '{}')
