import { useLiveRows } from '#core/data/liveRows.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { ProjectList } from './ProjectList.tsx'
import { ProjectView } from './ProjectView.tsx'
import { useProjects } from './projects.ts'

const live = [
  'ledgra_projects',
  'ledgra_project_tasks',
  'ledgra_project_members',
  'ledgra_time_entries',
] as const

/** The list, or the project that the address names. */
export default function ProjectsPage() {
  const { companyId } = useCompanyContext()
  const { detail } = useFrame()
  const { query } = useProjects()
  useLiveRows(live, 'company_id', companyId)
  if (!detail) return <ProjectList />
  return (
    <QueryView query={query} isEmpty={() => false} failure="The project could not be loaded.">
      {(projects) => {
        const project = projects.find(({ id }) => id === detail)
        return project ? <ProjectView key={project.id} project={project} /> : <ProjectList />
      }}
    </QueryView>
  )
}
