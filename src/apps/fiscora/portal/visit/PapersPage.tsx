import { LogOut } from 'lucide-react'
import { useEffect } from 'react'
import { useParams, useSearchParams } from 'react-router'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { useVisitSession } from '#core/outside/useVisitSession.ts'
import { VisitSignIn } from '#core/outside/VisitSignIn.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { Balances } from './Balances.tsx'
import { PapersHome } from './PapersHome.tsx'
import { PaperView } from './PaperView.tsx'
import type { PortalAnswer } from './portalAnswer.ts'
import { usePapers } from './usePapers.ts'

const functions = { requestCode: 'fiscora-portal', verifyCode: 'fiscora-portal' } as const

/** What an invitation opens: the papers that a company shares with a customer or a vendor. */
export default function PapersPage() {
  const { token } = useParams()
  const session = useVisitSession(token, functions)
  const { data, error, reload } = usePapers<PortalAnswer>(session)
  const [query] = useSearchParams()
  const paper = query.get('paper')
  const company = data?.company.name

  useEffect(() => {
    document.title = company ? `My papers · ${company}` : 'My papers'
  }, [company])

  if (!session.ready) return null
  if (session.step !== 'authenticated') {
    return (
      <VisitSignIn
        session={session}
        masthead={<p className="text-center font-semibold text-base">Your papers</p>}
        intro="Enter the email address that your invitation came to. We’ll send you a one-time code."
        note="Your papers are shown to nobody who can’t read your mail."
      />
    )
  }
  if (!data && error) {
    return (
      <OutsideMessage title="Your papers could not be loaded" onRetry={reload}>
        {error}
      </OutsideMessage>
    )
  }
  return (
    <div className="flex min-h-dvh flex-col bg-muted">
      <div className="mx-auto flex w-full max-w-2xl flex-1 flex-col gap-4 px-4 pt-4 pb-8 sm:pt-8">
        {data ? (
          <>
            <header className="flex min-h-11 items-center gap-3">
              {data.company.logo_url && (
                <img
                  src={data.company.logo_url}
                  alt=""
                  className="size-10 rounded-lg object-contain"
                />
              )}
              <div className="min-w-0 flex-1">
                <p className="truncate font-semibold text-base">{data.company.name}</p>
                {data.contact && (
                  <p className="truncate text-muted-foreground">for {data.contact.name}</p>
                )}
              </div>
              <button
                type="button"
                onClick={session.signOut}
                aria-label="Sign out"
                title="Sign out"
                className="grid size-11 place-items-center rounded-xl text-muted-foreground active:bg-accent"
              >
                <LogOut aria-hidden className="size-5" />
              </button>
            </header>
            {data.portal_type === 'accountant' ? (
              <Balances answer={data} />
            ) : paper ? (
              <PaperView answer={data} session={session} paper={paper} onChanged={reload} />
            ) : (
              <PapersHome answer={data} />
            )}
          </>
        ) : (
          <div role="status" aria-label="Loading" className="flex flex-col gap-4">
            <Skeleton className="h-11 w-full rounded-xl" />
            <Skeleton className="h-28 w-full rounded-2xl" />
            <Skeleton className="h-72 w-full rounded-2xl" />
          </div>
        )}
      </div>
      {data?.support_email && (
        <footer className="pb-6 text-center text-muted-foreground">
          Questions?{' '}
          <a href={`mailto:${data.support_email}`} className="text-primary">
            {data.support_email}
          </a>
        </footer>
      )}
    </div>
  )
}
