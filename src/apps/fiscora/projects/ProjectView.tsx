import { ChevronDown, Play, ReceiptText } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton, CommandItem } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { DropdownMenu } from '#core/ui/Menu.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { budgetLevel, hasBudget } from '#lib/projects/budgetUse.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { RecordHead } from '../kit/RecordHead.tsx'
import { useActiveTimer } from '../time/activeTimer.ts'
import { useTimeTracking } from '../time/timeEntries.ts'
import { useUsualRate } from '../time/usualRates.ts'
import { BillTimeDialog } from './BillTimeDialog.tsx'
import { BudgetBadge } from './BudgetBadge.tsx'
import { budgetColors } from './budgetColors.ts'
import { ProjectDialog } from './ProjectDialog.tsx'
import { ProjectExpenses } from './ProjectExpenses.tsx'
import { ProjectHours } from './ProjectHours.tsx'
import { ProjectStatusBadge } from './ProjectStatus.tsx'
import { ProjectTasks } from './ProjectTasks.tsx'
import { ProjectTeam } from './ProjectTeam.tsx'
import { projectCommands } from './projectCommands.ts'
import { useCompanyWorkspaceMembers } from './projectMembers.ts'
import { type FinanceProject, useProjectFinancials } from './projects.ts'

const tabs = [
  { value: 'tasks', label: 'Tasks' },
  { value: 'hours', label: 'Hours' },
  { value: 'team', label: 'Team' },
  { value: 'expenses', label: 'Expenses' },
] as const

/** A project: what it earned and cost, and who does what on it. */
export function ProjectView({ project }: { project: FinanceProject }) {
  const { money, day, figure } = useFinanceFormats()
  const { open } = useFrame()
  const canEdit = useMay('edit')
  const { financials, pctUsed } = useProjectFinancials(project.id, project.budget)
  const time = useTimeTracking({ projectId: project.id })
  const person = usePeople(
    useMemo(() => time.entries.map(({ user_id }) => user_id), [time.entries]),
  )
  const colleagues = useCompanyWorkspaceMembers()
  const timer = useActiveTimer(false)
  const usual = useUsualRate()
  const [dialog, setDialog] = useState<'edit' | 'bill'>()

  // Where nobody else could approve hours, they are billed without it.
  const isAlone = colleagues.filter(({ place }) => place !== 'guest').length === 1
  const billable = time.entries.filter(
    (entry) =>
      entry.is_billable &&
      !entry.invoice_id &&
      !entry.timer_started_at &&
      (entry.approval_status === 'approved' || isAlone),
  )
  const commands: Command[] = [
    {
      id: `project.timer.${project.id}`,
      label: 'Start timer',
      icon: Play,
      available: project.status === 'active' && !timer.active && !timer.isLoading,
      run: () => timer.start({ project_id: project.id, ...usual(project.id) }),
    },
    {
      id: `project.bill.${project.id}`,
      label: 'Bill hours',
      icon: ReceiptText,
      available: canEdit && billable.length > 0 && project.contact_id !== null,
      run: () => setDialog('bill'),
    },
  ]
  const [edit, ...moves] = canEdit ? projectCommands(project, () => setDialog('edit')) : []
  useCommands(commands)
  const cost = financials?.actualCost ?? 0
  const level = budgetLevel(pctUsed, project)
  const amountOf = (amount: number | undefined) => (amount === undefined ? '—' : money(amount))
  const dates = [project.start_date, project.end_date].map((date) => (date ? day(date) : '…'))

  return (
    <>
      <RecordHead
        title={project.name}
        status={
          <>
            <ProjectStatusBadge status={project.status} />
            <BudgetBadge project={project} percent={pctUsed} />
          </>
        }
        back="All projects"
        onBack={() => open('projects')}
      >
        {edit && <CommandButton command={edit} size="sm" variant="ghost" />}
        {moves.length > 0 && (
          <DropdownMenu
            align="end"
            trigger={
              <Button size="sm" variant="ghost">
                Status <ChevronDown aria-hidden />
              </Button>
            }
          >
            {moves.map((command) => (
              <CommandItem key={command.id} command={command} />
            ))}
          </DropdownMenu>
        )}
        {commands.map((command) => (
          <CommandButton key={command.id} command={command} size="sm" />
        ))}
      </RecordHead>
      <p className="-mt-3 flex shrink-0 flex-wrap gap-x-2 pl-10 text-muted-foreground">
        <span>{project.contact_name ?? 'No customer'}</span>
        {(project.start_date || project.end_date) && <span>· {dates.join(' – ')}</span>}
        {project.description && <span className="line-clamp-2">· {project.description}</span>}
      </p>
      <FigureRow>
        <Figure
          label="Cost"
          value={amountOf(financials?.actualCost)}
          exact={amountOf(financials?.actualCost)}
          detail={
            hasBudget(project) ? (
              <span className="flex items-center gap-2">
                <Bar
                  fraction={pctUsed / 100}
                  color={budgetColors[level]}
                  className="w-8 shrink-0"
                />
                <span title={money(project.budget ?? 0)}>{figure(pctUsed, 1)}% used</span>
              </span>
            ) : (
              'No budget'
            )
          }
        />
        <Figure
          label="Labor"
          value={amountOf(financials?.labor_cost)}
          exact={amountOf(financials?.labor_cost)}
          detail={financials && `${figure(financials.logged_hours, 1)}h logged`}
        />
        <Figure
          label="Expenses"
          value={amountOf(financials?.expenses_total)}
          exact={amountOf(financials?.expenses_total)}
        />
        <Figure
          label="Invoiced"
          value={amountOf(financials?.invoiced_total)}
          exact={amountOf(financials?.invoiced_total)}
          detail={financials && `${money(financials.invoiced_total - cost)} after cost`}
        />
        <Figure
          label="To bill"
          value={amountOf(financials?.unbilled_total)}
          exact={amountOf(financials?.unbilled_total)}
          detail={financials && `${figure(financials.unbilled_hours, 1)}h approved`}
        />
      </FigureRow>
      <Tabs label="Parts of the project" tabs={[...tabs]} className="flex-1">
        <TabPanel value="tasks">
          <ProjectTasks project={project} entries={time.entries} canEdit={canEdit} />
        </TabPanel>
        <TabPanel value="hours">
          <ProjectHours query={time.query} entries={time.entries} person={person} />
        </TabPanel>
        <TabPanel value="team">
          <ProjectTeam project={project} entries={time.entries} canEdit={canEdit} />
        </TabPanel>
        <TabPanel value="expenses">
          <ProjectExpenses projectId={project.id} />
        </TabPanel>
      </Tabs>
      {dialog === 'edit' && (
        <ProjectDialog project={project} onClose={() => setDialog(undefined)} />
      )}
      {dialog === 'bill' && (
        <BillTimeDialog
          project={project}
          entries={billable}
          person={person}
          onClose={() => setDialog(undefined)}
        />
      )}
    </>
  )
}
