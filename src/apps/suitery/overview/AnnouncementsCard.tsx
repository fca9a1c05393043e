/*
 * Lists an organisation's announcements and lets its admins write, edit and delete them. The rows
 * come from one query, and the reading and writing is done by the functions in announcements.ts.
 * The editing state decides whether the form is open and on what, while showsAll decides how much
 * of the list is drawn. Members with a user id can mark published items as read or unread.
 */
import { useQuery } from '@tanstack/react-query'
import { Check, Megaphone, Pencil, Pin, Plus, Trash, Undo2 } from 'lucide-react'
import { useState } from 'react'
import { AnnouncementForm } from '#core/announcements/AnnouncementForm.tsx'
import { announcementLook } from '#core/announcements/announcementLooks.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import type { OrganizationState } from '../records/organization.ts'
import {
  type Announcement,
  announcementsOf,
  deleteAnnouncement,
  saveAnnouncement,
  toggleRead,
} from './announcements.ts'

/**
 * How many announcements are drawn before somebody asks for all. With five, three appear above a
 * “View all 5 announcements” button; with exactly three there is no button.
 */
const fewest = 3

/** What the organisation has to say to its members. */
export function AnnouncementsCard({ state }: { state: OrganizationState }) {
  const { organization, isOrgAdmin, userId } = state
  // Without an organisation the id is undefined and the query stays disabled.
  const query = useQuery(announcementsOf(organization?.id))
  useLiveRows(['organization_announcements'], 'organization_id', organization?.id)
  // Three states in one: undefined keeps the form closed, 'new' opens it blank, and an
  // announcement opens it for editing. Saving has to map 'new' back to undefined, since
  // saveAnnouncement inserts when it gets no opened row and updates otherwise.
  const [editing, setEditing] = useState<Announcement | 'new'>()
  // Nothing here sets this back to false, so the list stays expanded until the card is mounted
  // anew.
  const [showsAll, setShowsAll] = useState(false)
  // Before the first answer the list counts as empty, so no “new” badge appears while loading.
  const list = query.data ?? []
  // Drafts have no published_at and are left out: two unread published items and one draft give “2
  // new”. This matches the rows, where a draft has no button to mark it as read.
  const unread = list.filter(({ isRead, published_at }) => published_at && !isRead).length
  // One moment for the whole render, so that the ages of all rows are measured from the same
  // point. A draft has its age counted from created_at instead of published_at.
  const now = new Date()

  // The title is only needed for the question; the deletion goes by id.
  const remove = async ({ id, title }: Announcement) => {
    const agreed = await confirm({
      title: `Delete “${title}”?`,
      confirmLabel: 'Delete',
      destructive: true,
    })
    // Declining ends here, and nothing is written.
    if (agreed) await deleteAnnouncement(id)
  }

  return (
    <Section
      title={
        <span className="flex items-center gap-2">
          Announcements {unread > 0 && <Badge tone="primary">{unread} new</Badge>}
        </span>
      }
      actions={
        isOrgAdmin && (
          <Button variant="outline" size="sm" onClick={() => setEditing('new')}>
            <Plus aria-hidden /> New
          </Button>
        )
      }
    >
      <QueryView
        query={query}
        failure="The announcements could not be loaded."
        empty={
          <EmptyState
            icon={Megaphone}
            title="No Announcements"
            description={
              isOrgAdmin
                ? 'Create an announcement to share updates with your organization'
                : 'No announcements have been posted yet'
            }
            actionLabel={isOrgAdmin ? 'Create Announcement' : undefined}
            onAction={() => setEditing('new')}
          />
        }
      >
        {(all) => (
          <Card className="divide-y p-0">
            {all.slice(0, showsAll ? undefined : fewest).map((item) => {
              // The priority picks the icon, its colour class and the label that screen readers
              // get for it.
              const { icon: Icon, ink, label } = announcementLook(item.priority)
              return (
                <article key={item.id} className="group flex items-start gap-3 px-4 py-3">
                  <Icon aria-label={label} className={cn('mt-0.5 size-4 shrink-0', ink)} />
                  <div className="wrap-anywhere min-w-0 flex-1">
                    <h3 className="flex flex-wrap items-center gap-2 font-medium">
                      <span className={cn(!item.isRead && 'font-semibold')}>{item.title}</span>
                      {item.pinned && <Pin aria-label="Pinned" className="size-3.5" />}
                      {!item.published_at && <Badge tone="warning">Draft</Badge>}
                    </h3>
                    <p className="wrap-anywhere whitespace-pre-wrap text-muted-foreground">
                      {item.content}
                    </p>
                    <p className="mt-1 text-muted-foreground text-xs">
                      {timeAgo(item.published_at ?? item.created_at, now)}
                    </p>
                  </div>
                  <span className="flex shrink-0">
                    {item.published_at && userId && (
                      <IconButton
                        icon={item.isRead ? Undo2 : Check}
                        size="icon-sm"
                        label={item.isRead ? 'Mark as unread' : 'Mark as read'}
                        onClick={() => toggleRead(item, userId)}
                      />
                    )}
                    {isOrgAdmin && (
                      <>
                        <IconButton
                          icon={Pencil}
                          size="icon-sm"
                          label={`Edit ${item.title}`}
                          onClick={() => setEditing(item)}
                        />
                        <IconButton
                          icon={Trash}
                          size="icon-sm"
                          label={`Delete ${item.title}`}
                          onClick={() => remove(item)}
                        />
                      </>
                    )}
                  </span>
                </article>
              )
            })}
            {all.length > fewest && !showsAll && (
              <Button variant="ghost" className="w-full" onClick={() => setShowsAll(true)}>
                View all {all.length} announcements
              </Button>
            )}
          </Card>
        )}
      </QueryView>
      {editing && organization && (
        <AnnouncementForm
          title={editing === 'new' ? 'New announcement' : 'Edit announcement'}
          opened={editing === 'new' ? undefined : editing}
          onSave={(values, isPublished) =>
            saveAnnouncement(
              organization.id,
              editing === 'new' ? undefined : editing,
              values,
              isPublished,
            )
          }
          onClose={() => setEditing(undefined)}
        />
      )}
    </Section>
  )
}
