/**
 * With an update, the files of a page that is open are gone, and what it opens next can't be loaded. The new page has
 * it, at the same address. Without a connection, or with a fault of its own, this page stays.
 */
export async function loadNewBuild(): Promise<void> {
  const entry = document.querySelector<HTMLScriptElement>('script[type="module"][src]')
  const served = await fetch('/', { cache: 'no-store' }).catch(() => undefined)
  const page = served?.ok ? await served.text() : ''
  const isOther = entry && !page.includes(new URL(entry.src).pathname)
  if (page.includes('id="root"') && isOther) location.reload()
}
