import { useQuery } from '@tanstack/react-query'
import { useFrame } from '#core/frame/useFrame.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { documentOf } from '../../trade/documents.ts'
import { CreditNoteList } from './CreditNoteList.tsx'
import { CreditNoteView } from './CreditNoteView.tsx'

export default function CreditNotesPage() {
  const { detail } = useFrame()
  const query = useQuery(documentOf('credit_note', detail || null))
  if (!detail) return <CreditNoteList />
  return (
    <QueryView query={query} failure="The credit note could not be loaded.">
      {(found) => (found ? <CreditNoteView creditNote={found} /> : <CreditNoteList />)}
    </QueryView>
  )
}
