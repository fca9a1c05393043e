import { pageSettings } from '#core/data/pageSettings.ts'
import { callOutside } from '#core/outside/callOutside.ts'
import type { CeremonyPage } from '#lib/signing/ceremony.ts'

const keyOf = (token: string) => `sign ${token}`

/** Keeps what a code has opened for as long as the tab is open. */
export const keepSession = (token: string, session: string) =>
  sessionStorage.setItem(keyOf(token), session)

export const callCeremony = <T = CeremonyPage>(
  token: string,
  action: string,
  values: object = {},
) =>
  callOutside<T>('inkseal-ceremony', {
    body: { token, action, ...values },
    session: sessionStorage.getItem(keyOf(token)) ?? undefined,
    failure: 'Something went wrong. Please try again.',
  })

/** Fetches the agreement's file while the page is still being drawn. */
function fetchFile({ agreement }: CeremonyPage): void {
  if (!agreement?.file) return
  const link = document.createElement('link')
  Object.assign(link, { rel: 'preload', as: 'fetch', crossOrigin: 'anonymous' })
  link.href = pageSettings().url + agreement.file
  document.head.append(link)
}

let first: { token: string; page: Promise<CeremonyPage> } | undefined

/** Asks for the page while its code is still on the way. */
export function askEarly(): void {
  const token = location.pathname.split('/')[2]
  // Both the page's entry and its route load it.
  if (!token || first) return
  first = { token, page: callCeremony(token, 'open') }
  first.page.then(fetchFile, () => {})
}

/** The page as it is now; the first time, what was asked for early. */
export function openCeremony(token: string): Promise<CeremonyPage> {
  const page = first?.token === token ? first.page : callCeremony(token, 'open')
  first = undefined
  return page
}
