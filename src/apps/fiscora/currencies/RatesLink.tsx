import { Link } from 'react-router'
import type { RecordLinkProps } from '#core/apps/RecordLink.tsx'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { rememberCompany } from '../frame/FinanceAppState.tsx'

/** From another app, which lacks a rate, to where those of the company are entered. */
export default function RatesLink({ companyId, children }: RecordLinkProps) {
  const { user } = useAuth()
  return (
    <Link
      to="/fiscora/currencies/rates"
      onClick={() => companyId && rememberCompany(user?.id, companyId)}
      className="text-primary hover:underline"
    >
      {children}
    </Link>
  )
}
