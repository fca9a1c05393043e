import { useQuery } from '@tanstack/react-query'
import { X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { useWorkspaceOf } from '#core/workspaces/useWorkspaceOf.ts'
import { FailedView } from '../../parts/FailedView.tsx'
import type { DocumentRow } from '../../records/documents.ts'
import { useInksealSigners } from '../../records/signers.ts'
import { rememberOpened } from '../../search/recentAgreements.ts'
import { AgreementDetailPanel } from './AgreementDetailPanel.tsx'

const live = [
  'inkseal_signers',
  'inkseal_fields',
  'inkseal_audit_trail',
  'inkseal_signer_events',
] as const

interface AgreementDetailProps {
  id: string
  onClose: () => void
}

/** One agreement in front of the list, which waits below as it was. */
export function AgreementDetail({ id, onClose }: AgreementDetailProps) {
  useLiveRows(live, 'document_id', id)
  const query = useQuery(
    tableQuery<DocumentRow>({
      key: ['inkseal-documents', 'one', id],
      tables: ['inkseal_documents'],
      read: async (signal) => {
        const row = dataOf(
          await supabase
            .from('inkseal_documents')
            .select()
            .eq('id', id)
            .abortSignal(signal)
            .maybeSingle(),
        )
        if (!row) throw new BackendError('refused', 'It was deleted, or you may not see it.')
        return row
      },
    }),
  )
  // Without them it would say for a moment that nobody has to sign.
  const { isLoading } = useInksealSigners(id)
  const workspaceId = query.data?.workspace_id
  const isHere = useWorkspaceOf(workspaceId)
  useEffect(() => {
    if (workspaceId) rememberOpened(workspaceId, id)
  }, [workspaceId, id])

  // The keyboard goes along into the panel, and afterwards back to where it was.
  const panel = useRef<HTMLDivElement>(null)
  const [before] = useState(() => document.activeElement)
  useEffect(() => {
    panel.current?.focus()
    return () => {
      // The list takes the focus again once it is no longer inert.
      setTimeout(() => before instanceof HTMLElement && before.focus())
    }
  }, [before])
  const isGone = query.error instanceof BackendError && query.error.kind === 'refused'

  return (
    <div
      ref={panel}
      tabIndex={-1}
      className="absolute inset-0 z-10 flex animate-appear flex-col bg-background outline-none"
    >
      {query.data && !isGone && !isLoading && isHere ? (
        <AgreementDetailPanel agreement={query.data} onClose={onClose} />
      ) : (
        <div className="p-6">
          <IconButton
            icon={X}
            label="Close agreement details"
            className="absolute top-3 right-4"
            onClick={onClose}
          />
          {query.error ? (
            <FailedView
              title="This agreement can’t be shown."
              error={query.error}
              onRetry={query.refetch}
            />
          ) : (
            <ListSkeleton items={5} showAvatar={false} className="max-w-xl" />
          )}
        </div>
      )}
    </div>
  )
}
