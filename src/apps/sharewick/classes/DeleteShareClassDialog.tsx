import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { toBackendError } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { AlertDialog, AlertDialogClose } from '#core/ui/AlertDialog.tsx'
import { Button } from '#core/ui/Button.tsx'
import { shareClassUse } from '#lib/equity/shareClasses.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useGrants } from '../records/grants.ts'
import { useRounds } from '../records/rounds.ts'
import { type ShareClass, useShareClasses } from '../records/shareClasses.ts'
import { useShareholders } from '../records/shareholders.ts'
import { useWarrants } from '../records/warrants.ts'

const transactionCount = (companyId: string, shareClassId: string) =>
  tableQuery({
    key: ['sharewick-class-transactions', companyId, shareClassId],
    tables: ['sharewick_transactions'],
    read: async (signal) => {
      const { count, error } = await supabase
        .from('sharewick_transactions')
        .select('id', { count: 'exact', head: true })
        .eq('share_class_id', shareClassId)
        .abortSignal(signal)
      if (error) throw toBackendError(error)
      return count ?? 0
    },
  })

/** What refers to a class; nothing until all of it is read. */
function useShareClassUse(shareClass: ShareClass) {
  const { companyId } = useEquity()
  const shareholders = useShareholders(companyId).query
  const rounds = useRounds(companyId).query
  const grants = useGrants(companyId).query
  const warrants = useWarrants(companyId).query
  const transactions = useQuery(transactionCount(companyId, shareClass.id))
  const failed = [shareholders, rounds, grants, warrants, transactions].some(({ error }) => error)
  if (
    !shareholders.data ||
    !rounds.data ||
    !grants.data ||
    !warrants.data ||
    transactions.data === undefined
  ) {
    return { failed }
  }
  const use = shareClassUse(shareClass, {
    shareholders: shareholders.data,
    rounds: rounds.data,
    grants: grants.data,
    warrants: warrants.data,
    transactions: transactions.data,
  })
  return { use, failed: false }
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
