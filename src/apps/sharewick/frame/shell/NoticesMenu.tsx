import { Bell } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import type { NamedCompany } from '../account/companyNames.ts'
import { NoticeList, type OpenInCompany } from '../account/NoticeList.tsx'
import { useAccountNotifications } from '../account/useAccountNotifications.ts'
import { useOpenPlace } from '../navigation/useViewAddress.ts'

interface NoticesMenuProps {
  companies: readonly NamedCompany[]
  onNavigate: OpenInCompany
}

/** The latest notices, one press away from every view. */
export function NoticesMenu({ companies, onNavigate }: NoticesMenuProps) {
  const [isOpen, setOpen] = useState(false)
  const openPlace = useOpenPlace()
  const { notifications, query, markRead, markAllRead } = useAccountNotifications(
    companies.map(({ id }) => id),
  )
  const unread = notifications.filter(({ is_read }) => !is_read).length
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      align="end"
      className="flex max-h-[min(32rem,var(--available-height))] w-96 flex-col p-0"
      trigger={
        <Button
          variant="ghost"
          size="icon-sm"
          data-tour="notices"
          aria-label={unread > 0 ? `Notifications, ${unread} unread` : 'Notifications'}
          className="text-muted-foreground"
        >
          <Bell aria-hidden />
          {unread > 0 && (
            <span
              aria-hidden
              className="absolute top-1 right-1 size-2 rounded-full bg-primary ring-2 ring-card"
            />
          )}
        </Button>
      }
    >
      <header className="flex h-11 shrink-0 items-center justify-between border-b pr-2 pl-4">
        <h2 className="font-medium">Notifications</h2>
        {unread > 0 && (
          <Button variant="ghost" size="sm" onClick={markAllRead}>
            Mark all read
          </Button>
        )}
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto">
        <QueryView
          query={query}
          failure="Your notifications could not be loaded."
          empty={<p className="px-4 py-8 text-center text-muted-foreground">All caught up</p>}
        >
          {(notices) => (
            <NoticeList
              notices={notices.slice(0, 20)}
              companies={companies}
              markRead={markRead}
              onNavigate={(path, companyId) => {
                setOpen(false)
                onNavigate(path, companyId)
              }}
            />
          )}
        </QueryView>
      </div>
      {notifications.length > 0 && (
        <footer className="border-t p-1">
          <Button
            variant="ghost"
            size="sm"
            className="w-full"
            onClick={() => {
              setOpen(false)
              openPlace('account/notifications')
            }}
          >
            Show all
          </Button>
        </footer>
      )}
    </Popover>
  )
}
