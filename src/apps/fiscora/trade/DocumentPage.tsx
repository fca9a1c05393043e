import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useMay } from '../access/CapabilityGate.tsx'
import { type DocumentKind, documentOf, type WholeDocument } from './documents.ts'

/** Shows a document of the section by its id, "new" for one to be written, or without either the list. */
export type ShowDocument = (id?: string) => void

interface DocumentPageProps<K extends DocumentKind> {
  kind: K
  /** Of the section. */
  place: string
  list: (show: ShowDocument) => ReactNode
  editor: (show: ShowDocument, stored?: WholeDocument<K>) => ReactNode
  view: (document: WholeDocument<K>, show: ShowDocument) => ReactNode
}

/** A section of documents: the list, or the document that the address names. A draft opens for writing. */
export function DocumentPage<K extends DocumentKind>({
  kind,
  place,
  list,
  editor,
  view,
}: DocumentPageProps<K>) {
  const { detail, open } = useFrame()
  const canEdit = useMay('edit')
  const isNew = detail === 'new'
  const query = useQuery(documentOf(kind, isNew || !detail ? null : detail))
  const show: ShowDocument = (id) => open(id ? `${place}/${id}` : place)

  if (!detail) return list(show)
  if (isNew) return <div className="contents">{editor(show)}</div>
  return (
    <QueryView query={query} failure="The document could not be loaded.">
      {(found) =>
        !found ? (
          list(show)
        ) : (
          <div key={detail} className="contents">
            {found.document.status === 'draft' && canEdit ? editor(show, found) : view(found, show)}
          </div>
        )
      }
    </QueryView>
  )
}
