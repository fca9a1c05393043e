import { readObject, readText } from '#lib/read.ts'
import { readEntry, removeEntries, writeEntry } from './visitStorage.ts'

/** How long a mailed code works where nobody says otherwise. */
export const codeMinutes = 10

export interface AwaitedCode {
  /** To whom it was mailed, as it was typed. */
  email: string
  /** The same, as the page may show it. */
  maskedEmail: string
  minutes: number
}

const letterMark = '#code-for='

/** The letter with the code leads back here, and its reader has read it: nothing else needs to be asked. */
function fromLetter(urlToken: string) {
  if (!location.hash.startsWith(letterMark)) return
  const email = new URLSearchParams(location.hash.slice(1)).get('code-for')
  history.replaceState(history.state, '', location.pathname + location.search)
  if (email) keepAwaitedCode(urlToken, { email, maskedEmail: email, minutes: codeMinutes })
}

/**
 * A code that was asked for and still works. People look for it in their mail, and phones drop the page meanwhile:
 * without this, they would ask for the next one, and never get in.
 */
export function awaitedCode(urlToken: string): AwaitedCode | undefined {
  fromLetter(urlToken)
  const { email, maskedEmail, until } = readObject(readEntry(urlToken, 'code'))
  const left = Date.parse(readText(until, '')) - Date.now()
  if (!(left > 0)) return undefined
  return {
    email: readText(email, ''),
    maskedEmail: readText(maskedEmail, ''),
    minutes: Math.ceil(left / 60_000),
  }
}

export function keepAwaitedCode(urlToken: string, { minutes, ...code }: AwaitedCode): void {
  const until = new Date(Date.now() + minutes * 60_000).toISOString()
  writeEntry(urlToken, 'code', { ...code, until })
}

export const forgetAwaitedCode = (urlToken: string): void => removeEntries(urlToken, 'code')
