import { useCallback, useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { PortalHttpError } from '#core/outside/callOutside.ts'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { Toaster } from '#core/ui/toast.tsx'
import type { CeremonyPage } from '#lib/signing/ceremony.ts'
import { Ceremony } from './Ceremony.tsx'
import { CeremonyEnd } from './CeremonyEnd.tsx'
import { callCeremony, keepSession, openCeremony } from './callCeremony.ts'
import { IdentityStep } from './IdentityStep.tsx'
import { useSenderLook } from './senderLook.ts'

/** Where a signer's link leads: the agreement, to read and sign without an account. */
export default function SigningLinkPage() {
  const { token = '' } = useParams()
  const [page, setPage] = useState<CeremonyPage>()
  const [failure, setFailure] = useState<{ message: string; isFinal: boolean }>()

  const act = useCallback(
    (action: string, values?: object) => callCeremony(token, action, values),
    [token],
  )
  const open = useCallback(async () => {
    setFailure(undefined)
    try {
      setPage(await openCeremony(token))
    } catch (error) {
      const isFinal = error instanceof PortalHttpError && error.status < 500
      const message = isFinal ? error.message : 'Check your connection and try again.'
      setFailure({ message, isFinal })
    }
  }, [token])
  useEffect(() => void open(), [open])

  useSenderLook(page?.sender)
  const title = page?.agreement?.title
  useEffect(() => {
    document.title = title ? `Sign · ${title}` : 'Sign an agreement'
  }, [title])

  const prove = async (codes: object) => {
    const { sessionToken } = await callCeremony<{ sessionToken: string }>(token, 'prove', codes)
    keepSession(token, sessionToken)
    await open()
  }

  if (failure) {
    return (
      <OutsideMessage
        title="This agreement can't be opened"
        onRetry={failure.isFinal ? undefined : open}
      >
        {failure.message}
      </OutsideMessage>
    )
  }
  if (!page) {
    return (
      <div role="status" aria-label="Loading" className="mx-auto flex max-w-3xl flex-col gap-4 p-4">
        <Skeleton className="h-12 w-full" />
        <Skeleton className="aspect-[1/1.35] w-full" />
      </div>
    )
  }
  return (
    <>
      {page.missing ? (
        <IdentityStep page={page} onRequestCode={() => act('request_code')} onProve={prove} />
      ) : page.step === 'open' ? (
        <main className="contents">
          <Ceremony page={page} act={act} onEnd={setPage} />
        </main>
      ) : (
        <CeremonyEnd page={page} act={act} onChange={setPage} />
      )}
      <Toaster />
    </>
  )
}
