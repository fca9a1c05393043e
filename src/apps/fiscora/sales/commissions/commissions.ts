import { callFunction } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export const salespersons = defineRecords({
  table: 'ledgra_salespersons',
  key: 'fiscora-salespersons',
  scope: 'company_id',
  order: [['name', 'asc']],
})

export const commissionPlans = defineRecords({
  table: 'ledgra_commission_plans',
  key: 'fiscora-commission-plans',
  scope: 'company_id',
  order: [['name', 'asc']],
})

export const commissionEntries = defineRecords({
  table: 'ledgra_commission_entries',
  key: 'fiscora-commission-entries',
  scope: 'company_id',
  order: [['period_start', 'desc']],
  atMost: 1000,
})

/** Works every commission out again, say after a plan has changed. */
export const recomputeCommissions = (companyId: string) =>
  write({
    run: () => callFunction('ledgra-recompute-commissions', { company_id: companyId }),
    changes: ['ledgra_commission_entries'],
    success: ({ plans, upserts, removed }) =>
      `Recomputed ${plans} plan(s): ${upserts} entries refreshed, ${removed} removed`,
    failure: 'Recompute failed',
  })
