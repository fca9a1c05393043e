/*
 * Keeps signatures and text snippets of a mailbox, and prepares a snippet for use. `rankSnippets`
 * picks those that fit what was typed, and `snippetVariables` gives the words for their
 * placeholders. Both work only on what they are given and read nothing themselves.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type MailSignature = Row<'postara_signatures'>
/** A piece of text to write again; with a subject, it is a whole template. */
export type MailSnippet = Row<'postara_templates'>

/**
 * Descending puts true before false, so a default signature comes first and the others follow by
 * name.
 */
export const signatures = defineRecords({
  table: 'postara_signatures',
  key: 'postara-signatures',
  scope: 'account_id',
  order: [
    ['is_default', 'desc'],
    ['name', 'asc'],
  ],
})

export const snippets = defineRecords({
  table: 'postara_templates',
  key: 'postara-snippets',
  scope: 'account_id',
  order: [['name', 'asc']],
})

export const useSignatures = (accountId: string | null) => signatures.useList(accountId).rows
export const useSnippets = (accountId: string | null) => snippets.useList(accountId).rows

interface Occasion {
  recipientEmail: string
  recipientName: string
  subject: string
  senderName: string
  senderEmail: string
  now?: Date
}

export type SnippetVariables = Partial<
  Record<
    | 'first_name'
    | 'recipient_name'
    | 'recipient_email'
    | 'subject'
    | 'date'
    | 'sender_name'
    | 'sender_email',
    string
  >
>

/** What stands for the names in double braces, without those that have nothing to say. */
export function snippetVariables({ now = new Date(), ...given }: Occasion): SnippetVariables {
  const email = given.recipientEmail.trim()
  const name = given.recipientName.trim()
  const local = email.split('@')[0]!
  // "Ann Lee" gives "Ann" as first name. The date is the day in UTC, which near midnight can
  // differ from the user's own.
  const all = {
    first_name: name.split(/\s+/)[0] || local,
    recipient_name: name || local,
    recipient_email: email,
    subject: given.subject.trim(),
    date: now.toISOString().slice(0, 10),
    sender_name: given.senderName.trim(),
    sender_email: given.senderEmail.trim(),
  }
  // An empty value loses its key, so a caller can tell "nothing to say" by the missing name.
  return Object.fromEntries(Object.entries(all).filter(([, value]) => value))
}

/** Those that fit what was typed after the slash, best first. */
export function rankSnippets<T extends Pick<MailSnippet, 'name' | 'subject'>>(
  all: readonly T[],
  query: string,
  limit = 8,
): T[] {
  const sought = query.trim().toLowerCase()
  if (!sought) return all.slice(0, limit)
  // From 0 to 4. For "inv", "Invoice" gets 3 for its start; "My invoice" gets 2, and 1 more if the
  // subject has it too. Equal scores go by name.
  const scoreOf = ({ name, subject }: T) => {
    const called = name.toLowerCase()
    const own = called.startsWith(sought) ? 3 : called.includes(sought) ? 2 : 0
    return own + Number(subject.toLowerCase().includes(sought))
  }
  return all
    .map((snippet) => ({ snippet, score: scoreOf(snippet) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || a.snippet.name.localeCompare(b.snippet.name))
    .slice(0, limit)
    .map(({ snippet }) => snippet)
}
