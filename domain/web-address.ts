/** Accepts only http and https as links and image sources. Other schemes, such as "javascript:", could run code. */
export const isWebAddress = (address: unknown): address is string =>
  typeof address === 'string' && /^https?:\/\//i.test(address)
