const faviconService = 'https://www.google.com/s2/favicons'

/** The icon of a website, 64 pixels wide. */
export const faviconOf = (domain: string) =>
  `${faviconService}?domain=${encodeURIComponent(domain)}&sz=64`
