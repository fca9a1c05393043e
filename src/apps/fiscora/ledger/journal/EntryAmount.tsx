import { Link } from 'react-router'
import { entryAddress } from './useEntryPlace.ts'

/** An amount that leads to the entry behind it, where there is one. */
export function EntryAmount({ amount, entryId }: { amount: string; entryId: string | null }) {
  return entryId ? (
    <Link
      to={entryAddress(entryId)}
      title="Show the journal entry"
      className="text-primary tabular-nums hover:underline"
    >
      {amount}
    </Link>
  ) : (
    <span className="tabular-nums">{amount}</span>
  )
}
