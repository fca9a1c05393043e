import type { NewRow, Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'

export type JournalTemplate = Row<'ledgra_journal_templates'>

const templates = defineRecords({
  table: 'ledgra_journal_templates',
  key: 'fiscora-journal-templates',
  scope: 'company_id',
  order: [['name', 'asc']],
  messages: { added: 'Template saved', updated: 'Template saved', removed: 'Deleted' },
})

/** The sets of lines that the company keeps for entries made by hand, by name. */
export function useJournalTemplates() {
  const { companyId } = useCompanyContext()
  const { rows, isLoading, query } = templates.useList(companyId)
  return {
    templates: rows,
    isLoading,
    query,
    upsert: async ({
      id,
      ...template
    }: Omit<NewRow<'ledgra_journal_templates'>, 'company_id'>): Promise<void> => {
      if (!companyId) throw new Error('No company')
      await (id
        ? templates.update({ id, ...template })
        : templates.add({ company_id: companyId, ...template }))
    },
    remove: templates.remove,
  }
}
