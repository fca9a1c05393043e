import { Printer } from 'lucide-react'
import { useMemo, useState } from 'react'
import { PaperPreview } from '#core/papers/PaperPreview.tsx'
import { printPaper } from '#core/papers/printPaper.ts'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { buildChequePaper } from '#lib/banking/buildChequePaper.ts'
import { plural } from '#lib/text.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { bankAccounts } from '../../trade/choices.ts'
import type { Cheque } from './cheques.ts'

interface PrintChequesDialogProps {
  cheques: Cheque[]
  onPrinted: () => Promise<void>
  onClose: () => void
}

export function PrintChequesDialog({ cheques, onPrinted, onClose }: PrintChequesDialogProps) {
  const company = useActiveCompany()
  const formats = useFinanceFormats()
  const banks = bankAccounts.useList(company?.id).rows
  const [wasSent, setWasSent] = useState(false)
  const paper = useMemo(
    () =>
      buildChequePaper(
        cheques.map((cheque) => {
          const bank = banks.find(({ id }) => id === cheque.bank_account_id)
          return {
            ...cheque,
            currency: bank?.currency ?? formats.currency,
            bank: bank?.institution_name ?? bank?.account_name,
            account: bank?.account_number_masked,
          }
        }),
        {
          company: company?.legal_name || company?.name || '',
          day: formats.day,
          money: formats.money,
        },
      ),
    [cheques, banks, company, formats],
  )
  const isVoid = cheques.some(({ status }) => status === 'voided')
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={cheques.length === 1 ? paper.title : `Print ${plural(cheques.length, 'cheque')}`}
      description={
        wasSent ? 'Did they come out well? Marked as printed, they leave the pile.' : undefined
      }
      size="lg"
      isLive
    >
      <DialogBody>
        <PaperPreview paper={paper} className="h-[60dvh]" />
      </DialogBody>
      <DialogFooter>
        <DialogClose>Close</DialogClose>
        {!isVoid && (
          <>
            <Button
              variant={wasSent ? 'outline' : 'default'}
              onClick={() => {
                printPaper(paper)
                setWasSent(true)
              }}
            >
              <Printer aria-hidden />
              Print
            </Button>
            {cheques.some(({ status }) => status === 'draft') && (
              <Button variant={wasSent ? 'default' : 'outline'} onClick={onPrinted}>
                Mark as printed
              </Button>
            )}
          </>
        )}
      </DialogFooter>
    </Dialog>
  )
}
