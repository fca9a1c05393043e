/*
 * Looks through the CRM data on request and shows what it finds in sections that fold open.
 * Pressing the button mounts Findings, whose hook supplies the results and the total; before that
 * the hook does not run. Findings holds the key of the open section and hands each section its
 * state and toggle, so opening one closes the other. The remedies take different routes: deals and
 * contacts are deleted through functions of the CRM state, pipelines through deletePipeline, and
 * forgotten deals are closed by a database call made here.
 */
import {
  Building2,
  Contact,
  Handshake,
  Hourglass,
  type LucideIcon,
  ScanSearch,
  SquareKanban,
  UserX,
} from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import type { Contact as Person } from '#lib/deals/deal.ts'
import type { DuplicateGroup, findStaleDeals } from '#lib/deals/duplicates.ts'
import { DuplicateGroups } from '../../duplicates/DuplicateGroups.tsx'
import { CrmView } from '../../parts/CrmView.tsx'
import { useDesk } from '../../parts/desk.ts'
import { useMoney } from '../../parts/money.ts'
import { useCrm } from '../../records/crm.ts'
import { deletePipeline } from '../../records/pipelines.ts'
import { SettingsSection } from '../SettingsSection.tsx'
import { useDataHygiene } from './useDataHygiene.ts'

export default function HygieneTab() {
  // Goes from false to true and not back: the button disappears after the first press, and the
  // findings stay until the tab is left.
  const [hasScanned, setScanned] = useState(false)
  return (
    <>
      <SettingsSection
        title="Data Hygiene"
        description="Looks for duplicates, forgotten deals, contacts without a deal and empty pipelines. Nothing changes until you say so."
        action={
          !hasScanned && (
            <Button size="sm" onClick={() => setScanned(true)}>
              <ScanSearch aria-hidden />
              Scan
            </Button>
          )
        }
      />
      {hasScanned && <CrmView needsActivities>{() => <Findings />}</CrmView>}
    </>
  )
}

/**
 * Each key does three jobs: it picks the list in duplicates, tells DuplicateGroups its kind and
 * marks the open section. It must therefore match a property of duplicates and differ from the
 * keys “stale”, “orphans” and “pipelines” used below. The const assertion keeps the keys literal,
 * so the lookup is type-checked.
 */
const parts = [
  { key: 'contacts', title: 'Duplicate contacts', icon: Contact },
  { key: 'deals', title: 'Duplicate deals', icon: Handshake },
  { key: 'companies', title: 'Companies written in several ways', icon: Building2 },
] as const

