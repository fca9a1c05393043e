const key = 'offerly-visit'

/** By what the page's visits are told apart: one browsing session, and the page that led here. */
export function visitOf(): { session?: string; referrer: string } {
  const referrer = document.referrer.slice(0, 2000)
  try {
    const session = sessionStorage.getItem(key) ?? crypto.randomUUID()
    sessionStorage.setItem(key, session)
    return { session, referrer }
  } catch {
    // Browsers can be told to keep nothing.
    return { referrer }
  }
}
