import { useState } from 'react'
import { useLocation } from 'react-router'
import { ViewContent } from '#core/frame/ViewContent.tsx'
import { EquityLoadingScreen } from '#core/start/EquityLoadingScreen.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { EquityProvider } from './frame/EquityProvider.tsx'
import { isLearningPath } from './frame/navigation/learningPath.ts'
import type { CreatedCompany } from './frame/onboarding/CompanySetup.tsx'
import { FirstRun } from './frame/onboarding/FirstRun.tsx'
import { WelcomeDialog } from './frame/onboarding/WelcomeDialog.tsx'
import { CompanyGate } from './frame/shell/CompanyGate.tsx'
import { CompanyShell } from './frame/shell/CompanyShell.tsx'
import { StartShell } from './frame/shell/StartShell.tsx'
import { TourProvider } from './frame/tour/TourProvider.tsx'
import { rememberCompany, useChosenCompany } from './frame/useChosenCompany.ts'
import { FollowRequest } from './investors/profile/FollowRequest.tsx'
import { useEquityCompanies } from './records/companies.ts'
import { screenAt } from './views.ts'

const LearningCentre = screenAt('learn')

/** The equity product: its frame around one company, or the way to a first one. */
export default function SharewickShell() {
  const { companies, isLoading, query } = useEquityCompanies()
  const { company, selectCompany } = useChosenCompany(companies)
  const { currentWorkspace, refreshWorkspaces, switchWorkspace } = useWorkspace()
  const isLearning = isLearningPath(useLocation().pathname)
  const [created, setCreated] = useState<CreatedCompany>()

  const enter = async (next: CreatedCompany) => {
    rememberCompany(next.workspaceId, next.id)
    setCreated(next)
    if (next.workspaceId === currentWorkspace?.id) return
    await refreshWorkspaces()
    switchWorkspace(next.workspaceId)
  }

  if (!company) {
    return (
      <StartShell isPassing={isLoading && !query.error}>
        {query.error ? (
          <LoadFailure
            title="Your companies could not be loaded."
            error={query.error}
            onRetry={query.refetch}
            className="m-auto"
          />
        ) : isLoading ? (
          <EquityLoadingScreen embedded />
        ) : isLearning && LearningCentre ? (
          <ViewContent place="learn" hasMargins={false}>
            <LearningCentre />
          </ViewContent>
        ) : (
          <FirstRun onCreated={enter} onOpenSample={selectCompany} />
        )}
        <FollowRequest />
      </StartShell>
    )
  }
  return (
    <EquityProvider
      key={company.id}
      company={company}
      companies={companies}
      selectCompany={selectCompany}
    >
      <TourProvider>
        <CompanyGate>
          <CompanyShell onCompanyCreated={enter} />
          <FollowRequest />
          {created?.id === company.id && (
            <WelcomeDialog company={created} onClose={() => setCreated(undefined)} />
          )}
        </CompanyGate>
      </TourProvider>
    </EquityProvider>
  )
}
