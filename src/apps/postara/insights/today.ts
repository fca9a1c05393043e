/*
 * Works out what the card for today shows, without fetching anything. summarizeToday narrows the
 * threads to the current day and counts them, using most to rank senders and categories.
 * keywordWeights works apart from it and weighs the words of all threads it is given, whatever
 * their day.
 */
import { displayNameOf } from '../parts/people.ts'
import type { MailThread } from '../records/mail.ts'

/**
 * Equal counts go by name, so that the order doesn't hang on that of the input.
 */
const most = (names: readonly string[]) =>
  [...Map.groupBy(names, (name) => name)]
    .map(([name, all]) => ({ name, count: all.length }))
    .sort((a, b) => b.count - a.count || a.name.localeCompare(b.name))

type Seen = Pick<
  MailThread,
  'last_message_at' | 'is_read' | 'is_starred' | 'ai_priority' | 'participant_emails' | 'category'
>

/** What today brought. */
export function summarizeToday(threads: readonly Seen[], now = new Date()) {
  // Compares calendar days in local time. Threads without a last message are left out.
  const today = threads.filter(
    ({ last_message_at }) =>
      last_message_at && new Date(last_message_at).toDateString() === now.toDateString(),
  )
  const count = (passes: (thread: Seen) => boolean) => today.filter(passes).length
  // The first participant stands for the sender. A thread without participants yields an empty
  // string, which is filtered out but still counts in the total.
  const senders = today
    .map(({ participant_emails: [first = ''] }) => first.trim().toLowerCase())
    .filter(Boolean)
  const hour = now.getHours()
  return {
    total: today.length,
    unread: count(({ is_read }) => !is_read),
    starred: count(({ is_starred }) => is_starred),
    urgent: count(({ ai_priority }) => ai_priority === 'urgent' || ai_priority === 'important'),
    topSenders: most(senders)
      .slice(0, 3)
      .map(({ name, count: mails }) => ({ email: name, name: displayNameOf(name), count: mails })),
    topCategory:
      most(today.map(({ category }) => (category ?? 'primary').toLowerCase()))[0] ?? null,
    partOfDay: hour < 12 ? 'morning' : hour < 18 ? 'afternoon' : 'evening',
  } as const
}

/**
 * Common words that say nothing about a topic. They must be in lower case, since words are looked
 * up after lowercasing.
 */
const small = new Set(
  'the and for you your are with this that from have has was were will not but can our all out new about into they them their there here what when who how its his her she him been more than just now get got any one two also please thanks hello dear best regards fwd re www http https com'.split(
    ' ',
  ),
)

/** Of what a mailbox speaks: each word of a subject counts twice. */
export function keywordWeights(
  threads: readonly (Pick<MailThread, 'subject' | 'snippet'> & {
    messages?: readonly { body_text: string | null }[]
  })[],
): Map<string, number> {
  const weights = new Map<string, number>()
  // Adds up over all texts, and a repeated word counts each time: "invoice" once in a subject and
  // twice in a snippet weighs 2 + 1 + 1 = 4. Null texts add nothing, and words under three
  // characters are skipped.
  const add = (text: string | null, weight: number) => {
    for (const word of (text ?? '').toLowerCase().split(/\W+/))
      if (word.length >= 3 && !small.has(word)) weights.set(word, (weights.get(word) ?? 0) + weight)
  }
  for (const { subject, snippet, messages = [] } of threads) {
    add(subject, 2)
    add(snippet, 1)
    for (const { body_text } of messages) add(body_text, 1)
  }
  return weights
}
