import type { FunctionHost } from '../host.ts'
import { linkPlace } from '../mail/letterLinks.ts'
import { mailboxOf } from '../mail/mailbox.ts'

/** What this server can do for newsletters, and what is missing before any can go out. */
export function sendingState(host: FunctionHost) {
  const hasLinks = linkPlace(host) !== undefined
  const hasMailbox = mailboxOf(host.env) !== undefined
  const missing = !host.env('SMTP_HOST')
    ? 'No mail server is set up. Whoever runs this server names one in its settings.'
    : !hasLinks && !hasMailbox
      ? 'Readers must be able to unsubscribe: this server needs a public https address, or a mailbox for returned mail.'
      : null
  return {
    missing,
    /** Without a public address, links stay as they were written. */
    countsOpens: hasLinks,
    /** Without the mailbox, nobody hears of addresses that fail later on. */
    knowsBounces: hasMailbox,
  }
}
