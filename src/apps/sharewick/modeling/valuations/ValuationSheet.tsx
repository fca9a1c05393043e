import { FileText } from 'lucide-react'
import { openFile } from '#core/files/openFile.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { DialogBody, DialogFooter, Sheet } from '#core/ui/Dialog.tsx'
import { freeNotesOf } from '#lib/notes/blocks.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { Fact, Facts } from '../../parts/Facts.tsx'
import { useFigures } from '../../parts/useFigures.ts'
import { methodologyLabel } from './methodologies.ts'
import { SafeHarborChip } from './SafeHarborChip.tsx'
import type { ShownValuation } from './valuationSeries.ts'

interface ValuationSheetProps {
  valuation: ShownValuation
  edit: Command | undefined
  onClose: () => void
}

export function ValuationSheet({ valuation, edit, onClose }: ValuationSheetProps) {
  const { format } = useEquity()
  const { formatExactPrice, formatPercent } = useFigures()
  const {
    total_equity_value: equityValue,
    concurrent_round_price: roundPrice,
    discount_to_round: discount,
    report_url: report,
  } = valuation
  const notes = freeNotesOf(valuation.notes)
  return (
    <Sheet
      open
      onOpenChange={onClose}
      title={`${formatExactPrice(valuation.fmv_per_share)} a share`}
      description={`${format.profile.valuationLabel} of ${format.formatDate(valuation.valuation_date)}`}
    >
      <DialogBody>
        <div>
          <SafeHarborChip status={valuation.sh} withDays />
        </div>
        <Facts>
          <Fact label="Method">{methodologyLabel(valuation.methodology)}</Fact>
          <Fact label="Appraiser">{valuation.valuation_firm}</Fact>
          <Fact label="Equity value">{equityValue && format.formatCurrency(equityValue)}</Fact>
          <Fact label="Expires">
            {valuation.expiry_date && format.formatDate(valuation.expiry_date)}
          </Fact>
          <Fact label="Price of the round">{roundPrice && formatExactPrice(roundPrice)}</Fact>
          <Fact label="Below that price">
            {discount !== null && discount > 0 && formatPercent(discount)}
          </Fact>
          <Fact label="Notes">{notes && <span className="whitespace-pre-line">{notes}</span>}</Fact>
        </Facts>
      </DialogBody>
      <DialogFooter>
        {report && (
          <Button variant="outline" onClick={() => openFile(report)}>
            <FileText aria-hidden />
            Open report
          </Button>
        )}
        {edit && <CommandButton command={edit} />}
      </DialogFooter>
    </Sheet>
  )
}
