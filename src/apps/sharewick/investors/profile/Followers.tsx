import { Users } from 'lucide-react'
import type { RecordList } from '#core/data/records.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import type { StatusWords } from '../../parts/StoredStatus.tsx'
import type { CompanyFollower } from '../../records/publicProfile.ts'

const statuses: StatusWords = {
  approved: { label: 'Follows', tone: 'success' },
  declined: { label: 'Declined', tone: 'neutral' },
}

interface FollowersProps {
  query: RecordList<CompanyFollower>['query']
  pendingCount: number
  /** Without these two the requests are only shown. */
  onApprove?: (follower: CompanyFollower) => unknown
  onDecline?: (id: string) => unknown
}

export function Followers({ query, pendingCount, onApprove, onDecline }: FollowersProps) {
  return (
    <Section
      title="Followers"
      description={pendingCount > 0 ? `${pendingCount} waiting for your decision` : undefined}
    >
      <QueryView
        query={query}
        failure="The followers could not be loaded."
        empty={
          <EmptyHint
            icon={Users}
            title="No followers yet"
            hint="Who asks to follow the public profile appears here."
          />
        }
      >
        {(followers) => (
          <Card className="p-0">
            <ul className="divide-y">
              {followers.map((follower) => {
                const { id, name, email, status, requested_at } = follower
                const decided = statuses[status]
                return (
                  <li key={id} className="flex items-center gap-3 px-4 py-2.5">
                    <Avatar name={name ?? email ?? ''} />
                    <div className="min-w-0 flex-1">
                      <p className="truncate font-medium">{name || email}</p>
                      <p className="truncate text-muted-foreground text-xs">
                        {name && `${email}, `}
                        {timeAgo(requested_at, new Date())}
                      </p>
                    </div>
                    {decided ? (
                      <StatusBadge tone={decided.tone}>{decided.label}</StatusBadge>
                    ) : (
                      <>
                        {onDecline && (
                          <Button variant="ghost" size="sm" onClick={() => onDecline(id)}>
                            Decline
                          </Button>
                        )}
                        {onApprove && (
                          <Button variant="outline" size="sm" onClick={() => onApprove(follower)}>
                            Approve
                          </Button>
                        )}
                      </>
                    )}
                  </li>
                )
              })}
            </ul>
          </Card>
        )}
      </QueryView>
    </Section>
  )
}
