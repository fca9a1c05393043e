import { useQuery } from '@tanstack/react-query'
import { AlertDialog, AlertDialogClose } from '#core/ui/AlertDialog.tsx'
import { Button } from '#core/ui/Button.tsx'
import { shareClassUse } from '#lib/equity/shareClasses.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { joinQueries } from '../parts/joinQueries.ts'
import { countRows } from '../records/countRows.ts'
import { useGrants } from '../records/grants.ts'
import { useRounds } from '../records/rounds.ts'
import { type ShareClass, useShareClasses } from '../records/shareClasses.ts'
import { useShareholders } from '../records/shareholders.ts'
import { useWarrants } from '../records/warrants.ts'

/** What refers to a class; nothing until all of it is read. */
function useShareClassUse(shareClass: ShareClass) {
  const { id, company_id: companyId } = shareClass
  const { data, error } = joinQueries([
    useShareholders(companyId).query,
    useRounds(companyId).query,
    useGrants(companyId).query,
    useWarrants(companyId).query,
    useQuery(countRows('sharewick_transactions', { company_id: companyId, share_class_id: id })),
  ])
  if (!data) return { failed: error !== null }
  const [shareholders, rounds, grants, warrants, transactions] = data
  const records = { shareholders, rounds, grants, warrants, transactions }
  return { use: shareClassUse(shareClass, records), failed: false }
}

interface DeleteShareClassDialogProps {
  shareClass: ShareClass
  onClose: () => void
}

/** Deletes a class that nothing refers to, and offers to archive any other. */
export function DeleteShareClassDialog({ shareClass, onClose }: DeleteShareClassDialogProps) {
  const { companyId, format } = useEquity()
  const { archiveShareClass, deleteShareClass } = useShareClasses(companyId)
  const { use, failed } = useShareClassUse(shareClass)
  const closeAfter = (work: Promise<unknown>) => work.then(onClose)

  const counts: [label: string, count: number][] = use
    ? [
        ['Issued shares', use.issuedShares],
        ['Shareholders on this class', use.shareholders],
        ['Rounds with this pool target', use.poolRounds],
        ...(
          [
            ['Rounds that issue this class', use.rounds],
            ['Grants of this class', use.grants],
            ['Warrants for this class', use.warrants],
            ['Transactions of this class', use.transactions],
          ] as [string, number][]
        ).filter(([, count]) => count > 0),
      ]
    : []

  return (
    <AlertDialog
      open
      onOpenChange={onClose}
      title={
        use?.inUse
          ? `Cannot delete "${shareClass.name}"`
          : `Delete share class "${shareClass.name}"?`
      }
      description={
        use ? (
          <>
            <p>
              {use.inUse
                ? 'This class is still in use. Hard-deleting would orphan historical records. Archive it instead — archived classes are hidden from pickers but stay readable in audit, snapshots and exports.'
                : 'No shareholders, grants, or rounds reference this class. Safe to remove permanently.'}
            </p>
            <ul className="mt-3 text-foreground">
              {counts.map(([label, count]) => (
                <li key={label}>
                  {label}: <span className="tabular-nums">{format.formatNumber(count)}</span>
                </li>
              ))}
            </ul>
          </>
        ) : failed ? (
          'What refers to this class could not be read, so it stays for now.'
        ) : (
          'Looking for records of this class…'
        )
      }
    >
      <AlertDialogClose>Cancel</AlertDialogClose>
      {use?.inUse && !shareClass.archived_at && (
        <Button variant="outline" onClick={() => closeAfter(archiveShareClass(shareClass.id))}>
          Archive instead
        </Button>
      )}
      <Button
        variant="destructive"
        disabled={!use || use.inUse}
        onClick={() => closeAfter(deleteShareClass(shareClass.id))}
      >
        Delete class
      </Button>
    </AlertDialog>
  )
}
