import { Link } from 'react-router'
import { entryAddress } from './useEntryPlace.ts'

interface PostedEntryLinkProps {
  id: string
  children?: string
}

/** From a record to the entry that it posted. */
export const PostedEntryLink = ({ id, children = 'Journal entry' }: PostedEntryLinkProps) => (
  <Link to={entryAddress(id)} className="w-fit text-primary hover:underline">
    {children}
  </Link>
)
