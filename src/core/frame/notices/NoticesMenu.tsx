import { Bell } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { addDays, dayOf, localToday } from '#lib/day.ts'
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

const filters = [
  { value: 'all', label: 'All' },
  { value: 'unread', label: 'Unread' },
  { value: 'warnings', label: 'Warnings' },
] as const
type Filter = (typeof filters)[number]['value']

const fits: Record<Filter, (notice: FrameNotice) => boolean> = {
  all: () => true,
  unread: ({ isRead }) => !isRead,
  warnings: ({ severity }) => severity === 'warning' || severity === 'critical',
}

function ageOf(at: string): string {
  const [day, today] = [dayOf(new Date(at)), localToday()]
  return day >= today ? 'Today' : day >= addDays(today, -6) ? 'This week' : 'Earlier'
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
  const [filter, setFilter] = useState<Filter>('all')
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
        {notices.data && notices.data.length > 0 && (
          <SegmentedControl
            label="Which"
            value={filter}
            onValueChange={setFilter}
            options={[...filters]}
            className="mr-auto ml-3"
          />
        )}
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
          {(list) => {
            const shown = list.filter(fits[filter]).slice(0, 20)
            if (shown.length === 0) {
              return <p className="px-4 py-8 text-center text-muted-foreground">None of these</p>
            }
            return [...Map.groupBy(shown, ({ at }) => ageOf(at))].map(([age, notices]) => (
              <section key={age}>
                <h3 className="bg-muted px-4 py-1 font-medium text-muted-foreground text-xs">
                  {age}
                </h3>
                <NoticeList
                  notices={notices}
                  onOpen={(id) => {
                    if (onOpen(id)) setOpen(false)
                  }}
                  onSnooze={onSnooze}
                  onDismiss={onDismiss}
                />
              </section>
            ))
          }}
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
