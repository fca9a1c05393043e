import { PostedEntryLink } from './PostedEntryLink.tsx'

/** An amount that leads to the entry behind it, where there is one. */
export const EntryAmount = ({ amount, entryId }: { amount: string; entryId: string | null }) => (
  <span className="tabular-nums">
    {entryId ? <PostedEntryLink id={entryId}>{amount}</PostedEntryLink> : amount}
  </span>
)
