/*
 * Holds a ready-made list of closing tasks, written in the order in which a round goes through its
 * phases: terms, documents, money, filings. Each entry is built by one small helper and has no id,
 * so whoever turns it into a record has to supply one.
 */
import type { CloseChecklistItem } from './closeTasks.ts'

/**
 * Sets every task to `open` and leaves assignee and due date unset. The phase is a plain string,
 * so the compiler won't catch a misspelt one: it has to be a key of `closeChecklistPhases`.
 */
const task = (phase: string, title: string, category: string, description: string) => ({
  phase,
  title,
  category,
  description,
  status: 'open',
})

/** What nearly every priced round has to do before it is closed. */
export const usualCloseTasks: readonly Omit<CloseChecklistItem, 'id'>[] = [
  task('terms', 'Sign the term sheet', 'Legal', 'With the day on which exclusivity ends.'),
  task(
    'terms',
    'Agree on the cap table after the round',
    'Equity',
    'SAFEs and notes converted, the pool included.',
  ),
  task(
    'documents',
    'Draft the share purchase agreement',
    'Legal',
    'Your lawyer writes, theirs comments.',
  ),
  task('documents', 'Amend the articles', 'Legal', 'The new class with its rights.'),
  task(
    'documents',
    'Board and shareholders approve',
    'Governance',
    'In the form that your articles ask for.',
  ),
  task('documents', 'Collect every signature', 'Legal', 'Those of earlier investors, too.'),
  task(
    'money',
    'Send the wire instructions by a safe way',
    'Bank',
    'Confirm the account by phone, on a number that you know.',
  ),
  task('money', 'Confirm each wire', 'Bank', 'Amount and reference, against the ledger.'),
  task(
    'filings',
    'File the new articles and shares',
    'Filing',
    'Within the days that your register allows.',
  ),
  task(
    'filings',
    'Issue the shares and update the cap table',
    'Equity',
    'Close the round in Sharewick.',
  ),
]
