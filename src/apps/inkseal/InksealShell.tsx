import { lazy, Suspense } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { useSidebarMode } from '#core/frame/useSidebarMode.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { MobileBottomNav } from './frame/MobileBottomNav.tsx'
import { ShellControls } from './frame/ShellControls.tsx'
import { goKeys } from './frame/shortcuts.ts'
import { useNavBadges } from './frame/useNavBadges.ts'
import { AgreementSearch } from './search/AgreementSearch.tsx'
import { views } from './views.ts'

const NewAgreement = lazy(() => import('./sending/NewAgreement.tsx'))

/** The e-signature app: its places around the agreements of one workspace. */
export default function InksealShell() {
  const { currentWorkspace } = useWorkspace()
  useLiveRows(['inkseal_documents'], 'workspace_id', currentWorkspace?.id)
  return (
    <AppFrame
      app="inkseal"
      keys={goKeys}
      search={<AgreementSearch />}
      groups={views}
      badges={useNavBadges()}
      sidebar={useSidebarMode('inkseal', true)}
      buttons={
        <>
          <ShellControls />
          <Suspense>
            <NewAgreement />
          </Suspense>
        </>
      }
      bottomBar={<MobileBottomNav />}
    />
  )
}
