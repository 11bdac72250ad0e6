/** Only what lies on the web becomes a link or a picture's source: any other scheme could do more than show one. */
export const isWebAddress = (address: unknown): address is string =>
  typeof address === 'string' && /^https?:\/\//i.test(address)
