import { CircleCheck } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { AccountPanel } from './AccountPanel.tsx'
import type { NamedCompany } from './companyNames.ts'
import { NoticeList, type OpenInCompany } from './NoticeList.tsx'
import { useAccountNotifications } from './useAccountNotifications.ts'

interface AccountNotificationsPanelProps {
  companies: readonly NamedCompany[]
  onNavigate: OpenInCompany
}

export function AccountNotificationsPanel({
  companies,
  onNavigate,
}: AccountNotificationsPanelProps) {
  const { notifications, query, markRead, markAllRead } = useAccountNotifications(
    companies.map(({ id }) => id),
  )
  return (
    <AccountPanel
      title="Notifications"
      description="Everything that happened across your companies, newest first."
      action={
        notifications.some(({ is_read }) => !is_read) && (
          <Button variant="outline" size="sm" onClick={markAllRead}>
            Mark all read
          </Button>
        )
      }
    >
      <QueryView
        query={query}
        loading={<ListSkeleton items={5} />}
        empty={
          <EmptyHint
            icon={CircleCheck}
            title="All caught up"
            hint="No notifications across your companies."
          />
        }
        failure="Your notifications could not be loaded."
      >
        {(notices) => (
          <div className="max-h-140 overflow-y-auto rounded-lg border bg-card">
            <NoticeList
              notices={notices}
              companies={companies}
              markRead={markRead}
              onNavigate={onNavigate}
            />
          </div>
        )}
      </QueryView>
    </AccountPanel>
  )
}
