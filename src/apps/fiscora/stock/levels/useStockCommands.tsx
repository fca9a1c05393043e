import { SlidersHorizontal, Truck } from 'lucide-react'
import { useCallback, useState } from 'react'
import type { Command } from '#core/ui/commands.ts'
import { NewAdjustmentDialog } from '../adjustments/NewAdjustmentDialog.tsx'
import { StockReady } from '../kit/StockReady.tsx'
import { NewTransferDialog } from '../transfers/NewTransferDialog.tsx'

interface Place {
  item_id: string
  warehouse_id: string | null
}

/** Correcting and moving what a row shows, without looking it up again. */
export function useStockCommands() {
  const [asked, setAsked] = useState<{ kind: 'adjust' | 'transfer'; at: Place }>()
  const commandsOf = useCallback(
    (at: Place): Command[] => [
      {
        id: 'stock.adjust',
        label: 'Adjust',
        icon: SlidersHorizontal,
        run: () => setAsked({ kind: 'adjust', at }),
      },
      {
        id: 'stock.transfer',
        label: 'Transfer',
        icon: Truck,
        run: () => setAsked({ kind: 'transfer', at }),
      },
    ],
    [],
  )
  const close = () => setAsked(undefined)
  const Dialog = asked?.kind === 'adjust' ? NewAdjustmentDialog : NewTransferDialog
  return {
    commandsOf,
    dialog: asked && (
      <StockReady>
        <Dialog at={asked.at} onClose={close} />
      </StockReady>
    ),
  }
}
