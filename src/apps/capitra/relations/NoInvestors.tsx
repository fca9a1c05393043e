/*
 * Shows a placeholder for views that have no investors to work with, with the caller's text as its
 * description. The button that asks for a new investor gets its label only where the user may
 * edit.
 */
import { Users } from 'lucide-react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useDesk } from '../frame/desk.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/** In place of whatever is worked out from a round's investors. */
export function NoInvestors({ children }: { children: string }) {
  const { canEdit } = useFundraiseState()
  const { ask } = useDesk()
  return (
    <EmptyState
      icon={Users}
      title="No investors yet"
      description={children}
      actionLabel={canEdit ? 'Add investor' : undefined}
      onAction={() => ask({ kind: 'investor' })}
      className="m-auto"
    />
  )
}
