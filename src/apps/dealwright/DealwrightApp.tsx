import { useAuth } from '#core/session/AuthProvider.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { DealwrightShell } from './DealwrightShell.tsx'
import { LiveCrm } from './records/LiveCrm.tsx'
import { SampleCrm } from './records/SampleCrm.tsx'

/** Customers and deals of a workspace; without an account, samples to try it on. */
export default function DealwrightApp() {
  const { user } = useAuth()
  const { currentWorkspace } = useWorkspace()
  if (!user || !currentWorkspace) {
    return (
      <SampleCrm>
        <DealwrightShell />
      </SampleCrm>
    )
  }
  return (
    <LiveCrm key={currentWorkspace.id} workspace={currentWorkspace} userId={user.id}>
      <DealwrightShell />
    </LiveCrm>
  )
}
