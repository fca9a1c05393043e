import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { suiteApps } from '#core/apps/suiteApps.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { rememberCompany } from '../../frame/FinanceAppState.tsx'
import { entryAddress } from './useEntryPlace.ts'

interface EntryLinkProps {
  companyId: string
  entryId: string
  children: ReactNode
}

/** From another app to an entry in the books of its company. Nothing where the finance app isn't part of the page. */
export function EntryLink({ companyId, entryId, children }: EntryLinkProps) {
  const { user } = useAuth()
  if (!suiteApps().some(({ id }) => id === 'fiscora')) return null
  return (
    <Link
      to={entryAddress(entryId)}
      onClick={() => rememberCompany(user?.id, companyId)}
      className="text-primary hover:underline"
    >
      {children}
    </Link>
  )
}
