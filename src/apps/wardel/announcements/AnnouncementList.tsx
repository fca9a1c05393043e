/*
 * Shows an administrator up to a hundred of the newest announcements, each with its read count,
 * and lets them write, publish, pin and delete. One query joins the rows with their counts, and
 * another supplies the organisations that the form offers. Creating goes through a database
 * function, while publishing a draft, pinning and deleting work on the table row itself; these
 * writes all pass through `write` with the same list of changed tables. The component's own state
 * is just which row is open and whether the form is shown.
 */
import { useQuery } from '@tanstack/react-query'
import { Megaphone, Pin, Plus, Send, Trash } from 'lucide-react'
import { useState } from 'react'
import { AnnouncementForm, type AnnouncementValues } from '#core/announcements/AnnouncementForm.tsx'
import { announcementLook, expiryText } from '#core/announcements/announcementLooks.ts'
import { type Json, type Row, type RowChange, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { writeDate } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'

/**
 * `reads` is no column of the table: the query below works it out and adds it to each row.
 */
type Announcement = Row<'organization_announcements'> & { reads: number }

/**
 * Both tables are named because the result depends on both: the rows come from the first, and the
 * counts change with the second.
 */
const announcements = tableQuery<Announcement[]>({
  key: ['wardel-announcements'],
  tables: ['organization_announcements', 'announcement_reads'],
  // The rows have to come first, since the count is asked for by their ids.
  read: async () => {
    const rows =
      dataOf(
        await supabase
          .from('organization_announcements')
          .select()
          .order('created_at', { ascending: false })
          .limit(100),
      ) ?? []
    // With no rows there is nothing to count, so the call is skipped. The `catch` covers the count
    // alone: if it fails, the announcements still appear, with zero reads and therefore no read
    // badge.
    const counts = rows.length
      ? await callDatabase('announcement_read_counts', { p_ids: rows.map(({ id }) => id) }).catch(
          () => [],
        )
      : []
    // An announcement without a count gets 0: with rows a and b and a single count of 3 for a, the
    // result is a with 3 and b with 0. `Number` makes sure that the comparisons with 0 and 1 in
    // the list work on a number.
    return rows.map((row) => ({
      ...row,
      reads: Number(counts.find(({ announcement_id }) => announcement_id === row.id)?.reads ?? 0),
    }))
  },
})

const organizations = tableQuery({
  key: ['wardel-organizations'],
  tables: ['organizations'],
  // The id settles the order of organisations created at the same moment, so that the form's
  // choices don't change places between two reads.
  read: async () =>
    dataOf(
      await supabase
        .from('organizations')
        .select('id, name')
        .order('created_at')
        .order('id')
        .limit(1000),
    ) ?? [],
})

/**
 * The three writes of this component share this list. The audit log belongs to it because an
 * administrator's change is recorded there too, and views of the log would otherwise go stale. `as
 * const` keeps the table names as literal types.
 */
const changes = ['organization_announcements', 'admin_audit_log'] as const

/**
 * The form calls this as its `onSave`. Saving a draft and publishing at once are the same call:
 * `isPublished` decides both what the database does and which message appears on success.
 */
const create = (values: AnnouncementValues, isPublished: boolean) =>
  write({
    // The double cast only satisfies the type checker. Nothing is converted or checked at run
    // time, so the form's field names reach the database function as they are.
    run: () =>
      callDatabase('wardel_announce', {
        p_announcement: values as unknown as Json,
        p_publish: isPublished,
      }),
    changes,
    success: isPublished ? 'Announcement published' : 'Draft saved',
    failure: 'Failed to create announcement',
  })

/**
 * Changes just the columns in `values` and leaves the rest of the row alone. Without `success` no
 * message is handed on, as when pinning, where the button itself shows the new state.
 */
const update = (id: string, values: RowChange<'organization_announcements'>, success?: string) =>
  write({
    // `single` asks for the changed row back. An update that matches no row, for instance because
    // someone has deleted it meanwhile, then comes back as an error instead of passing for a
    // success.
    run: async () =>
      dataOf(
        await supabase
          .from('organization_announcements')
          .update(values)
          .eq('id', id)
          .select()
          .single(),
      ),
    changes,
    success,
  })

/** The newest notices to the members of all organisations. */
export default function AnnouncementList() {
  const query = useQuery(announcements)
  // The form can be opened before the organisations have arrived, and then starts with an empty
  // list.
  const { data: places = [] } = useQuery(organizations)
  // Holds one id, so opening a row closes the one that was open. The id of a deleted row matches
  // nothing and does no harm.
  const [selected, setSelected] = useState<string>()
  const [isWriting, setWriting] = useState(false)
  // One moment for the whole render, so that every row's expiry is judged against the same time.
  const now = new Date()

  // Takes the whole announcement and not just its id, because the question names the title.
  const remove = async ({ id, title }: Announcement) => {
    const agreed = await confirm({
      title: `Delete “${title}”?`,
      confirmLabel: 'Delete',
      destructive: true,
    })
    // Nothing has been written up to here, so declining leaves the row as it was.
    if (!agreed) return
    await write({
      run: () => removeRow('organization_announcements', id),
      changes,
      success: 'Announcement deleted',
    })
  }

  // The form is mounted only while `isWriting` is true, so closing it discards its state and the
  // next opening starts afresh.
  return (
    <>
      <Toolbar>
        <Button className="ml-auto" onClick={() => setWriting(true)}>
          <Plus aria-hidden /> New announcement
        </Button>
      </Toolbar>
      <QueryView
        query={query}
        failure="The announcements could not be loaded."
        empty={
          <EmptyState
            icon={Megaphone}
            title="No announcements yet"
            description="Members read them in Suitery."
          />
        }
      >
        {(list) => (
          <Card className="divide-y p-0">
            {list.map((item) => {
              // The icon is renamed with a capital because JSX takes a lower-case tag for an HTML
              // element.
              const { icon: Icon, ink } = announcementLook(item.priority)
              // An empty result means no badge. The badge's colour depends on the exact text
              // `Expired`, so a change of that word in `expiryText` has to be made here too.
              const expiry = expiryText(item.expires_at, now)
              const isOpen = selected === item.id
              // The button that opens the row stands beside the action buttons and not around
              // them, since HTML allows no button within a button; a click on an action therefore
              // doesn't open the row. Whether a row is a draft rests on `published_at` alone:
              // while it is empty the row shows Draft and offers Publish, which fills it with the
              // browser's current time.
              return (
                <div
                  key={item.id}
                  className={cn('flex items-start gap-3 px-4 py-3', isOpen && 'bg-accent')}
                >
                  <button
                    type="button"
                    aria-expanded={isOpen}
                    onClick={() => setSelected(isOpen ? undefined : item.id)}
                    className="flex min-w-0 flex-1 items-start gap-3 text-left"
                  >
                    <Icon aria-hidden className={cn('mt-0.5 size-4 shrink-0', ink)} />
                    <span className="min-w-0 flex-1">
                      <span className="flex items-center gap-2 max-sm:flex-wrap">
                        <span className="truncate font-medium">{item.title}</span>
                        {item.pinned && <Pin aria-label="Pinned" className="size-3.5 shrink-0" />}
                        <Badge tone={item.published_at ? 'success' : 'warning'}>
                          {item.published_at ? 'Published' : 'Draft'}
                        </Badge>
                      </span>
                      <span
                        className={cn(
                          'block text-muted-foreground',
                          isOpen ? 'wrap-anywhere whitespace-pre-wrap' : 'truncate',
                        )}
                      >
                        {item.content}
                      </span>
                      {(item.reads > 0 || expiry) && (
                        <span className="mt-1 flex gap-1.5">
                          {item.reads > 0 && (
                            <Badge>
                              {item.reads} {item.reads > 1 ? 'reads' : 'read'}
                            </Badge>
                          )}
                          {expiry && (
                            <Badge tone={expiry === 'Expired' ? 'destructive' : 'neutral'}>
                              {expiry}
                            </Badge>
                          )}
                        </span>
                      )}
                    </span>
                  </button>
                  <span className="shrink-0 self-center text-muted-foreground text-xs max-sm:hidden">
                    {writeDate(item.created_at)}
                  </span>
                  <span className="flex shrink-0">
                    {!item.published_at && (
                      <IconButton
                        icon={Send}
                        size="icon-sm"
                        label="Publish"
                        onClick={() =>
                          update(
                            item.id,
                            { published_at: new Date().toISOString() },
                            'Announcement published',
                          )
                        }
                      />
                    )}
                    <IconButton
                      icon={Pin}
                      size="icon-sm"
                      label="Toggle pin"
                      aria-pressed={item.pinned}
                      className={item.pinned ? 'text-primary' : undefined}
                      onClick={() => update(item.id, { pinned: !item.pinned })}
                    />
                    <IconButton
                      icon={Trash}
                      size="icon-sm"
                      label="Delete"
                      onClick={() => remove(item)}
                    />
                  </span>
                </div>
              )
            })}
          </Card>
        )}
      </QueryView>
      {isWriting && (
        <AnnouncementForm
          title="New announcement"
          organizations={places}
          onSave={create}
          onClose={() => setWriting(false)}
        />
      )}
    </>
  )
}
