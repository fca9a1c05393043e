import { useQuery } from '@tanstack/react-query'
import { useFrame } from '#core/frame/useFrame.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { DeliveryNoteList } from './DeliveryNoteList.tsx'
import { DeliveryNoteView } from './DeliveryNoteView.tsx'
import { deliveryNoteOf } from './deliveryNotes.ts'

export default function DeliveryNotesPage() {
  const { detail } = useFrame()
  return detail ? <OneNote key={detail} id={detail} /> : <DeliveryNoteList />
}

function OneNote({ id }: { id: string }) {
  const query = useQuery(deliveryNoteOf(id))
  return (
    <QueryView query={query} failure="The delivery note could not be loaded.">
      {(found) => (found ? <DeliveryNoteView {...found} /> : <DeliveryNoteList />)}
    </QueryView>
  )
}
