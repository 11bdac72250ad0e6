/**
 * Tells whether a link leads to a file that was uploaded here. Pages load no other pictures, videos or sound from
 * people's rows: whoever chose the address would learn who looks at it, when and from where. The link may name any host,
 * because the client library replaces it with this server's (`withLinksTo`).
 */
export const isUploadedFile = (address: unknown): address is string =>
  typeof address === 'string' && /^https?:\/\/[^\s/"'\\@?#]+\/storage\/v1\/public\//.test(address)