function Findings() {
  const { result, error, totalIssues } = useDataHygiene()
  const { canManage } = useCrm()
  // The key of the one open section; undefined means that all are folded, as at the start.
  const [open, setOpen] = useState<string>()
  const section = (key: string) => ({
    expanded: open === key,
    // With “deals” open, a click on “stale” opens that one instead, while a second click on
    // “deals” folds everything.
    onToggle: () => setOpen(open === key ? undefined : key),
  })
  // The hook returns a result and an error instead of a query, so they are put into the shape
  // QueryView takes. The function below then gets the result itself and need not handle its
  // absence.
  return (
    <div className="mt-4 flex flex-col gap-2">
      <QueryView query={{ data: result, error, refetch: () => setOpen(undefined) }}>
        {({ duplicates, staleDeals, orphanedContacts, emptyPipelines }) => (
          <>
            <p className="font-medium">
              {totalIssues === 0
                ? 'Everything is tidy'
                : `${counted(totalIssues, 'thing')} to look at`}
            </p>
            {parts.map(({ key, title, icon }) => (
              <HygieneSection
                key={key}
                {...section(key)}
                title={`${title} (${writeFigure(duplicates[key].length)})`}
                icon={icon}
                groups={duplicates[key]}
              >
                <DuplicateGroups kind={key} found={duplicates} />
              </HygieneSection>
            ))}
            <HygieneSection
              {...section('stale')}
              title={`Deals without activity for 90 days (${writeFigure(staleDeals.length)})`}
              icon={Hourglass}
            >
              <StaleDeals deals={staleDeals} />
            </HygieneSection>
            <HygieneSection
              {...section('orphans')}
              title={`Contacts without a deal (${writeFigure(orphanedContacts.length)})`}
              icon={UserX}
            >
              <Orphans contacts={orphanedContacts} />
            </HygieneSection>
            <HygieneSection
              {...section('pipelines')}
              title={`Empty pipelines (${emptyPipelines.length})`}
              icon={SquareKanban}
            >
              {emptyPipelines.length === 0 && (
                <p className="text-muted-foreground">Each pipeline holds deals.</p>
              )}
              <ul className="divide-y">
                {emptyPipelines.map(({ id, name }) => (
                  <li key={id} className="flex min-h-10 items-center justify-between">
                    {name}
                    {canManage && (
                      <Button
                        variant="ghost"
                        size="sm"
                        onClick={async () => {
                          // The deletion waits for the answer, because the stages are lost along
                          // with the pipeline. The button is there only for those who can manage.
                          const isSure = await confirm({
                            title: `Delete the pipeline “${name}”?`,
                            description: 'Its stages go with it.',
                            confirmLabel: 'Delete',
                            destructive: true,
                          })
                          // The void marks the promise as left running on purpose; the click
                          // handler ends without waiting for the deletion.
                          if (isSure) void deletePipeline(id)
                        }}
                      >
                        Delete
                      </Button>
                    )}
                  </li>
                ))}
              </ul>
            </HygieneSection>
          </>
        )}
      </QueryView>
    </div>
  )
}

/**
 * The groups serve only to count the badges in the header; what the section shows comes as
 * children. Sections that are not about duplicates leave them out.
 */
interface HygieneSectionProps {
  title: string
  icon: LucideIcon
  expanded: boolean
  onToggle: () => void
  groups?: readonly DuplicateGroup<unknown>[]
  children: ReactNode
}

/**
 * The order here is the order of the badges, and each level has to equal a confidence value of the
 * groups, or its count stays at zero.
 */
const levels = [
  { level: 'high', letter: 'H', tone: 'success' },
  { level: 'medium', letter: 'M', tone: 'warning' },
  { level: 'low', letter: 'L', tone: 'neutral' },
] as const

/**
 * Children are rendered only while the section is expanded. Folding it unmounts them, and state
 * kept inside them is lost.
 */
function HygieneSection(props: HygieneSectionProps) {
  const { title, icon: Icon, expanded, onToggle, groups = [], children } = props
  return (
    <Card className="p-0">
      <button
        type="button"
        aria-expanded={expanded}
        onClick={onToggle}
        className="flex w-full items-center gap-3 rounded-lg px-4 py-3 text-left hover:bg-accent/50"
      >
        <Icon aria-hidden className="size-4 text-muted-foreground" />
        <span className="min-w-0 flex-1 truncate font-medium">{title}</span>
        {levels.map(({ level, letter, tone }) => {
          // Groups with the confidences high, high and low give the badges “2H” and “1L”; medium
          // counts zero and gets none. Without groups the default empty list leaves the header
          // without badges.
          const count = groups.filter(({ confidence }) => confidence === level).length
          return (
            count > 0 && (
              <Badge key={level} tone={tone}>
                {count}
                {letter}
              </Badge>
            )
          )
        })}
        <span className="text-muted-foreground text-xs">{expanded ? 'Hide' : 'Show'}</span>
      </button>
      {expanded && <div className="border-t p-4">{children}</div>}
    </Card>
  )
}

/**
 * Derived from the function that finds the deals, so the rows follow its result. The import is for
 * types only and loads nothing at run time.
 */
type StaleDeal = ReturnType<typeof findStaleDeals>[number]

