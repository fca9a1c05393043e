import { useQuery } from '@tanstack/react-query'
import { Download, ExternalLink, FileSignature, Send } from 'lucide-react'
import { Link } from 'react-router'
import { documentStatusLook, readAgreementFile, signerStatusLook } from '#apps/inkseal/public.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button, buttonClass } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { fileNamePart } from '#lib/text.ts'
import { useOpenDocument } from '../../frame/openDocument.ts'
import { useScrivanaOverlayContext } from '../../frame/overlayContext.ts'
import { titleOf } from '../../records/documents.ts'
import { requestList } from './recipients.ts'
import { SigningLinkButton } from './SigningLinkButton.tsx'

const tables = ['scrivana_signatures'] as const

const agreementOf = (id: string | null) =>
  tableQuery({
    key: ['scrivana-agreement', id],
    // The requests follow the agreement, and they are what this page hears of.
    tables: ['inkseal_documents', 'scrivana_signatures', 'scrivana_documents'],
    enabled: id !== null,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('inkseal_documents')
          .select('id, status, signed_file_url, completed_at')
          .eq('id', id ?? '')
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })

/** Who was asked to sign, and who has. */
export default function SignaturesPanel() {
  const { document, canEdit } = useOpenDocument()
  const { setSendDialogOpen } = useScrivanaOverlayContext()
  useLiveRows(tables, 'document_id', document.id)
  const query = useQuery(requestList(document.id))
  const { data: agreement } = useQuery({
    ...agreementOf(document.agreement_id),
    // The signed file is sealed a moment after the last signature.
    refetchInterval: ({ state: { data } }) =>
      data?.status === 'completed' && !data.signed_file_url ? 2000 : false,
  })
  const look = agreement && documentStatusLook(agreement.status)
  const isOut = agreement && ['sent', 'pending', 'in_progress'].includes(agreement.status)

  const download = async () => {
    try {
      const file = await readAgreementFile(agreement?.signed_file_url ?? '')
      saveFile(`${fileNamePart(titleOf(document)) || 'document'}-signed.pdf`, file)
    } catch (error) {
      toast.error('The signed file could not be read', {
        description: error instanceof Error ? error.message : undefined,
      })
    }
  }
  return (
    <div className="flex flex-col gap-3">
      {agreement && look && (
        <div className="flex items-center justify-between gap-2">
          <StatusBadge tone={look.tone}>{look.label}</StatusBadge>
          <Link to={`/inkseal/documents/${agreement.id}`} className={buttonClass('ghost', 'sm')}>
            Open in Inkseal <ExternalLink aria-hidden />
          </Link>
        </div>
      )}
      {agreement?.signed_file_url && (
        <Button variant="outline" onClick={download}>
          <Download aria-hidden /> Download signed PDF
        </Button>
      )}
      <QueryView query={query} failure="The signature requests could not be loaded.">
        {(requests) =>
          requests.length === 0 ? (
            <EmptyHint
              icon={FileSignature}
              title="No signatures yet"
              hint="Add signers under Recipients, then send the document."
            />
          ) : (
            <ul className="flex flex-col gap-1.5">
              {requests.map((request) => {
                const { id, signer_name, signer_email, status, agreement_signer_id } = request
                const state = signerStatusLook(status)
                const wasSent = agreement_signer_id !== null
                return (
                  <li key={id} className="flex items-center gap-2 rounded-lg border bg-card p-2.5">
                    <span className="min-w-0 flex-1">
                      <span className="block truncate font-medium">{signer_name}</span>
                      <span className="block truncate text-muted-foreground text-xs">
                        {signer_email || 'No e-mail address yet'}
                      </span>
                      <StatusBadge tone={wasSent ? state.tone : 'neutral'} className="text-xs">
                        {wasSent || status !== 'pending' ? state.label : 'Not sent yet'}
                      </StatusBadge>
                    </span>
                    {agreement_signer_id && isOut && status === 'pending' && canEdit && (
                      <SigningLinkButton signerId={agreement_signer_id} name={signer_name} />
                    )}
                  </li>
                )
              })}
            </ul>
          )
        }
      </QueryView>
      {canEdit && (
        <Button variant={isOut ? 'outline' : 'default'} onClick={() => setSendDialogOpen(true)}>
          <Send aria-hidden /> {agreement ? 'Send Again' : 'Send for Signature'}
        </Button>
      )}
    </div>
  )
}
