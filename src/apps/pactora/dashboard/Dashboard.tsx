/*
 * Builds the start page from one query for the contract figures, which decides between the loading
 * shapes, an invitation to begin and the filled page. Once there are contracts, Filled adds the
 * sidebar counts as notices, passes the figures on to the totals, and turns them into a bar by
 * status. The lists of what ends soon and what happened lately fetch their own data, so they can
 * load or fail apart from the figures.
 */
import { FileText } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { type BarPart, Legend, StackedBar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { LoadingFigures } from '#core/ui/Figure.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { contractStatuses } from '#lib/contracts/contracts.ts'
import { ContractHistory } from '../audit/ContractHistory.tsx'
import { usePactora } from '../parts/usePactora.ts'
import { useContractSidebarCounts } from '../records/counts.ts'
import { type ContractFigures, useContractFigures } from '../records/figures.ts'
import { ContractTotals } from './ContractTotals.tsx'
import { EndsSoon } from './EndsSoon.tsx'

/**
 * Four placeholders match the four tiles of ContractTotals, which keeps the page from jumping when
 * the figures arrive.
 */
const loading = (
  <>
    <LoadingFigures count={4} />
    <Skeleton className="h-64" />
  </>
)

/** What waits, what ends, and what the contracts come to. */
export default function Dashboard() {
  const { open } = useFrame()
  const { canEdit } = usePactora()
  // The figures are one object and not a list, so `isEmpty` has to look at the count. Someone who
  // may not edit gets another text and no buttons: spreading `false` adds no props.
  return (
    <QueryView
      query={useContractFigures()}
      failure="The contracts could not be added up."
      loading={loading}
      isEmpty={({ count }) => count === 0}
      empty={
        <EmptyState
          icon={FileText}
          title="No contracts yet"
          description={
            canEdit
              ? 'Draw one up from a template, or bring in those that you have.'
              : 'What you are asked to approve will stand here.'
          }
          {...(canEdit && {
            actionLabel: 'New Contract',
            onAction: () => open('contracts/new'),
            secondaryAction: { label: 'Go to Contracts', onClick: () => open('contracts') },
          })}
          className="m-auto"
        />
      }
    >
      {(figures) => <Filled figures={figures} />}
    </QueryView>
  )
}

const StatusBar = ({ parts }: { parts: BarPart[] }) => (
  <>
    <StackedBar label="Contracts by status" parts={parts} />
    <Legend parts={parts} />
  </>
)

/**
 * Mounted after the figures have arrived and count at least one contract, so it needs no empty
 * case of its own.
 */
function Filled({ figures }: { figures: ContractFigures }) {
  const { open } = useFrame()
  const { workspaceId } = usePactora()
  const { counts } = useContractSidebarCounts(workspaceId)
  const { money } = useNotation()
  // Each row holds a count, its singular, its plural and the place to open. The place doubles as
  // the React key, so it must differ between rows. A count of 0 shows no notice.
  const waiting = [
    [counts.mine, 'approval waits for you', 'approvals wait for you', 'approvals'],
    [counts.overdueObligations, 'obligation is overdue', 'obligations are overdue', 'obligations'],
  ] as const
  return (
    <>
      {waiting.map(
        ([count, one, many, place]) =>
          count > 0 && (
            <Notice
              key={place}
              tone="warning"
              title={`${count} ${count === 1 ? one : many}`}
              actions={
                <Button variant="outline" size="sm" onClick={() => open(place)}>
                  Open
                </Button>
              }
            />
          ),
      )}
      <ContractTotals figures={figures} />
      <div className="grid items-start gap-6 @4xl/view:grid-cols-[3fr_2fr]">
        <div className="flex min-w-0 flex-col gap-6">
          <EndsSoon />
          <Section title="Where they stand">
            <StatusBar
              parts={Object.entries(contractStatuses).flatMap(([status, { label }]) => {
                // Walking the known statuses, and not the figures, fixes the order of the parts. A
                // status without contracts is dropped by the empty array, which flatMap removes.
                const share = figures.statuses[status]
                if (!share) return []
                // Without a rate the sum would be wrong, and stands above with a word about it.
                const isWhole = figures.missing.length === 0
                // With 3 contracts and all rates known the text is "3, " and the money; with a
                // single currency missing anywhere, each status shows its count alone.
                const text = `${share.count}${isWhole ? `, ${money(share.value, figures.currency)}` : ''}`
                return [{ id: status, label, value: share.count, text }]
              })}
            />
          </Section>
        </div>
        <Section title="Lately">
          {workspaceId && (
            <div className="max-h-128 overflow-y-auto">
              <ContractHistory
                of={{ workspaceId, app: 'pactora' }}
                onOpen={(id) => open(`contracts/${id}`)}
              />
            </div>
          )}
        </Section>
      </div>
    </>
  )
}
