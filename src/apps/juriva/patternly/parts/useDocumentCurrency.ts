import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { readText } from '#lib/read.ts'
import { useBooks } from '../../records/hours.ts'
import { usePatternly } from './usePatternly.ts'

/** In which currency amounts stand in a document: as somebody chose here last, else that of the workspace's books. */
export function useDocumentCurrency() {
  const { workspaceId } = usePatternly()
  const { data: books } = useBooks(workspaceId)
  const [chosen, choose] = useStoredValue(`patternly-currency-${workspaceId}`, (stored) =>
    readText(stored, ''),
  )
  return [chosen || books?.currency || 'USD', choose] as const
}
