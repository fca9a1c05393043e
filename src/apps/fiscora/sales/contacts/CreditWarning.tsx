import { Notice } from '#core/ui/Notice.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useCreditStatus } from './credit.ts'

/** Tells whoever sells to a customer that they are on hold, or at the end of their credit. */
export function CreditWarning({ contactId }: { contactId: string }) {
  const formats = useFinanceFormats()
  const status = useCreditStatus(contactId)
  if (!status || status.level === 'ok') return null
  const { level, message, outstanding, limit, currency } = status
  return (
    <Notice
      tone={level === 'warning' ? 'warning' : 'destructive'}
      title={level === 'hold' ? `${status.contactName} is on credit hold` : message}
    >
      {level === 'hold' && message !== 'Account on credit hold' && `${message}. `}
      {formats.money(outstanding, currency)} of invoices are open
      {limit !== null && `, with a limit of ${formats.money(limit, currency)}`}.
    </Notice>
  )
}
