import type { ReactNode } from 'react'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useCrm } from '../records/crm.ts'

interface CrmViewProps {
  loading?: ReactNode
  children: () => ReactNode
}

/** Loading and failed are the same for every view of the deals. */
export const CrmView = ({ loading, children }: CrmViewProps) => (
  <QueryView query={useCrm().query} loading={loading} failure="Your deals could not be loaded.">
    {children}
  </QueryView>
)
