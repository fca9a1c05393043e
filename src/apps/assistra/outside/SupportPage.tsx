/*
 * Loads what a support token stands for and shows the matching view: a survey, a ticket or the
 * desk. The kind in the response makes the choice, and a failure takes precedence over any page.
 */
import { lazy, Suspense, useCallback, useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { PortalHttpError } from '#core/outside/callOutside.ts'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { askSupport, type SupportPage as Page, reasonOf } from './askSupport.ts'
import { OwnTicket } from './OwnTicket.tsx'
import { SurveyForm } from './SurveyForm.tsx'

/**
 * The desk's code is fetched only when a desk is shown, so ticket and survey links do without it.
 */
const Desk = lazy(() => import('./Desk.tsx'))

/** Where a customer's link leads: the help desk with its articles, their own ticket, or how it was. */
export default function SupportPage() {
  const { token = '' } = useParams()
  const [page, setPage] = useState<Page>()
  const [failure, setFailure] = useState<{ text: string; isFinal: boolean }>()
  const load = useCallback(async () => {
    setFailure(undefined)
    try {
      setPage((await askSupport(token)).page)
    } catch (error) {
      // A 404 is final and offers no retry, while a 503 or a lost connection may pass and does.
      const isFinal = error instanceof PortalHttpError && error.status < 500
      setFailure({ text: reasonOf(error), isFinal })
    }
  }, [token])
  // An effect may return only a cleanup function, so void discards the promise. A new token makes
  // a new load and runs this again.
  useEffect(() => void load(), [load])
  useEffect(() => {
    document.title = page ? `${page.company} Support` : 'Support'
  }, [page])

  if (failure) {
    return (
      <OutsideMessage title="This can’t be shown" onRetry={failure.isFinal ? undefined : load}>
        {failure.text}
      </OutsideMessage>
    )
  }
  // Used twice, while the page is requested and while the desk's code arrives, so the screen
  // doesn't change in between.
  const loading = (
    <div role="status" aria-label="Loading" className="mx-auto max-w-xl space-y-4 px-5 py-16">
      <Skeleton className="h-10 w-2/3" />
      <Skeleton className="h-64 w-full" />
    </div>
  )
  if (!page) return loading
  if (page.kind === 'survey') return <SurveyForm token={token} page={page} />
  if (page.kind === 'ticket') return <OwnTicket token={token} page={page} onChange={setPage} />
  return (
    <Suspense fallback={loading}>
      <Desk token={token} page={page} />
    </Suspense>
  )
}
