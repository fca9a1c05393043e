const key = 'orvane-look'
let style: HTMLStyleElement | undefined

function write(sheet: string): void {
  style ??= document.head.appendChild(document.createElement('style'))
  style.textContent = sheet
}

/** Shows a look, and keeps it for the first paint of the next start. An empty one is the usual look. */
export function showLook(sheet: string): void {
  if (sheet || style) write(sheet)
  try {
    if (sheet) localStorage.setItem(key, sheet)
    else localStorage.removeItem(key)
  } catch {
    // Without storage the look comes a moment later.
  }
}

/** Long before the page knows who is here, it looks as they left it. */
export function showKeptLook(): void {
  try {
    const sheet = localStorage.getItem(key)
    if (sheet) write(sheet)
  } catch {
    // The usual look, then.
  }
}
