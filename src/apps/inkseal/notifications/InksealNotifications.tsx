import { Archive, Bell, CheckCheck, FileText, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { writeMoment } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { NotificationListItem } from './NotificationListItem.tsx'
import { groupNotificationsByAge } from './notificationText.ts'
import { PreferencesPanel } from './PreferencesPanel.tsx'
import { type InksealNotification, useInksealNotifications } from './useInksealNotifications.ts'

/** What happened to agreements, and what someone wants to be told of. */
export default function InksealNotifications() {
  const { currentWorkspace } = useWorkspace()
  const { open } = useFrame()
  const centre = useInksealNotifications(currentWorkspace?.id)
  const { notifications, unreadCount, query } = centre
  const [shown, setShown] = useState<'all' | 'unread'>('all')
  const [selectedId, setSelectedId] = useState<string>()
  const selected = notifications.find(({ id }) => id === selectedId)

  const select = ({ id, read }: InksealNotification) => {
    setSelectedId(id)
    if (!read) void centre.markRead(id)
  }

  return (
    <div className="grid grid-cols-[minmax(0,1fr)_20rem] items-start gap-6 max-lg:grid-cols-1">
      <div className="flex min-w-0 flex-col gap-4">
        <Toolbar>
          <SegmentedControl
            label="Which notices"
            value={shown}
            onValueChange={setShown}
            options={[
              { value: 'all', label: 'All' },
              { value: 'unread', label: unreadCount ? `Unread (${unreadCount})` : 'Unread' },
            ]}
          />
          <Button
            variant="ghost"
            className="ml-auto"
            disabled={unreadCount === 0}
            onClick={() => void centre.markAllRead()}
          >
            <CheckCheck aria-hidden /> Mark all read
          </Button>
        </Toolbar>
        <QueryView
          query={query}
          failure="Your notices could not be loaded."
          empty={
            <EmptyState
              icon={Bell}
              title="Nothing new"
              description="You are told here when agreements are read, signed, declined or given to you."
            />
          }
        >
          {(list) =>
            groupNotificationsByAge(
              // What was just read stays until the list is opened again, or it would vanish at a press.
              list.filter(({ read, id }) => shown === 'all' || !read || id === selectedId),
            ).map(({ label, items }) => (
              <section key={label} className="flex flex-col gap-2">
                <h2 className="font-medium text-muted-foreground text-xs">{label}</h2>
                {items.map((notification) => (
                  <NotificationListItem
                    key={notification.id}
                    notification={notification}
                    isSelected={notification.id === selectedId}
                    onSelect={() => select(notification)}
                  />
                ))}
              </section>
            ))
          }
        </QueryView>
      </div>
      <div className="flex flex-col gap-5">
        {selected && (
          <Card className="flex flex-col gap-3">
            <h2 className="font-semibold">{selected.title}</h2>
            {selected.description && (
              <p className="whitespace-pre-wrap break-words">{selected.description}</p>
            )}
            <p className="text-muted-foreground text-xs">
              {[selected.document_name, writeMoment(selected.created_at)]
                .filter(Boolean)
                .join(' · ')}
            </p>
            <div className="flex flex-wrap gap-2">
              {selected.document_id && (
                <Button size="sm" onClick={() => open(`documents/${selected.document_id}`)}>
                  <FileText aria-hidden /> Open agreement
                </Button>
              )}
              <Button
                size="sm"
                variant="outline"
                onClick={() => void centre.archiveNotification(selected.id)}
              >
                <Archive aria-hidden /> Archive
              </Button>
              <Button
                size="sm"
                variant="outline"
                onClick={() => void centre.deleteNotification(selected.id)}
              >
                <Trash2 aria-hidden /> Delete
              </Button>
            </div>
          </Card>
        )}
        <h2 className="sr-only">What you are told</h2>
        <PreferencesPanel {...centre} />
      </div>
    </div>
  )
}
