/*
 * Shows a contract that exists as a PDF and turns that PDF into an agreement to be signed. The
 * file is fetched as a blob through a signed address, and the same blob feeds both the pages on
 * screen and the agreement. Sending stores the file, creates the agreement with the parties as
 * signers, links it to the contract and then moves on to the Inkseal editor. It starts from the
 * button, or by itself when isSending is set.
 */
import { useQuery } from '@tanstack/react-query'
import { Send } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { createAgreement, discardDraft, storeAgreementFile } from '#apps/inkseal/public.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { s3Bucket } from '#core/files/s3Bucket.ts'
import { PdfPages } from '#core/pdf/PdfPages.tsx'
import { usePdf } from '#core/pdf/usePdf.ts'
import { Button } from '#core/ui/Button.tsx'
import { LoadFailure, QueryView } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { usePactora } from '../parts/usePactora.ts'
import type { ContractAttachment } from '../records/attachments.ts'
import type { Contract } from '../records/contracts.ts'
import { parties } from '../records/parties.ts'

/**
 * Cached under the file's key and never stale, so opening the tab again doesn't download the file
 * anew while it is cached. This expects the content behind a file_key not to change.
 */
const fileOf = (workspaceId: string, { file_key, file_name }: ContractAttachment) =>
  tableQuery<Blob>({
    key: ['pactora-file', file_key],
    tables: [],
    staleTime: Number.POSITIVE_INFINITY,
    read: async (signal) => {
      const bucket = s3Bucket('pactora', workspaceId)
      const { data, error } = await bucket.createSignedUrl(file_key, 3600, file_name)
      if (!data) throw error
      // The signal lets the download be aborted. fetch doesn't reject on a status such as 404,
      // hence the check that follows.
      const response = await fetch(data.signedUrl, { signal })
      if (!response.ok) throw new Error('The file could not be read.')
      return response.blob()
    },
  })

interface ContractFileProps {
  contract: Contract
  file: ContractAttachment
  isSending: boolean
}

/** A contract that came as a file: it is read here, and signed as that file. */
export function ContractFile({ contract, file, isSending }: ContractFileProps) {
  const { workspace_id: workspaceId, id, title, is_personal, status } = contract
  const { mayChange } = usePactora()
  const navigate = useNavigate()
  const { rows } = parties.useList(id)
  const query = useQuery(fileOf(workspaceId, file))
  const [busy, run] = useBusy()
  const isOpen = ['draft', 'negotiation', 'pending_approval', 'approved'].includes(status)

  /** Makes the agreement, whose fields are placed in Inkseal before it goes out from there. */
  const send = (blob: Blob) =>
    run(async () => {
      // Parties without an e-mail address are left out: of three parties with two addresses, two
      // become signers. With none left it stops before anything is stored or created.
      const signers = rows.filter(({ email }) => email)
      if (signers.length === 0) {
        toast.error('Nobody can be asked to sign', {
          description: 'Enter the parties with their e-mail addresses under Overview.',
        })
        return
      }
      // The file is stored first, because what storeAgreementFile returns is spread into the new
      // agreement.
      const agreement = await createAgreement(
        {
          workspace_id: workspaceId,
          title,
          is_personal,
          ...(await storeAgreementFile(
            workspaceId,
            new File([blob], file.file_name, { type: 'application/pdf' }),
          )),
        },
        signers.map(({ name, email }) => ({ name, email: email ?? '' })),
      )
      // The agreement already exists when it is linked. If linking throws, the draft is discarded,
      // so that none is left behind without a contract, and the user stays on this page.
      try {
        await write({
          run: () =>
            callDatabase('pactora_link_agreement', {
              p_contract_id: id,
              p_agreement_id: agreement.id,
            }),
          changes: ['pactora_contracts', 'pactora_parties'],
          failure: 'This can’t be sent yet',
        })
      } catch {
        await discardDraft(agreement.id)
        return
      }
      void navigate(`/inkseal/editor/${agreement.id}`)
    })

  // The effect below has no dependency list and runs after every render. This flag, set before
  // send is called, keeps one visit from creating several agreements.
  const wasAsked = useRef(false)
  useEffect(() => {
    if (!isSending || wasAsked.current || !query.data) return
    wasAsked.current = true
    void send(query.data)
  })
  return (
    <QueryView
      query={query}
      failure="The contract’s file could not be read."
      loading={<Skeleton className="m-6 h-96" />}
    >
      {(blob) => (
        <>
          <div className="flex shrink-0 items-center gap-2 border-b px-4 py-2">
            <span className="min-w-0 flex-1 truncate text-muted-foreground">{file.file_name}</span>
            {isOpen && mayChange(contract) && (
              <Button size="sm" variant="outline" busy={busy} onClick={() => send(blob)}>
                <Send aria-hidden /> Place fields and send
              </Button>
            )}
          </div>
          <Pages blob={blob} />
        </>
      )}
    </QueryView>
  )
}

function Pages({ blob }: { blob: Blob }) {
  const [address, setAddress] = useState<string>()
  // An object URL keeps its blob in memory until it is revoked, so each one is given back when the
  // blob changes or the component goes. The first render has no address yet and shows the
  // skeleton.
  useEffect(() => {
    const url = URL.createObjectURL(blob)
    setAddress(url)
    return () => URL.revokeObjectURL(url)
  }, [blob])
  const { pdf, error, retry } = usePdf(address)
  if (error) return <LoadFailure error={error} onRetry={retry} />
  return (
    <div className="min-h-0 flex-1 overflow-y-auto bg-muted/60 p-4">
      <div className="mx-auto max-w-3xl">
        {pdf ? <PdfPages pdf={pdf} /> : <Skeleton className="h-96" />}
      </div>
    </div>
  )
}