function StaleDeals({ deals }: { deals: readonly StaleDeal[] }) {
  const { workspaceId = '', deleteDeals, dealOf } = useCrm()
  const { openDeal } = useDesk()
  const money = useMoney()
  // Closes all chosen deals in one database call after one question, with the same fixed reason
  // for each.
  const close = async (chosen: readonly StaleDeal[]) => {
    const isSure = await confirm({
      title: `Mark ${counted(chosen.length, 'deal')} as lost?`,
      description: 'Nobody is told, and no rule acts. They can be reopened one by one.',
      confirmLabel: 'Mark as lost',
    })
    // A refusal ends here, before anything is written.
    if (!isSure) return
    await write({
      run: () =>
        callDatabase('dealwright_close_forgotten', {
          p_workspace_id: workspaceId,
          p_deal_ids: chosen.map(({ id }) => id),
          p_reason: 'No decision made',
        }),
      changes: ['dealwright_deals', 'dealwright_runs'],
      // Uses the count handed to this callback, not the number of chosen rows, so the message can
      // differ from the number in the question.
      success: (count) => `${counted(count, 'deal')} closed`,
    })
  }
  const columns: Column<StaleDeal>[] = [
    { id: 'title', header: 'Deal', sort: ({ title }) => title, cell: ({ title }) => title },
    {
      id: 'company',
      header: 'Company',
      sort: ({ companyName }) => companyName,
      cell: ({ companyName }) => companyName,
    },
    {
      id: 'value',
      header: 'Value',
      align: 'right',
      sort: ({ value }) => value,
      // The currency is not taken from the row but looked up by id in the CRM state. If no deal is
      // found there, money gets undefined as the currency.
      cell: ({ id, value }) => money(value, dealOf(id)?.currency),
    },
    {
      id: 'idle',
      header: 'Idle',
      align: 'right',
      width: 96,
      // Sorts by the number, not by the text in the cell: as text, “100d” would come before “95d”.
      sort: ({ daysSinceActivity }) => daysSinceActivity,
      cell: ({ daysSinceActivity }) => `${daysSinceActivity}d`,
    },
  ]
  return (
    <div className="flex max-h-96 flex-col">
      <DataTable
        label="Forgotten deals"
        columns={columns}
        rows={deals}
        rowId={({ id }) => id}
        fill
        onOpen={({ id }) => openDeal(id)}
        selectionCommands={(rows) => [
          { id: 'stale.close', label: 'Mark as lost', run: () => close(rows) },
          {
            id: 'stale.delete',
            label: 'Delete',
            destructive: true,
            run: () => deleteDeals(rows.map(({ id }) => id)),
          },
        ]}
        empty={<p className="p-4 text-muted-foreground">No open deal is forgotten.</p>}
      />
    </div>
  )
}

function Orphans({ contacts }: { contacts: readonly Person[] }) {
  const { deleteContacts } = useCrm()
  // The id is both the name of the column and the property that is read, so sorting and display
  // cannot drift apart. The union limits it to three fields of a contact; another column needs its
  // field added there.
  const text = (id: 'name' | 'email' | 'company', header: string): Column<Person> => ({
    id,
    header,
    sort: (contact) => contact[id],
    cell: (contact) => contact[id],
  })
  return (
    <div className="flex max-h-96 flex-col">
      <DataTable
        label="Contacts without a deal"
        columns={[text('name', 'Name'), text('email', 'Email'), text('company', 'Company')]}
        rows={contacts}
        rowId={({ id }) => id}
        fill
        selectionCommands={(rows) => [
          {
            id: 'orphans.delete',
            label: 'Delete',
            destructive: true,
            run: () => deleteContacts(rows.map(({ id }) => id)),
          },
        ]}
        empty={<p className="p-4 text-muted-foreground">Every contact has a deal.</p>}
      />
    </div>
  )
}
