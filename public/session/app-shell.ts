/**
 * Does the phone app show this page? Its shell serves the pages under an address scheme of its own, or leaves
 * its bridge to the phone on the page.
 */
export const inAppShell = (): boolean =>
  !['http:', 'https:', 'file:'].includes(location.protocol) || 'ZVShell' in globalThis
