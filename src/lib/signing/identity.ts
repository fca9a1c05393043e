import { isObject, readList, readText } from '../read.ts'

/** How a signer showed who they are, from the identity that their signature was written with. */
export function identityInWords(identity: unknown, email: string): string {
  if (!isObject(identity)) return 'Not recorded'
  const by = readText(identity.handed_by, '') || 'the sender'
  const ways: Record<string, string> = {
    mail:
      identity.is_mailed === false
        ? `Opened the link made for ${email}, which was not mailed`
        : `Opened the link that was mailed to ${email}`,
    hand: `Opened a link that ${by} had handed over`,
    in_person: `Signed in person, on a device handed over by ${by}`,
    account: `Signed in to the account of ${email}${identity.is_confirmed ? '' : ', an address that was not confirmed by mail'}`,
  }
  const codes = readList(identity.codes)
  return [
    ways[readText(identity.way, '')] ?? 'Not recorded',
    codes.includes('email_code') && `typed a one-time code mailed to ${email}`,
    codes.includes('access_code') && 'typed the access code agreed with the sender',
  ]
    .filter(Boolean)
    .join(', ')
}
