import { isEmail } from '../email.ts'
import { isObject, readList, readText } from '../read.ts'

/** Somebody in a head of a mail. The name may be empty. */
export interface MailAddress {
  email: string
  name: string
}

/** Stored people, without what has no address. */
export const readAddresses = (value: unknown): MailAddress[] =>
  readList(value)
    .filter(isObject)
    .map(({ email, name }) => ({ email: readText(email, ''), name: readText(name, '') }))
    .filter(({ email }) => email)

/** "Ann Lee <ann@example.com>", or the address alone. */
export const writeAddress = ({ email, name }: MailAddress): string =>
  name ? `${name} <${email}>` : email

/**
 * What somebody typed or pasted into a field for people, such as "Ann <ann@example.com>, ben@example.com"; "wrong"
 * holds the pieces that are no address.
 */
export function parseAddresses(text: string): { people: MailAddress[]; wrong: string[] } {
  const people: MailAddress[] = []
  const wrong: string[] = []
  for (const piece of text.match(/(?:"[^"]*"|<[^>]*>|[^,;\n"<])+/g) ?? []) {
    const written = piece.trim()
    if (!written) continue
    const [, name = '', inside] = /^(.*?)<([^<>]*)>$/.exec(written) ?? []
    const email = (inside ?? written).trim()
    if (isEmail(email)) people.push({ email, name: name.trim().replace(/^"|"$/g, '') })
    else wrong.push(written)
  }
  return { people, wrong }
}
