import { type ReactNode, useCallback, useEffect, useState } from 'react'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import type { CeremonyPage } from '#lib/signing/ceremony.ts'
import { type ActInCeremony, Ceremony } from './Ceremony.tsx'
import { IdentityStep } from './IdentityStep.tsx'

interface SignHereProps {
  /** Stays the same for as long as the signer does. */
  act: ActInCeremony
  corner?: ReactNode
  /** Shown when there is nothing to sign, or nothing any more. */
  renderEnd: (page: CeremonyPage, show: (page: CeremonyPage) => void) => ReactNode
}

/** Opens the ceremony of whoever is in front of the app. */
export function SignHere({ act, corner, renderEnd }: SignHereProps) {
  const [page, setPage] = useState<CeremonyPage>()
  const [error, setError] = useState<Error>()
  const open = useCallback(() => {
    setError(undefined)
    act('open').then(setPage, setError)
  }, [act])
  useEffect(open, [open])

  if (error)
    return <LoadFailure title="There is nothing to sign here." error={error} onRetry={open} />
  if (!page) return <Skeleton className="m-6 h-96" />
  if (page.missing) {
    const prove = async (codes: object) => {
      await act('prove', codes)
      setPage(await act('open'))
    }
    return <IdentityStep page={page} onRequestCode={() => act('request_code')} onProve={prove} />
  }
  return page.step === 'open' ? (
    <Ceremony page={page} act={act} onEnd={setPage} corner={corner} />
  ) : (
    renderEnd(page, setPage)
  )
}
