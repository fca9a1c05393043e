import { Link } from 'react-router'
import type { RecordLinkProps } from '#core/apps/RecordLink.tsx'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { rememberCompany } from '../../frame/FinanceAppState.tsx'
import { entryAddress } from './useEntryPlace.ts'

/** From another app to an entry in the books of its company. */
export default function EntryLink({ id, companyId, children }: RecordLinkProps) {
  const { user } = useAuth()
  return (
    <Link
      to={entryAddress(id)}
      onClick={() => companyId && rememberCompany(user?.id, companyId)}
      className="text-primary hover:underline"
    >
      {children}
    </Link>
  )
}
