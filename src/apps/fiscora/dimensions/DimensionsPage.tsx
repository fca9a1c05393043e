import { Archive, ArchiveRestore, Building, MapPin, Shapes } from 'lucide-react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import type { Icon } from '#core/ui/icon.ts'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { useMay } from '../access/CapabilityGate.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { FinancePage } from '../kit/states.tsx'
import { OpenInSettingsButton } from '../settings/OpenInSettingsButton.tsx'
import { type Dimension, type DimensionTable, registerRecords } from './dimensions.ts'

const list = (
  table: DimensionTable,
  label: string,
  noun: string,
  icon: Icon,
  example: string,
  hint: string,
) => {
  const records = registerRecords(table)
  return {
    table,
    label,
    register: defineRegister<Dimension>({
      id: table.replace('ledgra_', 'dimension-'),
      noun,
      icon,
      hint,
      records,
      removal: 'Only a value that no entry carries can go. Deactivate the others.',
      fields: [
        {
          key: 'code',
          label: 'Code',
          required: true,
          width: 180,
          help: `Short, as in ${example}. Letters, numbers, dashes and underscores.`,
          cell: ({ code }) => <span className="font-mono text-xs">{code}</span>,
        },
        { key: 'name', label: 'Name', required: true },
        {
          key: 'is_active',
          label: 'Offered for new lines',
          kind: 'flag',
          initial: true,
          list: false,
        },
      ],
      statuses: {
        column: 'is_active',
        values: {
          true: { label: 'Active', tone: 'success' },
          false: { label: 'Inactive', tone: 'neutral' },
        },
      },
      actions: (row) => [
        {
          id: `dimension.activate.${row.id}`,
          label: row.is_active ? 'Deactivate' : 'Activate',
          icon: row.is_active ? Archive : ArchiveRestore,
          run: () => records.update({ id: row.id, is_active: !row.is_active } as never),
        },
      ],
    }),
  }
}

const lists = [
  list(
    'ledgra_cost_centers',
    'Cost Centers',
    'Cost Center',
    Building,
    'SALES',
    'Departments and teams whose costs you want to see apart.',
  ),
  list(
    'ledgra_classes',
    'Classes',
    'Class',
    Shapes,
    'RETAIL',
    'Lines of business, brands or kinds of work.',
  ),
  list(
    'ledgra_locations',
    'Locations',
    'Location',
    MapPin,
    'BERLIN',
    'Shops, offices and sites with results of their own.',
  ),
]

export default function DimensionsPage() {
  const { companyId } = useCompanyContext()
  const canEdit = useMay('accounting.edit')
  return (
    <FinancePage
      title="Dimensions"
      description="Tag every transaction line with cost centers, classes, or locations for richer reporting."
      actions={
        <OpenInSettingsButton
          panelKey="accounting-policy"
          label="Accounting policy"
          compact={false}
        />
      }
    >
      <Tabs
        label="Dimensions"
        className="flex-1"
        tabs={lists.map(({ table, label }) => ({ value: table, label }))}
      >
        {lists.map(({ table, register }) => (
          <TabPanel key={table} value={table} className="flex flex-col gap-4">
            <RegisterView register={register} scopeId={companyId ?? undefined} canEdit={canEdit} />
          </TabPanel>
        ))}
      </Tabs>
    </FinancePage>
  )
}
