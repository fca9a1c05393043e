/*
 * Renders the body of the dialog that opens from a snapshot's view command: its description, four
 * figures and a line on when and why it was captured. The figures come from the stored data
 * through dataOf, with an empty list or zero standing in for what the data lacks.
 */
import { useEquity } from '../../frame/EquityProvider.tsx'
import type { CapTableSnapshot } from '../../records/snapshots.ts'
import { dataOf } from './compareSnapshots.ts'
import { captureTime, triggerLook } from './snapshotWords.ts'

/** What a snapshot holds, in short. */
export function SnapshotDetails({ snapshot }: { snapshot: CapTableSnapshot }) {
  const { format } = useEquity()
  const { shareholders = [], totalShares = 0, rounds = [], grants = [] } = dataOf(snapshot)
  // Shareholders counts each record, those with zero shares too, so it can exceed the holders
  // figure that SnapshotListItem shows for the same snapshot.
  const figures = [
    ['Shareholders:', shareholders.length],
    ['Shares:', totalShares],
    ['Rounds:', rounds.length],
    ['Grants:', grants.length],
  ] as const
  return (
    <>
      <p className={snapshot.description ? undefined : 'text-muted-foreground'}>
        {snapshot.description || 'No description'}
      </p>
      <dl className="grid grid-cols-2 gap-x-6 gap-y-2 rounded-lg border bg-muted p-3">
        {figures.map(([label, value]) => (
          <div key={label} className="flex justify-between gap-3">
            <dt className="text-muted-foreground">{label}</dt>
            <dd className="font-medium tabular-nums">{format.formatNumber(value)}</dd>
          </div>
        ))}
      </dl>
      <p className="text-muted-foreground text-xs">
        Captured: {captureTime(snapshot.created_at)} · Trigger:{' '}
        {triggerLook(snapshot.trigger_type).label}
      </p>
    </>
  )
}
