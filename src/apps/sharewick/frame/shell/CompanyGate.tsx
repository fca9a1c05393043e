import type { ReactNode } from 'react'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { useEquity } from '../EquityProvider.tsx'
import { useCompanyAccess } from '../settings/useCompanyAccess.ts'
import { useEquitySettings } from '../settings/useEquitySettings.ts'
import { CompanySwitcher } from './CompanySwitcher.tsx'
import { ShellFrame } from './ShellFrame.tsx'

/**
 * Waits until the company's settings are known: without them amounts would stand in a wrong currency,
 * and nobody could say who may see what.
 */
export function CompanyGate({ children }: { children: ReactNode }) {
  const { company } = useEquity()
  const { isLoading, error } = useCompanyAccess(company.id)
  const { refetch } = useEquitySettings(company.id)
  if (!isLoading && !error) return children
  return (
    <ShellFrame isPassing={isLoading}>
      <div className="w-58 shrink-0 border-r bg-card p-2">
        <CompanySwitcher />
        {isLoading && <ListSkeleton items={6} showAvatar={false} className="px-2 py-4" />}
      </div>
      {error && (
        <LoadFailure
          title={`The settings of ${company.name} could not be loaded.`}
          error={error}
          onRetry={refetch}
          className="m-auto"
        />
      )}
    </ShellFrame>
  )
}
