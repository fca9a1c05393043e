import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { Select } from '#core/ui/Select.tsx'
import { invoiceDesignTemplates } from '#lib/ledger/invoiceDesign.ts'
import { readObject, readText } from '#lib/read.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'

const usual = 'company'
const designIn = (template: unknown) => readText(readObject(template).templateId, '')

/** The company's row for a design, made when it is first chosen. */
async function ensureInvoiceTemplate(companyId: string, designId: string): Promise<string> {
  const design = invoiceDesignTemplates.find(({ id }) => id === designId)
  if (!design) throw new Error(`Unknown invoice template "${designId}"`)
  const rows = dataOf(
    await supabase
      .from('ledgra_invoice_templates')
      .select('id, template_data')
      .eq('company_id', companyId)
      .order('created_at')
      .order('id'),
  )
  const known = rows?.find(({ template_data }) => designIn(template_data) === designId)
  if (known) return known.id
  const added = await supabase
    .from('ledgra_invoice_templates')
    .insert({ company_id: companyId, name: design.name, template_data: { templateId: designId } })
    .select('id')
    .single()
  if (!added.data) throw new Error('Could not create invoice template')
  return added.data.id
}

const setInvoiceDesign = (companyId: string, invoiceId: string, designId: string) =>
  write({
    run: async () => {
      const template_id =
        designId === usual ? null : await ensureInvoiceTemplate(companyId, designId)
      dataOf(await supabase.from('ledgra_invoices').update({ template_id }).eq('id', invoiceId))
    },
    changes: ['ledgra_invoices', 'ledgra_invoice_templates'],
  })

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
  const { companyId } = useCompanyContext()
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
      onValueChange={(design) => void setInvoiceDesign(companyId!, invoiceId, design)}
    />
  )
}
