import { Check } from 'lucide-react'
import { Link } from 'react-router'
import { entryAddress } from '../../ledger/journal/useEntryPlace.ts'

/** The way to what a document posted. */
export const EntryLink = ({ id }: { id: string | null }) =>
  id && (
    <Link
      to={entryAddress(id)}
      className="inline-flex items-center gap-1 text-primary hover:underline"
    >
      <Check aria-hidden className="size-3.5" />
      JE linked
    </Link>
  )
