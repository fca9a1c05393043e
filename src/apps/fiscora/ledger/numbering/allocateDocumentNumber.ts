import { callDatabase } from '#core/data/functions.ts'

/**
 * The next number of a company's documents. A function of the database that saves a document draws it there
 * with `app.next_number`, so that a document that fails leaves no gap.
 */
export async function allocateDocumentNumber(
  companyId: string,
  sequenceType: string,
  fallbackPrefix: string,
): Promise<{ value: string; seq: null }> {
  const [row] = await callDatabase('ledgra_allocate_next_number', {
    p_company_id: companyId,
    p_sequence_type: sequenceType,
    p_fallback_prefix: fallbackPrefix,
  })
  if (!row?.value) throw new Error(`Could not allocate ${sequenceType} number`)
  return { value: row.value, seq: null }
}
