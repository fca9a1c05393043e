import { FileSignature } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { FailedView } from '../parts/FailedView.tsx'
import { viewSkeleton } from '../parts/skeletons/viewSkeleton.tsx'
import { useAgreementPlaces } from '../parts/useAgreementPlaces.ts'
import { useAgreementTotals } from '../records/agreements.ts'
import { AgreementFigures } from './AgreementFigures.tsx'
import { ChangedLately } from './ChangedLately.tsx'
import { EndsSoon } from './EndsSoon.tsx'
import { ForYou } from './ForYou.tsx'
import { WaitingPeople } from './WaitingPeople.tsx'

/** What waits, for whom, and until when. */
export default function InksealDashboard() {
  const { open } = useFrame()
  const { currentWorkspace } = useWorkspace()
  const { newAgreement } = useAgreementPlaces()
  const totals = useAgreementTotals(currentWorkspace?.id)
  if (!totals.data) {
    return totals.error ? (
      <FailedView
        title="The agreements could not be loaded."
        error={totals.error}
        onRetry={totals.refetch}
      />
    ) : (
      viewSkeleton('dashboard')
    )
  }
  if (totals.data.all === 0) {
    return (
      <EmptyState
        icon={FileSignature}
        title="Nothing to sign yet"
        description="Once agreements are out, this shows what waits for whom."
        command={newAgreement}
        secondaryAction={
          newAgreement.available
            ? { label: 'Browse templates', onClick: () => open('templates') }
            : undefined
        }
        className="m-auto"
      />
    )
  }
  return (
    <div className="@container flex w-full flex-col gap-6">
      <AgreementFigures totals={totals.data} />
      <ForYou count={totals.data.mine} />
      <div className="grid @4xl:grid-cols-[3fr_2fr] items-start gap-6">
        <WaitingPeople />
        <div className="flex min-w-0 flex-col gap-6">
          <EndsSoon />
          <ChangedLately />
        </div>
      </div>
    </div>
  )
}
