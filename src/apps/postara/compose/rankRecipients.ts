/*
 * Turns a mailbox's latest messages into a ranked list of people to suggest as recipients. The
 * hook reads message heads from the database, hands them to the ranking, and then drops the
 * mailbox's own address and automatic senders. Ranking merges people by lower-cased address,
 * counting sender, To and Cc alike. Until data is there, the hook gives an empty list.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { isObject, readList, readText } from '#lib/read.ts'

export interface RecipientSuggestion {
  email: string
  name: string
  count: number
  lastSeen: string
}

interface Head {
  from_email: string
  from_name: string | null
  to: unknown
  cc: unknown
  sent_at: string | null
  created_at: string
}

/** Whom a mailbox writes with most, and with whom lately. */
export function rankRecipients(messages: readonly Head[]): RecipientSuggestion[] {
  // Keyed by lower-cased address, so different spellings of one address share an entry. isNamed is
  // only needed while merging and is taken off at the end.
  const found = new Map<string, RecipientSuggestion & { isNamed: boolean }>()
  for (const { from_email, from_name, to, cc, sent_at, created_at } of messages) {
    // A message without a sending time counts from when its row was created.
    const at = sent_at ?? created_at
    const people = [
      { email: from_email, name: from_name },
      ...readList(to),
      ...readList(cc),
    ].filter(isObject)
    for (const person of people) {
      const email = readText(person.email, '').trim().toLowerCase()
      // Entries without a plausible address are skipped, such as a missing email, which was read
      // as an empty text.
      if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) continue
      const name = readText(person.name, '').trim()
      // The part before the @ serves as a name until a message brings a real one.
      const held = found.get(email) ?? {
        email,
        name: email.split('@')[0] || email,
        count: 0,
        lastSeen: at,
        isNamed: false,
      }
      held.count += 1
      // Times are compared as text, which follows time only while they share one format and
      // offset.
      if (at > held.lastSeen) held.lastSeen = at
      // The first real name stays. The hook passes the newest messages first, so that is the most
      // recent one.
      if (name && !held.isNamed) Object.assign(held, { name, isNamed: true })
      found.set(email, held)
    }
  }
  // Higher counts come first; among equal counts, whoever was seen later.
  return [...found.values()]
    .sort(
      (a, b) =>
        b.count - a.count || (a.lastSeen < b.lastSeen ? 1 : a.lastSeen > b.lastSeen ? -1 : 0),
    )
    .map(({ isNamed: _, ...each }) => each)
}

export const useRecipientSuggestions = (accountId: string | null, own = '', limit = 500) =>
  useQuery(
    tableQuery({
      key: ['postara-recipient-suggestions', accountId, limit],
      tables: [],
      enabled: accountId !== null,
      staleTime: 5 * 60_000,
      // Runs only when enabled, so accountId is not null here. The filter needs a separator after
      // the word: "bounce+7@" goes, "bouncer@" stays.
      read: async (signal) => {
        const rows = dataOf(
          await supabase
            .from('postara_messages')
            .select('from_email, from_name, to, cc, sent_at, created_at')
            .eq('account_id', accountId!)
            .order('sent_at', { ascending: false, nullsFirst: false })
            .limit(limit)
            .abortSignal(signal),
        )
        // Nobody writes to a program, or to themselves.
        return rankRecipients(rows ?? []).filter(
          ({ email }) =>
            email !== own.toLowerCase() &&
            !/^(no-?reply|mailer-daemon|bounces?)[@+._-]/.test(email),
        )
      },
    }),
  ).data ?? []
