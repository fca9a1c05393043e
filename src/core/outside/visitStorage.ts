/**
 * What a portal keeps in its window: the session of a link and its latest answers. All of it ends with
 * the window, since the device may be borrowed.
 */
const prefix = (urlToken: string) => `sharewick-portal:${urlToken}:`

export function readEntry(urlToken: string, name: string): unknown {
  try {
    return JSON.parse(sessionStorage.getItem(prefix(urlToken) + name) ?? 'null')
  } catch {
    return null
  }
}

export function writeEntry(urlToken: string, name: string, value: unknown): void {
  try {
    sessionStorage.setItem(prefix(urlToken) + name, JSON.stringify(value))
  } catch {
    // Without storage the page works on, and asks again next time.
  }
}

export function removeEntries(urlToken: string, name: string): void {
  try {
    const start = prefix(urlToken) + name
    for (const key of Object.keys(sessionStorage)) {
      if (key.startsWith(start)) sessionStorage.removeItem(key)
    }
  } catch {
    // Nothing could be stored either.
  }
}
