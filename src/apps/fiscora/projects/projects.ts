import { useQuery } from '@tanstack/react-query'
import { type NewRow, type Row, type RowChange, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { requireValid } from '#lib/fieldIssues.ts'
import { sum, toNumber } from '#lib/number.ts'
import { percentUsed } from '#lib/projects/budgetUse.ts'
import { validateProject } from '#lib/projects/validateProject.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'

export type FinanceProject = Row<'ledgra_projects'> & { contact_name: string | null }

const none: FinanceProject[] = []

const projectsOf = (companyId: string | null) =>
  tableQuery<FinanceProject[]>({
    key: ['fiscora-projects', companyId],
    tables: ['ledgra_projects', 'ledgra_contacts'],
    enabled: companyId !== null,
    read: async (signal) => {
      const rows = await readAll((from, to) =>
        supabase
          .from('ledgra_projects')
          .select('*, ledgra_contacts (name)')
          .eq('company_id', companyId!)
          .order('created_at', { ascending: false })
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      )
      return rows.map(({ ledgra_contacts: contact, ...project }) => ({
        ...project,
        contact_name: contact?.name ?? null,
      }))
    },
  })

type ProjectValues = Omit<NewRow<'ledgra_projects'>, 'company_id'>

const checked = ['name', 'budget', 'start_date', 'end_date', 'budget_alert_threshold'] as const

async function createProject(companyId: string | null, values: ProjectValues) {
  return write({
    run: async () => {
      if (!companyId) throw new Error('No company')
      requireValid(validateProject(values))
      const row = { ...values, company_id: companyId }
      return dataOf(await supabase.from('ledgra_projects').insert(row).select().single())!
    },
    changes: ['ledgra_projects'],
    success: 'Project created',
  })
}

export const updateProject = ({ id, ...patch }: { id: string } & RowChange<'ledgra_projects'>) =>
  write({
    run: async () => {
      if (checked.some((key) => key in patch)) {
        requireValid(validateProject({ ...patch, name: 'name' in patch ? patch.name : 'kept' }))
      }
      const rows = dataOf(
        await supabase.from('ledgra_projects').update(patch).eq('id', id).select(),
      )
      if (!rows?.length) throw new BackendError('refused', "You can't change this project.")
    },
    changes: ['ledgra_projects'],
    success: 'Project updated',
  })

/** The projects of the company that is open, newest first. */
export function useProjects() {
  const { companyId } = useCompanyContext()
  const query = useQuery(projectsOf(companyId))
  const projects = query.data ?? none
  const count = (status: string) => projects.filter((project) => project.status === status).length
  return {
    query,
    projects,
    activeProjects: projects.filter(({ status }) => status === 'active'),
    isLoading: query.isLoading,
    stats: {
      total: projects.length,
      active: count('active'),
      completed: count('completed'),
      onHold: count('on_hold'),
      totalBudget: sum(projects.map(({ budget }) => toNumber(budget))),
    },
    createProject: (values: ProjectValues) => createProject(companyId, values),
    updateProject,
  }
}

/** What a project earned and cost, in the company's currency. */
interface ProjectFigures {
  logged_hours: number
  labor_cost: number
  expenses_total: number
  invoiced_total: number
  /** Approved hours that no invoice has yet. */
  unbilled_hours: number
  unbilled_total: number
}

const noFigures: ProjectFigures = {
  logged_hours: 0,
  labor_cost: 0,
  expenses_total: 0,
  invoiced_total: 0,
  unbilled_hours: 0,
  unbilled_total: 0,
}

export const projectFigures = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-project-financials', companyId],
    tables: [
      'ledgra_projects',
      'ledgra_time_entries',
      'ledgra_expenses',
      'ledgra_invoices',
      'ledgra_invoice_lines',
    ],
    enabled: companyId !== null,
    read: async () =>
      (await callDatabase('ledgra_project_figures', {
        p_company_id: companyId!,
      })) as unknown as Record<string, ProjectFigures>,
  })

/** One query answers for all projects of the company. */
export function useProjectFinancials(projectId: string, budget: number | null) {
  const { companyId } = useCompanyContext()
  const { data, isLoading, error } = useQuery(projectFigures(companyId))
  const figures = data?.[projectId] ?? noFigures
  const actualCost = figures.labor_cost + figures.expenses_total
  return {
    financials: data && { ...figures, actualCost },
    isLoading,
    error,
    pctUsed: data ? percentUsed(actualCost, { budget }) : 0,
  }
}
