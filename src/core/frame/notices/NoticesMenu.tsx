import { Bell } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'
import { type FrameNotice, NoticeList } from './NoticeList.tsx'

export interface NoticesMenuProps {
  /** Newest first. */
  notices: QueryState<readonly FrameNotice[]>
  /** Marks it as read, and leads to what it is about; false when it leads nowhere. */
  onOpen: (id: string) => boolean
  onMarkAllRead: () => unknown
  /** Where the app lists them all. */
  onShowAll?: () => void
  /** Puts one away for an hour. */
  onSnooze?: (id: string) => void
  onDismiss?: (id: string) => void
}

/** The latest notices, one press away from every view. */
export function NoticesMenu({
  notices,
  onOpen,
  onMarkAllRead,
  onShowAll,
  onSnooze,
  onDismiss,
}: NoticesMenuProps) {
  const [isOpen, setOpen] = useState(false)
  const unread = notices.data?.filter(({ isRead }) => !isRead).length ?? 0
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
          <Button variant="ghost" size="sm" onClick={onMarkAllRead}>
            Mark all read
          </Button>
        )}
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto">
        <QueryView
          query={notices}
          failure="Your notifications could not be loaded."
          empty={<p className="px-4 py-8 text-center text-muted-foreground">All caught up</p>}
        >
          {(list) => (
            <NoticeList
              notices={list.slice(0, 20)}
              onOpen={(id) => {
                if (onOpen(id)) setOpen(false)
              }}
              onSnooze={onSnooze}
              onDismiss={onDismiss}
            />
          )}
        </QueryView>
      </div>
      {onShowAll && notices.data && notices.data.length > 0 && (
        <footer className="border-t p-1">
          <Button
            variant="ghost"
            size="sm"
            className="w-full"
            onClick={() => {
              setOpen(false)
              onShowAll()
            }}
          >
            Show all
          </Button>
        </footer>
      )}
    </Popover>
  )
}
