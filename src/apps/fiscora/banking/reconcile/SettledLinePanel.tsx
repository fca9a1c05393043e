import { Undo2 } from 'lucide-react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { PostedEntryLink } from '../../ledger/journal/PostedEntryLink.tsx'
import { tellFailure } from '../tellFailure.ts'
import { resetTransaction, takeBackTransaction } from '../transactions/bankTransactions.ts'
import { LineFacts } from './MatchLineRow.tsx'
import type { StatementLine } from './reconciliationDesk.ts'

interface SettledLinePanelProps {
  line: StatementLine
  money: (amount: number) => string
}

/** What became of a line, and the way back. */
export function SettledLinePanel({ line, money }: SettledLinePanelProps) {
  const formats = useFinanceFormats()
  const confirm = useConfirm()
  const [canEdit, canPost] = [useMay('banking.edit'), useMay('banking.post')]
  const isLeftOut = line.status === 'excluded'
  const back: Command = {
    id: 'reconcile.back',
    label: isLeftOut ? 'Bring back' : line.pair ? 'Part from the books' : 'Take back',
    icon: Undo2,
    available: isLeftOut ? canEdit : canPost,
    run: async () => {
      try {
        if (isLeftOut) return await resetTransaction(line)
        const agreed =
          line.pair !== null ||
          (await confirm({
            title: 'Take this line back?',
            description: 'Its entry is reversed, and what it paid is open again.',
            confirmLabel: 'Take back',
          }))
        if (agreed) await takeBackTransaction(line.id)
      } catch (error) {
        tellFailure(error)
      }
    },
  }
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <div className="flex items-center gap-3 border-b bg-muted/50 px-4 py-2.5">
        <LineFacts line={line} money={money} />
      </div>
      <div className="flex justify-end border-b px-4 py-1.5">
        <CommandButton command={back} size="sm" variant="outline" />
      </div>
      <div className="flex flex-1 flex-col gap-3 overflow-y-auto p-4">
        {isLeftOut ? (
          <p>This line stays out of the books, and no sum counts it.</p>
        ) : line.pair ? (
          <p>
            The books knew this movement:{' '}
            <span className="font-medium">{line.pair.description}</span> of{' '}
            {formats.day(line.pair.date)}
            {line.pair.reference && `, #${line.pair.reference}`}. The pair counts once.
          </p>
        ) : line.transfer_id ? (
          <p>Money moved between your own accounts, with one entry for both lines.</p>
        ) : (
          <p>It was posted for itself, with an entry of its own.</p>
        )}
        {line.journal_entry_id && (
          <PostedEntryLink id={line.journal_entry_id}>Open the entry</PostedEntryLink>
        )}
      </div>
    </div>
  )
}
