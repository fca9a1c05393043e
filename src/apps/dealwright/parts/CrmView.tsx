import type { ReactNode } from 'react'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useCrm } from '../records/crm.ts'

interface CrmViewProps {
  /** For figures that would be wrong without them. */
  needsActivities?: boolean
  loading?: ReactNode
  children: () => ReactNode
}

/** Loading and failed are the same for every view of the deals. */
export function CrmView({ needsActivities, loading, children }: CrmViewProps) {
  const { query, activityQuery } = useCrm()
  const isWaiting = needsActivities && query.data !== undefined
  return (
    <QueryView
      query={isWaiting ? activityQuery : query}
      isEmpty={() => false}
      loading={loading}
      failure="Your deals could not be loaded."
    >
      {children}
    </QueryView>
  )
}
