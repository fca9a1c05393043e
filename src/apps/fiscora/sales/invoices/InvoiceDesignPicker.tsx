import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { Select } from '#core/ui/Select.tsx'
import { invoiceDesignTemplates } from '#lib/ledger/invoiceDesign.ts'
import { readObject, readText } from '#lib/read.ts'
import { financeToast } from '../../kit/financeToast.ts'

const usual = 'company'
const designIn = (template: unknown) => readText(readObject(template).templateId, '')

const setInvoiceDesign = async (invoiceId: string, designId: string) => {
  const design = invoiceDesignTemplates.find(({ id }) => id === designId)
  await write({
    run: () =>
      callDatabase('ledgra_choose_invoice_design', {
        p_invoice_id: invoiceId,
        ...(design && { p_design: design.id, p_name: design.name }),
      }),
    changes: ['ledgra_invoices', 'ledgra_invoice_templates'],
    failure: 'Could not set invoice design',
  })
  financeToast.success(
    design ? `Invoice design set to ${design.name}` : 'Invoice design reset to company default',
    { description: 'Used by Print, Preview, and the emailed PDF.' },
  )
}

const designOfInvoice = (id: string) =>
  tableQuery({
    key: ['fiscora-invoice-design', id],
    tables: ['ledgra_invoices', 'ledgra_invoice_templates'],
    read: async (signal) => {
      const found = dataOf(
        await supabase
          .from('ledgra_invoices')
          .select('template:ledgra_invoice_templates (template_data)')
          .eq('id', id)
          .abortSignal(signal)
          .maybeSingle(),
      )
      return designIn(found?.template?.template_data) || usual
    },
  })

/** The look of one invoice, where it isn't to be the company's usual one. */
export function InvoiceDesignPicker({ invoiceId }: { invoiceId: string }) {
  const { data = usual } = useQuery(designOfInvoice(invoiceId))
  return (
    <Select
      aria-label="Design"
      className="w-48"
      value={data}
      options={[
        { value: usual, label: 'Company design' },
        ...invoiceDesignTemplates.map(({ id, name }) => ({ value: id as string, label: name })),
      ]}
      onValueChange={(design) => void setInvoiceDesign(invoiceId, design).catch(() => {})}
    />
  )
}
