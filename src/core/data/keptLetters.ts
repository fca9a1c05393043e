import { readFilled, readObject } from '#lib/read.ts'
import { pageSettings } from './pageSettings.ts'

/**
 * Where a letter lies that no mail server took, by what the backend says of it; nothing where one did.
 * The backend keeps such letters as files, and names their folder only to someone at the same machine.
 */
export function keptLetterText(answer: unknown): string | undefined {
  const { mail_kept: isKept, mail_folder } = readObject(answer)
  if (isKept !== true) return undefined
  const folder = readFilled(mail_folder)
  return folder
    ? `No mail server is set up, so the letter was kept on this computer. Open the newest file in ${folder}`
    : 'No mail server is set up, so the letter was kept with the backend. Ask whoever runs it.'
}

/** The same for a letter that was just not sent. */
export async function whereLetterLies(): Promise<string> {
  const { url, anonKey } = pageSettings()
  const answer = await fetch(`${url}/auth/v1/letters`, { headers: { apikey: anonKey } })
    .then((response) => response.json())
    .catch(() => undefined)
  return keptLetterText(answer) ?? 'No mail server is set up, so nobody got the letter.'
}
