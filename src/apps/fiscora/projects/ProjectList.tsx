import { useQuery } from '@tanstack/react-query'
import { FolderKanban, FolderPlus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Bar } from '#core/ui/Bar.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { budgetLevel, hasBudget, percentUsed } from '#lib/projects/budgetUse.ts'
import { projectStatuses, projectStatusLabels } from '#lib/projects/projectStatus.ts'
import { matchesSearch } from '#lib/text.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { NoRows } from '../kit/NoRows.tsx'
import { budgetColors } from './budgetColors.ts'
import { ProjectDialog } from './ProjectDialog.tsx'
import { ProjectStatusBadge } from './ProjectStatus.tsx'
import { projectCommands } from './projectCommands.ts'
import { type FinanceProject, projectFigures, useProjects } from './projects.ts'

const statusFilters = [
  { value: 'all', label: 'All statuses' },
  ...projectStatuses.map((value) => ({ value, label: projectStatusLabels[value] })),
]

export function ProjectList() {
  const { companyId } = useCompanyContext()
  const { money, figure } = useFinanceFormats()
  const { open } = useFrame()
  const canEdit = useMay('edit')
  const { query, projects, stats } = useProjects()
  const { data: figures } = useQuery(projectFigures(companyId))
  const [search, setSearch] = useState('')
  const [status, setStatus] = useState('all')
  const [edited, setEdited] = useState<FinanceProject | 'new'>()
  const add: Command = {
    id: 'project.add',
    label: 'New project',
    icon: FolderPlus,
    shortcut: 'n',
    available: canEdit,
    run: () => setEdited('new'),
  }
  useCommands([add])

  const shown = useMemo(
    () =>
      projects.filter(
        (project) =>
          (status === 'all' || project.status === status) &&
          matchesSearch(search, [project.name, project.contact_name, project.description]),
      ),
    [projects, search, status],
  )
  const columns = useMemo<Column<FinanceProject>[]>(() => {
    const cost = ({ id }: FinanceProject) =>
      (figures?.[id]?.labor_cost ?? 0) + (figures?.[id]?.expenses_total ?? 0)
    const used = (project: FinanceProject) => percentUsed(cost(project), project)
    const amount = (
      id: string,
      header: string,
      value: (project: FinanceProject) => number,
    ): Column<FinanceProject> => ({
      id,
      header,
      width: 112,
      align: 'right',
      sort: value,
      cell: (project) => (figures ? money(value(project)) : ''),
    })
    return [
      { id: 'name', header: 'Project', sort: ({ name }) => name, cell: ({ name }) => name },
      {
        id: 'customer',
        header: 'Customer',
        sort: ({ contact_name }) => contact_name,
        cell: ({ contact_name }) => contact_name,
      },
      {
        id: 'status',
        header: 'Status',
        width: 105,
        sort: (project) => project.status,
        cell: (project) => <ProjectStatusBadge status={project.status} />,
      },
      amount('cost', 'Cost', cost),
      {
        id: 'budget',
        header: 'Budget used',
        width: 130,
        align: 'right',
        sort: used,
        cell: (project) =>
          figures &&
          hasBudget(project) && (
            <span
              className="flex items-center justify-end gap-2"
              title={money(project.budget ?? 0)}
            >
              <Bar
                fraction={used(project) / 100}
                color={budgetColors[budgetLevel(used(project), project)]}
                className="w-14"
              />
              <span className="w-12">{figure(used(project), 0)}%</span>
            </span>
          ),
      },
      amount('invoiced', 'Invoiced', ({ id }) => figures?.[id]?.invoiced_total ?? 0),
      amount('unbilled', 'To bill', ({ id }) => figures?.[id]?.unbilled_total ?? 0),
      {
        id: 'hours',
        header: 'Hours',
        width: 95,
        align: 'right',
        sort: ({ id }) => figures?.[id]?.logged_hours ?? 0,
        cell: ({ id }) => figures && figure(figures[id]?.logged_hours ?? 0, 1),
      },
    ]
  }, [figures, money, figure])

  return (
    <>
      {projects.length > 0 && (
        <>
          <FigureRow>
            <Figure
              label="Active"
              value={stats.active}
              detail={`${stats.onHold} on hold, ${stats.completed} completed`}
            />
            <Figure label="Budgets" value={money(stats.totalBudget)} />
            <Figure
              label="Hours to bill"
              value={money(
                Object.values(figures ?? {}).reduce((all, each) => all + each.unbilled_total, 0),
              )}
            />
          </FigureRow>
          <Toolbar>
            <SearchField label="Search projects" value={search} onValueChange={setSearch} />
            <Select
              aria-label="Status"
              className="w-36"
              value={status}
              options={statusFilters}
              onValueChange={setStatus}
            />
            {canEdit && (
              <CommandButton command={add} size="sm" variant="default" className="ml-auto" />
            )}
          </Toolbar>
        </>
      )}
      <DataTable
        label="Projects"
        columns={columns}
        rows={query.data && shown}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ id }) => open(`projects/${id}`)}
        rowCommands={
          canEdit ? (project) => projectCommands(project, () => setEdited(project)) : undefined
        }
        empty={
          <NoRows
            icon={FolderKanban}
            name="projects"
            isFiltered={projects.length > 0}
            description="Keep the work for a customer together: its people, tasks, hours and costs."
            command={add}
          />
        }
      />
      {edited && (
        <ProjectDialog
          project={edited === 'new' ? undefined : edited}
          onSaved={(id) => open(`projects/${id}`)}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
