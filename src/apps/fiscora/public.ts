/** What other apps may ask of the finance app. */

export { EntryLink } from './ledger/journal/EntryLink.tsx'
export { postingChanges } from './ledger/journal/entries.ts'
