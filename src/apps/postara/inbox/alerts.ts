/**
 * Picks from newly arrived mails those that may raise an alert. A muted thread is left out first,
 * whatever the account's settings say; an account without settings then lets the rest through.
 */
export interface AlertPrefs {
  enabled: boolean
  mute_until: string | null
  only_unread: boolean
  muted_senders: readonly string[]
}

interface Arrived {
  thread_id: string
  account_id: string
  is_read: boolean
  from_email: string | null
}

interface AlertOptions {
  mutedThreadIds: ReadonlySet<string>
  prefsByAccount: ReadonlyMap<string, AlertPrefs>
  now?: Date
}

/**
 * Both sides of the sender comparison go through this, so case and outer spaces don't matter.
 */
const plain = (email: string | null) => (email ?? '').trim().toLowerCase()

/** Those of the new mails that may tell of themselves. */
export const filterAlertMessages = <Mail extends Arrived>(
  messages: readonly Mail[],
  { mutedThreadIds, prefsByAccount, now = new Date() }: AlertOptions,
): Mail[] =>
  messages.filter((message) => {
    if (mutedThreadIds.has(message.thread_id)) return false
    const prefs = prefsByAccount.get(message.account_id)
    if (!prefs) return true
    // A mute ends at its very moment: a time equal to `now` no longer counts.
    const isMuted = prefs.mute_until !== null && new Date(prefs.mute_until) > now
    if (!prefs.enabled || isMuted || (prefs.only_unread && message.is_read)) return false
    const sender = plain(message.from_email)
    // A mail without a sender passes, or a blank entry among the muted senders would match it.
    return !sender || !prefs.muted_senders.some((each) => plain(each) === sender)
  })
