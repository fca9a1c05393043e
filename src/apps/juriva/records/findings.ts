/*
 * Reads what was found in one document, in the order of `position`, or gives the samples. The live
 * watch and the query both hang on the same id, and rows that change bring the list up to date.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { isSample } from './sampled.ts'
import { sampleFindings } from './samples/findings.ts'

/** What the last reading of a document found for one requirement. */
export type Finding = Pick<
  Row<'juriva_findings'>,
  | 'id'
  | 'requirement'
  | 'category'
  | 'severity'
  | 'status'
  | 'details'
  | 'quote'
  | 'remediation'
  | 'checked_at'
>

export function useFindings(documentId: string) {
  // Empty for a sample, so that neither the watch nor the query starts.
  const own = isSample(documentId) ? '' : documentId
  useLiveRows(['juriva_findings'], 'document_id', own || undefined)
  const query = useQuery(
    tableQuery<Finding[]>({
      key: ['juriva-findings', own],
      tables: ['juriva_findings'],
      enabled: Boolean(own),
      // No rows become an empty list, so undefined data means that nothing was read yet.
      read: async (signal) =>
        dataOf(
          await supabase
            .from('juriva_findings')
            .select(
              'id, requirement, category, severity, status, details, quote, remediation, checked_at',
            )
            .eq('document_id', own)
            .order('position')
            .abortSignal(signal),
        ) ?? [],
    }),
  )
  if (!isSample(documentId)) return query
  // The same findings for each sample document.
  return { data: sampleFindings(), error: null, refetch: () => undefined }
}
