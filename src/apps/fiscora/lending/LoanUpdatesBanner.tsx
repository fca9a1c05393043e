import { useMemo, useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { plural } from '#lib/text.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { LoanStatusBadge } from './LoanStatusBadge.tsx'
import type { LoanApplication, LoanDecision } from './loans.ts'

const markerKey = (workspaceId: string) => `fiscora-loan-updates-read:${workspaceId}`

function readMarker(workspaceId: string | undefined): number {
  if (!workspaceId) return 0
  try {
    return Number(localStorage.getItem(markerKey(workspaceId))) || 0
  } catch {
    return 0
  }
}

interface LoanUpdatesBannerProps {
  applications: readonly LoanApplication[]
  decisions: readonly LoanDecision[]
  workspaceId: string | undefined
  onOpen: (application: LoanApplication) => void
}

/** What was decided about the user's own applications since they last looked. */
export function LoanUpdatesBanner({
  applications,
  decisions,
  workspaceId,
  onOpen,
}: LoanUpdatesBannerProps) {
  const { user } = useAuth()
  const { moment } = useFinanceFormats()
  const stored = useMemo(() => readMarker(workspaceId), [workspaceId])
  const [marked, setMarked] = useState<{ workspaceId?: string; at: number }>()
  const readAt = marked && marked.workspaceId === workspaceId ? marked.at : stored
  const updates = useMemo(() => {
    const own = new Map(
      applications.flatMap((loan) => (loan.created_by === user?.id ? [[loan.id, loan]] : [])),
    )
    return decisions
      .flatMap((decision) => {
        const about = own.get(decision.loan_application_id)
        return about && Date.parse(decision.created_at) > readAt ? [{ decision, about }] : []
      })
      .slice(0, 5)
  }, [applications, decisions, user?.id, readAt])
  if (updates.length === 0) return null

  const markRead = () => {
    const at = Date.now()
    setMarked({ workspaceId, at })
    try {
      if (workspaceId) localStorage.setItem(markerKey(workspaceId), String(at))
    } catch {
      // Without storage they are read until the page is opened again.
    }
  }
  return (
    <section
      aria-label="Loan application updates"
      className="shrink-0 rounded-lg border border-primary/30 bg-primary-tint"
    >
      <header className="flex items-center justify-between gap-3 py-1.5 pr-1.5 pl-4">
        <h2 className="font-semibold">{plural(updates.length, 'update')} on your applications</h2>
        <Button size="sm" variant="ghost" aria-label="Mark all updates as read" onClick={markRead}>
          Mark all read
        </Button>
      </header>
      <ul className="divide-y border-t">
        {updates.map(({ decision, about }) => (
          <li key={decision.id}>
            <button
              type="button"
              onClick={() => onOpen(about)}
              className="grid w-full gap-0.5 px-4 py-2 text-left hover:bg-accent focus-visible:-outline-offset-2"
            >
              <span className="flex items-center gap-2">
                <span className="truncate font-medium">
                  {about.legal_name || about.trade_name || 'Application'}
                </span>
                <span className="text-muted-foreground">moved to</span>
                <LoanStatusBadge status={decision.to_status} />
                <span className="ml-auto shrink-0 text-muted-foreground text-xs">
                  {moment(decision.created_at)}
                </span>
              </span>
              {decision.notes && (
                <span className="line-clamp-2 text-muted-foreground">“{decision.notes}”</span>
              )}
            </button>
          </li>
        ))}
      </ul>
    </section>
  )
}
