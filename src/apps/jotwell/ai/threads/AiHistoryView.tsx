import { useQuery } from '@tanstack/react-query'
import {
  Archive,
  ArchiveRestore,
  Ellipsis,
  MessagesSquare,
  Pencil,
  Pin,
  PinOff,
  Share2,
  Trash2,
} from 'lucide-react'
import { useState } from 'react'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { matchesSearch } from '#lib/text.ts'
import { useJotwell } from '../../pages/useJotwell.ts'
import {
  type AiConversation,
  archivedThreads,
  archiveThread,
  deleteThread,
  recentThreads,
  renameThread,
  restoreThread,
  titleOf,
} from '../chat/conversations.ts'
import { togglePin, usePins } from '../chat/pins.ts'
import { ChatShareDialog } from '../sharing/ChatShareDialog.tsx'

/** All chats of a workspace. */
export default function AiHistoryView() {
  const { workspaceId } = useJotwell()
  return workspaceId ? <History workspaceId={workspaceId} /> : null
}

function History({ workspaceId }: { workspaceId: string }) {
  const { open, tree, canEdit } = useJotwell()
  const pins = usePins(workspaceId)
  const [kept, setKept] = useState<'current' | 'archived'>('current')
  const [search, setSearch] = useState('')
  const [renamed, setRenamed] = useState<AiConversation>()
  const [shared, setShared] = useState<AiConversation>()
  const current = useQuery(recentThreads({ workspaceId }, 1000))
  const archived = useQuery({ ...archivedThreads(workspaceId), enabled: kept === 'archived' })

  const pageOf = ({ page_id }: AiConversation) => tree.pages.find(({ id }) => id === page_id)?.title
  return (
    <div className="mx-auto flex w-full max-w-2xl flex-col gap-3">
      <div className="flex flex-wrap items-center justify-between gap-2">
        <SearchField value={search} onValueChange={setSearch} label="Search chats" />
        <SegmentedControl
          label="Which chats"
          value={kept}
          onValueChange={setKept}
          options={[
            { value: 'current', label: 'Current' },
            { value: 'archived', label: 'Archived' },
          ]}
        />
      </div>
      <QueryView
        query={kept === 'current' ? current : archived}
        failure="The chats could not be loaded."
        empty={
          kept === 'current' ? (
            <EmptyState
              icon={MessagesSquare}
              title="No chats yet"
              description="What you ask the assistant is kept here, for you alone."
              actionLabel="New chat"
              onAction={() => open('ai-chat')}
            />
          ) : (
            <EmptyState icon={Archive} title="Nothing is archived" />
          )
        }
      >
        {(threads) => {
          const shown = threads.filter((thread) =>
            matchesSearch(search, [titleOf(thread), pageOf(thread)]),
          )
          return (
            <ul className="divide-y rounded-lg border bg-card">
              {shown.map((thread) => (
                <li key={thread.id} className="flex h-13 items-center gap-2 pr-1.5">
                  <button
                    type="button"
                    onClick={() => open(`ai-chat/${thread.id}`)}
                    className="flex h-full min-w-0 flex-1 items-center gap-2 rounded-md px-3 text-left hover:bg-accent"
                  >
                    <span className="min-w-0 flex-1">
                      <span className="flex items-center gap-1.5">
                        {pins.includes(thread.id) && (
                          <Pin
                            aria-label="Pinned"
                            className="size-3 shrink-0 fill-warning text-warning"
                          />
                        )}
                        <span className="truncate">{titleOf(thread)}</span>
                      </span>
                      <span className="block truncate text-muted-foreground text-xs">
                        {pageOf(thread) ? `on ${pageOf(thread)}` : 'Whole workspace'}
                      </span>
                    </span>
                    <span className="shrink-0 text-muted-foreground text-xs">
                      {thread.last_message_at && timeAgo(thread.last_message_at, new Date())}
                    </span>
                  </button>
                  <ThreadMenu
                    thread={thread}
                    isPinned={pins.includes(thread.id)}
                    onRename={() => setRenamed(thread)}
                    onShare={canEdit ? () => setShared(thread) : undefined}
                  />
                </li>
              ))}
              {shown.length === 0 && (
                <li className="p-3 text-muted-foreground">No chats match your search.</li>
              )}
            </ul>
          )
        }}
      </QueryView>
      {renamed && <RenameDialog thread={renamed} onClose={() => setRenamed(undefined)} />}
      {shared && (
        <ChatShareDialog
          thread={{ id: shared.id, title: titleOf(shared) }}
          onClose={() => setShared(undefined)}
        />
      )}
    </div>
  )
}

interface ThreadMenuProps {
  thread: AiConversation
  isPinned: boolean
  onRename: () => void
  /** Nothing for those who show no pages to people outside. */
  onShare?: () => void
}

function ThreadMenu({ thread, isPinned, onRename, onShare }: ThreadMenuProps) {
  const remove = async () => {
    const yes = await confirm({
      title: 'Delete this chat?',
      description: 'What was said in it can’t be brought back.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (yes) void deleteThread(thread.id)
  }
  return (
    <DropdownMenu
      align="end"
      trigger={<IconButton icon={Ellipsis} size="icon-sm" label={`More for ${titleOf(thread)}`} />}
    >
      {!thread.archived && (
        <>
          <MenuItem
            icon={isPinned ? PinOff : Pin}
            onClick={() => togglePin(thread.workspace_id, thread.id)}
          >
            {isPinned ? 'Unpin' : 'Pin'}
          </MenuItem>
          <MenuItem icon={Pencil} onClick={onRename}>
            Rename…
          </MenuItem>
          {onShare && (
            <MenuItem icon={Share2} onClick={onShare}>
              Share…
            </MenuItem>
          )}
        </>
      )}
      <MenuItem
        icon={thread.archived ? ArchiveRestore : Archive}
        onClick={() => void (thread.archived ? restoreThread : archiveThread)(thread.id)}
      >
        {thread.archived ? 'Restore' : 'Archive'}
      </MenuItem>
      <MenuSeparator />
      <MenuItem icon={Trash2} destructive onClick={() => void remove()}>
        Delete…
      </MenuItem>
    </DropdownMenu>
  )
}

function RenameDialog({ thread, onClose }: { thread: AiConversation; onClose: () => void }) {
  const [title, setTitle] = useState(titleOf(thread))
  return (
    <FormDialog
      title="Rename chat"
      submitLabel="Rename"
      size="sm"
      canSubmit={title.trim() !== ''}
      onSubmit={() => renameThread(thread.id, title)}
      onClose={onClose}
    >
      <Field name="title" label="Title">
        <Input name="title" maxLength={200} value={title} onValueChange={setTitle} />
      </Field>
    </FormDialog>
  )
}
