/*
 * Asks for a format and the kinds of records, then exports them and reports what was written.
 * Deals and contacts come from the caller or, failing that, from the CRM, which also supplies
 * activities and stages. On submit, companies are worked out from the chosen deals and contacts,
 * and everything goes to exportDealwrightData.
 */
import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { toast } from '#core/ui/toast.tsx'
import { rollUpCompanies } from '#lib/deals/companies.ts'
import type { Contact, Deal } from '#lib/deals/deal.ts'
import { capitalize } from '#lib/text.ts'
import { useMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'
import { type ExportedKind, exportDealwrightData, exportedKinds } from './exportRecords.ts'

interface ExportDialogProps {
  /** What is ticked when it opens. */
  first: ExportedKind
  /** Only these, in place of all. */
  deals?: readonly Deal[]
  /**
   * As with deals, an empty list counts as given and exports no contacts; leaving it out exports
   * all of them.
   */
  contacts?: readonly Contact[]
  onClose: () => void
}

export function ExportDialog({ first, deals, contacts, onClose }: ExportDialogProps) {
  const crm = useCrm()
  const money = useMoney()
  const [format, setFormat] = useState<'xlsx' | 'csv'>('xlsx')
  const [entities, setEntities] = useState<ExportedKind[]>([first])
  const chosen = { deals: deals ?? crm.deals, contacts: contacts ?? crm.contacts }
  return (
    <FormDialog
      size="sm"
      title="Export"
      description="The CRM reads these files back. Owners, sources, comments, attachments and fields of your own are not in them."
      canSubmit={entities.length > 0}
      onClose={onClose}
      onSubmit={async () => {
        // Activities are not narrowed to the chosen deals.
        const { activities, allStages: stages, amountOf } = crm
        // The rollup is made just when companies are ticked. Otherwise the empty list is never
        // read, as exportTables skips kinds that aren't chosen.
        const companies = entities.includes('companies')
          ? rollUpCompanies(chosen.deals, chosen.contacts, activities, amountOf)
          : []
        const told = await exportDealwrightData({
          ...chosen,
          format,
          entities,
          companies,
          activities,
          allDeals: crm.deals,
          stages,
          money,
        })
        // Undefined means that no file was written, so nothing is announced.
        if (told) toast.success(told)
      }}
    >
      <SegmentedControl
        label="Format"
        value={format}
        onValueChange={setFormat}
        options={[
          { value: 'xlsx', label: 'Excel' },
          { value: 'csv', label: 'CSV' },
        ]}
      />
      {exportedKinds.map((kind) => (
        <Checkbox
          key={kind}
          label={capitalize(kind)}
          checked={entities.includes(kind)}
          onCheckedChange={(isChosen) =>
            setEntities(isChosen ? [...entities, kind] : entities.filter((each) => each !== kind))
          }
        />
      ))}
    </FormDialog>
  )
}
