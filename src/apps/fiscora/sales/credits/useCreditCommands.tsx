import { Ban, FileCheck, LockOpen, Undo2 } from 'lucide-react'
import { useState } from 'react'
import type { Command } from '#core/ui/commands.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useTakeBack } from '../../kit/useConfirmOn.tsx'
import { ApplyCreditDialog } from './ApplyCreditDialog.tsx'
import { type Credit, isAvailable, moveCredit } from './credits.ts'
import { RefundCreditDialog } from './RefundCreditDialog.tsx'

/** What can be done with a credit, the likeliest last, and the dialogs that this opens. */
export function useCreditCommands() {
  const canPost = useMay('sales.post')
  const askToTakeBack = useTakeBack()
  const [shown, setShown] = useState<{ credit: Credit; use: 'apply' | 'refund' }>()
  const close = () => setShown(undefined)

  const commandsOf = (credit: Credit): Command[] => {
    const { kind, id, number, status } = credit
    const all: (Command | false)[] = [
      ['draft', 'open'].includes(status) && {
        id: `credit.void.${id}`,
        label: 'Void',
        icon: Ban,
        destructive: true,
        run: async () => {
          const agreed = await askToTakeBack(
            {
              title: `Void ${number}?`,
              description: 'Its entry in the ledger is reversed, and there is nothing left to use.',
              confirmLabel: 'Void',
            },
            credit.journal_entry_id,
          )
          if (agreed) await moveCredit(credit, 'void', `${number} voided`, agreed)
        },
      },
      status === 'draft' && {
        id: `credit.open.${id}`,
        label: kind === 'retainer' ? 'Mark as received' : 'Issue credit note',
        icon: LockOpen,
        run: () => moveCredit(credit, 'open', `${number} can be used now`),
      },
      isAvailable(credit) && {
        id: `credit.refund.${id}`,
        label: 'Refund',
        icon: Undo2,
        run: () => setShown({ credit, use: 'refund' }),
      },
      isAvailable(credit) && {
        id: `credit.apply.${id}`,
        label: 'Apply',
        icon: FileCheck,
        run: () => setShown({ credit, use: 'apply' }),
      },
    ]
    return canPost ? all.filter((command) => command !== false) : []
  }
  return {
    commandsOf,
    creditDialog:
      shown?.use === 'apply' ? (
        <ApplyCreditDialog credit={shown.credit} onClose={close} />
      ) : (
        shown && <RefundCreditDialog credit={shown.credit} onClose={close} />
      ),
  }
}
