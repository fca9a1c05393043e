import { supabase } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import type { Json } from '#lib/database.generated.ts'
import type { MigrationPlan } from '#lib/ledger/migration/plan.ts'
import {
  type MigrationProgress,
  type MigrationResult,
  type RecordOutcome,
  writePlan,
} from '#lib/ledger/migration/writePlan.ts'
import { friendlyErrorMessage } from '../kit/friendlyErrorMessage.ts'
import { changeDocuments } from '../trade/documents.ts'
import { loadMigrationLookups } from './loadMigrationLookups.ts'

/** What the company holds before an import, read whenever its tables change. */
export const migrationLookups = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-migration-lookups', companyId],
    tables: [
      'ledgra_accounts',
      'ledgra_contacts',
      'ledgra_items',
      'ledgra_invoices',
      'ledgra_bills',
      'ledgra_journal_entries',
    ],
    enabled: companyId !== null,
    read: () => loadMigrationLookups(companyId!, supabase),
  })

interface MigrationRun {
  companyId: string
  plan: MigrationPlan
  onProgress: (progress: MigrationProgress) => void
}

/** Writes a plan into the company's books. Who did it is known to the database. */
export function runMigration({
  companyId,
  plan,
  onProgress,
}: MigrationRun): Promise<MigrationResult> {
  const books = {
    write: async (kind: string, records: object[]) => {
      const outcomes = (await callDatabase('ledgra_import_records', {
        p_company_id: companyId,
        p_kind: kind,
        p_records: records as unknown as Json,
      })) as unknown as RecordOutcome[]
      return outcomes.map((outcome) =>
        outcome.failed ? { failed: friendlyErrorMessage(outcome.failed) } : outcome,
      )
    },
    accounts: async () => (await loadMigrationLookups(companyId, supabase)).accounts,
    contacts: async () => (await loadMigrationLookups(companyId, supabase)).contacts,
  }
  return write({
    run: () => changeDocuments(() => writePlan(plan, books, onProgress)),
    changes: ['ledgra_accounts'],
    failure: false,
  })
}
